// Slots that scripts have without a method to call: private steps, callbacks, overrides, and what a
// class has from a base.
#include <memory>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/events/pointer_event.h"

namespace Mill {

// Its callbacks are private, and its registration names none.
class Wheel : public scenix::Component, public scenix::ClickHandler {
 public:
  // Scripts see this field, so the tests read it to learn which code ran.
  int turns = 0;

 private:
  // A static member rather than a constant beside the class, because its initializer may then name
  // the private Speed.
  static const bool kSteps;

  void Update() override;
  void OnPointerClick(const scenix::PointerData& event) override;
  int Speed() const;
};

void Wheel::Update() {
  // Adds what Speed() gives rather than 1, so that a replaced step shows in turns.
  turns += Speed();
}
void Wheel::OnPointerClick(const scenix::PointerData&) {
  turns = 0;
}
int Wheel::Speed() const {
  return 1;
}

class SpareWheel : public Wheel {};

const auto kWheel = scenix::Register<Wheel, scenix::Component>().Field<&Wheel::turns>();
// The name given here is the one hotfix looks up: "speed" is found, "Speed" is not.
const bool Wheel::kSteps = scenix::Extend<Wheel>().Step<&Wheel::Speed>("speed");
const auto kSpareWheel = scenix::Register<SpareWheel, Wheel>();

class ISieve {
 public:
  virtual ~ISieve() = default;
  virtual int Sift(int grains) = 0;
};

// A base that scripts don't know.
template <class Ware>
class Store {
 public:
  virtual ~Store() = default;
  // Marked as replaceable, so that each registered class that has it from here can get a
  // replacement of its own. Peek lacks the mark, and replacing it is refused.
  SCENIX_REPLACEABLE Ware Count() const { return count; }
  Ware Peek() const { return count; }

  Ware count = 5;
};

// ISieve is the second base, so an ISieve pointer to a Loft holds another address than the Loft
// pointer, and a replaced Sift must still get the right object. Sharing from this lets a script
// keep the object after the call.
class Loft : public Store<int>, public ISieve, public std::enable_shared_from_this<Loft> {
 public:
  int Sift(int grains) override;
};
int Loft::Sift(int grains) {
  // With the count of 5, Sift(8) gives 3. The replacement in the test multiplies instead, so the
  // two can't be confused.
  return grains - count;
}
class Cellar : public Store<int> {};
class DeepCellar : public Cellar {};

const auto kSieve = scenix::Register<ISieve>().Method<&ISieve::Sift>();
const auto kLoft = scenix::Register<Loft, ISieve>().Method<&Loft::Count>().Field<&Loft::count>();
const auto kCellar =
    scenix::Register<Cellar>().Method<&Cellar::Count>().Method<&Cellar::Peek>().NoSlot();
const auto kDeepCellar = scenix::Register<DeepCellar, Cellar>();

// Has no virtual methods, so nothing in an object tells at run time whether it is a Weights or a
// Scales.
struct Weights {
  int Tare() const;
};
int Weights::Tare() const {
  return 2;
}
struct Scales : Weights {};
const auto kScales = scenix::Register<Scales>().Method<&Scales::Tare>();

}  // namespace Mill

namespace scenix {
namespace {

class HotfixSteps : public testing::Test {
 protected:
  // Gives the chunk's error, or an empty text.
  std::string Run(const std::string& chunk) {
    try {
      environment_.Run("local Mill = CS.Mill " + chunk, "=test");
      return {};
    } catch (const LuaError& error) {
      return error.what();
    }
  }

  // This body runs before the members are destroyed, so the wheels go while the environment still
  // stands.
  ~HotfixSteps() override { DestroyImmediate(object_); }

  LuaEnv environment_;
  Ref<SceneObject> object_ = SceneObject::Create("mill");
};

TEST_F(HotfixSteps, APrivateStepIsReplacedButNotShown) {
  const Ref<Mill::Wheel> wheel = object_->AddComponent<Mill::Wheel>();
  // The replacement gives 0 if the script can see wheel.speed and 10 if it can't. The 10 turns
  // below thus prove both that it ran and that the step stays hidden.
  EXPECT_EQ(Run("hotfix(Mill.Wheel, 'speed', function(wheel) return wheel.speed and 0 or 10 end)"),
            "");
  FrameLoop::Step(0.1);
  EXPECT_EQ(wheel->turns, 10);
  // Passing nil takes the replacement away, so the next frame adds the written 1 to the 10.
  EXPECT_EQ(Run("hotfix(Mill.Wheel, 'speed', nil)"), "");
  FrameLoop::Step(0.1);
  EXPECT_EQ(wheel->turns, 11);
  EXPECT_EQ(Run("hotfix(Mill.Wheel, 'Speed', print)"), "hotfix: Mill.Wheel has no method Speed");
}

TEST_F(HotfixSteps, CallbacksHaveSlotsByThemselves) {
  const Ref<Mill::Wheel> wheel = object_->AddComponent<Mill::Wheel>();
  const Ref<Mill::Wheel> spare = object_->AddComponent<Mill::SpareWheel>();
  // Update is replaced for SpareWheel alone, OnPointerClick for Wheel and thereby also for the
  // spare, which has it from there. One frame makes the turns 1 and 50, and the click then negates
  // both. The written click would leave 0.
  EXPECT_EQ(Run(R"(
    hotfix(Mill.SpareWheel, "Update", function(wheel) wheel.turns = 50 end)
    hotfix(Mill.Wheel, "OnPointerClick", function(wheel) wheel.turns = -wheel.turns end)
  )"),
            "");
  FrameLoop::Step(0.1);
  for (ClickHandler* handler : {wheel.Get(), spare.Get()}) handler->OnPointerClick(nullptr);
  EXPECT_EQ(wheel->turns, -1);
  EXPECT_EQ(spare->turns, -50);
  // Wheel doesn't override Start, so there is no code that a replacement could stand in for.
  EXPECT_EQ(Run("hotfix(Mill.Wheel, 'Start', print)"),
            "hotfix: Mill.Wheel.Start has no code of its own");
}

TEST_F(HotfixSteps, AnOverrideIsReplacedForCallsThroughAnyBase) {
  const auto loft = std::make_shared<Mill::Loft>();
  // Volatile makes the compiler read the pointer anew for each call, so it can't conclude that a
  // Loft is behind it and call Loft::Sift directly.
  Mill::ISieve* volatile sieve = loft.get();
  EXPECT_EQ(Run(R"(hotfix(Mill.Loft, "Sift", function(loft, grains)
                     kept = loft
                     return grains * loft.count
                   end))"),
            "");
  EXPECT_EQ(loft->Sift(7), 35);
  EXPECT_EQ(sieve->Sift(8), 40);
  // The script stored the object in a global. Its own call goes to the replacement too: 9 * 5 is
  // 45, where the written code would give 4.
  EXPECT_EQ(Run("assert(kept:Sift(9) == 45) hotfix(Mill.Loft, 'Sift', nil)"), "")
      << "an object that is shared stays with the script";
  EXPECT_EQ(sieve->Sift(8), 3);
}

TEST_F(HotfixSteps, AMethodOfASharedBaseIsReplacedForOneClass) {
  // Counts with new objects, in the order Store, Loft, Cellar, DeepCellar. The first is the shared
  // base itself and must stay at 5 throughout.
  const auto counts = [] {
    return std::vector{Mill::Store<int>().Count(), Mill::Loft().Count(), Mill::Cellar().Count(),
                       Mill::DeepCellar().Count()};
  };
  const auto replace = [&](const std::string& type, const std::string& with) {
    EXPECT_EQ(Run("hotfix(Mill." + type + ", 'Count', " + with + ")"), "");
    return counts();
  };
  using testing::ElementsAre;
  EXPECT_THAT(replace("DeepCellar", "function() return 3 end"), ElementsAre(5, 5, 5, 3));
  // DeepCellar keeps its own 3 although its base is replaced after it.
  EXPECT_THAT(replace("Cellar", "function() return 2 end"), ElementsAre(5, 5, 2, 3));
  EXPECT_THAT(replace("Loft", "function() return 1 end"), ElementsAre(5, 1, 2, 3));
  // Without its own replacement DeepCellar falls back to that of Cellar, the nearest base that has
  // one, and not to the written 5.
  EXPECT_THAT(replace("DeepCellar", "nil"), ElementsAre(5, 1, 2, 2));
  EXPECT_THAT(replace("Cellar", "nil"), ElementsAre(5, 1, 5, 5));
  EXPECT_THAT(replace("Loft", "nil"), ElementsAre(5, 5, 5, 5));
}

TEST_F(HotfixSteps, AFailureReachesTheCallerAlsoWhereTheMethodItselfCannotFail) {
  const auto loft = std::make_shared<Mill::Loft>();
  EXPECT_EQ(Run("hotfix(Mill.Loft, 'Count', function() error 'no loft' end)"), "");
  // The written Count only returns a field. The exception comes from the replacement alone and
  // must still pass through the call to the handler here.
  EXPECT_THROW(loft->Count(), LuaError);
  EXPECT_EQ(Run("hotfix(Mill.Loft, 'Count', nil)"), "");
}

TEST_F(HotfixSteps, WhatWouldReachOtherClassesOrNoCallerIsRefused) {
  // Tare lies in Weights, and a replacement for Scales would also reach plain Weights objects.
  EXPECT_EQ(Run("hotfix(Mill.Scales, 'Tare', print)"),
            "Mill.Scales.Tare can't be replaced: it lies in a base without virtual methods, whose "
            "objects can't be told apart");
  EXPECT_EQ(Run("hotfix(Mill.Cellar, 'Peek', print)"),
            "hotfix: Mill.Cellar.Peek has no code of its own");
}

// The build compiles the sources of core/logging as one, and HandleLog and PushLog lie in two of
// them.
TEST_F(HotfixSteps, CallsBetweenSourcesOfOneBatchAreReplaced) {
  // The replacement collects the lines in place of PushLog, so the joined text shows that both
  // calls of HandleLog reached it, in order. The instance outlives the chunk, hence the old
  // EnableLogFile is put back.
  EXPECT_EQ(Run(R"(
    local Base, pushed = CS.Druv.Base, {}
    local was = Base.LogDebug.Instance.EnableLogFile
    Base.LogDebug.Instance.EnableLogFile = true
    hotfix(Base.ThreadLogOperator, "PushLog", function(_, line) pushed[#pushed + 1] = line end)
    Base.LogDebug.Instance:HandleLog("one", "", 0)
    Base.LogDebug.Instance:HandleLog("two", "", 0)
    Base.LogDebug.Instance.EnableLogFile = was
    assert(table.concat(pushed, " ") == "one two")
  )"),
            "");
}

TEST_F(HotfixSteps, AStepThatFailsOnTheLogsThreadEndsNeitherTheProcessNorTheShutdown) {
  LogRecorder log;
  // WriteFile fails on another thread than the chunk's, so the chunk itself ends without an error
  // and Destroy returns. The failure shows up in the log instead, exactly once.
  EXPECT_EQ(Run(R"(
    local Base = CS.Druv.Base
    hotfix(Base.ThreadLogOperator, "WriteFile", function() error "broken patch" end)
    Base.LogDebug.Instance.EnableLogFile = true
    Base.LogDebug.Instance:HandleLog("one", "", 0)
    Base.LogDebug.Instance:Destroy()
  )"),
            "");
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("broken patch")));
}

}  // namespace
}  // namespace scenix
