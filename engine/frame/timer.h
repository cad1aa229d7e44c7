#pragma once

#include <memory>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"

namespace scenix {

// A call after some seconds, once or again and again. It belongs to no scene and runs on when
// nobody holds it. An error that leaves the call is logged. Main thread.
class Timer {
 public:
  // The seconds are of scaled game time, unless `useRealTime` is set.
  static SharedRef<Timer> Start(float seconds, Delegate<void()> onComplete, bool isLooped = false,
                                bool useRealTime = false);
  static void CancelAll();

  void Cancel();
  bool IsRunning() const noexcept;

 private:
  RoutineHandle routine_;
};

}  // namespace scenix
