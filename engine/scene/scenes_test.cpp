/*
 * Checks when scenes come and go, by the order of calls that their objects report. Each source has
 * one object with a Reporter, which writes its callbacks to sceneCalls; Step runs a single frame
 * and takes what was written. The tests cover the order of loads, held and abandoned loads,
 * starting over, kept objects and damaged scenes. The sources are added again for each test, since
 * the reset after it forgets them.
 */
#include "engine/scene/scenes.h"

#include <utility>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::vector<std::string> sceneCalls;

// `text` is registered so that a scene's text can set it and the reports can be told apart.
// `stopsTime` isn't, and is set from code.
class Reporter : public Component {
 public:
  void Awake() override { sceneCalls.push_back("Awake " + text); }
  void Start() override { sceneCalls.push_back("Start " + text); }
  void OnDestroy() override {
    sceneCalls.push_back("OnDestroy " + text);
    if (stopsTime) Time::SetScale(0);
  }
  std::string text;
  bool stopsTime = false;
};
const auto kReporter = Register<Reporter, Component>().Field<&Reporter::text>();

// `text` goes into the JSON as it is, so it must not hold quotes or backslashes.
std::string SceneWith(const std::string& text) {
  return R"({"objects": [{"name": "root", "components": [
      {"class": "Reporter", "fields": {"text": ")" +
         text + R"("}}]}]})";
}

class ScenesTest : public testing::Test {
 protected:
  void SetUp() override {
    sceneCalls.clear();
    // The order gives the build indices: first is 0 and second is 1.
    Scenes::AddSource("scenes/first.scene", SceneWith("1"));
    Scenes::AddSource("scenes/second.scene", SceneWith("2"));
  }
  void TearDown() override { FrameLoop::Reset(); }

  // Empties the list as it returns it, so each check sees the calls since the last one.
  static std::vector<std::string> Step() {
    FrameLoop::Step(0.01);
    return std::exchange(sceneCalls, {});
  }
};

TEST_F(ScenesTest, LoadsTakeEffectBetweenFramesInOrder) {
  const auto first = Scenes::LoadAsync(0);
  const auto second = Scenes::LoadAsync("second", SceneMode::Additive);
  EXPECT_FALSE(first->IsDone());
  // Both loads come in the same step. Start follows in the next frame, because the scenes change
  // after the present frame's Start calls.
  EXPECT_THAT(Step(), ElementsAre("Awake 1", "Awake 2"));
  EXPECT_TRUE(second->IsDone());
  // The second load was Additive and went in behind the first, which stays the active one.
  EXPECT_EQ(Scenes::GetActiveSceneName(), "first");
  EXPECT_EQ(Scenes::GetRoots().size(), 2u);
  EXPECT_THAT(Step(), ElementsAre("Start 1", "Start 2"));
  Scenes::LoadAsync("scenes/first.scene");
  EXPECT_THAT(Step(), ElementsAre("OnDestroy 1", "OnDestroy 2", "Awake 1"));
}

TEST_F(ScenesTest, HeldActivationStopsAtNineTenths) {
  const auto held = Scenes::LoadAsync("first");
  held->SetActivationAllowed(false);
  const auto next = Scenes::LoadAsync("second");
  // The scene's objects exist already, but progress moves only when the frame loop reaches the
  // load.
  EXPECT_EQ(held->GetProgress(), 0);
  for (int i = 0; i < 3; ++i) EXPECT_THAT(Step(), ElementsAre());
  EXPECT_EQ(held->GetProgress(), 0.9f);
  EXPECT_FALSE(held->IsDone());
  held->SetActivationAllowed(true);
  // Once allowed, both loads come in one step. The second is a Single one, so the first scene's
  // object ends before it ever had its Start.
  EXPECT_THAT(Step(), ElementsAre("Awake 1", "OnDestroy 1", "Awake 2"));
  EXPECT_EQ(held->GetProgress(), 1);
  EXPECT_TRUE(next->IsDone());
}

TEST_F(ScenesTest, AHeldLoadThatNobodyCanAllowIsGivenUp) {
  LogRecorder log;
  // The returned reference is gone at the end of this statement, so the queue alone holds the load
  // and nobody can allow it any more.
  Scenes::LoadAsync("first")->SetActivationAllowed(false);
  Scenes::LoadAsync("second");
  EXPECT_THAT(Step(), ElementsAre("Awake 2"));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("first was given up")));
}

TEST_F(ScenesTest, OnlyItsOwnScenesComeWhenAGameStartsOver) {
  const auto held = Scenes::LoadAsync("first");
  held->SetActivationAllowed(false);
  Step();
  // Two new starts in a row: the first gives up `held`, the second leaves "second" in the queue
  // and adds "first" behind it. Both then come, in that order.
  for (const char* own : {"second", "first"}) Scenes::StartOver([&] { Scenes::LoadAsync(own); });
  const auto late = Scenes::LoadAsync("second");
  EXPECT_TRUE(Scenes::IsStartingOver());
  EXPECT_THAT(Step(), ElementsAre("Awake 2", "OnDestroy 2", "Awake 1"));
  EXPECT_FALSE(Scenes::IsStartingOver());
  EXPECT_TRUE(held->IsDone() && late->IsDone());
  // Allowing a load that was given up does nothing, as it isn't in the queue any more. The frame
  // has just the Start of the present object.
  held->SetActivationAllowed(true);
  EXPECT_THAT(Step(), ElementsAre("Start 1"));
  Scenes::LoadAsync("second");
  EXPECT_THAT(Step(), ElementsAre("OnDestroy 1", "Awake 2"));
}

TEST_F(ScenesTest, TimeRunsAgainOnlyWhenAGameStartsOver) {
  const auto load = [] { Scenes::LoadAsync("first"); };
  // In each round the old object sets the scale to 0 as it ends. A plain load leaves it there. A
  // new start sets it to 1 afterwards. The second round begins with time stopped, which shows that
  // scenes change even then.
  for (const bool startsOver : {false, true, true}) {
    SceneObject::Create("old")->AddComponent<Reporter>()->stopsTime = true;
    startsOver ? Scenes::StartOver(load) : load();
    Step();
    EXPECT_EQ(Time::GetScale(), startsOver ? 1 : 0);
  }
}

TEST_F(ScenesTest, KeptObjectsSurviveAndAreListed) {
  const auto root = SceneObject::Create("kept");
  const auto child = SceneObject::Create("child");
  child->GetTransform()->SetParent(root->GetTransform());
  const auto lost = SceneObject::Create("lost");
  // Keeping a child keeps its whole tree, so the root is what gets listed.
  child->KeepAcrossScenes();
  EXPECT_THAT(Scenes::GetKeptRoots(), ElementsAre(root));
  EXPECT_THAT(Scenes::GetRoots(), ElementsAre(lost));
  Scenes::LoadAsync("first");
  Step();
  EXPECT_TRUE(child);
  EXPECT_FALSE(lost);
  EXPECT_EQ(SceneObject::Find("/kept/child"), child);
}

TEST_F(ScenesTest, WhatTheNewSceneMarksIsGoneBeforeItsFirstFrame) {
  std::string loaded;
  const Event<const std::string&, SceneMode>::Listener listener = [&](const std::string& name,
                                                                      SceneMode) {
    loaded = name;
    // Destroy only marks the object. The marks are worked off right after the scene came, so
    // OnDestroy follows in the same step and Start never runs.
    Destroy(SceneObject::Find("root"));
  };
  Scenes::SceneLoaded().Add(listener);
  Scenes::LoadAsync("first");
  EXPECT_THAT(Step(), ElementsAre("Awake 1", "OnDestroy 1"));
  // The listener refers to locals of this test and must not stay in the event after it.
  Scenes::SceneLoaded().Remove(listener);
  EXPECT_EQ(loaded, "first");
  EXPECT_THAT(Step(), ElementsAre());
}

TEST_F(ScenesTest, AMissingOrDamagedSceneLeavesThePresentOne) {
  LogRecorder log;
  // The first object is fine and the second has a number for a name, so the failure comes when one
  // object was made already. The count of living objects shows that this one was ended too.
  Scenes::AddSource("scenes/bad.scene", R"({"objects": [{"name": "a"}, {"name": 7}]})");
  const auto present = SceneObject::Create("present");
  const size_t living = ObjectTable::LivingCount();
  EXPECT_EQ(Scenes::LoadAsync("missing"), nullptr);
  // There are three sources now, with the indices 0 to 2. At the end the bad one is removed, and 2
  // is out of range as well.
  EXPECT_EQ(Scenes::LoadAsync(3), nullptr);
  EXPECT_EQ(Scenes::LoadAsync(-1), nullptr);
  EXPECT_EQ(Scenes::LoadAsync("bad"), nullptr);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("missing"), HasSubstr("3"), HasSubstr("-1"),
                                      HasSubstr("scenes/bad.scene")));
  Step();
  EXPECT_TRUE(present);
  EXPECT_EQ(ObjectTable::LivingCount(), living);
  Scenes::RemoveSource("scenes/bad.scene");
  EXPECT_EQ(Scenes::LoadAsync(2), nullptr);
}

}  // namespace
}  // namespace scenix
