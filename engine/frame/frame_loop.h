#pragma once

#include <cstdint>
#include <functional>

#include "engine/base/event.h"

namespace scenix {

// Runs the client frame by frame, in the order of Phase. There is one for the process. Main thread
// only.
class FrameLoop {
 public:
  // One whole frame that took `seconds` of real time. Not from inside a frame.
  static void Step(double seconds);

  // Frames at the target rate until Quit, SIGINT or SIGTERM, or until `frames` have run (0: no
  // limit). Then raises Quitting, so that the running game can store what it must.
  static void Run(int64_t frames = 0);
  static void Quit() noexcept;  // any thread, also from a signal handler
  static bool IsQuitting() noexcept;
  static bool HasEnded() noexcept;  // Run is over, or raises Quitting; until Reset

  // Frames a second; -1, as at start: the platform's own, 30.
  static int GetTargetRate() noexcept;
  static void SetTargetRate(int framesPerSecond) noexcept;

  // What the phone tells the running game. Each reaches all components and listeners before it
  // returns; an error in one of them is logged.
  static void SetPaused(bool paused);
  static void SetFocused(bool focused);
  static Event<bool>& Paused();
  static Event<bool>& Focused();
  static Event<>& Quitting();

  // The places in the frame that other engine parts run in, in the order of the frame.
  enum class Phase {
    Input,
    EntityInitialisation,
    Start,        // of components that are new
    FixedUpdate,  // this and the next once for each physics step; none at time scale 0
    Physics,
    Update,
    AfterUpdate,  // what is completed here resumes its routines in the same frame
    // then routines, and one action of the dispatcher
    EntitySimulation,
    Animation,  // directors and animators
    LateUpdate,
    EntityPresentation,
    Drawing,  // layout, then pictures
    // then end-of-frame waits, and the destruction of marked objects
    SceneChange,
    Reset,  // not in a frame: called by Reset(), before it ends the objects that are left
    Count
  };
  // Parts enter themselves once, at their first use, and are called in the order of entering.
  static void AddStep(Phase phase, std::function<void()> step);

  // Ends every object, routine and queued action, for a test or the end of the process.
  static void Reset();
};

}  // namespace scenix
