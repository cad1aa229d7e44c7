/*
 * Tests the sampling of clips, the timing of events and the animator's states by stepping the
 * frame loop in fixed quarters of a second. The sample component and behaviour write what reaches
 * them into one shared list, and the tests compare its order. TearDown resets the loop and empties
 * that list, so no test hears another's entries.
 */
#include "engine/animation/animation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/animation/animation_clip.h"
#include "engine/animation/animator.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/math/test_near.h"
#include "engine/object/register.h"

namespace AnimationSample {

std::vector<std::string> heard;

class Lantern : public scenix::Component {
 public:
  // Say takes a text and Take the whole event, so the two cover different ways of passing
  // arguments.
  void Say(const std::string& text) { heard.push_back(text); }
  void Take(const scenix::AnimationEvent& event) { heard.push_back(event.functionName); }

  scenix::Color color;
};

class Witness : public scenix::StateBehaviour {
 public:
  void OnStateEnter(scenix::Ref<scenix::Animator>, const scenix::AnimatorStateInfo&) override {
    heard.push_back(fmt::format("enter {} {}", label, ++entries));
  }
  void OnStateExit(scenix::Ref<scenix::Animator>, const scenix::AnimatorStateInfo& info) override {
    heard.push_back(fmt::format("exit {} at {}", label, info.normalizedTime));
  }

  std::string label;
  // This field isn't registered, so a copied behaviour starts at 0. The number in the text thus
  // shows whether two animators share a behaviour.
  int entries = 0;
};

const auto kLantern = scenix::Register<Lantern, scenix::Component>()
                          .Field<&Lantern::color>()
                          .Method<&Lantern::Say>()
                          .Method<&Lantern::Take>();
const auto kWitness = scenix::Register<Witness, scenix::StateBehaviour>().Field<&Witness::label>();

}  // namespace AnimationSample

namespace scenix {
namespace {

using AnimationSample::heard;
using AnimationSample::Lantern;
using testing::ElementsAre;
using testing::HasSubstr;

class AnimationTest : public testing::Test {
 protected:
  void TearDown() override {
    FrameLoop::Reset();
    heard.clear();
  }
  // A quarter is exact in binary, so the summed time meets ends such as 0.5 exactly.
  static void Step(int frames) {
    while (frames-- > 0) FrameLoop::Step(0.25);
  }
  static Ref<Animator> Animate(const Ref<Object>& controller) {
    const auto animator = SceneObject::Create("hero")->AddComponent<Animator>();
    animator->controller = dynamic_cast<AnimatorController*>(controller.Get());
    return animator;
  }

  Ref<SceneObject> object_ = SceneObject::Create("lamp");
  Ref<Lantern> lamp_ = object_->AddComponent<Lantern>();
};

TEST_F(AnimationTest, AClipMovesWhatItNamesAndLeavesTheRest) {
  const auto bulb = SceneObject::Create("bulb");
  bulb->GetTransform()->SetParent(object_->GetTransform());
  bulb->GetTransform()->SetLocalPosition({7, 0, 9});
  auto* clip = Create<AnimationClip>();
  // Falls from 1 at time 0 to 0 at time 2, so it is 0.25 at 1.5.
  const Curve falling = Curve::Linear(0, 1, 2, 0);
  // Empty curves leave their numbers alone, and z has no curve at all. The path "missing" is
  // passed over silently, while "height" is no field that can be moved and gives an error.
  clip->channels = {{"bulb", "", "localPosition", {{}, falling}},
                    {"", "AnimationSample.Lantern", "color", {{}, {}, {}, falling}},
                    {"bulb", "", "active", {falling}},
                    {"missing", "", "localScale", {falling}},
                    {"", "", "height", {falling}}};
  LogRecorder log;
  // The second sample shows that the wrong name is logged once and not each time.
  clip->Sample(object_, 0);
  clip->Sample(object_, 1.5f);
  EXPECT_EQ(clip->GetLength(), 2);
  EXPECT_TRUE(Near(bulb->GetTransform()->GetLocalPosition(), {7, 0.25f, 9}));
  EXPECT_EQ(lamp_->color, (Color{1, 1, 1, 0.25f}));
  // 0.25 is below the half from which a flag is on.
  EXPECT_FALSE(bulb->IsActiveSelf());
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("height")));
}

TEST_F(AnimationTest, EachEventComesOnceInEachPass) {
  auto* clip = Create<AnimationClip>();
  // The list isn't in the order of time. The event at 0.5 is the last and sets the length, so the
  // second frame reaches the end and must still send it.
  clip->events = {{0.5f, "Take"}, {0, "Say", "first"}, {0.3f, "Say", "middle"}};
  const auto animation = object_->AddComponent<Animation>();
  animation->clip = clip;
  animation->Play();
  Step(4);
  EXPECT_THAT(std::exchange(heard, {}), ElementsAre("first", "middle", "Take"));
  EXPECT_FALSE(animation->IsPlaying());

  clip->loop = true;
  // Removes the event at 0.5. The last one is now at 0.3, so the duration sets the length, and
  // four frames make two passes.
  clip->events.erase(clip->events.begin());
  clip->duration = 0.5f;
  animation->Play();
  Step(4);
  EXPECT_THAT(heard, ElementsAre("first", "middle", "first", "middle"));
}

// The outer transition applies in whatever state is current. Skill starts at 1, so Hit alone isn't
// enough to reach Strike, which leads back to Idle after one length of its clip, half a second.
constexpr const char* kController = R"({"class": "scenix.AnimatorController", "fields": {
  "parameters": [{"name": "Hit"}, {"name": "Skill", "type": "Int", "value": 1}],
  "transitions": [{"to": "Strike", "conditions": [
    {"parameter": "Hit"}, {"parameter": "Skill", "test": "Equals", "value": 2}]}],
  "states": [
    {"name": "Idle"},
    {"name": "Strike", "transitions": [{"to": "Idle", "exitTime": 1}],
     "clip": {"class": "scenix.AnimationClip", "name": "strike", "fields": {"duration": 0.5}},
     "behaviours": [{"class": "AnimationSample.Witness", "fields": {"label": "strike"}}]}]}})";

TEST_F(AnimationTest, ATriggerWaitsForItsConditionsAndIsUsedOnce) {
  const auto animator = Animate(ReadDataAsset(kController, "hero", {}));
  animator->SetTrigger("Hit");
  // A name that the controller lacks changes nothing.
  animator->SetTrigger("Unknown");
  Step(2);
  EXPECT_TRUE(heard.empty());
  animator->SetInteger("Skill", 2);
  // Strike needs two frames. The others leave time for a second entry, which would come if the
  // trigger were still set.
  Step(8);
  EXPECT_THAT(heard, ElementsAre("enter strike 1", "exit strike at 1"));
  EXPECT_EQ(animator->GetCurrentState().nameHash, Animator::StringToHash("Idle"));
  EXPECT_FALSE(animator->GetBool("Hit"));
}

TEST_F(AnimationTest, EachAnimatorHasItsOwnBehavioursAndOutlivesItsController) {
  const auto controller = ReadDataAsset(kController, "hero", {});
  const auto first = Animate(controller), second = Animate(controller);
  first->Play("Strike");
  second->Play("Strike");
  // Its time stands still at 0 and never reaches the exit time, so one exit is heard and not two.
  second->speed = 0;
  Step(3);
  EXPECT_THAT(heard, ElementsAre("enter strike 1", "enter strike 1", "exit strike at 1"));

  const auto clip = first->controller->GetClips().at(0);
  DestroyImmediate(controller);
  EXPECT_FALSE(clip);
  // The animator has to get through a frame without its controller. It then reports an empty
  // state, whose hash is 0.
  Step(1);
  EXPECT_EQ(second->GetCurrentState().nameHash, 0);
}

}  // namespace
}  // namespace scenix
