/*
 * Starts the game over without ending its process. A request runs the registered callbacks,
 * switches the old objects off and resets static state; a routine then destroys the objects that
 * outlive scenes, goes through the "reStart" scene, unloads bundles and assets, and loads "update"
 * after the end of the frame. Many steps run inside `Attempt`, which logs an exception and lets
 * the rest go on. A request that comes while a restart is under way starts no second one; its
 * callback joins the first.
 */
#include "launch/update/game_restart.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/logging/log_help_base.h"
#include "core/runtime/static_cleanup.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/lua/static_undo.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"
#include "engine/tween/tween.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/scene_mgr.h"
#include "launch/updater/assets_updator.h"
#include "luahost/lua_environment.h"

namespace global {

using Launch::LaunchMgr;
using scenix::Log;
using scenix::Ref;
using scenix::SceneObject;
using scenix::Scenes;
using scenix::StaticUndo;

namespace {

// Names of root objects that a restart leaves alone; `Awake` enters them into `ignoreBehvNameDic`.
constexpr std::string_view kAlwaysKept[] = {"KelvoHelper", "KelvoSDK_iOS", scenix::Tween::kRootName,
                                            "Coroutine_Runner"};

// Catches what derives from `std::exception`; anything else that is thrown passes through.
template <class Step>
bool Attempt(const char* name, const Step& step) try {
  step();
  return true;
} catch (const std::exception& error) {
  Log::Error("{0} failed: {1}", name, error.what());
  return false;
}

// Climbs from the component's object to its parents until it meets `root` or runs out. The answer
// is false for a null component too.
bool Holds(const Ref<SceneObject>& root, const Ref<scenix::Component>& component) {
  Ref<SceneObject> object = component ? component->GetSceneObject() : nullptr;
  while (object && object != root) object = object->GetParent();
  return static_cast<bool>(object);
}

// Those that survive a change of scene, but not the restart.
std::vector<Ref<SceneObject>> FindDoomedRoots(const Ref<GameReStart>& service) {
  std::vector<Ref<SceneObject>> roots = Scenes::GetKeptRoots();
  std::erase_if(roots, [&](const Ref<SceneObject>& root) {
    // A name protects its root when it is entered with true; an entry of false doesn't. The roots
    // of this service and of the launcher stay whatever they are called, as the restart still
    // needs both.
    const bool* isKept = GameReStart::ignoreBehvNameDic->Find(root->GetName());
    return (isKept != nullptr && *isKept) || Holds(root, service) || Holds(root, LaunchMgr::Ins);
  });
  return roots;
}

// What ends with this frame must not run in the rest of it, when its bundles and the static state
// are gone. And what it does as it stops, such as letting a held finger go, must come before the
// clean-up: the next game would find it.
void StopTheOldGame(const Ref<GameReStart>& service) {
  // Both lists are made before the first object is switched off, so a root may be gone when its
  // turn comes.
  for (const auto& roots : {Scenes::GetRoots(), FindDoomedRoots(service)}) {
    for (const Ref<SceneObject>& root : roots) {
      if (root) root->SetActive(false);
    }
  }
}

void CollectGarbage() {
  // Takes an environment that exists already and doesn't make one just to clean it.
  if (auto* scripts = Druv::Script::LuaEnvironment::GetIfMade()) {
    scripts->Tick();
    scripts->Run("collectgarbage()");
  }
}

}  // namespace

Ref<GameReStart> GameReStart::Instance() {
  if (_instance) return _instance;
  Attempt("InitializeSingleton", [] {
    _instance = SceneObject::FindComponent<GameReStart>();
    // The result isn't stored here, as `Awake` of the new component sets `_instance`. If this
    // fails, the caller gets null.
    if (!_instance) SceneObject::Create("GameReStart_Singleton")->AddComponent<GameReStart>();
  });
  return _instance;
}

void GameReStart::Awake() {
  // A second copy removes its whole object and leaves the first one in charge.
  if (_instance && _instance.Get() != this) return scenix::Destroy(GetSceneObject());
  _instance = this;
  for (const std::string_view name : kAlwaysKept) AddIgnoreBehvName(std::string(name));
  GetSceneObject()->KeepAcrossScenes();
}

void GameReStart::OnDestroy() {
  callbacks_.clear();
  // A surplus copy also comes here at its end and must not clear the pointer to the one in use.
  if (_instance.Get() == this) _instance = nullptr;
}

void GameReStart::AddIgnoreBehvName(const std::string& name) {
  // Returning here also leaves no undo note, so an entry is taken back by the one that made it.
  if (ignoreBehvNameDic->Contains(name)) return;
  ignoreBehvNameDic->Set(name, true);
  // The first script that asks for the service has it add those of the client, too.
  if (!StaticUndo::IsNoting() || std::ranges::count(kAlwaysKept, name) > 0) return;
  StaticUndo::Note(&ignoreBehvNameDic, [name] { ignoreBehvNameDic->Erase(name); });
}

void GameReStart::RegisterCallback(const Action& callback) {
  // A callback that is registered twice runs once.
  if (callback && std::ranges::count(callbacks_, callback) == 0) callbacks_.push_back(callback);
}

void GameReStart::UnregisterCallback(const Action& callback) {
  std::erase(callbacks_, callback);
}

void GameReStart::UnregisterAllCallback() {
  callbacks_.clear();
}

void GameReStart::ExecuteCallbacks(const Action& luacallback) {
  StartOver(luacallback, nullptr);
}

// `stopped` is called when the old objects are off but static state is still there.
void GameReStart::StartOver(const Action& luacallback, const Action& stopped) {
  if (IsUnderWay()) {
    if (luacallback) joined_.push_back(luacallback);
    // While callbacks are being run, the new one waits for the `CallJoined` at the end of that;
    // later in the restart it is called at once.
    if (!isCalling_) CallJoined();
    return;
  }
  isCalling_ = true;
  const bool hasBegun = Attempt("ExecuteCallbacks", [&] {
    Log::Info("执行回调ExecuteCallbacks{0}", callbacks_.size());
    for (const Action& callback : scenix::Walk(callbacks_)) Attempt("Callback execution", callback);
    StopTheOldGame(this);
    if (stopped) stopped();
    Attempt("ClearBehvScriptStaticData", &ClearBehvScriptStaticData);
    Druv::Base::StaticVariableCleanupManager::CleanupAll();
    LogHelpBase::Instance()->ForgetSteps();  // or each start would print those of all before it
    // From here `restart_` tells that a restart is under way, as `isCalling_` is reset below.
    restart_ = StartRoutine(OnLoadAndClearData(luacallback));
  });
  // Starting the routine is the last step. If one before it throws, the routine that would call
  // `luacallback` doesn't exist, so it is called here.
  if (!hasBegun && luacallback) Attempt("Fallback luacallback", luacallback);
  CallJoined();
}

bool GameReStart::IsUnderWay() const {
  return isCalling_ || restart_.IsRunning() || Scenes::IsStartingOver();
}

// What comes while these run is dropped: a callback that always asks again would go on for ever.
void GameReStart::CallJoined() {
  isCalling_ = true;
  // The list is swapped out first, as a callback may add to `joined_` while this loop runs.
  for (const Action& callback : std::exchange(joined_, {})) {
    Attempt("luacallback invocation", callback);
  }
  joined_.clear();
  isCalling_ = false;
}

void GameReStart::ClearBehvScriptStaticData() {
  AssetsUpdator::ResetForRestart();
}

// The callback is taken by value, so the routine has a copy of its own that lasts as long as it
// does.
scenix::Routine GameReStart::OnLoadAndClearData(Action luacallback) {
  Attempt("ClearDontDestroyObj", [this] { ClearDontDestroyObj(); });
  Scenes::StartOver([] { Scenes::LoadAsync("reStart"); });
  Attempt("UnloadAllAssetBundles", [] { scenix::AssetBundle::UnloadAll(true); });
  Attempt("UnloadUnusedAssets", &scenix::Resources::ReleaseUnused);
  Attempt("GC.Collect", &CollectGarbage);
  if (luacallback) Attempt("luacallback invocation", luacallback);
  // What was destroyed above lasts until the frame ends, so the update scene is asked for after
  // that.
  co_await scenix::EndOfFrame();
  Scenes::StartOver([this] { LoadScene("update"); });
}

void GameReStart::ClearDontDestroyObj() {
  for (const Ref<SceneObject>& root : FindDoomedRoots(this)) scenix::Destroy(root);
}

void GameReStart::LoadScene(const std::string& name) {
  if (!Scenes::LoadAsync(name)) Log::Error("LoadScene failed: {0}", name);
  // The launcher would take the start scene for the current one, and not load it again.
  if (LaunchMgr::Ins) LaunchMgr::Ins->SceneMgr->currentScene = Launch::SceneType::None;
  // The callbacks belong to the game that has ended. They go even if the load has failed.
  UnregisterAllCallback();
}

namespace {

// What scripts can reach. `ExecuteCallbacks` has an empty value as its default, so they may call
// it without a callback.
const auto kRestart = scenix::Register<GameReStart, scenix::Component>()
                          .Field<&GameReStart::ignoreBehvNameDic>()
                          .Field<&GameReStart::p_openReStart_v1>()
                          .Property<&GameReStart::Instance>()
                          .Method<&GameReStart::AddIgnoreBehvName>()
                          .Method<&GameReStart::RegisterCallback>()
                          .Method<&GameReStart::UnregisterCallback>()
                          .Method<&GameReStart::UnregisterAllCallback>()
                          .Method<&GameReStart::ExecuteCallbacks>(scenix::Value())
                          .Method<&GameReStart::ClearBehvScriptStaticData>()
                          .Method<&GameReStart::OnLoadAndClearData>()
                          .Method<&GameReStart::ClearDontDestroyObj>()
                          .Method<&GameReStart::LoadScene>();

}  // namespace

}  // namespace global
