#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"

namespace global {

// Starts the game over inside the process, from the scene "update" on: static state is cleaned up,
// the objects that survive scene changes end, and they and the scene's are inactive until then. All
// bundles are unloaded. The script environment stays, and so do the listeners of MessageManager;
// the scripts' callback has to forget what they want to begin anew:
//
//   CS.GameReStart.Instance:ExecuteCallbacks(function() package.loaded.init = nil end)
//
// A step that fails is logged, and the next one follows. Main thread.
class GameReStart : public scenix::Component {
 public:
  using Action = scenix::Delegate<void()>;
  using KeepList = scenix::OrderedMap<std::string, bool>;

  // The root objects that survive a restart, by name. The launcher's always does.
  static inline const scenix::SharedRef<KeepList> ignoreBehvNameDic = std::make_shared<KeepList>();
  static inline bool p_openReStart_v1 = true;

  static scenix::Ref<GameReStart> Instance();  // made at the first use
  static void AddIgnoreBehvName(const std::string& name);

  // For the next restart only. They are called first, in the order of registering.
  void RegisterCallback(const Action& callback);
  void UnregisterCallback(const Action& callback);
  void UnregisterAllCallback();

  // The restart. `luacallback` comes inside the call; the scene changes at the end of the frame.
  // A call before the scene "update" has come joins the restart that is under way, and its callback
  // is called after that one's. If this asks again in its turn, nothing more is called.
  void ExecuteCallbacks(const Action& luacallback);
  // The same. `stopped` comes when the old game's scripts have had their say, before the clean-up;
  // it doesn't when this joins another restart.
  void StartOver(const Action& luacallback, const Action& stopped);

  // Its steps.
  static void ClearBehvScriptStaticData();
  scenix::Routine OnLoadAndClearData(Action luacallback);
  void ClearDontDestroyObj();
  void LoadScene(const std::string& name);

  void Awake() override;
  void OnDestroy() override;

 private:
  bool IsUnderWay() const;
  void CallJoined();

  static inline scenix::Ref<GameReStart> _instance;

  std::vector<Action> callbacks_;
  std::vector<Action> joined_;  // the callbacks of those who joined
  bool isCalling_ = false;      // steps of the restart that others take part in
  scenix::RoutineHandle restart_;
};

}  // namespace global
