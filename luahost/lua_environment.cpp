/*
 * Owns the one Lua environment that the game shares and tells it where to look for modules. LuaEnv
 * makes it on the first call and afterwards returns the same one, while the component merely
 * drives it: Update ticks it, and Awake and OnDestroy record whether a component is there. The end
 * of the component therefore leaves an existing environment alone but forbids making a first one
 * until another component awakes or Reset is called.
 */
#include "luahost/lua_environment.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "core/util/lua_pack_util.h"
#include "engine/asset/asset.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/pack_store.h"

namespace Druv::Script {

namespace {

using Chunk = std::optional<scenix::LuaEnv::Chunk>;

std::unique_ptr<scenix::LuaEnv> environment;

// A chunk is a view of bytes together with an owner, which has to keep those bytes alive for as
// long as the chunk is in use.
Chunk ChunkOf(std::span<const uint8_t> bytes, scenix::SharedRef<const void> owner) {
  return {{{reinterpret_cast<const char*>(bytes.data()), bytes.size()}, std::move(owner)}};
}
Chunk ChunkOf(scenix::Bytes bytes) {
  // The bytes move into shared storage first and the view is taken from there; a view of the
  // parameter would dangle once this function returns.
  const auto owner = std::make_shared<const scenix::Bytes>(std::move(bytes));
  return ChunkOf(*owner, owner);
}

// Modules that no loader has: those of the packs, then the ones that the application ships with, as
// resources and as plain files. "ui.main" is ui/main.lua there.
void AddSources(scenix::LuaEnv& to) {
  const auto fileOf = [](const std::string& module) {
    return scenix::Replace(module, ".", "/") + ".lua";
  };
  to.AddSource([](const std::string& module) -> Chunk {
    // The key is the hash of the module name as it was asked for, with its dots, not of the file
    // path that the other two sources use.
    auto packed = ::LuaVFS::PackStore::Load(::LuaVFS::LuaPackUtil::Fnv1a64(module));
    return packed ? ChunkOf(packed->bytes, std::move(packed->owner)) : std::nullopt;
  });
  to.AddSource([fileOf](const std::string& module) -> Chunk {
    const auto text = scenix::Resources::Load<scenix::TextAsset>(fileOf(module));
    return text ? ChunkOf(text->GetBytes()) : std::nullopt;
  });
  to.AddSource([fileOf](const std::string& module) -> Chunk {
    auto file = scenix::TryReadFile(scenix::Device::StreamingAssetsPath() + "/" + fileOf(module));
    return file ? ChunkOf(std::move(*file)) : std::nullopt;
  });
}

}  // namespace

scenix::LuaEnv* LuaEnvironment::LuaEnv() {
  if (!environment) {
    // Checked only when there is no environment, so callers can go on using an existing one after
    // the component has ended.
    if (isDestroyed) throw scenix::Error("the script environment has ended");
    scenix::Log::Warning("check dll lua env luau macro false");
    environment = Make();
  }
  return environment.get();
}

std::unique_ptr<scenix::LuaEnv> LuaEnvironment::Make() {
  // The new environment gets the three sources but no loader; whoever needs one has to add it.
  auto made = std::make_unique<scenix::LuaEnv>();
  AddSources(*made);
  return made;
}

scenix::LuaEnv* LuaEnvironment::GetIfMade() noexcept {
  return environment.get();
}

void LuaEnvironment::Reset() {
  environment = nullptr;
  isDestroyed = false;
}

void LuaEnvironment::Awake() {
  if (instance) {
    scenix::Log::Error("已经存在LuaEnvironment组件，节点名:" +
                       instance->GetSceneObject()->GetName());
    scenix::Destroy(this);
  } else {
    instance = this;
    // A new component lifts the ban that the end of an earlier one left behind.
    isDestroyed = false;
  }
  GetSceneObject()->KeepAcrossScenes();
}

void LuaEnvironment::Update() {
  if (environment) environment->Tick();
}

void LuaEnvironment::OnDestroy() {
  // A surplus component that Awake has destroyed arrives here too, and must not clear the instance
  // of the one that stays.
  if (instance != scenix::Ref<LuaEnvironment>(this)) return;
  instance = nullptr;
  isDestroyed = true;
}

scenix::Ref<LuaEnvironment> LuaEnvironment::GetInstance() {
  return instance;
}

namespace {
const auto kLuaEnvironment = scenix::Register<LuaEnvironment, scenix::Component>()
                                 .Field<&LuaEnvironment::EnableGlobalLuaExceptionReport>()
                                 .Method<&LuaEnvironment::GetInstance>();
}

}  // namespace Druv::Script
