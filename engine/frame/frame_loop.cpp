/*
 * Runs the frame as a fixed sequence of phases, each a list of functions that engine parts have
 * entered. Step walks the sequence once, with routines, one dispatcher action and the end of
 * marked objects in between; Run repeats Step at a pace until the quit flag or the frame count
 * stops it. The state is shared by the whole process, and the two atomic flags are the part of it
 * meant for other threads. Reset restores that state but keeps the entered steps.
 */
#include "engine/frame/frame_loop.h"

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <deque>
#include <thread>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/fixed_step.h"
#include "engine/frame/jobs.h"
#include "engine/frame/routine_scheduler.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

using Phase = FrameLoop::Phase;

constexpr int kPlatformRate = 30;
// A frame that took longer than this many physics steps doesn't make up for the rest.
constexpr int kMostPhysicsSteps = 16;

std::atomic<bool> quitting{false};
// A handler can interrupt the very thread that is using the flag; with a lock inside the atomic it
// could then wait for itself.
static_assert(std::atomic<bool>::is_always_lock_free, "Quit is called from signal handlers");
std::atomic<bool> ended{false};
int target_rate = -1;
double physics_backlog = 0;  // game time that no physics step has covered yet
bool inside_frame = false;

// Deques: a step may enter another one while it runs.
std::deque<std::function<void()>>& StepsOf(Phase phase) {
  // Made at first use, so that static objects of other source files can enter steps whatever the
  // order of their initialisation.
  static std::array<std::deque<std::function<void()>>, static_cast<size_t>(Phase::Count)> steps;
  return steps[static_cast<size_t>(phase)];
}

void RunPhase(Phase phase) {
  const auto& steps = StepsOf(phase);
  // The size is read each round, so a step entered during the phase still runs in it. Adding at
  // the end of a deque leaves the running function where it is. Each step has its own Guard, so an
  // error in one doesn't skip the rest.
  for (size_t i = 0; i < steps.size(); ++i) Guard(steps[i]);
}

void RunPhysics() {
  const double step = Time::FixedDelta();
  // The remainder carries over: with a step of 0.02, two frames of 0.015 give no step and then
  // one, and leave 0.01.
  physics_backlog += Time::Delta();
  for (int i = 0; i < kMostPhysicsSteps && physics_backlog >= step; ++i) {
    physics_backlog -= step;
    RunPhase(Phase::FixedUpdate);
    RunPhase(Phase::Physics);
  }
  // Reached with a full step left only after the most steps have run. Keeping that backlog would
  // make the following frames run the most steps too.
  if (physics_backlog >= step) physics_backlog = 0;
}

// Turns the signals that ask a process to end into Quit for as long as it lives. A second one ends
// the process at once.
class QuitSignals {
 public:
  QuitSignals() {
    struct sigaction action = {};
    action.sa_handler = [](int) { FrameLoop::Quit(); };
    // Once a signal has been caught, the system's default handling for it is back, so a second one
    // of its kind ends even a loop that hangs.
    action.sa_flags = SA_RESETHAND;
    sigaction(SIGINT, &action, &interrupt_);
    sigaction(SIGTERM, &action, &terminate_);
  }
  ~QuitSignals() {
    sigaction(SIGINT, &interrupt_, nullptr);
    sigaction(SIGTERM, &terminate_, nullptr);
  }

 private:
  struct sigaction interrupt_, terminate_;
};

}  // namespace

void FrameLoop::Step(double seconds) {
  if (inside_frame) throw Error("a frame can't be stepped from inside a frame");
  inside_frame = true;
  Time::BeginFrame(seconds);
  RunPhase(Phase::Input);
  RunPhase(Phase::EntityInitialisation);
  RunPhase(Phase::Start);
  RunPhysics();
  RunPhase(Phase::Update);
  RunPhase(Phase::AfterUpdate);
  // Resumes what waits for the next frame; the call with true below resumes what waits for the end
  // of this one.
  RoutineScheduler::Resume(false);
  Dispatcher::RunOne();
  RunPhase(Phase::EntitySimulation);
  RunPhase(Phase::Animation);
  RunPhase(Phase::LateUpdate);
  RunPhase(Phase::EntityPresentation);
  RunPhase(Phase::Drawing);
  RoutineScheduler::Resume(true);
  ObjectTable::EndFrame();
  RunPhase(Phase::SceneChange);
  inside_frame = false;
}

void FrameLoop::Run(int64_t frames) {
  using Clock = std::chrono::steady_clock;
  const QuitSignals signals;
  ended = false;
  // Worked out anew for each frame, so a new rate or fixed step counts from the next one. A rate
  // of 0 or less means the platform's.
  const auto period = [] {
    const int rate = target_rate > 0 ? target_rate : kPlatformRate;
    const double seconds = FixedStep::GetSeconds() > 0 ? FixedStep::kShortestFrame : 1.0 / rate;
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
  };
  // One period back, so the first frame starts without a wait and is given a plausible length,
  // about 33 ms at 30 frames a second.
  auto begun = Clock::now() - period();
  bool wasFixed = false;
  // The flag is looked at between frames only: a frame that asks to quit is still finished. If it
  // is already set, no frame runs, but Quitting is raised all the same.
  for (int64_t i = 0; !quitting && (frames == 0 || i < frames); ++i) {
    // Counts from when the last frame really began, so after a slow frame the next starts at once
    // and no burst of short ones follows.
    std::this_thread::sleep_until(begun + period());
    const auto now = Clock::now();
    const double spent = std::chrono::duration<double>(now - std::exchange(begun, now)).count();
    const bool isFixed = FixedStep::GetSeconds() > 0;
    if (isFixed != std::exchange(wasFixed, isFixed)) Time::SetManual(isFixed);
    Step(isFixed ? FixedStep::GetSeconds() : spent);
  }
  // Set before the event, so that its listeners already see HasEnded.
  ended = true;
  RaiseGuarded(Quitting());
}

void FrameLoop::Quit() noexcept {
  quitting = true;
}
bool FrameLoop::IsQuitting() noexcept {
  return quitting;
}
bool FrameLoop::HasEnded() noexcept {
  return ended;
}

int FrameLoop::GetTargetRate() noexcept {
  return target_rate;
}
void FrameLoop::SetTargetRate(int framesPerSecond) noexcept {
  target_rate = framesPerSecond;
}

void FrameLoop::SetPaused(bool paused) {
  RaiseGuarded(Paused(), paused);
}
void FrameLoop::SetFocused(bool focused) {
  RaiseGuarded(Focused(), focused);
}

Event<bool>& FrameLoop::Paused() {
  static Event<bool> event;
  return event;
}
Event<bool>& FrameLoop::Focused() {
  static Event<bool> event;
  return event;
}
Event<>& FrameLoop::Quitting() {
  static Event<> event;
  return event;
}

void FrameLoop::AddStep(Phase phase, std::function<void()> step) {
  StepsOf(phase).push_back(std::move(step));
}

void FrameLoop::Reset() {
  if (inside_frame) throw Error("the frame loop can't be reset from inside a frame");
  RoutineScheduler::Clear();
  Jobs::CompleteAll();  // they may work on what the objects hold
  RunPhase(Phase::Reset);
  // The end of an object may make others.
  for (int round = 0; round < 10 && ObjectTable::LivingCount() > 0; ++round) {
    // An object's end may make new ones, hence the repeated rounds; their limit keeps objects that
    // always make others from holding up the reset forever.
    for (Object* object : ObjectTable::Living()) DestroyImmediate(object);
  }
  ObjectTable::EndFrame();
  // After the objects, since their end may have posted actions.
  Dispatcher::Clear();
  Time::Reset();
  physics_backlog = 0;
  target_rate = -1;
  FixedStep::SetSeconds(0);
  quitting = ended = false;
}

const auto kFrameLoop =
    Register<FrameLoop>()
        .Property<&FrameLoop::GetTargetRate, &FrameLoop::SetTargetRate>("targetRate")
        .Method<&FrameLoop::SetPaused>()
        .Method<&FrameLoop::Quit>();

}  // namespace scenix
