/*
 * Loads data sets out of asset bundles and lets scripts copy their files into tables. Both loads
 * take the same path: the text assets of a bundle go into a file system held in memory, a data
 * center opens the description from it, a global script function is registered, and the caller's
 * callback runs. The script functions find the data through Instance, which Start sets, and answer
 * false while there is no instance or no data center. The data centers come from one shared
 * library object, made on first need.
 */
#include "luahost/datacenter/game_scheme_mgr.h"

#include <charconv>
#include <cstdint>
#include <exception>
#include <lua.hpp>
#include <system_error>
#include <utility>

#include "assets/bundles/asset_loader.h"
#include "core/config/game_config.h"
#include "engine/asset/asset.h"
#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_function.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/datacenter/lua_state_instance.h"
#include "luahost/lua_environment.h"

namespace Druv::Script {

using Base::AssetLoader;
using scenix::Log;

namespace {

// What scrambled descriptions were made with.
uint32_t DescriptionKey() {
  const std::string text = Base::GameConfig::TryGetString("DATA_SET_KEY").value_or("0");
  uint32_t key = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), key);
  // The whole text must be one decimal number. 4294967296 is out of range, and for 12x the parse
  // stops before the x, so both throw.
  if (error != std::errc() || end != text.data() + text.size()) {
    throw scenix::Error("DATA_SET_KEY is no unsigned 32-bit number");
  }
  return key;
}

scenix::SharedRef<GameSchemeMgr::DataCenter> CreateDataCenter() {
  // A reference, so that the assignment below fills the shared member. The key is read only when
  // the library is made, and later changes to the setting don't reach a library that exists.
  auto& library = GameSchemeMgr::pToolsLib;
  if (library == nullptr) {
    library = basetools::CBaseToolsExporter::CreateBaseToolsLib(DescriptionKey());
  }
  return library->CreateDataCenter();
}

// function(file, table): whether the file was copied into the table.
int Export(lua_State* L, scenix::SharedRef<GameSchemeMgr::DataCenter> GameSchemeMgr::*which,
           const char* failure) {
  // Stays false when the last argument is no table, so the script still gets an answer, though
  // nothing is logged.
  bool isDone = false;
  const int arguments = lua_gettop(L);
  if (arguments > 0 && lua_istable(L, -1)) {
    // The table comes last and the file just before it. A call with the table alone means file 0.
    const auto file = arguments > 1 ? static_cast<int32_t>(lua_tointeger(L, -2)) : 0;
    // The member pointer picks which data center to use. The copy keeps that one alive through the
    // export, even if a load replaces the member meanwhile.
    const auto center = GameSchemeMgr::Instance ? (*GameSchemeMgr::Instance).*which : nullptr;
    LuaInstance stack(L);
    // Here -1 means the table argument, so nothing may be pushed onto the stack before this call.
    isDone = center != nullptr && center->ExportDataToLua(stack, -1, file);
    if (!isDone) Log::Error(failure, center == nullptr ? "" : center->GetLastError());
  }
  lua_pushboolean(L, isDone);
  return 1;
}

int ExportGameSchemeToLua(lua_State* L) {
  return Export(L, &GameSchemeMgr::GameSchemeDataCenter, "导出GameScheme失败 {0}");
}

int ExportGameSchemeToLua_Lang(lua_State* L) {
  return Export(L, &GameSchemeMgr::langDataCenter, "导出LangScheme失败 {0}");
}

// Setting a global can raise a script error, so it runs under Protect. A scenix::Error on the way
// is logged and goes no further, and the load that called this carries on to its callback.
void SetGlobal(const char* name, lua_CFunction function) {
  try {
    const scenix::LuaTable globals = LuaEnvironment::LuaEnv()->GetGlobals();
    const scenix::LuaEntry entry(globals.GetHeld()->Core());
    scenix::Protect(entry.State(), 0, [&](lua_State* inner) {
      lua_pushcfunction(inner, function);
      lua_setglobal(inner, name);
      return 0;
    });
  } catch (const scenix::Error&) {
    Log::Error("Failed to register {0} to lua", name);
  }
}

}  // namespace

void GameSchemeMgr::Start() {
  Instance = this;
  GetSceneObject()->KeepAcrossScenes();
}

// Works once: the file system is set before the load begins, so a second call returns at once,
// during the load or after it, and its callback doesn't run.
void GameSchemeMgr::Init(const scenix::Delegate<void()>& callback) {
  if (gameSchemeFileSystem != nullptr) return;
  gameSchemeFileSystem = std::make_shared<AssetBundleFileSystem>();
  const scenix::Ref<GameSchemeMgr> self = this;
  gameSchemeFileSystem->Init(GameSchemeAssetBundleName, [self, callback] {
    // The load ends some time after Init has returned, and the component can be gone by then.
    if (!self) return;
    self->GameSchemeDataCenter = CreateDataCenter();
    // The empty directory makes the file manager ask for bare file names, and those are the keys
    // under which the assets are stored. On failure the script function isn't registered and the
    // callback doesn't run.
    if (!self->GameSchemeDataCenter->OpenDataSet("GameScheme.dsr", "",
                                                 self->gameSchemeFileSystem)) {
      Log::Error("打开GameScheme dataset失败，{0}", self->GameSchemeDataCenter->GetLastError());
      return;
    }
    // Comes before the callback, so that scripts started from there can already export.
    SetGlobal("ExportGameSchemeToLua", &scenix::Enter<&ExportGameSchemeToLua>);
    if (callback) callback();
  });
}

// Unlike Init, this can run again, for instance to change the language, and the data center is
// then replaced once the new bundle has loaded.
void GameSchemeMgr::InitLangScheme(const std::string& langAssetBundleName,
                                   const std::string& langDsrName,
                                   const scenix::Delegate<void()>& callback) {
  // Each load keeps its own files: another can begin before this one ends.
  const auto files = std::make_shared<AssetBundleFileSystem>();
  langFileSystem = files;
  const scenix::Ref<GameSchemeMgr> self = this;
  // A weak pointer is enough, because the handler inside AssetBundleFileSystem::Init holds the
  // files until this callback has returned. The lock below therefore succeeds even when a newer
  // load has taken over langFileSystem.
  const std::weak_ptr<AssetBundleFileSystem> loaded = files;
  files->Init(langAssetBundleName, [self, loaded, langDsrName, callback] {
    if (!self) return;
    self->langDataCenter = CreateDataCenter();
    if (!self->langDataCenter->OpenDataSet(langDsrName, "", loaded.lock())) {
      Log::Error("打开{0} 失败，{1}", langDsrName, self->langDataCenter->GetLastError());
      return;
    }
    SetGlobal("ExportGameSchemeToLua_Lang", &scenix::Enter<&ExportGameSchemeToLua_Lang>);
    if (callback) callback();
  });
}

// Stores the bytes of each text asset under the asset's name and then reports back. Other kinds of
// assets are passed over.
void GameSchemeMgr::AssetBundleFileSystem::Init(const std::string& bundleName,
                                                const scenix::Delegate<void()>& callback) {
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(
      bundleName, [self = shared_from_this(), bundleName, callback](const scenix::Value& assets) {
        // When no list arrives, the callback still runs, and the missing files show only when the
        // data set is opened.
        if (const scenix::ValueList* list = assets.AsList()) {
          for (const scenix::Value& asset : *list) {
            const auto* object = asset.As<scenix::Ref<scenix::Object>>();
            if (object == nullptr) continue;
            if (const auto* text = dynamic_cast<const scenix::TextAsset*>(object->Get())) {
              self->schemeBytes_.Set(text->GetName(), text->GetBytes());
            }
          }
        }
        // Must follow the loop, which still reads from the bundle's assets.
        AssetLoader::UnloadAssetBundle(bundleName, false);
        // Called without a test for an empty callback, as both loads above pass a function of
        // their own.
        callback();
      });
}

std::optional<scenix::Bytes> GameSchemeMgr::AssetBundleFileSystem::ReadAllBytes(
    const std::string& strFilePath) {
  // The name is looked up just as given, with no directory taken off.
  const scenix::Bytes* bytes = schemeBytes_.Find(strFilePath);
  return bytes == nullptr ? std::nullopt : std::optional(*bytes);
}

bool GameSchemeMgr::AssetBundleFileSystem::IsFileExist(const std::string& strFilePath) {
  return schemeBytes_.Contains(strFilePath);
}

// ReadAllBytes records no reason, so its empty result is the only sign that a file is missing.
std::string GameSchemeMgr::AssetBundleFileSystem::GetLastError() {
  return {};
}

// Ignores both arguments: nothing is stored, and the answer is true.
bool GameSchemeMgr::AssetBundleFileSystem::WriteAllBytes(const std::string&, const scenix::Bytes&) {
  return true;
}

namespace {
using FileSystem = GameSchemeMgr::AssetBundleFileSystem;

// Constants in one source file are set up from top to bottom, so the interface is registered
// before the class that names it as its base.
const auto kFileSystem = scenix::Register<basetools::IExternalFileSystem>();
const auto kAssetBundleFileSystem = scenix::Register<FileSystem, basetools::IExternalFileSystem>()
                                        .Method<&FileSystem::Init>()
                                        .Method<&FileSystem::ReadAllBytes>()
                                        .Method<&FileSystem::IsFileExist>()
                                        .Method<&FileSystem::GetLastError>()
                                        .Method<&FileSystem::WriteAllBytes>()
                                        .Field<&FileSystem::schemeBytes_>();
const auto kDataCenter = scenix::Register<GameSchemeMgr::DataCenter>()
                             .Method<&GameSchemeMgr::DataCenter::GetLastError>()
                             .Method<&GameSchemeMgr::DataCenter::OpenDataSet>();
const auto kGameSchemeMgr = scenix::Register<GameSchemeMgr, scenix::Component>()
                                .Field<&GameSchemeMgr::Instance>()
                                .Field<&GameSchemeMgr::GameSchemeDataCenter>()
                                .Field<&GameSchemeMgr::gameSchemeFileSystem>()
                                .Field<&GameSchemeMgr::langDataCenter>()
                                .Field<&GameSchemeMgr::langFileSystem>()
                                .Constant<&GameSchemeMgr::GameSchemeAssetBundleName>()
                                .Constant<&GameSchemeMgr::BattleSchemeAssetBundleName>()
                                .Method<&GameSchemeMgr::Init>()
                                .Method<&GameSchemeMgr::InitLangScheme>();
}  // namespace

}  // namespace Druv::Script
