/*
 * Plays a clip, a timeline and a video frame by frame and compares what the UI components made of
 * them. Callbacks add to a string, so that their order and number show in one comparison. The
 * subtitle is read between steps instead, at moments worked out from its times.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/animation/animation_clip.h"
#include "engine/timeline/tracks.h"
#include "engine/ui/test_screen.h"
#include "ui/animation/anim_event_listener.h"
#include "ui/animation/time_line_extend.h"
#include "ui/animation/type_writer.h"

namespace Druv {
namespace {

using namespace scenix;
using Script::AnimEventListener;
using testing::ElementsAre;
using testing::HasSubstr;
using UIAnimationTest = ScreenTest;

TEST_F(UIAnimationTest, ListenersOfASharedClipHearTheirOwnEventsOnce) {
  const Ref<AnimationClip> clip = Create<AnimationClip>();
  clip->SetName("Attack");
  clip->duration = 1;
  const Ref<AnimatorController> controller = Create<AnimatorController>();
  controller->states = {{"Attack", clip}};
  const auto listener = [&] {
    const Ref<SceneObject> object = SceneObject::Create("hero");
    // The animator goes on first, since the listener looks it up in its Awake.
    object->AddComponent<Animator>()->controller = controller;
    return AnimEventListener::Get(object);
  };
  std::string heard;
  const auto first = listener();
  first->AddEvent("Attack", 0.5f, [&] { heard += "removed "; });
  first->AddEvent("Attack", 0.55f, [&] { heard += "late "; });
  first->RemoveEvent("Attack", 0.5f);
  // The clip still has the event at 0.5 from before and must not get a second one, or both
  // callbacks would be heard twice.
  first->AddEvent("Attack", 0.5f, [&] { heard += "again "; });
  first->AddEvent("Attack", 0.5f, [&] { heard += "also "; });
  listener()->AddEvent("Attack", 0.7f, [&] { heard += "other"; });
  EXPECT_FALSE(first->AddEvent("Walk", 0, {}));
  Step(50);
  EXPECT_EQ(heard, "again also late other");
  EXPECT_THAT(log.Take(),
              ElementsAre(HasSubstr("not found animation clip #Walk# on GameObject #hero#")));
}

TEST_F(UIAnimationTest, ATimelineGetsTheAnimatorsThatScriptsName) {
  const auto extend = SceneObject::Create("show")->AddComponent<UI::TimeLineExtend>();
  extend->Play();
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("m_TimelineDirector is null")));

  const Ref<Timeline> timeline = Create<Timeline>();
  timeline->fixedDuration = 1;
  const auto track = timeline->AddTrack<AnimationTrack>("Hero");
  // Goes on the same object as the extend, where AddAssetOutPutAnimatorParam looks for it.
  const auto director = extend->GetSceneObject()->AddComponent<Director>();
  director->SetTimeline(timeline);
  const auto hero = SceneObject::Create("hero")->AddComponent<Animator>();
  std::string heard;
  extend->AddAssetOutPutAnimatorParam("Hero", hero->GetTransform(),
                                      [&](const std::string& event) { heard += event; });
  // The empty callback doesn't replace the former one, so "hit" is still heard below.
  EXPECT_THROW(extend->AddAssetOutPutAnimatorParam("Hero", hero->GetTransform(), {}), Error);
  extend->Play();
  EXPECT_TRUE(director->IsPlaying());
  EXPECT_EQ(director->GetBinding(track), hero);
  extend->OnTimeLineEvent("hit");
  extend->ClearAssetOutPutParam();
  extend->OnTimeLineEvent("unheard");
  EXPECT_EQ(heard, "hit");
}

TEST_F(UIAnimationTest, ASubtitleIsTypedAndFadedByItsVideoEvenWhenThatBeginsAgain) {
  const Ref<SceneObject> object = Add("subtitle", {0, 0, 100, 20});
  // Inactive until the fields are set, since the writer's Awake subscribes to its player.
  object->SetActive(false);
  const auto text = object->AddComponent<UIText>();
  text->SetText("城门abc");
  const auto player = object->AddComponent<VideoPlayer>();
  player->clip = Create<VideoClip>();
  player->clip->length = 10;
  const auto writer = object->AddComponent<global::UI::TypeWriter>();
  writer->text = text;
  writer->player = player;
  writer->playTime = 0.19f;
  writer->textSpeed = 0.45f;  // five frames for a character
  writer->fadeTime = 0.99f;
  writer->fadeLength = 0.2f;
  object->SetActive(true);
  // At 0.02 seconds a frame, typing starts at 0.2 and shows a unit every 0.1: two by 0.4, the
  // third only at 0.5.
  Step(23);
  EXPECT_EQ(text->GetText(), "城门");
  // Begins again with part of the subtitle on screen: the writer must use the text it kept, not
  // the element's.
  player->Stop();
  player->Play();
  // Fading begins at about 1.0, and halfway through its 0.2 seconds the alpha is 0.5.
  Step(56);
  EXPECT_EQ(text->GetText(), "城门abc");
  EXPECT_NEAR(text->GetColor().a, 0.5f, 0.01f);
  Step(7);
  EXPECT_FALSE(text->IsEnabled());
}

}  // namespace
}  // namespace Druv
