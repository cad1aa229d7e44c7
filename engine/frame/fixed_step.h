#pragma once

namespace scenix {

// Lets FrameLoop::Run play the game by a clock of its own: every frame counts as the same number of
// seconds on all clocks, however long it really takes, and the next one follows without regard to
// the target rate. A game then goes the same way on a fast machine and on a busy one. Main thread.
class FixedStep {
 public:
  // No frame really takes less. With a step up to this the clocks never outrun the real one, so
  // that no time-out passes early for a thread or a server.
  static constexpr double kShortestFrame = 0.00025;

  // From the next frame on. 0, as at start: frames take the time that they take.
  static double GetSeconds() noexcept;
  static void SetSeconds(double seconds);  // throws Error for what is no length of a frame
};

}  // namespace scenix
