#include "luahost/lua_environment.h"

#include <memory>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Script {

namespace {
std::unique_ptr<scenix::LuaEnv> environment;
}

scenix::LuaEnv* LuaEnvironment::LuaEnv() {
  if (!environment && !isDestroyed) {
    scenix::Log::Warning("check dll lua env luau macro false");
    environment = std::make_unique<scenix::LuaEnv>();
  }
  return environment.get();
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
  }
  GetSceneObject()->KeepAcrossScenes();
}

void LuaEnvironment::Update() {
  if (environment) environment->Tick();
}

void LuaEnvironment::OnDestroy() {
  if (instance != scenix::Ref<LuaEnvironment>(this)) return;
  instance = nullptr;
  isDestroyed = true;
}

namespace {
const auto kLuaEnvironment =
    scenix::Register<LuaEnvironment, scenix::Component>().Method<&LuaEnvironment::GetInstance>();
}

}  // namespace Druv::Script
