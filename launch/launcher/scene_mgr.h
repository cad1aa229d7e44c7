#pragma once

#include <memory>
#include <string>

#include "engine/scene/scenes.h"
#include "launch/launcher/launch_task.h"

namespace Launch {

// The values are the scenes' build indices; the launch scene has 0.
enum class SceneType : int32_t { None = 0, Update = 1, Start1 = 2 };

// The launcher's way from scene to scene. Main thread.
class SceneMgrBase {
 public:
  SceneType currentScene = SceneType::None;
  bool isQuickToComplete = false;                // a held scene is ready
  scenix::SharedRef<scenix::SceneLoad> asyncOp;  // that scene, for the launch screen to release

  // Does nothing for the scene that is the current one. With `isAsync` the scene is held back until
  // the launch screen's bar is full.
  Task<> LoadScene(SceneType sceneType, bool isAsync);
  // A scene out of one of the launcher's bundles; without a level's name its first one. The
  // callback comes once, also when the scene can't be had.
  Task<> LoadSceneAsync(std::string assetBundleName, std::string levelName, bool isAdditive,
                        scenix::Delegate<void()> callback);

 private:
  scenix::Routine WatchHeldScene(scenix::SharedRef<scenix::SceneLoad> load);
  Task<> LoadFromBundle(std::string assetBundleName, std::string levelName, bool isAdditive);
};

}  // namespace Launch
