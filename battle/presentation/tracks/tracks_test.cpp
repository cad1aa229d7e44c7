// The tracks that act on the caster, the time and the battle's events.
#include <tuple>

#include "battle/playback/actors/acting_config.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/stage/time_scale_controller.h"
#include "battle/presentation/test_stage.h"
#include "battle/presentation/tracks/animator_tracks.h"
#include "battle/presentation/tracks/event_track.h"
#include "battle/presentation/tracks/hud_track.h"
#include "battle/presentation/tracks/jumpout_track.h"
#include "battle/presentation/tracks/look_tracks.h"
#include "battle/presentation/tracks/move_attack_track.h"
#include "battle/presentation/tracks/reference_clips.h"
#include "battle/presentation/tracks/time_tracks.h"
#include "battle/presentation/tracks/transform_animation_track.h"
#include "core/config/config.h"
#include "engine/animation/animation_clip.h"
#include "engine/base/test_folder.h"
#include "engine/draw/material.h"
#include "engine/draw/renderer.h"
#include "engine/frame/time.h"
#include "engine/math/color.h"
#include "engine/rig/target_group.h"
#include "engine/ui/graphics/image.h"

namespace Druv::Battle {
namespace {

using scenix::Curve;
using scenix::Near;
using scenix::Time;
using scenix::Vector3;
using Script::TSControllerManeger;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Plays timelines on the stage's caster and reads the results from its model, material and
// animator.
class TracksTest : public TestStage {
 protected:
  // Stops the play first, so that clips still running can undo their work, and only then resets
  // the time scale. The two switches are static and would otherwise carry over into the next test.
  void TearDown() override {
    caster->director->Stop();
    TSControllerManeger::Instance()->ResetTimeScale();
    Base::Config::EnableJumpOut = false;
    Base::Config::EnableMoveAttackBehaviour = true;
  }

  // Gives the event a length of 0.01, so that it is a moment rather than a span. The result still
  // allows changes to its text, clip and track before the cast.
  auto AddEvent(double start, const char* text) {
    const auto event = Add<EventTrack, EventClip>(start, 0.01);
    event->eventName = "OnLuaCallback";
    event->param = text;
    return event;
  }
  // What the scripts have heard, without what the player appends to each text.
  Texts Heard() {
    Texts texts = TakeEvents();
    for (std::string& text : texts) text = text.substr(0, text.find('#'));
    return texts;
  }
  // The material of the first renderer found under the card, which is where the looks leave their
  // values.
  scenix::Material& Skin() const {
    return *Model().GetSceneObject()->GetComponentInChildren<scenix::Renderer>()->GetMaterial();
  }
  scenix::Transform& Model() const { return *CardOf(kCaster)->GetTransform(); }
  scenix::Animator& Animator() const { return *CardOf(kCaster)->animator; }
};

// `early` is passed twice, because the time is set back to 0 after the first half second, yet it
// is heard once. `late` lies at 1 and isn't reached, so it comes when the play is stopped. The
// event of segment 1 isn't heard, as the cast has a single hit.
TEST_F(TracksTest, EachEventComesOnceHoweverThePlayGoes) {
  AddEvent(0.25, "early");
  AddEvent(1, "late");
  AddEvent(0, "of a hit that isn't there").track->segment = 1;
  Cast({{7}});
  Pass(0.5);
  caster->director->SetTime(0);
  Pass(0.5);
  EXPECT_THAT(Heard(), ElementsAre("early"));
  caster->director->Stop();
  EXPECT_THAT(Heard(), ElementsAre("late"));
}

// The handler stops the play from within the first event. That stop sends the second one, whose
// handler stops again, and neither text may come twice.
TEST_F(TracksTest, AnEventWhoseHandlerEndsThePlayIsNotSentAgain) {
  AddEvent(0, "first");
  AddEvent(1, "second");
  BattleEvent::OnBattleLuaCallBack.Add([this](auto&, auto) { caster->director->Stop(); });
  Cast({{7}});
  EXPECT_THAT(Heard(), ElementsAre("first", "second"));
}

// Both casts play the same event at 0.5, and the handler has to be given the episode of the cast
// that it belongs to.
TEST_F(TracksTest, TwoCastersOfOneSkillKeepTheirOwnEpisodes) {
  Add<EventTrack, EventClip>(0.5, 0.1)->eventName = "Probe";
  std::vector<scenix::SharedRef<Episode>> heard;
  player->internalHandlers.Set("Probe",
                               [&](auto&, const auto& episode, auto) { heard.push_back(episode); });
  const auto first = Cast({{7}}, 0), second = Cast({{7}}, 2);
  Pass(1);
  EXPECT_THAT(heard, ElementsAre(first, second));
}

// Checks the looks at half time and again after the stop: the dissolve and the scale go back,
// while grayness, self light and colour keep the values of their clips' ends.
TEST_F(TracksTest, DissolvingAndShrinkingAreUndoneAndTheOtherLooksStay) {
  Add<CardDissolveTrack, CardDissolveClip>(0, 1);
  Add<GraynessTrack, GraynessClip>(0, 1);
  Add<ShrinkTrack, ShrinkClip>(0, 1)->shrink = ShrinkType::attack;
  Add<scenix::Track, SpriteSelfLightClip>(0, 1).clip->node = caster->node;
  const auto colour = Add<scenix::Track, SpriteColorClip>(0, 1);
  colour.clip->node = caster->node;
  // Rises to 1.5 at the end, beyond the full colour. At half time it gives 0.75, hence the alpha
  // of 0.25 below, and the alpha after the stop is 0 instead of a negative number.
  colour->curve = Curve::Linear(0, 0, 1, 1.5f);
  caster->node->scaleAttenuation = 0.5f;
  Cast({{7}});
  // This is 5/64, which a binary number holds exactly, so the next step lands on 0.5 without a
  // rounding error and the looks can be compared for equality.
  Pass(0.078125);
  EXPECT_FLOAT_EQ(caster->node->GetTransform()->GetLocalScale().x, 0.9462848f);
  Pass(0.5 - 0.078125);
  for (const char* look : {"_SliceAmount", "_Grayness", "_SelfLightness"}) {
    EXPECT_EQ(Skin().GetFloat(look), 0.5f) << look;
  }
  EXPECT_EQ(Skin().GetMainColor().a, 0.25f);
  caster->director->Stop();
  EXPECT_EQ(Skin().GetFloat("_SliceAmount"), 0);
  EXPECT_EQ(Skin().GetFloat("_Grayness"), 1);
  EXPECT_EQ(Skin().GetFloat("_SelfLightness"), 1);
  EXPECT_EQ(Skin().GetMainColor().a, 0);
  EXPECT_EQ(caster->node->GetTransform()->GetLocalScale().x, 1);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// The time jumps from 0.5 to 2, past the end of the grayness clip at 1, without a frame in
// between. The look stays at 0.5 instead of moving to its end value. The shrink clip of length 0
// accounts for the one error.
TEST_F(TracksTest, ScrubbingPastAClipLeavesItsLookAndAShrinkNeedsLength) {
  Add<GraynessTrack, GraynessClip>(0, 1);
  Add<ShrinkTrack, ShrinkClip>(3, 0);
  Cast({{7}});
  Pass(0.5);
  caster->director->SetTime(2);
  caster->director->Evaluate();
  EXPECT_EQ(Skin().GetFloat("_Grayness"), 0.5f);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("cannot have a duration of zero")));
}

TEST_F(TracksTest, TheSpeedAndTheBarAreBackWhenThePlayEnds) {
  // A speed other than the usual 1, so that the check at the end can tell the restored value from
  // a default.
  Animator().speed = 2;
  Add<AnimationSpeedTrack, AnimationSpeedClip>(0, 1)->speed = 0;
  Add<HudTrack, HudClip>(0, 1);
  Cast({{7}});
  Pass(0.5);
  EXPECT_EQ(Animator().speed, 0);
  EXPECT_EQ(caster->node->Hud->hp_bar->GetColor().a, 0.5f);
  Pass(0.5);
  EXPECT_EQ(Animator().speed, 2);
  EXPECT_EQ(caster->node->Hud->hp_bar->GetColor().a, 1);
}

// The turn is taken at once, still held at half time, half undone at 0.75 and gone at 1.
TEST_F(TracksTest, TheCasterFacesItsTargetAndTurnsBackInTheEnd) {
  // Equal x and z lie at 45 degrees as seen from the origin, so the facing has to come out above
  // 40.
  NodeOf(8)->GetTransform()->SetPosition({2, 0, 2});
  const auto trigger = Add<AnimationTriggerTrack, AnimationTriggerClip>(0, 1);
  trigger->trigger = "Born";
  // Stands for the `Skill` integer that the animator is asked for below.
  trigger->IntConfig[0].value = 3;
  Cast({{8, 6}});
  EXPECT_TRUE(Animator().GetBool("Born"));
  EXPECT_EQ(Animator().GetInteger("Skill"), 3);
  const float facing = Model().GetLocalEulerAngles().y;
  EXPECT_GT(facing, 40);
  Pass(0.5);
  EXPECT_FLOAT_EQ(Model().GetLocalEulerAngles().y, facing);
  Pass(0.25);
  // Halfway through the turn back; the tolerance of 1.5 degrees leaves room for the frame on which
  // the time falls.
  EXPECT_NEAR(Model().GetLocalEulerAngles().y, facing / 2, 1.5);
  Pass(0.25);
  EXPECT_EQ(Model().GetLocalEulerAngles().y, 0);
  EXPECT_EQ(CardOf(kCaster)->actConfig, nullptr);
}

// Each round is one case: a trigger that hands nothing over, an ability held back by a conflict,
// and one that is free to act.
TEST_F(TracksTest, OnlyAnAbilityThatMayMoveHandsOverItsTargets) {
  const auto trigger = Add<AnimationTriggerTrack, AnimationTriggerClip>(1, 1);
  trigger->boolConfig[0].animBool = true;
  trigger->m_moveTo = e_MoveTo::Row;
  trigger->ConflitBool.resize(1);
  trigger->ConflitBool[0].animStr = "Show";
  for (const auto& [name, isInConflict, handsOver] : {std::tuple("Born", false, false),
                                                      {"Ability", true, false},
                                                      {"SpecialAbility", false, true}}) {
    trigger->trigger = name;
    // The conflict entry names `Show` and is met while that flag is false, so setting it to true
    // takes the conflict away.
    Animator().SetBool("Show", !isInConflict);
    // No role has the id 99. It is left out of the targets with an error, and the two around it
    // keep their order.
    Cast({{8, 99, 6}});
    caster->director->Stop();  // before the clip's time
    EXPECT_EQ(CardOf(kCaster)->actConfig != nullptr, handsOver) << name;
  }
  // Reads what the last round left behind, so the case that hands its targets over has to stay
  // last in the list.
  EXPECT_THAT(CardOf(kCaster)->actConfig->TargetNodes, ElementsAre(NodeOf(8), NodeOf(6)));
  EXPECT_EQ(CardOf(kCaster)->actConfig->moveTo, e_MoveTo::Row);
  EXPECT_THAT(TakeErrors(), testing::Contains("Error: Get target Error >>> 99"));
}

// The way there takes 0 to 0.5 and the way back 1 to 1.5, with a gap between them in which the
// caster has to stay at its target.
TEST_F(TracksTest, AMoveReachesItsTargetAndComesHomeAlsoWhenItIsCutShort) {
  const auto there = Add<MoveAttackTrack, MoveAttackClip>(0, 0.5);
  const auto back = Add<MoveAttackTrack, MoveAttackClip>(1, 0.5);
  there->moveAttackConfig.moveCurve = back->moveAttackConfig.moveCurve = Curve::Linear(0, 0, 1, 1);
  back->moveAttackConfig.moveType = MoveAttackConfig::MoveType::Backward;
  // The first number is the weight with which the target joins the camera's group, checked right
  // after the cast.
  there->dest_camera = {4, 5};
  const Vector3 size = Model().GetLocalScale();
  Cast({{8}});
  const auto group = player->lensrigController->targetGroup;
  EXPECT_EQ(group->members.at(group->FindMember(NodeOf(8)->GetTransform())).weight, 4);
  // Half of the way there: x is 1 on a path of 2.
  Pass(0.25);
  EXPECT_TRUE(Near(Model().GetPosition(), {1, 0, 0}));
  // The time is now 0.75, in the gap. The caster stands at the target's place and has taken its
  // size.
  Pass(0.5);
  EXPECT_TRUE(Near(Model().GetPosition(), PlaceOf(8)));
  EXPECT_TRUE(Near(Model().GetLocalScale(), Vector3(CardOf(8)->thisOrderSize)));
  // At 1.125 a quarter of the way back is done, so x has gone from 2 to 1.5. The stop that follows
  // cuts the rest short and still has to bring back place and size.
  Pass(0.375);
  EXPECT_TRUE(Near(Model().GetPosition(), {1.5f, 0.75f, 0}));
  caster->director->Stop();
  EXPECT_TRUE(Near(Model().GetPosition(), PlaceOf(kCaster)));
  EXPECT_EQ(Model().GetLocalScale(), size);

  // The first round has the switch on but no target, the second a target but the switch off.
  // Neither may move the caster.
  for (const bool hasTarget : {false, true}) {
    Base::Config::EnableMoveAttackBehaviour = !hasTarget;
    Cast({hasTarget ? RoleIds{8} : RoleIds{}});
    Pass(0.25);
    EXPECT_TRUE(Near(Model().GetPosition(), PlaceOf(kCaster)));
  }
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// The curve runs from 0 to 2 on the three axes, so half time gives 1 on each before mirroring.
TEST_F(TracksTest, AnAnimationIsMirroredByTheNodeAndTakenBack) {
  auto* clip = scenix::Create<scenix::AnimationClip>();
  const Curve rising = Curve::Linear(0, 0, 1, 2);
  clip->channels = {{"", "", "localPosition", {rising, rising, rising}}};
  const auto animation = Add<TransformAnimationTrack, TransformAnimationClip>(0, 1);
  animation->clip = clip;
  animation->shouldDistinguishNodeFoward = animation->shouldInvertYAxis = true;
  // The negative x mirrors the motion sideways. The y of the node is positive, so the -1 expected
  // on that axis comes from shouldInvertYAxis; z is left alone.
  caster->node->torward = {-1, 1, 0};
  const Vector3 home = PlaceOf(kCaster);
  Cast({{7}});
  Pass(0.5);
  EXPECT_TRUE(Near(PlaceOf(kCaster) - home, {-1, -1, 1}));
  Pass(0.5);
  EXPECT_EQ(PlaceOf(kCaster), home);
  // The helper object of the clip has to be gone once the play is over.
  EXPECT_FALSE(scenix::SceneObject::Find("TransformAnimationDummy"));
}

TEST_F(TracksTest, AShakeIsATriggerOfTheLayoutsAnimator) {
  const auto layout = player->hub->GetSceneObject()->GetComponent<scenix::Animator>();
  // The layout borrows the caster's controller so that it has a `Born` parameter to be set.
  layout->controller = Animator().controller;
  Add<CameraShakeTrack, CameraShakeClip>(0, 1)->trigger = "Born";
  Cast({{7}});
  EXPECT_TRUE(layout->GetBool("Born"));
}

// The first clip holds the scale from 0 to 1. The second would start at 0.25, finds a scale that
// isn't plain and drops out, so the scale is still 0.5 at 0.75.
TEST_F(TracksTest, OneClipAtATimeHasTheTimeScaleAndTheGameGetsItBack) {
  Add<TimeScaleTrack, TimeScaleClip>(0, 1)->timeScale = 0.5f;
  const auto second = Add<TimeScaleTrack, TimeScaleClip>(0.25, 0.25);
  second->timeScale = 0.25f;
  Cast({{7}});
  Pass(0.75);
  EXPECT_EQ(Time::GetScale(), 0.5f);
  // One message for each clip that looked at the scale: the first saw 1, the second the 0.5 of the
  // first.
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: --------->1         1", "Error: --------->0.5         1"));
  // A change by the game during the clip is kept back: the scale stays 0.5 until the clip ends and
  // is 2 from then on.
  RunScript("CS.Druv.Script.TSControllerManeger.Instance:SetTimeScaleByGame(2)");
  EXPECT_EQ(Time::GetScale(), 0.5f);
  Pass(1.25);
  EXPECT_EQ(Time::GetScale(), 2);

  // This clip now starts whatever the scale is. Its factor multiplies that of the game, 2 times
  // 0.25, which gives 0.5.
  second->isCutDownOther = true;
  Cast({{7}});
  EXPECT_EQ(Time::GetScale(), 2);  // the first drops out of a sped-up battle
  Pass(0.25);
  EXPECT_EQ(Time::GetScale(), 0.5f);
  caster->director->Stop();
  EXPECT_EQ(Time::GetScale(), 2);
}

// Each round begins an override of 0.3 that ends at 2 and tries to end it. A time 0.01 late or
// another factor leaves it in force; 0.001 late is still taken as its end.
TEST_F(TracksTest, AClipEndsOnlyTheOverrideThatItBegan) {
  TSControllerManeger& controller = *TSControllerManeger::Instance();
  controller.SetTimeScaleByGame(1.1f);
  for (const auto& [time, factor, ends] :
       {std::tuple(2.01, 0.3f, false), {2, 0.4f, false}, {2.001, 0.3f, true}}) {
    controller.SetTimeScaleByTimelineTrack(0.3f, 2);
    controller.ResetTimeScaleTrack(time, factor);
    // The game's own 1.1 is back exactly when the override has ended.
    EXPECT_EQ(Time::GetScale() == 1.1f, ends) << time;
  }
}

TEST_F(TracksTest, BulletTimeSlidesToItsScaleAndStaysThere) {
  Add<scenix::Track, BulletTimeClip>(0, 2)->BulletTimeTimeScale = 0.2f;
  // On scaled time the clip would slow down its own play, and a pass of 1 second would no longer
  // be half of it.
  caster->director->clock = scenix::Director::Clock::UnscaledGameTime;
  Cast({{7}});
  Pass(1);
  // Half of the way from 1 to 0.2 is 0.6. After 3 seconds, one past the clip's end, the scale is
  // still 0.2.
  EXPECT_FLOAT_EQ(Time::GetScale(), 0.6f);
  Pass(2);
  EXPECT_FLOAT_EQ(Time::GetScale(), 0.2f);
}

TEST_F(TracksTest, ClipsFindTheirObjectsAmongTheDirectorsReferences) {
  // Both clips name their object `hero`, so they share this one reference.
  caster->director->references.Set("hero", caster->roleGO);
  Add<scenix::Track, PlayableColorAsset>(0, 1).clip->card = "hero";
  const auto shown = Add<scenix::Track, PlayablePrefabAsset>(0, 0.25);
  shown.clip->source = "hero";
  shown->prefab = Template(R"({"name": "Halo"})");
  Cast({{7}});
  Pass(0.5);
  EXPECT_EQ(Skin().GetMainColor(), scenix::WithAlpha(scenix::kWhite, 0.5f));
  // Takes the play back into the prefab's clip, which ended at 0.25, so that it starts a second
  // time. The count of one shows that the first instance was given back.
  caster->director->SetTime(0);
  Pass(kFrame);
  ASSERT_EQ(Instances("Halo").size(), 1u);
  EXPECT_EQ(Instances("Halo")[0]->GetParent(), caster->roleGO);
  caster->director->Stop();
  EXPECT_THAT(Instances("Halo"), IsEmpty());
}

// Follows a copy from its arrival to its return: it is kept within the scene's bounds, fires its
// trigger past the set time and leaves neither an avatar nor an extra object behind.
TEST_F(TracksTest, ACopyJumpsOutWithinTheSceneAndGoesBackToTheCache) {
  // The copy arrives some frames after the cast. Against a length of 1000 that wait hardly counts,
  // so the progress is still near 0 when it is there.
  const auto jump = Add<JumpoutTrack, JumpoutClip>(0, 1000);
  for (auto* param : {&jump->inner, &jump->outter}) {
    *param = {Curve::Linear(0, 1, 1, 1), -1, Curve::Linear(0, 1, 1, 1), 1, "Born", 0.5f};
  }
  // Counted before a copy is made, so that the checks below can tell one more from none left.
  const size_t heroes = Instances("Hero").size();
  Cast({{7}});
  EXPECT_FALSE(CardOf(kCaster)->avatar);

  Base::Config::EnableJumpOut = true;
  Cast({{7}});
  // A copy still on its way when the play stops must not turn up later: the count below allows for
  // just the one of the next cast.
  caster->director->Stop();  // before the copy is there
  Cast({{7}});
  ASSERT_TRUE(game.RunUntil([&] { return bool(CardOf(kCaster)->avatar); }));
  const auto copy = CardOf(kCaster)->avatar;
  // The right bound lies close enough to hold the copy back. Its centre plus half its scaled width
  // then ends at 0.5.
  caster->node->manager->sceneBounds = scenix::Bounds::Between({-0.2f, -50, 0}, {0.5f, 50, 0});
  Pass(kFrame);
  const float halfWidth = copy->config->size / 2 * copy->GetTransform()->GetLocalScale().x;
  EXPECT_FLOAT_EQ(copy->GetTransform()->GetPosition().x + halfWidth, 0.5f);
  EXPECT_EQ(Instances("Hero").size(), heroes + 1);

  EXPECT_FALSE(copy->animator->GetBool("Born"));
  // Progress 0.7 is past the 0.5 set for the trigger, which reaches both the copy and the caster.
  caster->director->SetTime(700);
  Pass(kFrame);
  EXPECT_TRUE(copy->animator->GetBool("Born") && Animator().GetBool("Born"));
  caster->director->Stop();
  EXPECT_FALSE(CardOf(kCaster)->avatar);
  EXPECT_EQ(Instances("Hero").size(), heroes);
}

TEST_F(TracksTest, ACopyThatLayIdleInThePoolJumpsOutAsNew) {
  const auto jump = Add<JumpoutTrack, JumpoutClip>(0, 1000);
  jump->outter = {Curve::Linear(0, 1, 1, 1), -1, Curve::Linear(0, 1, 1, 1), 1, "", 0};
  Base::Config::EnableJumpOut = true;
  // The first round leaves a changed copy in the pool, and the second has to find it active and
  // with its self light at 0.
  for (int round = 0; round < 2; ++round) {
    Cast({{7}});
    ASSERT_TRUE(game.RunUntil([&] { return bool(CardOf(kCaster)->avatar); }));
    const auto copy = CardOf(kCaster)->avatar;
    const auto skin = copy->skinnedMeshes.at(0)->GetMaterial();
    EXPECT_TRUE(copy->GetSceneObject()->IsActiveInHierarchy());
    EXPECT_EQ(skin->GetFloat("_SelfLightness"), 0);
    // The mark that the next round must not see.
    copy->SetSpriteSelfLight(1);
    caster->director->Stop();
    RunScript("CS.Druv.Base.GameObjectPool.ClearAllCachePool()");  // on into the idle stack
  }
}

// The second clip starts while the speed is the 2 of the first. Giving back what it found itself
// would leave 2 instead of the speed before the cast.
TEST_F(TracksTest, SpeedClipsGiveBackWhatTheFirstOfThemFound) {
  Add<AnimationSpeedTrack, AnimationSpeedClip>(0, 0.25)->speed = 2;
  Add<AnimationSpeedTrack, AnimationSpeedClip>(0.25, 0.25)->speed = 3;
  // Two different speeds show that the value is noted anew for each cast.
  for (const float before : {1.0f, 0.5f}) {
    Animator().speed = before;
    Cast({{7}});
    // At 0.3 the second clip is in force; the pass after it goes beyond its end at 0.5.
    Pass(0.3);
    EXPECT_EQ(Animator().speed, 3);
    Pass(0.5);
    EXPECT_EQ(Animator().speed, before);
  }
}

// At 0.5 the caster stands at the target and the way back hasn't begun. Home and size have to be
// those from before the first cast, not the ones found when the second cuts in.
TEST_F(TracksTest, AMoveAttackThatIsCutBeforeItsWayBackEndsAtHome) {
  const auto there = Add<MoveAttackTrack, MoveAttackClip>(0, 0.25);
  const auto back = Add<MoveAttackTrack, MoveAttackClip>(1, 0.25);
  there->moveAttackConfig.moveCurve = back->moveAttackConfig.moveCurve = Curve::Linear(0, 0, 1, 1);
  back->moveAttackConfig.moveType = MoveAttackConfig::MoveType::Backward;
  const auto model = CardOf(kCaster)->GetTransform();
  const Vector3 size = model->GetLocalScale();
  for (int skills = 0; skills < 2; ++skills) {  // the second cuts the first
    Cast({{7}});
    Pass(0.5);
    EXPECT_TRUE(Near(model->GetPosition(), PlaceOf(7)));
  }
  caster->director->Stop();
  EXPECT_TRUE(Near(model->GetPosition(), PlaceOf(kCaster)));
  EXPECT_TRUE(Near(model->GetLocalScale(), size));
}

// The first cast turns the caster towards role 8. The next one has no targets and must neither
// keep that turn nor make one of its own.
TEST_F(TracksTest, AnActionWithoutTargetsDoesNotTurnTheCasterBefore) {
  Add<AnimationTriggerTrack, AnimationTriggerClip>(0, 2);
  Cast({{8}});
  caster->director->Stop();
  Cast({}, 6);
  EXPECT_EQ(CardOf(kCaster)->GetTransform()->GetLocalRotation(), scenix::kNoRotation);
}

// The replacement fails on purpose. Its error is reported, and the event on the other track is
// still sent.
TEST_F(TracksTest, ScriptsCanReplaceWhatAClipPlays) {
  Add<HudTrack, HudClip>(0, 1);
  AddEvent(0, "still played");
  RunScript("hotfix(CS.HudClip, 'CreatePlayable', function() error 'replaced' end)");
  Cast({{7}});
  // Takes the replacement away again, so that it doesn't reach later tests through the scripts.
  RunScript("hotfix(CS.HudClip, 'CreatePlayable', nil)");
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("replaced")));
  EXPECT_THAT(Heard(), ElementsAre("still played"));
}

// Shows that a moment registered by RegisterBehaviour can be replaced. The clip's duration of 1
// divided by 4 gives 0.25, a value that the cast alone wouldn't show at time 0.
TEST_F(TracksTest, ScriptsCanReplaceAMomentOfABehaviour) {
  Add<GraynessTrack, GraynessClip>(0, 1);
  RunScript(
      R"(hotfix(CS.GraynessBehaviour, "ProcessFrame", function(self, playable, frame, node)
    node.card:SetGrayness(playable:GetDuration() / 4)
  end))");
  Cast({{7}});
  EXPECT_EQ(Skin().GetFloat("_Grayness"), 0.25f);
  RunScript(R"(hotfix(CS.GraynessBehaviour, "ProcessFrame", nil))");
}

// The id set on the clip has to arrive in its template as the event's name. The playable it
// creates has no behaviour.
TEST(TimelineConfigTest, AnEditClipGoesByItsTemplateAndAToolGetsItsFolder) {
  auto* clip = new EditClip<EventBehaviour, EventAsset>;
  clip->SetConfigId("OnHit");
  EXPECT_EQ(clip->GetTemplate()->eventName, "OnHit");
  EXPECT_EQ(clip->CreatePlayable({}, 1).GetBehaviour(), nullptr);
  scenix::DestroyImmediate(clip);
  scenix::ObjectTable::EndFrame();  // frees it

  const scenix::TestFolder folder;
  // The folder has to exist and be empty: `preset.json` names the file to come and must not be
  // made itself.
  ConfigUti::CheckDir(folder.Path() / "a/b/preset.json");
  EXPECT_TRUE(std::filesystem::is_empty(folder.Path() / "a/b"));
}

}  // namespace
}  // namespace Druv::Battle
