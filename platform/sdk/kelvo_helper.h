#pragma once

#include <vector>

#include "engine/base/delegate.h"
#include "engine/scene/component.h"

namespace Kelvo {

// Brings the SDK's answers from Java's threads to the main thread. Unlike the engine's dispatcher
// it runs all that waits in one frame, in order; what is queued meanwhile waits for the next.
class KelvoHelper : public scenix::Component {
 public:
  using Action = scenix::Delegate<void()>;

  // Makes the component unless there is one. It outlives scenes. Main thread.
  static void CreateObject();
  // Any thread. Without the component the action is dropped. One that fails is logged.
  static void RunOnGameThread(const Action& action);

  void Awake() override;
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  std::vector<Action> localTasks_;
};

}  // namespace Kelvo
