/*
 * Runs battle steps in a simulated battle and checks what they cause. A test queues steps on
 * `player`, loads them, starts playback and lets game time pass with Pass or PassUntilEnd. It then
 * compares the order of `events`, the logged errors and the objects in the scene. Steps are queued
 * before Load, except where a test wants them to be ahead of their assets. Replay and ClearBattle
 * show that what a step kept from one run does not leak into the next.
 */
#include <gmock/gmock.h>

#include "battle/playback/episodes/director_group.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/episodes/episode_buff_fx.h"
#include "battle/playback/episodes/episode_cutscene.h"
#include "battle/playback/episodes/episode_dim.h"
#include "battle/playback/episodes/episode_winning_streak.h"
#include "battle/playback/episodes/text_episodes.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/test_battle.h"
#include "battle/presentation/cutscenes/battle_cutscene.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text/label.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// A cut-scene that goes on until it is stopped.
constexpr const char* kCutscene = R"({"name": "Scene", "components": [
    {"class": "UIRectangle"}, {"class": "UICanvas"}, {"class": "TestCutscene"}]})";

// No time is involved: the flag changes when Play or Stop is called, so a test decides to the
// frame when the cut-scene step may go on.
class TestCutscene : public BattleCutscene {
 public:
  void Play() override { isPlaying = true; }
  void Stop() override { isPlaying = false; }
  bool IsPlaying() const override { return isPlaying; }

  bool isPlaying = false;
};
// The name has to match the class in kCutscene, or the prefab's component would not become this
// type.
const auto kRegistered = Register<TestCutscene, BattleCutscene>("TestCutscene");

class Steps : public TestBattle {
 protected:
  // A fourth value in an event is the hit segment it belongs to. "combo" hits at 0.25, 0.5 and
  // 0.75 s for segments 0, 1 and 2; its end is at 2.5 s, or at 1.75 s when segment 2 is reached.
  Steps()
      : TestBattle({Skill("combo", 3,
                          {{0.25, "OnHit", "x"},
                           {0.5, "OnHit", "1", 1},
                           {0.75, "OnHit", "2", 2},
                           {2.5, "OnNext"},
                           {1.75, "OnNext", "", 2}}),
                    Skill("heal", 1, {{0.25, "OnRevive", "1"}}),
                    Skill("rebirth", 1, {{0.25, "OnDie"}, {0.5, "OnRevive"}}),
                    {"bundles/sweep.data.json", R"({"class": "Timeline", "fields": {
                        "fixedDuration": 1, "tracks": [{"class": "AnimationTrack"}]}})"},
                    {"bundles/scene.prefab.template.json", kCutscene}}) {}

  void SetUp() override {
    TestBattle::SetUp();
    // Tests that need somebody who is not in the battle use other ids, such as 5 and 42.
    Describe({0, 6, 7});
  }
  // Drops what was recorded while starting, so lists compared after this lack "BattleBegin" and
  // whatever the first steps raised at once. Tests that care about those call Load and
  // player->Play themselves.
  void Play() {
    Load();
    player->Play();
    events.clear();
  }
  template <class T>
  T& Step(size_t index) {
    // A wrong index or a wrong step type throws here, so the test fails at once instead of reading
    // another object.
    return dynamic_cast<T&>(*player->episodes.at(index));
  }
  // Goes by the name on the Transform; an instance of a prefab is found as, say, "Spark(Clone)".
  static size_t Count(std::string_view name) {
    const auto all = SceneObject::FindComponents<Transform>();
    return static_cast<size_t>(
        std::ranges::count_if(all, [&](const auto& each) { return each->GetName() == name; }));
  }
};

// ---- Skills ----

TEST_F(Steps, ASkillPlaysOnlyTheSegmentsThatTheReportReached) {
  // The damage equals the segment number, so `events` shows directly which segments were played.
  // The short skill after the long one shows that segments do not carry over.
  for (const int32_t segments : {2, 3, 2}) {
    player->BeginSkill(0, "combo", 0);
    for (int32_t i = 0; i < segments; ++i) player->AppendCountDamage(6, 0, i, i);
  }
  Load();
  // Two segments leave out the early end at 1.75 s, which belongs to segment 2; three segments
  // take it.
  EXPECT_EQ(player->episodes[0]->GetDuration(), 2.5);
  EXPECT_EQ(player->episodes[1]->GetDuration(), 1.75);
  player->Play();
  // The skills run one after another, 6.75 s together; the tolerance leaves room for the frames
  // lost between them.
  EXPECT_NEAR(PassUntilEnd(), 2.5 + 1.75 + 2.5, 0.15);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "damage 0 to 6", "damage 1 to 6", "damage 0 to 6",
                                  "damage 1 to 6", "damage 2 to 6", "damage 0 to 6",
                                  "damage 1 to 6", "BattleEnd"));
}

// Roles 6 and 7 are both in the middle of "combo" when the strike hits them. The "hurt" meant for
// 6 must give way to his skill, while the "die" meant for 7 replaces it.
TEST_F(Steps, OnlyDeathInterruptsATargetsOwnSkill) {
  for (const uint32_t busy : {6u, 7u}) player->BeginSkill(busy, "combo", 0);
  player->BeginSkill(0, "strike", 0);
  player->AppendAction(6, "hurt", 0);
  player->AppendAction(7, "die", 0)->SetSkillProperty("die", 1);
  Load();
  // Started by hand, because the player would run the three skills in turn and nobody would be
  // busy at the hit.
  for (const auto& skill : player->episodes) skill->Play(true);
  Pass(0.625);
  EXPECT_EQ(RoleOf(6)->GetPlayingAssetName(), "combo");
  EXPECT_EQ(RoleOf(7)->GetPlayingAssetName(), "die");
  EXPECT_TRUE(RoleOf(7)->IsState(Role::State::OnHit));
}

// Both children hang on the same hit, the failing one first. The damage has to arrive all the
// same, with a single error logged.
TEST_F(Steps, AFailingHitChildCostsOnlyItself) {
  player->BeginSkill(0, "strike", 0);
  player->AppendHud(6, -1, 0, 0, 0, 0, 1);
  player->AppendCountDamage(6, 0, 1, 0);
  Play();
  // Done after loading and before the hit, so that the bar's step finds no data when its turn
  // comes.
  RoleOf(6)->GetHud()->SetData(nullptr);
  PassUntilEnd();
  EXPECT_THAT(events, Contains("damage 1 to 6"));
  EXPECT_EQ(TakeErrors().size(), 1u);
}

TEST_F(Steps, ASkillRevivesAndAWeaponSpendsItsPower) {
  BattleEvent::OnWeaponPowerChange.Add([&](const std::string& text) { events.push_back(text); });
  // Weapon 13 is left unregistered on purpose: its power change below ends in the error checked
  // last, and raises no event.
  player->RegisterWeapon(14);
  player->BeginSkill(6, "die", 0);
  player->WeaponPowerChange(14, 6, 40, 0);
  player->WeaponPowerChange(13, 0, 40, 0);
  player->BeginSkill(14, "heal", 0);
  player->AppendReviveEpisode(14, {6}, 1);
  Play();
  Pass(0.625);
  EXPECT_TRUE(RoleOf(6)->IsDead());
  PassUntilEnd();
  EXPECT_FALSE(RoleOf(6)->IsDead());
  EXPECT_TRUE(RoleOf(6)->roleGO->IsActiveSelf());
  // No step reports a power of 0: "0#14" comes from the weapon playing its own skill after the
  // reported 40.
  EXPECT_THAT(events, ElementsAre("40#14", "0#14", "BattleEnd"));
  EXPECT_THAT(TakeErrors(), Contains("Error: Weapon actor can't find, caster = 13"));
}

// A revival has to stop the death skill itself. Otherwise its later events would still kill or
// hide the role.
TEST_F(Steps, WhoIsRevivedInTheMidstOfHisDeathLives) {
  player->BeginSkill(6, "die", 0);
  Load();
  const auto role = RoleOf(6);
  for (const double moment : {0.125, 0.375}) {  // before his "OnDie", and after it
    SCOPED_TRACE(moment);
    player->Replay();
    Pass(moment);
    EXPECT_TRUE(role->IsPlayingSkill());
    // Goes through the script binding, as a revival from the scripts would.
    RunScript("player:GetRole(6):NotifyRevive()");
    EXPECT_FALSE(role->IsPlayingSkill());
    // From the first moment this leads to 0.625 s, well past the "OnDie" that would have come had
    // the skill gone on.
    Pass(0.5);
    EXPECT_FALSE(role->IsDead());
    EXPECT_TRUE(role->roleGO->IsActiveInHierarchy());
    EXPECT_TRUE(role->GetHud()->IsActiveAndEnabled());
  }
}

// The counterpart of the test above: here the revival comes from the role's own skill, which must
// not be stopped by it. "rebirth" kills at 0.25 s and revives at 0.5 s, so he is dead at 0.375 s
// and alive at 0.625 s.
TEST_F(Steps, WhoRaisesHimselfPlaysOn) {
  player->BeginSkill(6, "rebirth", 0);
  player->AppendReviveEpisode(6, {6}, 0);
  Play();
  Pass(0.375);
  EXPECT_TRUE(RoleOf(6)->IsDead());
  Pass(0.25);
  EXPECT_FALSE(RoleOf(6)->IsDead());
  EXPECT_TRUE(RoleOf(6)->IsPlayingSkill());
}

TEST_F(Steps, AStepThatIsAheadOfItsAssetWaitsForItOrGivesUp) {
  Episode::CanExecuteBeforeResLoad = true;
  Episode::playEpisodeTimeOut = [&](const auto&, const std::string& res) { events.push_back(res); };
  // Loading comes before the steps are queued, so neither of them has its asset yet.
  Load();
  for (const char* res : {"strike", "no.skill"}) {
    player->BeginSkill(0, res, 0);
    player->AppendCountDamage(6, 0, 1, 0);
  }
  auto &late = Step<EpisodeAction>(0), &lost = Step<EpisodeAction>(1);
  // Long enough that the real asset arrives first; the second step gets 5 s for an asset that does
  // not exist.
  Episode::loadResourceTimeOut = 1000;
  late.Load();
  // With CanExecuteBeforeResLoad set, a step counts as loaded straight away and does its waiting
  // while it plays.
  EXPECT_TRUE(late.IsLoaded());
  late.Play(true);
  EXPECT_TRUE(late.IsPlaying());
  ASSERT_TRUE(game.RunUntil([&] { return !events.empty(); }));
  EXPECT_THAT(TakeEvents(), ElementsAre("damage 1 to 6"));

  Episode::loadResourceTimeOut = 5;
  lost.Load();
  lost.Play(true);
  // Just short of the 5 s limit, then just past it at 5.1 s. The step gives up, reports its
  // asset's name and does not play its damage child.
  Pass(4.9);
  EXPECT_TRUE(lost.IsPlaying());
  Pass(0.2);
  EXPECT_FALSE(lost.IsPlaying());
  EXPECT_THAT(events, ElementsAre("no.skill"));
}

// ---- Rounds and preludes ----

TEST_F(Steps, RoundsLastAsLongAsTheirChildrenAsk) {
  // A minimum of 5 s means nothing without children, so this round is over at once.
  player->RoundStart(1, 0, 5);  // without children
  player->RoundStart(2, 0, 1);
  player->AppendCountDamage(6, 0, 1, 0);
  player->RoundStart(3, 0, 0.25f);
  player->AppendBuffFx(6, "spark.prefab", 0);
  player->RoundEnd(0);
  player->AppendAction(6, "opening", 0);  // not waited for
  Load();
  std::vector<double> durations;
  for (const auto& step : player->episodes) durations.push_back(step->GetDuration());
  // In order: no children; the 1 s minimum over a child that takes no time; the effect's 0.5 s
  // over a minimum of 0.25 s; and the 1 s of "opening", which counts here although nobody waits
  // for it.
  EXPECT_THAT(durations, ElementsAre(0, 1, 0.5, 1));
  player->Play();
  // Round 1 ended within Play, so round 2 has already begun. The 1.5 s below are 1 s for round 2
  // and 0.5 s for round 3.
  EXPECT_EQ(player->CurrentRound, 2);
  EXPECT_NEAR(PassUntilEnd(), 1.5, 0.05);
  EXPECT_NEAR(player->realTimeOfBattle, 1.5, 0.05);
}

// The first prelude step has no timeline of its own and lasts as long as "hurt", 0.5 s. The second
// has a timeline of 1 s but goes on for the 1.75 s of its child.
TEST_F(Steps, PreludesWaitForAllTheirChildrenAndCallBackOnce) {
  int calls = 0;
  player->SetupContainer([&] { ++calls; });
  player->AppendAction(6, "hurt", 0);
  player->SetupPrelude("opening");
  player->AppendAction(7, "combo", 0);
  Play();
  EXPECT_EQ(player->prelude[1]->GetDuration(), 1);
  EXPECT_NEAR(PassUntilEnd(), 0.5 + 1.75, 0.1);
  // The container's 0.5 s are not counted as battle time.
  EXPECT_NEAR(player->realTimeOfBattle, 1.75, 0.1);
  player->Replay();
  // The callback was given up when it ran, so the replay plays the children without it.
  EXPECT_EQ(calls, 1);
  const auto director = player->eventDirector;
  player->ClearBattle();
  EXPECT_FALSE(director->GetTimeline());
}

TEST_F(Steps, APreludeAnimatesTheLayout) {
  player->SetupPrelude("sweep");
  Play();
  const auto director = player->eventDirector;
  // The track names no target itself; playing the prelude has to bind it to the layout's animator.
  EXPECT_EQ(director->GetBinding(director->GetTimeline()->tracks[0]),
            player->hub->GetSceneObject()->GetComponent("Animator"));
}

TEST_F(Steps, ValuesReachTheBarsAndTheScripts) {
  BattleEvent::OnBubbleShow.Add(
      [&](int32_t sound) { events.push_back(Format("sound {0}", sound)); });
  BattleEvent::OnBattleRolePropChanged.Add(
      [&](uint32_t id, double prop, double, double, double last) {
        events.push_back(Format("{0} has {1} at {2}", id, prop, last));
      });
  // None of the steps below holds the round up, so the battle is over when Play returns and no
  // time has to pass.
  player->RoundEnd(0);
  player->AppendModifyHp(6, 80, 0);
  player->AppendModifyMaxHp(6, 150, 0);
  player->AppendHud(7, 0, 20, 30, 0, 0, 0);
  player->AppendAddBuffArray(7, 1, "fire", 0);
  player->AppendTalkingBubble(7, "Quiet", 0, 0);
  // Sound 4 is announced; the 0 of the bubble before means no sound and raises nothing.
  player->AppendTalkingBubble(7, "Loud", 0, 4);
  player->AppendRolePropChange(6, 0, 9, 1, 2, 3);
  player->AppendRolePropChange(42, 0, 9, 1, 2, 3);
  Load();
  player->Play();
  const auto first = RoleOf(6)->GetHud(), second = RoleOf(7)->GetHud();
  // Hp was set to 80 first; raising the maximum to 150 then lifted it by 50.
  EXPECT_EQ(first->hp, 130);
  EXPECT_EQ(std::tuple(second->hp, second->mp, second->sp), std::tuple(100, 20, 30));
  EXPECT_EQ(second->buffsArray[1]["fire"].count, 1);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "sound 4", "6 has 9 at 3", "BattleEnd"));
  EXPECT_THAT(TakeErrors(), Contains("Error: RoleProp actor can't find, caster = 42"));
}

// ---- Effects ----

TEST_F(Steps, AnEffectGoesBackByItselfAndIsNeverShownTwice) {
  player->BeginSkill(0, "strike", 0);
  player->AppendBuffFx(6, "spark.prefab", 0);
  Load();
  // Taken out of the skill and played by hand, so that its timing does not depend on the strike.
  auto& effect = dynamic_cast<EpisodeBuffFx&>(*Step<EpisodeAction>(0).onHitAction[0][0]);
  EXPECT_FALSE(effect.ShouldWait());
  effect.Play(false);
  Pass(0.25);
  // Starts the 0.5 s anew with the effect still on show. At 0.625 s it therefore still plays, as
  // one object, and by 0.875 s it is gone.
  effect.Play(false);
  Pass(0.375);
  EXPECT_TRUE(effect.IsPlaying());
  EXPECT_EQ(Count("Spark(Clone)"), 1u);
  Pass(0.25);
  EXPECT_EQ(Count("Spark(Clone)"), 0u);

  effect.Play(false);
  // Clearing in mid-effect must take the object away too, by the next frame.
  player->ClearBattle();
  Pass(kFrame);
  EXPECT_EQ(Count("Spark(Clone)"), 0u);
  effect.res = "mask.prefab";  // its next use
  // The 0.5 s worked out for the spark must not stick to a step that now has another asset.
  EXPECT_EQ(effect.GetDuration(), 0);
}

TEST_F(Steps, ALastingEffectStaysUntilItIsRemoved) {
  BattleEvent::OnBattleBuffChangeCallback.Add([&](uint32_t id, int buff, int level, bool isAdded) {
    events.push_back(Format("{0} {1} {2} {3}", id, buff, level, isAdded));
  });
  // The 2 s minimum keeps the battle going past the effect's own 0.5 s, so at 1.5 s an effect that
  // is not sustained would be gone.
  player->RoundStart(1, 0, 2);
  player->AppendAddSustainedBuffFx(0, 5, 2, "spark.prefab", 0, 0);
  player->RoundEnd(0);
  player->AppendRemoveSustainedBuffFx(0, 5, 2, 0);
  // Role 42 does not exist, yet the scripts are still told of the removal.
  player->AppendRemoveBuff(42, 1001, 0);
  Load();
  player->Play();
  Pass(1.5);
  ASSERT_EQ(Count("Spark(Clone)"), 1u);
  PassUntilEnd();
  Pass(kFrame);
  EXPECT_EQ(Count("Spark(Clone)"), 0u);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "round 1", "0 5 2 True", "0 5 2 False",
                                  "removeBuff#42#1001", "BattleEnd"));
}

TEST_F(Steps, AWinningStreakAppearsLateAboveItsCaster) {
  player->RoundEnd(0);
  player->AppendWinningStreak(7, 0, "spark.prefab", 0.5f, 0, 0, 0);
  Play();
  Pass(1);
  EXPECT_EQ(Count("Spark(Clone)"), 0u);  // the game has no canvas for it

  // With this canvas in place, the replay of the same step shows the effect.
  const auto canvas = SceneObject::Create("CanvasBelowHUD");
  canvas->GetTransform()->SetParent(SceneObject::Create("UIRoot")->GetTransform());
  canvas->AddComponent<UICanvas>()->SetMode(CanvasMode::Camera);
  canvas->GetComponent<UICanvas>()->SetCamera(player->hub->battleCamera);
  player->Replay();
  // The delay is 0.5 s: nothing at 0.45 s, the effect at 0.55 s.
  Pass(0.45);
  EXPECT_EQ(Count("Spark(Clone)"), 0u);
  Pass(0.1);
  const auto spark = canvas->GetTransform()->Find("Spark(Clone)");
  ASSERT_TRUE(spark);
  // An orthographic camera shows twice its orthographicSize in height, so this turns world units
  // into canvas pixels. The effect is expected 1.5 units up, plus 80 pixels.
  const float pixelsAUnit = 2340 / (2 * player->hub->battleCamera->orthographicSize);
  EXPECT_NEAR(spark->GetLocalPosition().y, 1.5 * pixelsAUnit + 80, 0.1);
  EXPECT_EQ(spark->GetLocalScale(), Vector3(1));
  // Now at 1.15 s; begun at 0.5 s and lasting 0.5 s, the effect has been destroyed, and the
  // reference turns false.
  Pass(0.6);
  EXPECT_FALSE(spark);
}

TEST_F(Steps, AHighlightFadesAllOthers) {
  player->InsertHightLight(0, true);
  player->RoundStart(1, 0, 10);
  player->AppendCountDamage(6, 0, 1, 0);
  Load();
  const auto gray = [&](uint32_t id) {
    return RoleOf(id)->GetCard()->materials[0][0]->GetFloat("_Grayness");
  };
  // A reference, so the checks below read the colour of that moment.
  const Color& sky = player->backgroundLoader->renderer->color;
  // Sets the length of the last frame, on which the first values of the fade depend: 0.02 s gives
  // a grayness of 0.1.
  FrameLoop::Step(0.02);
  player->Play();
  EXPECT_FLOAT_EQ(gray(6), 0.1f);
  EXPECT_FLOAT_EQ(sky.r, 0.93f);
  Pass(1);
  // The highlight does not hold up the round behind it. By now all but role 0 are fully gray, and
  // Stop must undo that at once.
  EXPECT_EQ(player->CurrentRound, 1);
  EXPECT_EQ(gray(7), 1);
  EXPECT_EQ(gray(0), 0);
  player->Stop();
  EXPECT_EQ(gray(7), 0);
  EXPECT_EQ(sky, Color());
}

TEST_F(Steps, ADimStepLiftsBarsOnlyWhenAsked) {
  player->BeginSkill(0, "strike", 0);
  const auto dim = player->AppendDimEffect(0, {6}, DimOperation::Unknown, 3);
  Play();
  // The warning says that the operation was not set properly; the step still exists and can be
  // used below.
  EXPECT_THAT(log.Take(), Contains("Warning: 未正确设置 operation"));
  const auto hud = RoleOf(6)->GetHud();
  // Lowering a bar that was not lifted changes nothing, and the result says so. After a lift the
  // same call answers true and puts the bar back on its own layer.
  EXPECT_FALSE(dim->SetHudCanvasActive(6, false, hud));
  EXPECT_TRUE(dim->SetHudCanvasActive(6, true, hud));
  const auto canvas = hud->GetSceneObject()->GetComponent<UICanvas>();
  EXPECT_EQ(canvas->sortingLayerName, "HudLayer1");
  EXPECT_TRUE(dim->SetHudCanvasActive(6, false, hud));
  EXPECT_EQ(canvas->sortingLayerName, "Hud");
}

TEST_F(Steps, OneTextShowsAllHitsAlsoInAReplay) {
  player->BeginSkill(0, "combo", 0);
  // Three damage steps make the skill reach segment 2, so all three hits of "combo" happen.
  for (int32_t i = 0; i < 3; ++i) player->AppendCountDamage(6, 0, 1, i);
  const auto multi = player->AppendMultiSegmentFloatText();
  // Segment 2 is filled before segment 0, and segment 1 not at all. Its hit must leave the text as
  // it is.
  player->AppendMultiSegmentFloatTextInfo(6, "damage", "-30", 0, 0, 0, multi, 2, "");
  player->AppendMultiSegmentFloatTextInfo(6, "damage", "-10", 0, 0, 0, multi, 0, "");
  Load();
  const auto& texts = player->hub->textManager->textList;
  for (int play = 0; play < 2; ++play) {
    player->Replay();
    // At 0.625 s hits 0 and 1 are over and "-10" still stands; at 0.875 s hit 2 has changed it to
    // "-30".
    for (const auto& [seconds, shown] : {std::pair(0.625, "-10"), {0.25, "-30"}}) {
      Pass(seconds);
      ASSERT_EQ(texts.size(), 1u);
      EXPECT_EQ(texts[0]->root->GetComponentInChildren<UILabel>()->GetText(), shown);
    }
    Pass(3);
  }
  EXPECT_THAT(log.Take(), testing::Not(Contains(HasSubstr("多段"))));
  // One play more than there are segments: the index becomes 3 with a total of 3, which draws the
  // warning.
  multi->Play(false);
  EXPECT_THAT(log.Take(), ElementsAre("Warning: 多段伤害统计数不一致:3,total:3"));
}

// ---- Holding the battle up ----

TEST_F(Steps, ASuspensionTakesTheNextTap) {
  BattleEvent::OnBattleSuspend.Add([&](int32_t id) { events.push_back(Format("wait {0}", id)); });
  BattleEvent::OnClickBattleSuspend.Add(
      [&](int32_t id) { events.push_back(Format("tap {0}", id)); });
  player->SetupSuspend(5, "mask.prefab");  // nobody: no tap could end it
  player->SetupSuspend(7, "mask.prefab");
  Load();
  const auto input = player->hub->input;
  // Taken before playback, to see later that the suspension leaves no handler behind.
  const size_t handlers = input->clickHandlers.size();
  player->Play();
  Pass(2);
  const auto hole = player->hub->GetTransform()->Find("Mask(Clone)/Hole");
  EXPECT_EQ(hole->GetPosition(), RoleOf(7)->node->GetTransform()->GetPosition());
  // The first tap ends the suspension and the second has nothing to end, so "tap 7" appears once.
  Tap();
  Tap();
  EXPECT_FALSE(hole);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "wait 7", "tap 7", "BattleEnd"));

  // Clears the battle while the suspension still waits for its tap; its handler has to go with it.
  player->Replay();
  player->ClearBattle();  // the layout is used again
  EXPECT_EQ(input->clickHandlers.size(), handlers);
}

TEST_F(Steps, ScriptsEndTheirSuspension) {
  bool waits = true;
  // Without a callback, or with one that throws, the step must not wait. That leaves one mask on
  // show, the third, and a tap does not end it.
  player->SetupSuspendNew(6, "mask.prefab", nullptr);
  player->SetupSuspendNew(6, "mask.prefab", []() -> bool { throw Error("no guide"); });
  player->SetupSuspendNew(6, "mask.prefab", [&] { return waits; });
  Play();
  Tap();
  EXPECT_EQ(Count("Mask(Clone)"), 1u);
  waits = false;
  EXPECT_EQ(PassUntilEnd(), kFrame);
  EXPECT_EQ(Count("Mask(Clone)"), 0u);

  TakeErrors();
  player->ClearBattle();
  Describe({6});
  // As many steps as before, so a reused one that still held the throwing callback would log its
  // error again.
  for (int i = 0; i < 3; ++i) player->SetupSuspendNew(6, "mask.prefab", [] { return false; });
  Play();
  EXPECT_THAT(TakeErrors(), IsEmpty());  // the old callbacks are gone
}

TEST_F(Steps, ACutsceneHasTheTapsUntilItEndsOrIsCleared) {
  player->SetupCutscene("scene.prefab");
  player->SetupCutscene("mask.prefab");  // none at all
  Load();
  const auto input = player->hub->input;
  // Whether input is enabled and how many handlers it has: a cut-scene may change either and must
  // restore both.
  const auto untouched = std::pair(input->IsEnabled(), input->clickHandlers.size());
  const auto state = [&] { return std::pair(input->IsEnabled(), input->clickHandlers.size()); };
  auto& step = Step<EpisodeCutscene>(0);
  player->Play();
  Pass(1);
  EXPECT_NE(state(), untouched);
  EXPECT_EQ(step.cutscene->player, player);
  step.cutscene->Stop();
  // One frame is enough, since the second step finds no cut-scene in its prefab and does not wait.
  EXPECT_EQ(PassUntilEnd(), kFrame);
  EXPECT_EQ(state(), untouched);

  player->Replay();
  const auto scene = step.cutscene;
  player->ClearBattle();
  EXPECT_EQ(state(), untouched);
  // The object is gone by the next frame, though the input is already restored when ClearBattle
  // returns.
  Pass(kFrame);
  EXPECT_FALSE(scene);
  EXPECT_FALSE(step.IsLoaded());  // its next use has another scene
}

// ---- Several skills at once ----

TEST_F(Steps, AGroupMakesDirectorsOnlyWhenAllAreBusy) {
  // These steps give the group skills of 0.5 s and 1 s to play; the group is driven directly,
  // without the player.
  player->BeginSkill(0, "hurt", 0);
  player->BeginSkill(0, "opening", 0);
  Load();
  const auto brief = std::dynamic_pointer_cast<EpisodeAction>(player->episodes[0]);
  const auto lengthy = std::dynamic_pointer_cast<EpisodeAction>(player->episodes[1]);
  const auto owner = SceneObject::Create("Hero");
  owner->AddComponent<Director>();
  EpisodeDirectorGroup group(owner);
  Texts used;
  // Records which director the group chose for each play.
  const BindTimeline note = [&](Ref<Director> director, auto) {
    used.push_back(director->GetName());
  };

  group.Play(brief, SkillType::Unknown, note);
  group.Play(lengthy, SkillType::OnHit, note);
  EXPECT_EQ(group.GetPlayingAssetName(), "hurt\nopening\n");
  // The short skill has ended, the long one has not; LateUpdate is what makes the group notice.
  Pass(0.75);
  group.LateUpdate();
  EXPECT_TRUE(group.IsSkillDirty());
  EXPECT_TRUE(group.IsExistSkillType(SkillType::OnHit));
  group.Stop(lengthy);
  group.LateUpdate();
  EXPECT_FALSE(group.IsSkillDirty() || group.IsPlayingEpisode());

  group.Play(brief, SkillType::Unknown, note);
  group.Play(brief, SkillType::Unknown, note);
  group.Clear();
  group.Play(brief, SkillType::Unknown, note);
  Pass(kFrame);
  // The second play finds "Hero" busy and gets "Hero_1". Once both are free, the one freed last is
  // taken first, so "Hero_1" comes before "Hero". After Clear neither is used again, and the
  // numbering goes on with "Hero_2".
  EXPECT_THAT(used, ElementsAre("Hero", "Hero_1", "Hero_1", "Hero", "Hero_2"));
  EXPECT_EQ(Count("Hero_1"), 0u);

  // An owner without a director cannot play anything; the step is refused, not queued.
  EpisodeDirectorGroup without(SceneObject::Create("Nobody"));
  without.Play(brief, SkillType::Unknown, note);
  EXPECT_FALSE(without.IsPlayingEpisode());
  EXPECT_EQ(TakeErrors().size(), 2u);
}

}  // namespace
}  // namespace Druv::Battle
