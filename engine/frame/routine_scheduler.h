#pragma once

#include "engine/frame/routine.h"

namespace scenix {

// Runs the routines of all hosts, in the order of their starts. A host is whatever object the
// routine ends with. Starting, stopping and ending hosts is safe from inside a routine.
class RoutineScheduler {
 public:
  static RoutineHandle Start(const Ref<Object>& host, Routine routine);
  static void StopAll(const Object& host);
  static void Clear();

 private:
  friend class FrameLoop;
  friend class RoutineHandle;
  static void Resume(bool endOfFrame);
  // Goes on with a routine once `wait` is over; null: at once.
  static void Step(RoutineState& state, const Wait* wait = nullptr);
  static void Stop(RoutineState& state);
};

}  // namespace scenix
