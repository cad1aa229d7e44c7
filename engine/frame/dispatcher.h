#pragma once

#include <functional>

#include "engine/frame/routine.h"

namespace scenix {

// Brings work from other threads to the main thread: exactly one queued action runs per frame, in
// the order of posting. It belongs to the frame loop and always exists, so that posting works
// before, during and after a restart. An error that leaves an action is logged.
//
// Don't send frequent results this way; 300 of them take 300 frames. Use a FrameQueue of your own.
class Dispatcher {
 public:
  static void Post(std::function<void()> action);  // any thread
  static void Clear();                             // drops what is queued
  static bool IsMainThread() noexcept;

  // Runs a routine that belongs to no component. Clear ends it. Main thread.
  static RoutineHandle StartRoutine(Routine routine);

 private:
  friend class FrameLoop;
  static void RunOne();
};

}  // namespace scenix
