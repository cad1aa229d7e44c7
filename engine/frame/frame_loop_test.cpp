/*
 * Checks the order of a frame, its physics steps, the dispatcher, quitting and the clocks. A
 * Ticker component, the entered steps and the posted actions all write to one list of notes; the
 * fixture's Step runs a frame and hands over what was written, leaving the list empty. The fixture
 * resets the loop before and after each test and sets the clock to manual, so that game time
 * follows from the seconds passed in.
 */
#include "engine/frame/frame_loop.h"

#include <algorithm>
#include <csignal>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

using testing::ElementsAre;
using Phase = FrameLoop::Phase;

std::vector<std::string> notes;

class Ticker : public Component {
 public:
  void Start() override {
    notes.push_back("Start");
    StartRoutine(Run());
  }
  void FixedUpdate() override { notes.push_back("FixedUpdate"); }
  void Update() override { notes.push_back("Update"); }
  void LateUpdate() override { notes.push_back("LateUpdate"); }
  void OnDestroy() override { notes.push_back("OnDestroy"); }
  void OnApplicationPause(bool paused) override { notes.push_back(paused ? "paused" : "resumed"); }
  void OnApplicationFocus(bool focused) override { notes.push_back(focused ? "focused" : "left"); }
  void OnApplicationQuit() override { notes.push_back("quit"); }

 private:
  // Has no end of its own and goes with its component. Started in Start, it first gets past
  // NextFrame one frame later, which is why a component's first frame shows no routine note.
  Routine Run() {
    while (true) {
      co_await NextFrame();
      notes.push_back("routine");
      co_await EndOfFrame();
      notes.push_back("end of frame");
    }
  }
};
const auto kTicker = Register<Ticker, Component>();

class FrameLoopTest : public testing::Test {
 protected:
  void SetUp() override {
    FrameLoop::Reset();  // other tests step frames, and may leave a part of a physics step
    notes.clear();
    Time::SetManual(true);
  }
  void TearDown() override { FrameLoop::Reset(); }

  static std::vector<std::string> Step(double seconds) {
    FrameLoop::Step(seconds);
    return std::exchange(notes, {});
  }
};

TEST_F(FrameLoopTest, RunsAFrameInItsOrder) {
  // With the flag off again at the end, the steps that stay behind write nothing into the notes of
  // later tests.
  static bool isNoting = false;  // steps stay for good
  const struct {
    Phase phase;
    const char* name;
  } phases[] = {{Phase::Drawing, "drawing"},     {Phase::Input, "input"},
                {Phase::Animation, "animation"}, {Phase::Physics, "physics"},
                {Phase::AfterUpdate, "after"},   {Phase::EntitySimulation, "simulation"},
                {Phase::SceneChange, "scenes"}};
  // Entered out of order on purpose: the phase, not the order of entering, has to decide when each
  // runs.
  for (const auto& [phase, name] : phases) {
    // Copies just the pointer. The array ends with the test, but the string literals it points to
    // last as long as the steps.
    FrameLoop::AddStep(phase, [name = name] {
      if (isNoting) notes.push_back(name);
    });
  }
  const auto object = SceneObject::Create("a");
  object->AddComponent<Ticker>();
  // A millisecond is shorter than a physics step, so neither FixedUpdate nor physics appears.
  EXPECT_THAT(Step(0.001), ElementsAre("Start", "Update", "LateUpdate"));
  Dispatcher::Post([&] {
    notes.push_back("action");
    // Only marks the object: it still gets its LateUpdate and end of frame, and OnDestroy comes
    // just before the scene change.
    Destroy(object);
  });
  isNoting = true;
  EXPECT_THAT(Step(0.02), ElementsAre("input", "FixedUpdate", "physics", "Update", "after",
                                      "routine", "action", "simulation", "animation", "LateUpdate",
                                      "drawing", "end of frame", "OnDestroy", "scenes"));
  isNoting = false;
}

TEST_F(FrameLoopTest, StepsPhysicsByGameTime) {
  SceneObject::Create("a")->AddComponent<Ticker>();
  const auto steps = [](double seconds) {
    const auto called = Step(seconds);
    return std::count(called.begin(), called.end(), "FixedUpdate");
  };
  // A physics step is 0.02 s here. The calls build on each other, as what one frame leaves over
  // counts in the next.
  EXPECT_EQ(steps(0.02), 1);
  EXPECT_EQ(steps(0.1), 5);
  EXPECT_EQ(steps(0.015), 0);
  // 0.015 and 0.015 make 0.03: one step, with 0.01 left over.
  EXPECT_EQ(steps(0.015), 1);
  Time::SetScale(0);
  EXPECT_EQ(steps(1), 0);
  Time::SetScale(2);
  // At scale 2 the frame adds 0.04 to the 0.01 left over, which is enough for two steps.
  EXPECT_EQ(steps(0.02), 2);
  EXPECT_EQ(steps(60), 16);  // a long pause isn't made up for
  // No game time is added, so any step here would come from a backlog kept from the long frame.
  EXPECT_EQ(steps(0), 0);
}

TEST_F(FrameLoopTest, RunsOneActionAFrameFromAnyThread) {
  LogRecorder log;
  EXPECT_TRUE(Dispatcher::IsMainThread());
  std::thread([] {
    EXPECT_FALSE(Dispatcher::IsMainThread());
    Dispatcher::Post([] { notes.push_back("1"); });
    Dispatcher::Post([] { throw Error("2"); });
    // The inner action goes to the back of the queue while the third one runs. It therefore needs
    // a frame of its own, the fourth, and the third leaves no note.
    Dispatcher::Post([] { Dispatcher::Post([] { notes.push_back("4"); }); });
  }).join();
  EXPECT_THAT(Step(0.01), ElementsAre("1"));
  EXPECT_THAT(Step(0.01), ElementsAre());
  EXPECT_THAT(log.Take(), ElementsAre("Exception: 2"));
  EXPECT_THAT(Step(0.01), ElementsAre());
  EXPECT_THAT(Step(0.01), ElementsAre("4"));
}

// The parameter lives in the coroutine's own frame, so what it holds is let go when the routine is
// ended, not when this call returns.
Routine HoldForEver([[maybe_unused]] SharedRef<void> held) {
  for (;;) co_await NextFrame();
}

TEST_F(FrameLoopTest, ClearDropsActionsAndRoutinesThatPostAtTheirEnd) {
  const auto posting = [] {
    // A shared pointer made with a deleter calls it when the last reference goes, even though the
    // pointer is null. This makes a post happen exactly when its holder is destroyed.
    return SharedRef<void>(
        nullptr, [](void*) { Dispatcher::Post([] { notes.push_back("posted at the end"); }); });
  };
  Dispatcher::StartRoutine(HoldForEver(posting()));
  Dispatcher::Post([held = posting()] { notes.push_back("dropped"); });
  Dispatcher::Clear();
  // Two holders post, but one note appears. Clear ends the routine first, so its post is still
  // dropped with the queue; the dropped action is let go after the lock is released, and its post
  // stays for the next frame.
  EXPECT_THAT(Step(0.01), ElementsAre("posted at the end"));
  EXPECT_THAT(Step(0.01), ElementsAre());
}

TEST_F(FrameLoopTest, EndsCleanlyOnASignal) {
  SceneObject::Create("a")->AddComponent<Ticker>();
  // Keeps the waits between frames to about a millisecond.
  FrameLoop::SetTargetRate(1000);
  // Raised inside a frame, when Run has its handler in place; the signal sets the quit flag, and
  // Run stops after that frame.
  Dispatcher::Post([] { std::raise(SIGTERM); });
  FrameLoop::Run();
  EXPECT_TRUE(FrameLoop::IsQuitting());
  EXPECT_EQ(notes.back(), "quit");
  notes.clear();
  FrameLoop::Reset();
  EXPECT_THAT(notes, ElementsAre("OnDestroy"));
  EXPECT_FALSE(FrameLoop::IsQuitting());
}

TEST_F(FrameLoopTest, TellsComponentsWhatThePhoneSays) {
  const auto object = SceneObject::Create("a");
  object->AddComponent<Ticker>()->SetEnabled(false);
  FrameLoop::SetPaused(true);
  FrameLoop::SetFocused(false);
  object->SetActive(false);
  FrameLoop::SetPaused(false);
  // A disabled component is still told, but one on an inactive object isn't, so there is no
  // "resumed".
  EXPECT_THAT(notes, ElementsAre("paused", "left"));
}

TEST_F(FrameLoopTest, RefusesToBeSteppedFromInside) {
  LogRecorder log;
  Dispatcher::Post([] { FrameLoop::Step(1); });
  Step(0.01);
  // The dispatcher's Guard catches the error, so the outer frame goes on to its end. Otherwise the
  // loop would still count as inside a frame, and the Reset in TearDown would throw.
  EXPECT_THAT(log.Take(), ElementsAre("Exception: a frame can't be stepped from inside a frame"));
}

TEST_F(FrameLoopTest, KeepsItsClocksApart) {
  const double start = Time::SinceStartup();
  const int64_t ticks = Time::UtcTicks();
  const int frames = Time::FrameCount();
  Time::SetScale(0.5f);
  Step(2);
  // Moves the real clocks without a frame: SinceStartup and UtcTicks see 2.25 s, while Now and
  // UnscaledNow stay where Step put them.
  Time::Advance(0.25);
  EXPECT_FLOAT_EQ(Time::Now(), 1);
  EXPECT_FLOAT_EQ(Time::Delta(), 1);
  EXPECT_FLOAT_EQ(Time::UnscaledDelta(), 2);
  EXPECT_NEAR(Time::UnscaledNow(), start + 2, 1e-4);
  EXPECT_NEAR(Time::SinceStartup(), start + 2.25, 1e-6);
  // A tick is 100 ns, so 2.25 s are 22.5 million of them.
  EXPECT_EQ(Time::UtcTicks() - ticks, 22'500'000);
  EXPECT_EQ(Time::FrameCount(), frames + 1);
}

TEST(Time, WritesLocalTimeByAPicture) {
  const std::time_t now = Time::UnixSeconds();
  // Stops the clock so that the text and the ticks are taken at the same instant.
  Time::SetManual(true);
  const std::string text = Time::LocalTimeText("yyyy-MM-dd.HH-mm-ss-ff");
  const int64_t ticks = Time::UtcTicks();
  Time::SetManual(false);
  char expected[32];
  const std::time_t seconds = (ticks - 621'355'968'000'000'000) / 10'000'000;
  std::strftime(expected, sizeof expected, "%Y-%m-%d.%H-%M-%S-", std::localtime(&seconds));
  // The last two digits are hundredths of a second: a fraction of 1,234,567 ticks gives 12.
  EXPECT_EQ(text, fmt::format("{}{:02}", expected, ticks / 100'000 % 100));
  EXPECT_LE(seconds - now, 1);
}

}  // namespace
}  // namespace scenix
