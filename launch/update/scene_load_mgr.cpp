/*
 * Sends the scripts' scene requests to one of two loaders, chosen anew at each call by whether
 * LaunchMgr::Ins is set. With it, loading goes to the launcher's scene manager and unloading does
 * nothing; without it, both go to IOSystem.
 */
#include "launch/update/scene_load_mgr.h"

#include "assets/services/io_system.h"
#include "engine/object/register.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/scene_mgr.h"

namespace global {

using Druv::Script::IOSystem;
using Launch::LaunchMgr;

void SceneLoadMgr::LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                                  bool isAdditive, const scenix::Delegate<void()>& callback) {
  if (!LaunchMgr::Ins) {
    return IOSystem::LoadLevelAsync(assetBundleName, levelName, isAdditive, callback);
  }
  // Nothing waits for the detached task, so this returns before the scene is loaded and the
  // callback is the caller's way to learn of the end.
  Launch::Detach(
      LaunchMgr::Ins->SceneMgr->LoadSceneAsync(assetBundleName, levelName, isAdditive, callback));
}

void SceneLoadMgr::UnloadAssetBundle(const std::string& assetBundleName,
                                     bool unloadAllLoadedObjects) {
  if (!LaunchMgr::Ins) IOSystem::UnloadAssetBundle(assetBundleName, unloadAllLoadedObjects);
}

namespace {

const auto kScenes = scenix::Register<SceneLoadMgr>()
                         .Method<&SceneLoadMgr::LoadLevelAsync>()
                         .Method<&SceneLoadMgr::UnloadAssetBundle>();

}  // namespace

}  // namespace global
