#include "luahost/lua_behaviour.h"

#include <exception>
#include <optional>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_environment.h"

namespace Druv::Script {

using scenix::Log;
using scenix::LuaFunction;
using scenix::LuaTable;
using scenix::Object;
using scenix::Ref;
using scenix::Value;

namespace {

std::string LastPart(const std::string& path) {
  return path.substr(path.find_last_of('/') + 1);
}

// The object that a template's list of named objects holds under a key. The list is a component of
// the user interface, which is known here by its name only.
Ref<Object> FindInTemplate(const scenix::SceneObject& from, const std::string& key) {
  const scenix::Class* type = scenix::Class::Find("ScrollRectItem");
  const Ref<scenix::Component> list = type == nullptr ? nullptr : from.GetComponent(*type);
  if (!list) {
    Log::Error("OnDatabaseLoadComplete 未找到资源配置");
    return nullptr;
  }
  if (key.empty()) {
    Log::Error("OnDatabaseLoadComplete 未配置初始化接口");
    return nullptr;
  }
  const std::vector<Value> arguments{key, true};
  const Value found = type->FindMethod("Get")->Call(list.Get(), arguments);
  const auto* object = found.As<Ref<Object>>();
  const Ref<Object> text =
      object == nullptr ? nullptr : dynamic_cast<scenix::TextAsset*>(object->Get());
  if (!text) Log::Error("OnDatabaseLoadComplete 初始化接口需要为TextAsset");
  return text;
}

}  // namespace

void LuaBehaviour::Awake() {
  if (luaScript) {
    InitScript();
  } else if (!doTextAssetName.empty() && !prefabDatabase.empty()) {
    StartRoutine(LoadScript(prefabDatabase));
  } else if (!luaScriptAssetBundleName.empty()) {
    StartRoutine(LoadScript(luaScriptAssetBundleName));
  }
}

scenix::Routine LuaBehaviour::LoadScript(std::string bundleName) {
  const bool isTemplate = bundleName == prefabDatabase && !doTextAssetName.empty();
  const std::string path = Base::AssetBundleManager::LocalPath(bundleName, false);
  const auto creation = scenix::AssetBundle::LoadFromFileAsync(path);
  co_await creation;
  const Ref<scenix::AssetBundle> bundle = creation->GetBundle();
  Ref<Object> asset;
  if (bundle) {
    const auto loading = bundle->LoadAssetAsync(LastPart(bundleName));
    co_await loading;
    asset = loading->GetAsset();
    bundle->Unload(false);
  }
  if (isTemplate) {
    if (!asset) {
      Log::Error("OnDatabaseLoadComplete failed:" + path);
    } else if (const auto* object = dynamic_cast<scenix::SceneObject*>(asset.Get())) {
      luaScript = FindInTemplate(*object, doTextAssetName);
    }
  } else {
    luaScript = dynamic_cast<scenix::TextAsset*>(asset.Get());
    if (!luaScript) {
      Log::Error("Can not load asset bundle:" + luaScriptAssetBundleName + ", asset path:" + path);
    }
  }
  InitScript();
}

void LuaBehaviour::InitScript() {
  const auto* text = dynamic_cast<scenix::TextAsset*>(luaScript.Get());
  if (text == nullptr) return;
  const auto returned = LuaEnvironment::LuaEnv()
                            ->Load(text->GetText(), text->GetName() + fileExtension)
                            .Call<scenix::LuaReference>();
  scriptModule = returned.As<LuaTable>().value_or(LuaTable());
  if (!scriptModule) return;
  if (const auto make = scriptModule.Get<LuaFunction>("New")) {
    scriptObject = make->Call<std::optional<LuaTable>>(scriptModule).value_or(LuaTable());
  }
  if (!scriptObject) return;
  CallInit("Awake", "Awake", scenix::ValueList{Value(GetSceneObject())});
  if (!luaInitFncName.empty()) CallInit("init", luaInitFncName, scenix::ToValue(strParams));
  luaStart = scriptObject.Get<LuaFunction>("Start").value_or(LuaFunction());
  luaOnDestroy = scriptObject.Get<LuaFunction>("OnDestroy").value_or(LuaFunction());
}

void LuaBehaviour::CallInit(const char* what, const std::string& function, const Value& argument) {
  const auto found = scriptObject.Get<LuaFunction>(function);
  if (!found) return;
  try {
    found->Call(scriptObject, argument);
  } catch (const std::exception& error) {
    Log::Error("{0} of {1} failed", what, GetName());
    Log::Exception(error, this);
  }
}

void LuaBehaviour::Start() {
  if (luaStart) luaStart.Call(scriptObject);
}

void LuaBehaviour::OnDestroy() {
  const LuaFunction end = std::exchange(luaOnDestroy, {});
  const LuaTable object = std::exchange(scriptObject, {});
  luaStart = {};
  scriptModule = {};
  if (end) end.Call(object);
}

namespace {
const auto kLuaBehaviour = scenix::Register<LuaBehaviour, scenix::Component>()
                               .Field<&LuaBehaviour::luaScript>()
                               .Field<&LuaBehaviour::luaScriptAssetBundleName>()
                               .Field<&LuaBehaviour::prefabDatabase>()
                               .Field<&LuaBehaviour::doTextAssetName>()
                               .Field<&LuaBehaviour::luaInitFncName>()
                               .Field<&LuaBehaviour::strParams>()
                               .Field<&LuaBehaviour::fileExtension>();
}

}  // namespace Druv::Script
