#pragma once

#include <cstdint>
#include <functional>

namespace scenix {

// Runs the client frame by frame, in this order:
//   1 input   2 entity groups: initialisation   3 physics steps (none at time scale 0)
//   4 Update by rank   5 routines   6 one dispatcher action   7 entity groups: simulation
//   8 directors and animators   9 LateUpdate by rank   10 entity groups: presentation
//   11 layout and drawing   12 end-of-frame waits   13 destruction point, then scene changes
//
// There is one for the process. Main thread only.
class FrameLoop {
 public:
  // One whole frame that took `seconds` of real time.
  static void Step(double seconds);

  // Frames at the target rate until Quit, a signal, or `frames` have run (0: no limit).
  static void Run(int64_t frames = 0);
  static void Quit() noexcept;  // any thread, also from a signal handler
  static bool IsQuitting() noexcept;

  static int GetTargetRate() noexcept;
  static void SetTargetRate(int framesPerSecond) noexcept;  // -1: the platform's own, 30

  // What the phone tells the running game; each reaches all components before it returns.
  static void SetPaused(bool paused);
  static void SetFocused(bool focused);

  // The places in the frame that other engine parts run in; they enter themselves once, at their
  // first use, and are called in order of entering.
  enum class Phase {
    Input,
    EntityInitialisation,
    Physics,
    AfterUpdate,
    EntitySimulation,
    Animation,
    EntityPresentation,
    Drawing,
    Count
  };
  static void AddStep(Phase phase, std::function<void()> step);

  // Ends every object, routine and queued action, for a test or the end of the process.
  static void Reset();
};

}  // namespace scenix
