/*
 * Runs each timer as a routine that looks at its clock once a frame and makes the call when the
 * time is due. Start keeps the routine's handle in the timer and in a shared list, through which
 * CancelAll reaches timers that nobody holds.
 */
#include "engine/frame/timer.h"

#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

std::vector<RoutineHandle> started;

Routine Run(float seconds, Delegate<void()> onComplete, bool isLooped, bool useRealTime) {
  const auto now = useRealTime ? &Time::SinceStartup : &Time::Now;
  do {
    const double due = now() + seconds;
    // Waits a frame before the first look, so a looped timer of zero seconds still lets the frame
    // go on.
    do co_await NextFrame();
    while (now() < due);
    if (onComplete) Guard(onComplete);
  } while (isLooped);
}

}  // namespace

SharedRef<Timer> Timer::Start(float seconds, Delegate<void()> onComplete, bool isLooped,
                              bool useRealTime) {
  // Ended routines are swept out only when the next push would have to grow the list.
  if (started.size() == started.capacity()) {
    std::erase_if(started, [](const RoutineHandle& routine) { return !routine.IsRunning(); });
  }
  auto timer = std::make_shared<Timer>();
  timer->routine_ =
      Dispatcher::StartRoutine(Run(seconds, std::move(onComplete), isLooped, useRealTime));
  started.push_back(timer->routine_);
  return timer;
}

void Timer::CancelAll() {
  for (const RoutineHandle& routine : std::exchange(started, {})) routine.Stop();
}

void Timer::Cancel() {
  routine_.Stop();
}

bool Timer::IsRunning() const noexcept {
  return routine_.IsRunning();
}

namespace {
const auto kTimer = Register<Timer>()
                        .Method<&Timer::Start>(false, false)
                        .Method<&Timer::CancelAll>()
                        .Method<&Timer::Cancel>()
                        .Property<&Timer::IsRunning>("isRunning");
}

}  // namespace scenix
