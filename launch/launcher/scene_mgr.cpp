/*
 * Loads the launcher's scenes, either the fixed ones by build index or those in bundles by name. A
 * fixed scene can be held back: its load is published in asyncOp, the launch screen is told, and
 * the coroutine goes on only when the load has been let through. Bundle scenes need the manifest
 * first, then the bundle with what it depends on.
 */
#include "launch/launcher/scene_mgr.h"

#include "engine/object/register.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/log.h"

namespace Launch {

using scenix::Routine;
using scenix::SceneLoad;
using scenix::Scenes;

namespace {

// A held load counts as ready from this share on, not only when it is full.
constexpr float kReadyProgress = 0.9f;

Routine WaitFor(scenix::SharedRef<SceneLoad> load) {
  co_await load;
}

}  // namespace

Task<> SceneMgrBase::LoadScene(SceneType sceneType, bool isAsync) {
  if (sceneType == SceneType::None || sceneType == currentScene) co_return;
  // The index chooses the scene; the name serves only for messages.
  const auto index = static_cast<int32_t>(sceneType);
  const char* const name = sceneType == SceneType::Update ? "update" : "start1";
  const scenix::SharedRef<SceneLoad> load = Scenes::LoadAsync(index);
  if (!load) throw scenix::Error(scenix::Format("can not load scene:{0}", name));
  if (isAsync) co_await LaunchMgr::Ins->Run(WatchHeldScene(load));
  // Set after the wait, so with isAsync the old scene stays the current one until the new one is
  // in.
  currentScene = sceneType;
  Log::LogWarning(scenix::Format("load scene:{0}, {1}", index, name));
}

Routine SceneMgrBase::WatchHeldScene(scenix::SharedRef<SceneLoad> load) {
  // Has to come before the wait, or the scene could appear while the bar is still running.
  load->SetActivationAllowed(false);
  co_await scenix::Until([&] { return load->GetProgress() >= kReadyProgress; });
  isQuickToComplete = true;
  // Stored before OnSceneReady, so that the screen finds the load it has to release; the last wait
  // below ends only after that.
  asyncOp = load;
  LaunchMgr::Ins->LaunchUI->OnSceneReady();
  co_await load;
}

Task<> SceneMgrBase::LoadSceneAsync(std::string assetBundleName, std::string levelName,
                                    bool isAdditive, scenix::Delegate<void()> callback) {
  // Missing bundles and scenes end LoadFromBundle with a plain return, which is why the callback
  // still comes.
  co_await LoadFromBundle(assetBundleName, levelName, isAdditive);
  if (callback) callback();
}

Task<> SceneMgrBase::LoadFromBundle(std::string assetBundleName, std::string levelName,
                                    bool isAdditive) {
  const scenix::SharedRef<AssetMgrBase> assets = LaunchMgr::Ins->AssetMgr;
  // The manifest is loaded once, by whichever scene needs it first.
  if (!assets->manifest) co_await assets->LoadManifestAsync();
  const AssetMgrBase::Bundle bundle =
      co_await assets->LoadAssetBundleWithDepensAsync(assetBundleName);
  if (!bundle) {
    Log::LogError("can not load scene:" + assetBundleName);
    co_return;
  }
  if (levelName.empty() && !bundle->GetScenePaths().empty()) {
    levelName = bundle->GetScenePaths().front();
  }
  if (levelName.empty()) {
    Log::LogError("can not load scene:" + assetBundleName + ", levelName is null");
    co_return;
  }
  Log::LogWarning("load scene start: " + assetBundleName + ", " + levelName);
  const scenix::SharedRef<SceneLoad> load = Scenes::LoadAsync(
      levelName, isAdditive ? scenix::SceneMode::Additive : scenix::SceneMode::Single);
  if (!load) co_return;
  co_await LaunchMgr::Ins->Run(WaitFor(load));
  Log::LogWarning("load scene finish: " + assetBundleName + ", " + levelName);
}

namespace {

const bool kTypes =
    scenix::RegisterEnum<SceneType, SceneType::None, SceneType::Update, SceneType::Start1>();
const auto kSceneMgr = scenix::Register<SceneMgrBase>()
                           .NoHotfix()
                           .Field<&SceneMgrBase::currentScene>()
                           .Field<&SceneMgrBase::isQuickToComplete>()
                           .Field<&SceneMgrBase::asyncOp>()
                           .Method<&SceneMgrBase::LoadScene>()
                           .Method<&SceneMgrBase::LoadSceneAsync>();

}  // namespace

}  // namespace Launch
