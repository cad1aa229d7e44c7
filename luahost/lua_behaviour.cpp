/*
 * Runs a Lua module on behalf of a scene object. Awake picks where the module comes from, and a
 * bundle is read by a routine that ends in one of the two completion methods; each path that finds
 * a text asset meets in InitScript. That runs the text, makes the script object and keeps its
 * Start and OnDestroy functions for the component's own calls. Because loading may take several
 * frames, Start can come before InitScript, so the later methods have to cope with empty members.
 */
#include "luahost/lua_behaviour.h"

#include <exception>
#include <optional>
#include <utility>

#include "assets/bundles/direct_bundles.h"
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

// "ui/panels/shop" gives "shop". Without a slash find_last_of returns npos, and npos + 1 wraps to
// 0, so the whole text is returned.
std::string LastPart(const std::string& path) {
  return path.substr(path.find_last_of('/') + 1);
}

}  // namespace

void LuaBehaviour::Awake() {
  // A prefabDatabase without a doTextAssetName does not count as set, and the choice falls through
  // to luaScriptAssetBundleName. With none of the three, the component stays without a script and
  // its Start and OnDestroy do nothing.
  if (luaScript)
    InitScript();
  else if (!doTextAssetName.empty() && !prefabDatabase.empty())
    StartRoutine(Load(prefabDatabase, &LuaBehaviour::OnDatabaseLoadComplete));
  else if (!luaScriptAssetBundleName.empty())
    StartRoutine(Load(luaScriptAssetBundleName, &LuaBehaviour::OnScriptLoadComplete));
}

// Takes the asset out of its bundle that has the last part of the bundle's name.
scenix::Routine LuaBehaviour::Load(std::string bundleName, Complete complete) {
  return Base::DirectBundles::LoadAssetFileAsync(
      bundleName, LastPart(bundleName),
      [this, complete](Ref<Object> asset, const std::string& path,
                       Ref<scenix::AssetBundle> bundle) {
        // The bundle may be missing, and the completion step is called even then, since it is the
        // step that reports a failed load.
        if (bundle) bundle->Unload(false);
        (this->*complete)(asset, path);
      });
}

void LuaBehaviour::OnDatabaseLoadComplete(const Ref<Object>& obj, const std::string& assetPath) {
  if (!obj) return Log::Error("OnDatabaseLoadComplete failed:" + assetPath);
  const auto* from = dynamic_cast<const scenix::SceneObject*>(obj.Get());
  if (from == nullptr) return;
  // The list of named objects belongs to the user interface, of which only the name is known here.
  database = from->GetComponent("UI.PanelkitExtend.ScrollRectItem");
  if (!database) return Log::Error("OnDatabaseLoadComplete 未找到资源配置");
  if (doTextAssetName.empty()) return Log::Error("OnDatabaseLoadComplete 未配置初始化接口");
  const std::vector<Value> arguments{doTextAssetName, true};
  // The component's class is known only by name, so Get is found and called by name too. The two
  // arguments must match its parameters, a name and a flag.
  const Value found = database->GetClass()->FindMethod("Get")->Call(database.Get(), arguments);
  // As gives null when the result holds no object reference, and the cast gives null for an object
  // of another type; both end in the error below.
  const auto* object = found.As<Ref<Object>>();
  luaScript = object == nullptr ? nullptr : dynamic_cast<scenix::TextAsset*>(object->Get());
  if (!luaScript) return Log::Error("OnDatabaseLoadComplete 初始化接口需要为TextAsset");
  InitScript();
}

void LuaBehaviour::OnScriptLoadComplete(const Ref<Object>& obj, const std::string& assetPath) {
  luaScript = dynamic_cast<scenix::TextAsset*>(obj.Get());
  if (luaScript) return InitScript();
  Log::Error("Can not load asset bundle:" + luaScriptAssetBundleName + ", asset path:" + assetPath);
}

// Each stage needs the one before it: the text returns the module, the module's New returns the
// object, and the object supplies the functions. If a stage yields nothing, the method returns and
// the members of the later stages remain empty.
void LuaBehaviour::InitScript() {
  const auto* text = dynamic_cast<scenix::TextAsset*>(luaScript.Get());
  if (text == nullptr) return;
  const auto returned = LuaEnvironment::LuaEnv()
                            ->Load(text->GetText(), text->GetName() + fileExtension)
                            .Call<scenix::LuaReference>();
  scriptModule = returned.As<LuaTable>().value_or(LuaTable());
  if (!scriptModule) return;
  if (const auto make = scriptModule.Get<LuaFunction>("New")) {
    // The module is passed as the first argument because New is written with a colon in Lua and
    // expects it as self.
    scriptObject = make->Call<std::optional<LuaTable>>(scriptModule).value_or(LuaTable());
  }
  if (!scriptObject) return;
  CallInit("Awake", std::vector{GetSceneObject()});
  if (!luaInitFncName.empty()) CallInit(luaInitFncName, strParams);
  // Looked up after Awake and the named function have run, so either of them may still set or
  // replace Start and OnDestroy on the object.
  luaStart = scriptObject.Get<LuaFunction>("Start").value_or(LuaFunction());
  luaOnDestroy = scriptObject.Get<LuaFunction>("OnDestroy").value_or(LuaFunction());
}

template <class T>
void LuaBehaviour::CallInit(const std::string& function, const std::vector<T>& arguments) {
  const auto found = scriptObject.Get<LuaFunction>(function);
  if (!found) return;
  // An exception is logged and goes no further, so a failing Awake keeps neither the named
  // function from being called nor InitScript from fetching Start and OnDestroy.
  try {
    found->Call(scriptObject, arguments);
  } catch (const std::exception& error) {
    Log::Exception(error, this);
  }
}

void LuaBehaviour::Start() {
  // If the module is still loading, luaStart is empty and the script's Start is skipped;
  // InitScript does not make up for it later.
  if (luaStart) luaStart.Call(scriptObject);
}

void LuaBehaviour::OnDestroy() {
  // The members are emptied before the script is called, so code that reaches this component
  // during the call finds no script object, and a second OnDestroy has nothing to call. The local
  // copies hold the function and the object until the call is over.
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
                               .Field<&LuaBehaviour::fileExtension>()
                               .Property<&LuaBehaviour::GetDatabase>("Database");
}

// The steps are private methods. The initialiser of a static member may name them, which a
// constant at namespace level such as kLuaBehaviour could not.
const bool LuaBehaviour::kSteps = scenix::Extend<LuaBehaviour>()
                                      .Step<&LuaBehaviour::OnDatabaseLoadComplete>()
                                      .Step<&LuaBehaviour::OnScriptLoadComplete>()
                                      .Step<&LuaBehaviour::InitScript>();

}  // namespace Druv::Script
