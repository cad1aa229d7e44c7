#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/event.h"
#include "engine/frame/routine.h"
#include "engine/scene/stored.h"

namespace scenix {

enum class SceneMode { Single, Additive };

// A scene on its way in. With activation held, progress climbs to 0.9 and stays there until it is
// allowed, and later loads wait for it. A load is done only after the scene's objects were made.
// One is given up when it is held and its holders let it go, and by StartOver: it is done then, but
// its scene doesn't come.
class SceneLoad : public AsyncOperation {
 public:
  virtual float GetProgress() const = 0;
  virtual void SetActivationAllowed(bool allowed) = 0;
};

// The scenes of the running game. Loads take effect between frames, in the order of their requests;
// Single ends every object but the kept ones. Main thread.
class Scenes {
 public:
  // By name ("start1"), by path, or by build index. Null after one log line when there is no such
  // scene or it is damaged; the present scene then stays as it is.
  static SharedRef<SceneLoad> LoadAsync(std::string_view nameOrPath,
                                        SceneMode mode = SceneMode::Single);
  static SharedRef<SceneLoad> LoadAsync(int buildIndex, SceneMode mode = SceneMode::Single);

  // For a game that begins anew: runs `request`, which asks for its scenes. Until these have come,
  // no others do: what is on its way is given up, and so is what others ask for meanwhile. When
  // they come, time runs at its plain speed again.
  static void StartOver(const Delegate<void()>& request);
  static bool IsStartingOver();

  static std::string GetActiveSceneName();
  static float GetTimeSinceLoad();                  // scaled seconds since the active scene came
  static std::vector<Ref<SceneObject>> GetRoots();  // of the loaded scenes
  static std::vector<Ref<SceneObject>> GetKeptRoots();  // of the objects that survive scene changes

  // Makes scenes known by path: those of the package in build order, and those of loaded bundles.
  // A path that is known already gets the new text.
  static void AddSource(std::string path, std::string text, AssetResolver assets = {});
  static void RemoveSource(std::string_view path);

  // Raised when the loaded scenes have ended, before the objects of the next one run.
  static Event<>& ScenesEnded();
  // Raised after the creation callbacks of a scene's objects, with its name.
  static Event<const std::string&, SceneMode>& SceneLoaded();
};

}  // namespace scenix
