/*
 * Steps the routines of all hosts from one list kept in start order. Start makes the first step
 * itself; Resume goes on with those whose wait is of the kind asked for and over, then drops the
 * ended ones. Stop empties a state, which marks its end, but only flags a routine that is inside
 * its step; Step then completes the stop.
 */
#include "engine/frame/routine_scheduler.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/frame/time.h"

namespace scenix {

struct RoutineState {
  Routine routine;  // empty after its end
  Ref<Object> host;
  bool stopped = false;
  bool isStepping = false;
  int frame = 0;     // in which the present wait began
  double begun = 0;  // game time at which it did
};

namespace {

std::vector<SharedRef<RoutineState>>& Running() {
  // Never freed, so no routine lets go of its things during static destruction.
  static auto& running = *new std::vector<SharedRef<RoutineState>>;
  return running;
}

}  // namespace

RoutineHandle RoutineScheduler::Start(const Ref<Object>& host, Routine routine) {
  auto state = std::make_shared<RoutineState>();
  state->routine = std::move(routine);
  state->host = host;
  Running().push_back(state);
  Step(*state);
  RoutineHandle handle;
  handle.state_ = std::move(state);
  return handle;
}

void RoutineScheduler::Resume(bool endOfFrame) {
  auto& running = Running();
  // Those that start meanwhile have made their step already.
  for (size_t i = 0, count = running.size(); i < std::min(count, running.size()); ++i) {
    // A copy, as a step may start routines and so move the list's elements.
    const SharedRef<RoutineState> state = running[i];
    if (!state->routine || state->isStepping) continue;
    const Wait* wait = state->routine.frame_.promise().wait;
    if (wait->IsForEndOfFrame() != endOfFrame) continue;
    // A wait begun in this frame isn't asked yet. The end-of-frame pass makes no such test, so
    // EndOfFrame can end in the frame it began in.
    if (endOfFrame || state->frame != Time::FrameCount()) Step(*state, wait);
  }
  std::erase_if(running, [](const auto& state) { return !state->routine; });
}

void RoutineScheduler::Step(RoutineState& state, const Wait* wait) {
  // Stays false when an error leaves the step, so a failed routine is stopped below.
  bool goesOn = false;
  state.isStepping = true;
  Guard(
      [&] {
        goesOn = wait != nullptr && !wait->IsOver(state.begun);
        if (goesOn) return;
        goesOn = state.routine.Step();
        state.frame = Time::FrameCount();
        state.begun = Time::Now();
      },
      state.host.Get());
  state.isStepping = false;
  if (!goesOn || state.stopped) Stop(state);
}

void RoutineScheduler::Stop(RoutineState& state) {
  state.stopped = true;
  // Letting go of what the routine holds may call anything, this function included.
  if (!state.isStepping) const Routine ended = std::move(state.routine);
}

void RoutineScheduler::StopAll(const Object& host) {
  auto& running = Running();
  for (size_t i = 0; i < running.size(); ++i) {
    const SharedRef<RoutineState> state = running[i];
    if (state->host == Ref<Object>(&host)) Stop(*state);
  }
}

void RoutineScheduler::Clear() {
  // The list is emptied first; a routine started by a release goes into the new one and stays.
  for (const auto& state : std::exchange(Running(), {})) Stop(*state);
}

bool RoutineHandle::IsRunning() const noexcept {
  return state_ != nullptr && !state_->stopped;
}

void RoutineHandle::Stop() const {
  if (state_ != nullptr) RoutineScheduler::Stop(*state_);
}

}  // namespace scenix
