/*
 * Checks stepping, waiting, stopping and failing of routines by the texts they note. Routines and
 * the Held objects inside them append to one global list, so an expected list also fixes when
 * things are released. The fixture's Step runs one frame, of 0.1 s by default, and hands over what
 * was noted since the list was last emptied.
 */
#include "engine/frame/routine.h"

#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

using testing::ElementsAre;

std::vector<std::string> steps;
void Note(std::string text) {
  steps.push_back(std::move(text));
}

// Notes when it is let go.
struct Held {
  explicit Held(std::string name) : name(std::move(name)) {}
  Held(const Held&) = delete;
  ~Held() { Note(name + " released"); }
  std::string name;
};

class Host : public Component {
 public:
  Routine Count(int steps) {
    for (int i = 1; i <= steps; ++i) {
      Note(std::to_string(i));
      co_await NextFrame();
    }
    Note("end");
  }
  Routine CountInner(int steps) {
    // Lives in the coroutine's frame, so its note tells when the routine is let go, at its end or
    // by a stop.
    const Held held("outer");
    co_await Count(steps);
    Note("after");
  }
  Routine Fail() {
    co_await NextFrame();
    throw Error("failed");
  }
  Routine WaitForFailure() {
    const Held held("waiting");
    co_await Fail();
    Note("unreachable");
  }
  static Routine Nothing() { co_return; }
  static Routine AwaitNothing(int times) {
    for (int i = 0; i < times; ++i) co_await Nothing();
    Note("end");
  }
  Routine StopFromInside(bool all) {
    const Held held("own");
    co_await NextFrame();
    // From inside, a stop only marks the routine; it runs on to its next co_await and is released
    // there.
    all ? StopAllRoutines() : own.Stop();
    Note("still here");
    co_await NextFrame();
    Note("unreachable");
  }
  Routine CountAfterALongWait() {
    co_await Seconds(1000);
    co_await Count(2);
  }
  Routine ReadField() {
    co_await NextFrame();
    Note(field);
  }

  std::string field = "field";
  RoutineHandle own;
};
const auto kHost = Register<Host, Component>();

class RoutineTest : public testing::Test {
 protected:
  void SetUp() override {
    steps.clear();
    Time::SetManual(true);
    object_ = SceneObject::Create("host");
    host_ = object_->AddComponent<Host>();
  }
  void TearDown() override { FrameLoop::Reset(); }

  std::vector<std::string> Step(double seconds = 0.1) {
    FrameLoop::Step(seconds);
    return std::exchange(steps, {});
  }

  Ref<SceneObject> object_;
  Ref<Host> host_;
};

TEST_F(RoutineTest, StepsOnceAFrameFromInsideItsStartOn) {
  const RoutineHandle handle = host_->StartRoutine(host_->CountInner(2));
  EXPECT_THAT(std::exchange(steps, {}), ElementsAre("1"));
  EXPECT_THAT(Step(), ElementsAre("2"));
  EXPECT_TRUE(handle.IsRunning());
  EXPECT_THAT(Step(), ElementsAre("end", "after", "outer released"));
  EXPECT_FALSE(handle.IsRunning());
  EXPECT_TRUE(handle);
}

TEST_F(RoutineTest, ThoseThatNeverWaitEndInsideTheStart) {
  // Enough to use up the stack if each inner routine were resumed on top of the last.
  EXPECT_FALSE(host_->StartRoutine(Host::AwaitNothing(100000)).IsRunning());
  EXPECT_THAT(steps, ElementsAre("end"));
}

struct Operation : AsyncOperation {
  bool IsDone() const override { return done; }
  bool done = false;
};
Routine WaitForAll(SharedRef<Operation> operation) {
  // 0.25 s take three frames of 0.1 s. One object serves both waits, as the time at which a wait
  // began is kept by the scheduler.
  const Seconds pause(0.25f);
  co_await pause;
  Note("0.3 s");
  co_await pause;
  Note("0.6 s");
  co_await EndOfFrame();
  Note("end of frame");
  co_await EndOfFrame();
  Note("end of next frame");
  // Until copies the lambda, but both share the Held, so its release is noted when the routine
  // ends and this variable goes.
  const auto owning = [held = std::make_shared<Held>("condition")] { return true; };
  co_await Until(owning);
  Note("at once");
  co_await operation;
  Note("operation");
}

TEST_F(RoutineTest, WaitsForWhatItIsTold) {
  const auto operation = std::make_shared<Operation>();
  host_->StartRoutine(WaitForAll(operation));
  EXPECT_THAT(Step(), ElementsAre());
  EXPECT_THAT(Step(), ElementsAre());
  EXPECT_THAT(Step(), ElementsAre("0.3 s"));
  // Game time stands still for this frame, so the second pause takes four frames and not three.
  Time::SetScale(0);
  EXPECT_THAT(Step(), ElementsAre());
  Time::SetScale(1);
  EXPECT_THAT(Step(), ElementsAre());
  EXPECT_THAT(Step(), ElementsAre());
  // The wait for the end of the frame began in this same frame and ends in it.
  EXPECT_THAT(Step(), ElementsAre("0.6 s", "end of frame"));
  EXPECT_THAT(Step(), ElementsAre("end of next frame", "at once"));
  EXPECT_THAT(Step(), ElementsAre());
  operation->done = true;
  EXPECT_THAT(Step(), ElementsAre("operation", "condition released"));
}

TEST_F(RoutineTest, EndsSilentlyWithItsHost) {
  const auto start = [&] {
    host_->StartRoutine(host_->CountInner(9));
    steps.clear();
  };
  start();
  object_->SetActive(false);
  EXPECT_THAT(std::exchange(steps, {}), ElementsAre("outer released"));
  object_->SetActive(true);
  EXPECT_THAT(Step(), ElementsAre());
  start();
  // Disabling doesn't stop a routine. Destroy does, but only after one more step in the next
  // frame.
  host_->SetEnabled(false);
  EXPECT_THAT(Step(), ElementsAre("2"));
  Destroy(host_);
  EXPECT_THAT(Step(), ElementsAre("3", "outer released"));
}

TEST_F(RoutineTest, CanStopItselfAndAllOfItsHostFromInside) {
  // own is set after the first step has returned, so the routine reads it a frame later.
  host_->own = host_->StartRoutine(host_->StopFromInside(false));
  EXPECT_THAT(Step(), ElementsAre("still here", "own released"));
  host_->StartRoutine(host_->CountInner(9));
  steps.clear();
  host_->StartRoutine(host_->StopFromInside(true));
  // CountInner started first and has made its step when the other stops all. Being at rest it is
  // released at once, the other only after its own step.
  EXPECT_THAT(Step(), ElementsAre("2", "outer released", "still here", "own released"));
  EXPECT_THAT(Step(), ElementsAre());
  host_->own.Stop();
}

TEST_F(RoutineTest, AnErrorEndsAllThatWaitAndIsLoggedOnce) {
  LogRecorder log;
  const RoutineHandle handle = host_->StartRoutine(host_->WaitForFailure());
  // The error unwinds the waiting routine, too, so its Held is released and the line after
  // co_await isn't reached.
  EXPECT_THAT(Step(), ElementsAre("waiting released"));
  EXPECT_FALSE(handle.IsRunning());
  Step();
  EXPECT_THAT(log.Take(), ElementsAre("Exception: failed (host)"));
}

TEST_F(RoutineTest, IsSteppedByHandWhateverItWaitsFor) {
  Routine routine = host_->CountAfterALongWait();
  EXPECT_THAT(steps, ElementsAre());
  // Three calls get past the start of the 1000 s wait, to 1 and to 2 without a frame passing; the
  // fourth runs to the end, and the fifth finds it ended.
  EXPECT_TRUE(routine.Step());
  EXPECT_TRUE(routine.Step());
  EXPECT_TRUE(routine.Step());
  EXPECT_FALSE(routine.Step());
  EXPECT_FALSE(routine.Step());
  EXPECT_THAT(steps, ElementsAre("1", "2", "end"));
  Routine failing = host_->Fail();
  EXPECT_TRUE(failing.Step());
  EXPECT_THROW(failing.Step(), Error);
}

TEST_F(RoutineTest, OnAnotherHostItOutlivesItsOwnObject) {
  const Ref<Host> other = SceneObject::Create("other")->AddComponent<Host>();
  // The method belongs to other, but host_ runs it. The promise keeps the fields of other readable
  // after its destruction.
  host_->StartRoutine(other->ReadField());
  DestroyImmediate(other);
  ObjectTable::EndFrame();
  EXPECT_THAT(Step(), ElementsAre("field"));
}

}  // namespace
}  // namespace scenix
