/*
 * Checks how the tracks of a skill's timeline get their targets, first for a cast in battle and
 * then for a show on a single node. The battle tests put tracks on the shared `skill`, let Cast
 * bind them, and read back the director's bindings, the mute flags and the reported errors. The
 * show tests play the timeline through a UIAssistant. Two of them cast it in a battle first, so
 * that there is something on its tracks for the show to replace.
 */
#include "battle/playback/player/battle_event.h"
#include "battle/presentation/binding/battle_assistant.h"
#include "battle/presentation/binding/ui_assistant.h"
#include "battle/presentation/test_stage.h"
#include "battle/presentation/tracks/animator_tracks.h"
#include "battle/presentation/tracks/engine_tracks.h"
#include "battle/presentation/tracks/event_track.h"
#include "battle/presentation/tracks/hud_track.h"
#include "battle/presentation/tracks/move_attack_track.h"
#include "battle/presentation/tracks/particle_attack_track.h"
#include "engine/audio/audio_source.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/rig/camera_rig.h"

namespace Druv::Battle {

// Adds nothing to HudTrack but a class of its own, so a lookup by exact class has to miss it.
class DerivedHudTrack : public HudTrack {};

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const auto kDerived = scenix::Register<DerivedHudTrack, HudTrack>();

using BindingTest = TestStage;

TEST_F(BindingTest, TracksAreBoundByTheirExactKindAlsoInsideGroups) {
  const auto brain =
      player->hub->battleCamera->GetSceneObject()->AddComponent<scenix::CameraBrain>();
  const auto shot = skill->AddTrack<scenix::CameraShotTrack>();
  const auto derived = skill->AddTrack<DerivedHudTrack>();
  const auto marked = skill->AddTrack<HudTrack>("Markers");
  const auto sound = Add<AudioExTrack, scenix::AudioClipAsset>(0, 1).track;
  // Segments count from 0, so 1 belongs to the second hit: the cast on 7 alone mutes the track,
  // and the later cast with {7} and {8} unmutes it.
  sound->segment = 1;
  const auto pose = skill->AddTrack<scenix::AnimationTrack>();
  // `pose` is still the last track here, and the group below takes it over. Its old slot stays
  // null, which has to be reported without keeping the group behind it from being bound.
  skill->tracks.back() = nullptr;
  skill->AddTrack<scenix::GroupTrack>()->children = {pose};

  // Doubled for the cast only. The sound's clip still has 2 after the reset, so the scale is taken
  // at the time of binding.
  scenix::Time::SetScale(2);
  Cast({{7}});
  scenix::Time::SetScale(1);
  const scenix::Director& director = *caster->director;
  EXPECT_EQ(director.GetBinding(shot), brain);
  EXPECT_EQ(director.GetBinding(pose), CardOf(kCaster)->animator);
  EXPECT_EQ(director.GetBinding(sound), caster->audio);
  EXPECT_FALSE(director.GetBinding(derived) || director.GetBinding(marked));
  EXPECT_EQ(sound->clips[0].timeScale, 2);
  EXPECT_TRUE(sound->muted);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("binding.sourceObject==null\tNode1")));
  Cast({{7}, {8}});
  EXPECT_FALSE(sound->muted);
}

TEST_F(BindingTest, ACasterWithoutARootIsReportedAndTheDirectorStandsIn) {
  const auto track = skill->AddTrack<CrazingTrack>();
  const auto action = Cast({{7}});
  const auto director = RoleOf(0)->director;
  // Without its director the caster has no root to offer. The track then falls back to the
  // transform of the director handed to BindAll, and one error tells of it.
  caster->director = nullptr;
  BattleAssistant::trackbinding->BindAll(director, skill, action);
  EXPECT_EQ(director->GetBinding(track), director->GetTransform());
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: BindCrazingTrack can not find role's root transform"));
}

TEST_F(BindingTest, TheAssistantListensOnceAndNotBeyondItsEnd) {
  const auto assistant = player->GetSceneObject()->GetComponent<BattleAssistant>();
  // Enabling again must not add a second listener, and a destroyed assistant must leave none
  // behind.
  assistant->SetEnabled(false);
  assistant->SetEnabled(true);
  EXPECT_EQ(BattleEvent::OnRoundActionBind.Listeners()->size(), 1u);
  scenix::DestroyImmediate(assistant);
  EXPECT_TRUE(BattleEvent::OnRoundActionBind.Empty());
}

class UIAssistantTest : public TestStage {
 protected:
  void SetUp() override {
    TestStage::SetUp();
    const Object object = scenix::SceneObject::Create("Show");
    show = object->AddComponent<UIAssistant>();
    show->director = object->AddComponent<scenix::Director>();
    show->audioSource = object->AddComponent<scenix::AudioSource>();
    show->node = NodeOf(0);
    // The show's events land in the same list as the battle's, so a single TakeEvents tells
    // whether either kind came.
    show->RegisterHandler([this](const std::string& name) { events.push_back(name); });
  }

  scenix::Ref<UIAssistant> show;
};

TEST_F(UIAssistantTest, OnlyAShowThatRunsOutHasAnEnd) {
  // An empty timeline is over at once: both events come within Play, before a frame has passed.
  show->Play(skill);
  EXPECT_THAT(TakeEvents(), ElementsAre("PlayBegin", "PlayEnd"));
  skill->fixedDuration = 0.5;
  show->Play(skill);
  // Replaces the show just begun, whose end is not told: two begins, but one end.
  show->Play(skill);
  Pass(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("PlayBegin", "PlayBegin", "PlayEnd"));
  show->Play(skill);
  show->Stop();
  Pass(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("PlayBegin"));
  EXPECT_FALSE(show->IsPlaying() || show->director->GetTimeline());
}

TEST_F(UIAssistantTest, AShowLeavesTheLastBattlesActionAlone) {
  Add<EventTrack, EventClip>(0.25, 0.1)->eventName = "OnHit";
  Add<MoveAttackTrack, MoveAttackClip>(0.25, 0.25)->moveAttackConfig.moveCurve =
      scenix::Curve::Linear(0, 0, 1, 1);
  const auto second = Add<ParticleAttackTrack, ParticleAttackClip>(0, 1);
  second.track->segment = 1;
  const auto action = Cast({{7}});
  // The action stays current after the cast, so an event or move clip that still reached it would
  // show below as a further event or a moved card.
  player->SetCurrentAction(action);
  player->AppendCountDamage(7, kCaster, 30, 0);
  caster->director->Stop();
  EXPECT_THAT(TakeEvents(), ElementsAre("damage 30 to 7"));
  EXPECT_TRUE(second.track->muted);

  show->Play(skill);
  // Outlasts the longest clip, which ends at 1, so each of them has had its chance to act.
  Pass(1.5);
  EXPECT_THAT(TakeEvents(), ElementsAre("PlayBegin", "PlayEnd"));
  EXPECT_TRUE(scenix::Near(CardOf(kCaster)->GetTransform()->GetPosition(), PlaceOf(kCaster)));
  EXPECT_FALSE(second.track->muted);
}

TEST_F(UIAssistantTest, TheShownNodeTakesThePlaceOfABattlesActors) {
  const auto attack = Add<ParticleAttackTrack, ParticleAttackClip>(0, 1);
  const auto own = Add<FlashTrack, FlashClip>(0, 1), others = Add<FlashTrack, FlashClip>(0, 1);
  own.track->bindingStamp = TrackBindingStamp::Binding_Src;
  others.track->bindingStamp = TrackBindingStamp::Binding_Dest;
  const auto spawn = Add<ParticleSpawnTrack, ParticleSpawnClip>(0, 1);
  spawn.track->bindingStamp = TrackBindingStamp::Binding_Dest;
  Add<AnimationSpeedTrack, AnimationSpeedClip>(0, 1)->speed = 3;
  const auto sound = skill->AddTrack<scenix::AudioTrack>();
  const auto hitSound = skill->AddTrack<AudioExTrack>();
  // Gives the tracks a battle's actors first. On fresh tracks the checks for empty targets would
  // prove little.
  Cast({{7}});

  show->Play(skill);
  Pass(kFrame);
  EXPECT_EQ(attack.clip->source, NodeOf(0));
  EXPECT_TRUE(attack.clip->dest.empty());
  EXPECT_THAT(own.clip->nodes, ElementsAre(NodeOf(0)));
  EXPECT_TRUE(others.clip->nodes.empty() && !spawn.clip->parent);
  // The speed track is bound to the node rather than the animator, yet its clip's speed has to
  // arrive there.
  EXPECT_EQ(CardOf(0)->animator->speed, 3);
  EXPECT_EQ(show->director->GetBinding(sound), show->audioSource);
  EXPECT_FALSE(show->director->GetBinding(hitSound) || show->director->GetBinding(others.track));
}

}  // namespace
}  // namespace Druv::Battle
