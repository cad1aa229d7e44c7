/*
 * Checks the order of a component's callbacks, and that they may change the scene while they run.
 * The Noting component writes each callback to a shared list and then calls `react`, through which
 * a test throws or acts from inside it. Tests take the list after each action, so every
 * expectation covers only what that action caused. After each test the frame loop is reset and
 * nothing may be left alive.
 */
#include "engine/scene/component.h"

#include <functional>
#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

using testing::ElementsAre;

std::vector<std::string> calls;

// Notes its callbacks, and does what a test wants in one of them.
class Noting : public Component {
 public:
  Noting() { ++living; }
  // However the component came to its end, OnDisable must have answered its last OnEnable by now.
  ~Noting() override {
    --living;
    EXPECT_FALSE(runs_);
  }
  void Awake() override { Note("Awake"); }
  void OnEnable() override {
    // With the check in OnDisable this proves that the two strictly alternate, also when callbacks
    // nest.
    EXPECT_FALSE(std::exchange(runs_, true));
    Note("OnEnable");
  }
  void Start() override { Note("Start"); }
  void Update() override { Note("Update"); }
  void LateUpdate() override { Note("LateUpdate"); }
  void OnDisable() override {
    EXPECT_TRUE(std::exchange(runs_, false));
    Note("OnDisable");
  }
  void OnDestroy() override {
    EXPECT_FALSE(runs_);
    Note("OnDestroy");
  }
  void OnApplicationQuit() override { Note("OnApplicationQuit"); }

  static inline std::function<void(Noting&, std::string_view)> react;
  static inline int living = 0;

 private:
  // Written down before `react` runs, so a callback that throws or ends its own object is in the
  // list all the same.
  void Note(std::string_view callback) {
    calls.push_back(GetName() + "." + std::string(callback));
    if (react) react(*this, callback);
  }
  bool runs_ = false;
};
// Has no callbacks of its own. It shows that inherited overrides count, and its rank puts it
// before Noting.
class EarlyNoting : public Noting {};

const auto kNoting = Register<Noting, Component>();
const auto kEarlyNoting = Register<EarlyNoting, Noting>().Rank(-10);

class WithOverloads : public Component {
 public:
  // Hides Component::Update, so &WithOverloads::Update has another type than the base's member and
  // the callback counts as overridden.
  void Update(int) {}

 private:
  void LateUpdate() override {}
};
// Here the member pointers are the base's own, which clears every bit.
static_assert(Component::CallbacksOf<Component>() == 0);
static_assert(Component::CallbacksOf<EarlyNoting>() == (kHasUpdate | kHasLateUpdate));
static_assert(Component::CallbacksOf<WithOverloads>() == (kHasUpdate | kHasLateUpdate));

class ComponentTest : public testing::Test {
 protected:
  void SetUp() override { calls.clear(); }
  void TearDown() override {
    // Cleared before the reset, which ends objects and so runs callbacks: the function may refer
    // to locals of a test that is over.
    Noting::react = nullptr;
    FrameLoop::Reset();
    // The first count is of the object table's entries, the second of the C++ objects themselves.
    EXPECT_EQ(ObjectTable::LivingCount(), 0u);
    EXPECT_EQ(Noting::living, 0);
  }

  static std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }
};

TEST_F(ComponentTest, LivesThroughItsCallbacksInOrder) {
  const auto object = SceneObject::Create("a");
  const auto component = object->AddComponent<Noting>();
  EXPECT_THAT(TakeCalls(), ElementsAre("a.Awake", "a.OnEnable"));
  FrameLoop::Step(0.01);
  EXPECT_THAT(TakeCalls(), ElementsAre("a.Start", "a.Update", "a.LateUpdate"));
  component->SetEnabled(false);
  FrameLoop::Step(0.01);
  // OnDisable came from SetEnabled itself; the step added nothing.
  EXPECT_THAT(TakeCalls(), ElementsAre("a.OnDisable"));
  component->SetEnabled(true);
  FrameLoop::Step(0.01);
  // No second Start: it is due once in a life, not each time the component is enabled.
  EXPECT_THAT(TakeCalls(), ElementsAre("a.OnEnable", "a.Update", "a.LateUpdate"));
  // Destroy only marks the object. It lives through the next step's updates and ends after them,
  // while DestroyImmediate ends it inside the call.
  Destroy(object);
  EXPECT_TRUE(component);
  FrameLoop::Step(0.01);
  EXPECT_THAT(TakeCalls(), ElementsAre("a.Update", "a.LateUpdate", "a.OnDisable", "a.OnDestroy"));
  EXPECT_FALSE(component);
}

TEST_F(ComponentTest, LowerRanksComeFirstThenEarlierMade) {
  const auto parent = SceneObject::Create("p");
  parent->SetActive(false);
  parent->AddComponent<Noting>();
  parent->AddComponent<EarlyNoting>();
  const auto child = SceneObject::Create("c");
  child->GetTransform()->SetParent(parent->GetTransform());
  child->AddComponent<EarlyNoting>();
  EXPECT_THAT(TakeCalls(), ElementsAre());
  parent->SetActive(true);
  // The two of rank -10 come first, the parent's before the child's because it was made earlier,
  // and the parent's Noting last. Each gets Awake and OnEnable together before the next one's
  // turn.
  EXPECT_THAT(TakeCalls(), ElementsAre("p.Awake", "p.OnEnable", "c.Awake", "c.OnEnable", "p.Awake",
                                       "p.OnEnable"));
  FrameLoop::Step(0.01);
  // In a frame the order holds within each kind of callback: all Starts, then all Updates, then
  // all LateUpdates.
  EXPECT_THAT(TakeCalls(), ElementsAre("p.Start", "c.Start", "p.Start", "p.Update", "c.Update",
                                       "p.Update", "p.LateUpdate", "c.LateUpdate", "p.LateUpdate"));
  parent->SetActive(false);
  EXPECT_THAT(TakeCalls(), ElementsAre("p.OnDisable", "c.OnDisable", "p.OnDisable"));
  // Moving out from under an inactive parent switches on, too.
  child->GetTransform()->SetParent(nullptr);
  // No Awake this time, since it ran when the parent was first switched on.
  EXPECT_THAT(TakeCalls(), ElementsAre("c.OnEnable"));
}

TEST_F(ComponentTest, ADisabledOneAwakesButDoesNotStart) {
  const auto object = SceneObject::Create("a");
  object->SetActive(false);
  const auto component = object->AddComponent<Noting>();
  component->SetEnabled(false);
  object->SetActive(true);
  FrameLoop::Step(0.01);
  EXPECT_THAT(TakeCalls(), ElementsAre("a.Awake"));
  FrameLoop::Run(1);
  // Quitting is told to every awake component on an active object, so also to this disabled one.
  EXPECT_THAT(TakeCalls(), ElementsAre("a.OnApplicationQuit"));
  DestroyImmediate(object);
  // OnDestroy needs only Awake to have run; OnDisable is missing because the component was never
  // enabled on an active object.
  EXPECT_THAT(TakeCalls(), ElementsAre("a.OnDestroy"));
}

TEST_F(ComponentTest, AnErrorEndsOnlyItsOwnCallback) {
  LogRecorder log;
  Noting::react = [](Noting& self, std::string_view callback) {
    if (self.GetName() == "a") throw Error("no " + std::string(callback));
  };
  for (const char* name : {"a", "b"}) SceneObject::Create(name)->AddComponent<Noting>();
  // Awake and OnEnable of "a" threw as well, inside AddComponent; those calls and log lines are
  // dropped here.
  TakeCalls();
  log.Take();
  FrameLoop::Step(0.01);
  // "a" goes on to Update although its Start threw, and "b" gets each callback after the error of
  // "a".
  EXPECT_THAT(TakeCalls(), ElementsAre("a.Start", "b.Start", "a.Update", "b.Update", "a.LateUpdate",
                                       "b.LateUpdate"));
  EXPECT_THAT(log.Take(), ElementsAre("Exception: no Start (a)", "Exception: no Update (a)",
                                      "Exception: no LateUpdate (a)"));
}

// What a callback may do to the scene around it.
struct Deed {
  const char* name;
  void (*run)(Noting& self);
};
// The parent's first child: "a" as long as it is there, else possibly the caller's own object.
// Absent without a parent.
Ref<SceneObject> Sibling(Noting& self) {
  const Ref<SceneObject> parent = self.GetSceneObject()->GetParent();
  return parent ? parent->GetTransform()->GetChild(0)->GetSceneObject() : nullptr;
}
// Each of the 13 deeds is tried in each of 7 callbacks, which makes 91 scenes. The lambdas capture
// nothing and so fit the plain function pointer.
constexpr Deed kDeeds[] = {
    {"ends itself", [](Noting& self) { DestroyImmediate(&self); }},
    {"ends its object", [](Noting& self) { DestroyImmediate(self.GetSceneObject()); }},
    {"ends its transform", [](Noting& self) { DestroyImmediate(self.GetTransform()); }},
    {"ends its parent", [](Noting& self) { DestroyImmediate(self.GetSceneObject()->GetParent()); }},
    {"ends a sibling", [](Noting& self) { DestroyImmediate(Sibling(self)); }},
    {"marks its parent", [](Noting& self) { Destroy(self.GetSceneObject()->GetParent()); }},
    {"adds a component", [](Noting& self) { self.GetSceneObject()->AddComponent<EarlyNoting>(); }},
    {"switches itself", [](Noting& self) { self.SetEnabled(!self.IsEnabled()); }},
    {"switches its object",
     [](Noting& self) {
       self.GetSceneObject()->SetActive(!self.GetSceneObject()->IsActiveSelf());
     }},
    {"switches its parent off",
     [](Noting& self) { self.GetSceneObject()->GetParent()->SetActive(false); }},
    {"moves away", [](Noting& self) { self.GetTransform()->SetParent(nullptr); }},
    {"moves into a sibling",
     [](Noting& self) { self.GetTransform()->SetParent(Sibling(self)->GetTransform()); }},
    {"copies its object", [](Noting& self) { SceneObject::Instantiate(self.GetSceneObject()); }},
};

TEST_F(ComponentTest, CallbacksMayDoAnythingToTheScene) {
  const LogRecorder log;
  for (const Deed& deed : kDeeds) {
    for (const char* when :
         {"Awake", "OnEnable", "Start", "Update", "LateUpdate", "OnDisable", "OnDestroy"}) {
      SCOPED_TRACE(std::string(deed.name) + " in " + when);
      int left = 3;  // else some would go on for ever
      Noting::react = [&](Noting& self, std::string_view callback) {
        // `left` is tested last, so that only a matching callback uses up one of the three.
        if (callback == when && self.GetName().starts_with("b") && left-- > 0) deed.run(self);
      };
      const auto parent = SceneObject::Create("parent");
      for (const char* name : {"a", "b", "c"}) {
        const auto child = SceneObject::Create(name);
        // The deed of "b" may have ended the parent before "c" is made, which then stays without
        // one.
        child->GetTransform()->SetParent(parent ? parent->GetTransform() : nullptr);
        // The Awake of the first component may end the object, so it is checked again before the
        // second is added.
        for (int i = 0; i < 2 && child; ++i) child->AddComponent<Noting>();
      }
      FrameLoop::Step(0.01);
      if (parent) parent->SetActive(false);
      // Asked anew, because switching off runs OnDisable, which may have ended the parent.
      if (parent) parent->SetActive(true);
      FrameLoop::Step(0.01);
      if (parent) DestroyImmediate(parent);
      FrameLoop::Step(0.01);
      EXPECT_FALSE(parent);
      // What moved away or was copied is still alive; the reset ends it without further deeds.
      Noting::react = nullptr;
      FrameLoop::Reset();
      // Stops at the first scene that leaves an object behind, and the trace names its deed and
      // callback.
      ASSERT_EQ(ObjectTable::LivingCount(), 0u);
    }
  }
}

}  // namespace
}  // namespace scenix
