/*
 * Plays small battles against a test fixture and checks which events come out, in what order, and
 * what stopping, replaying, skipping or clearing leaves behind. Most tests follow one path:
 * Describe puts the actors in, BeginSkill and the Append calls write the steps, Load gets them
 * ready, Play starts them, and Pass or PassUntilEnd moves the clock. The checks often compare the
 * whole list of events, so one too many fails them as well as one too few. TakeEvents empties that
 * list, which lets a test look at one stretch of play at a time. Held steps replace real skills
 * where a test has to decide by itself when a step ends.
 */
#include <gmock/gmock.h>

#include "battle/playback/actors/card_config.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/episodes/group_episodes.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/test_battle.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/stage/light_controller.h"
#include "engine/animation/animator.h"
#include "engine/timeline/director.h"
#include "engine/ui/text/text.h"
#include "ui/sprites/prefab_assets.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Player : public TestBattle {
 protected:
  // Each event is given as its time, its name and, for some, an argument. The events at 0.25 let a
  // test stop on either side of them: a Pass of 0.2 ends before the event and a second one ends
  // after it. The two "OnNext" of "combo" leave room to cut it off between 1 and 2.
  Player()
      : TestBattle({Skill("call", 1, {{0.25, "OnLuaCallback", "cheer"}}),
                    Skill("summon", 1, {{0.25, "OnSummonBorn", "Born"}}),
                    Skill("combo", 3, {{1, "OnNext"}, {2, "OnNext"}}),
                    Skill("fall", 1, {{0.25, "OnStartDie"}}),
                    Skill("boast", 1, {{0.25, "OnShowSkillInfo", "large"}}),
                    Skill("mutter", 1, {{0.25, "OnShowNormalSkillInfo"}})}) {}

  // Writes one finished skill whose effects all sit in segment 0: the reaction of the target, the
  // loss of 30 on his bar and the count of 30 damage. EndSkill closes it, so that a later Append
  // does not land in it by mistake.
  void Strike(uint32_t caster, uint32_t target, const std::string& reaction = "hurt") {
    player->BeginSkill(caster, {target}, "strike", 0);
    // The result is used without a check because BeginSkill has just made a current step;
    // AppendAction returns null when there is none.
    player->AppendAction(target, reaction, 0)->SetSkillProperty("die", reaction == "die");
    player->AppendHud(target, -30, 0, 0, 0, caster, 30);
    player->AppendCountDamage(target, caster, 30, 0);
    player->AppendAction(caster, "hurt", 0);  // he is busy, and it is passed over
    player->EndSkill();
  }
  // The index counts every entry of the list, round starts and highlights included. A wrong index
  // or another kind of step throws here, so the test fails at once.
  EpisodeAction& Action(size_t index) {
    return dynamic_cast<EpisodeAction&>(*player->episodes.at(index));
  }
};

// Plays until it is told to end, and lets the next step begin when the player says so.
struct Held : Episode {
  // Time does not end this step. It plays until the test sets isPlaying to false.
  void Play(bool) override { isPlaying = true; }
  bool IsPlaying() override { return isPlaying; }
  // Agrees to any following step, whoever its caster is, and refuses only when there is none.
  bool ValidateEarlyPlay(const SharedRef<Episode>& next) override { return next != nullptr; }
  void PlayComplete() override { ++completions; }
  double GetDuration() override { return duration; }

  bool isPlaying = false;
  // Counted rather than flagged, so that a second PlayComplete would show.
  int completions = 0;
  double duration = 0;
};

// Pushes straight into the list, past the factory and without touching the current action. The
// caller shares the step with the list and can end it while the player plays it.
SharedRef<Held> AddHeld(Episodes& list, double duration = 0, int32_t reportIndex = 0) {
  const auto step = std::make_shared<Held>();
  step->duration = duration;
  step->reportIndex = reportIndex;
  list.push_back(step);
  return step;
}

// ---- The description ----

TEST_F(Player, SubStepsGoToTheStepThatIsCurrent) {
  Describe({0, 3});
  player->RegisterSummoned(20, 3, "hero.prefab");
  player->RoundStart(1, 0, 0.2f);
  // The highlight does not become the current step, so the effect that comes with it lands under
  // the round start, as its one child.
  player->InsertHightLight(0, true);
  const auto& round = dynamic_cast<EpisodeRoundStart&>(*player->episodes[0]);
  ASSERT_EQ(round.children.size(), 1u);
  EXPECT_THAT(round.children[0]->GetResourceName(), HasSubstr("skill_common_shifang"));

  player->BeginSkill(0, "strike", 0);
  player->AppendAction(3, "hurt", 0);
  // The name contains "die", so the summon at the position of 3 gets the same reaction. Segment 2
  // then holds two steps, the second with caster 20, and segment 1 is there but empty.
  player->AppendAction(3, "hero_die_1", 2);
  // For a talking bubble a segment of -1 means the vice actions, not a hit.
  player->AppendTalkingBubble(0, "now", -1, 0);
  // The round start is entry 0 and the highlight entry 1, which makes the skill entry 2.
  const EpisodeAction& skill = Action(2);
  ASSERT_THAT(skill.onHitAction, ElementsAre(testing::SizeIs(1), IsEmpty(), testing::SizeIs(2)));
  EXPECT_EQ(dynamic_cast<EpisodeAction&>(*skill.onHitAction[2][1]).caster, 20u);
  EXPECT_EQ(skill.viceAction.size(), 1u);
  // Other sub steps have no such meaning for a negative segment, and the append throws.
  EXPECT_THROW(player->AppendHud(3, -1, 0, 0, -1, 0, 1), Error);

  // With no current action the append makes no step and returns null, so segment 0 keeps its
  // single reaction.
  player->EndSkill();
  EXPECT_EQ(player->AppendAction(3, "hurt", 0), nullptr);
  EXPECT_EQ(skill.onHitAction[0].size(), 1u);
}

TEST_F(Player, RefusesWhatItCannotRegister) {
  Describe({0});
  // The id 0 is taken. The call has to fail before it changes anything: the role stays at position
  // 0 and place 5 stays free.
  EXPECT_THROW(player->RegisterActor(0, 5, "other"), Error);
  EXPECT_EQ(RoleOf(0)->position, 0);
  EXPECT_FALSE(player->layoutLoader->layout[5]);
  // Unlike the id that is taken twice, these two calls do not throw. Each leaves one line in the
  // log, in the order of the calls.
  player->RegisterSummoned(20, 9, "hero.prefab");
  player->RegisterActor(1, 12, "hero.prefab");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("No pal in battle which id == 9"),
                                      "Warning: Position is out of range"));
  EXPECT_TRUE(player->weapons.Empty());
  EXPECT_EQ(player->roles.Size(), 2u);

  // A weapon can be found as a role too: both lookups give the same object.
  player->RegisterWeapon(0);
  EXPECT_EQ(RoleOf(0), player->GetWeapon(0, true));
  EXPECT_EQ(player->GetWeapon(1, false), nullptr);
}

TEST_F(Player, WhatComesOutOfTheFactoryAgainHasForgottenItsBattle) {
  Describe({4});
  player->SetActorBossHpData(4, 0, 100);
  player->RegisterSummoned(20, 4, "hero.prefab");
  player->BeginSkill(4, {0}, "strike", 1);
  player->AppendHud(4, -1, 0, 0, 0, 4, 1);
  // The step and the summon are kept here to prove later that the factory hands out the very same
  // objects again. Without that proof the checks for empty fields would pass on new objects too.
  const auto step = player->episodes[0];
  const auto summon = RoleOf(20);
  player->ClearBattle();  // never loaded
  EXPECT_FALSE(step->player);
  EXPECT_THAT(player->layoutLoader->layout, testing::Each(false));
  player->AppendHud(4, -1, 0, 0, 0, 4, 1);  // must not reach the step in the factory

  // The former summon comes back as a weapon. It had a resource and a master, and a weapon is
  // registered with neither, so leftovers would show.
  player->RegisterWeapon(13);
  player->RegisterActor(1, 1, "hero.prefab");
  player->BeginSkill(1, "strike", 1);
  EXPECT_EQ(RoleOf(13), summon);
  EXPECT_EQ(summon->res, "");
  EXPECT_EQ(summon->master, nullptr);
  EXPECT_THAT(RoleOf(1)->hudData->bossHpData->data, IsEmpty());
  EXPECT_EQ(player->episodes[0], step);
  // Both the hit written before the clearing and the one sent after it would turn up here.
  EXPECT_THAT(Action(0).onHitAction, IsEmpty());
  // This time BeginSkill was called without targets, so a list found here would be the old {0}.
  EXPECT_THAT(Action(0).targets, IsEmpty());
}

// ---- Playing ----

TEST_F(Player, HandsOverOnlyAtTheOnNextOfTheStepThatPlays) {
  const auto opening = AddHeld(player->prelude);
  const auto first = AddHeld(player->episodes), second = AddHeld(player->episodes);
  const auto closing = AddHeld(player->postlude);
  player->Play();
  // The event comes from the step that plays, and still nothing is handed over, because that step
  // belongs to the prelude.
  player->OnEventEpisode("OnNext", "", opening, {});
  Pass(0.1);
  EXPECT_FALSE(first->isPlaying);  // a prelude plays to its end

  opening->isPlaying = false;
  Pass(kFrame);
  // Now the first step plays, so an "OnNext" of the second one must not count.
  player->OnEventEpisode("OnNext", "", second, {});
  Pass(0.1);
  EXPECT_FALSE(second->isPlaying);

  // The same event from the playing step lets the second one begin. The first gets its
  // PlayComplete right then, although it still says that it is playing.
  player->OnEventEpisode("OnNext", "", first, {});
  Pass(kFrame);
  EXPECT_EQ(player->GetPlayingEpisode(), second);
  EXPECT_EQ(first->completions, 1);

  second->isPlaying = false;
  Pass(0.1);
  EXPECT_FALSE(closing->isPlaying);  // the first one still plays
  first->isPlaying = false;
  Pass(kFrame);
  closing->isPlaying = false;
  Pass(kFrame);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "BattleEnd"));
  // Of the prelude and the postlude, just one gets a PlayComplete.
  EXPECT_EQ(opening->completions + closing->completions, 1);
  EXPECT_EQ(player->GetPlayingEpisode(), nullptr);
}

TEST_F(Player, OnlyAnotherCastersSkillMayBeginEarly) {
  Describe({0, 6});
  // Entries 0 and 1 are skills of 0, entry 2 is a skill of 6 and entry 3 is the end of the round.
  // Only from 1 to 2 does one skill follow another with a different caster.
  Strike(0, 6);
  Strike(0, 6);
  Strike(6, 0);
  player->RoundEnd(0);
  const Episodes& steps = player->episodes;
  EXPECT_FALSE(steps[0]->ValidateEarlyPlay(steps[1]));
  EXPECT_TRUE(steps[1]->ValidateEarlyPlay(steps[2]));
  EXPECT_FALSE(steps[2]->ValidateEarlyPlay(steps[3]));
  EXPECT_FALSE(steps[2]->ValidateEarlyPlay(nullptr));
  // With this switch on, the caster's own next skill may begin early too.
  player->SetEnableInterruptSkillBySelf(true);
  EXPECT_TRUE(steps[0]->ValidateEarlyPlay(steps[1]));
}

TEST_F(Player, AnOnNextThatTheSkillBeforeStillOwesHandsNothingOver) {
  Describe({0, 6});
  player->BeginSkill(0, "combo", 0);
  player->BeginSkill(0, "strike", 0);  // cuts the first one off before its second "OnNext"
  player->BeginSkill(6, "strike", 0);
  Load();
  player->Play();
  // The first "OnNext" of "combo" is due at 1 and the second at 2, so at 1.75 the strike that cut
  // it off is playing. If the owed "OnNext" counted for the strike, the third skill would have
  // begun by now.
  Pass(1.75);
  EXPECT_EQ(player->GetPlayingEpisode(), player->episodes[1]);
  Pass(0.5);
  EXPECT_EQ(player->GetPlayingEpisode(), player->episodes[2]);
}

TEST_F(Player, TimelineEventsReachTheScriptsAndTheSummon) {
  Describe({3, 7, 9});
  player->RegisterSummoned(20, 3, "hero.prefab");
  player->BeginSkill(3, {7, 9}, "call", 0);
  player->BeginSkill(7, "call", 0);
  player->BeginSkill(3, "summon", 0);
  Load();
  const auto summon = RoleOf(20);
  // Plays twice, because the replay has to hide the summon again and bring him back at his event.
  for (int play = 0; play < 2; ++play) {
    player->Replay();
    EXPECT_FALSE(summon->roleGO->IsActiveInHierarchy());
    PassUntilEnd();
    // A "cheer" carries the caster and then his targets, joined by commas. The skill of 7 was
    // begun without targets, so its text ends after the caster.
    EXPECT_THAT(TakeEvents(), ElementsAre("BattleBegin", "cheer#3#7,9", "cheer#7", "BattleEnd"));
    EXPECT_TRUE(summon->roleGO->IsActiveInHierarchy());
    EXPECT_EQ(summon->GetCard()->animator->GetInteger("Skill"), 3);
  }
}

TEST_F(Player, ASkillShowsItsNameInTheBannerThatItsEventNames) {
  Describe({0, 6});
  for (const auto& [res, name] : {std::pair("boast", "Thunder"), {"mutter", "Jab"}}) {
    player->InsertNormalSkillDetail(6, res, name, {kBlack, kWhite, kWhite}, "");
    player->BeginSkill(6, res, 0);
  }
  player->BeginSkill(0, "boast", 0);  // the scripts gave his no name
  Load();
  const auto layout = player->hub->GetSceneObject();
  const auto manager = layout->AddComponent<BattleOutsideSkillManagerNew>();
  manager->skillNamePrefabs = Create<UI::PrefabAssets>();
  // "boast" names the prefab "large" in its event. The event of "mutter" has no argument and ends
  // up with "skillinfo_small".
  for (const char* name : {"large", "skillinfo_small"}) {
    const auto object = SceneObject::Create(name);
    const auto banner = object->AddComponent<BattleSkillName>();
    banner->text_Name = object->AddComponent<UIText>();
    // The event comes 0.25 into a skill and the test looks at 0.5, while the banner is up. By the
    // next look, one second later, it has gone, so each name is noted once.
    banner->showDuring = 0.5f;
    manager->skillNamePrefabs->m_PrefabMaps.Set(name, object);
  }
  player->hub->outsideManagerNew = manager;
  player->hub->IniatilaizeBattlePlayer();

  Texts shown;
  player->Play();
  for (int skill = 0; skill < 3; ++skill) {
    Pass(0.5);
    // The parent of a banner tells where it was put: the large one on the layout itself, the small
    // one on the bar of its caster. The third skill adds no line, having no name to show.
    for (const auto& banner : layout->GetComponentsInChildren<BattleSkillName>()) {
      const auto holder = banner->GetSceneObject()->GetParent();
      shown.push_back(banner->text_Name->GetText() + " on " + holder->GetName());
    }
    Pass(0.5);
  }
  EXPECT_THAT(shown, ElementsAre("Thunder on " + layout->GetName(), "Jab on Hud6"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Player, WhoBeginsToDieLosesHisStandEffect) {
  Describe({0, 6});
  player->BeginSkill(6, "fall", 0);
  Load();
  const auto standing = RoleOf(0)->GetCard(), falling = RoleOf(6)->GetCard();
  for (const auto& card : {standing, falling}) {
    card->config->standEffectPath = "spark.prefab";
    card->LoadStandEffect();
    // The effect takes some frames to load. ASSERT ends the test here if it does not come, since
    // the lines below need it.
    ASSERT_TRUE(game.RunUntil([&] { return bool(card->standEffectObject); }));
  }
  // A constant copy, which the card cannot reset. When it turns false, the object itself is gone
  // and not just the card's reference to it.
  const auto effect = falling->standEffectObject;
  player->Play();
  // "OnStartDie" is due at 0.25: the effect must still be there at 0.2 and be gone at 0.4.
  Pass(0.2);
  EXPECT_TRUE(effect);
  Pass(0.2);
  EXPECT_FALSE(effect);
  EXPECT_TRUE(standing->standEffectObject);

  player->Stop();
  // Resetting the role loads the effect anew, which again takes some frames.
  RoleOf(6)->Reset();
  EXPECT_TRUE(game.RunUntil([&] { return bool(falling->standEffectObject); }));
}

TEST_F(Player, TheBattlesLightsAreOnUntilItEndsOrIsStopped) {
  const auto lights = player->lightController =
      player->GetSceneObject()->AddComponent<LightController>();
  for (const char* name : {"other", "battle", "screens"}) {
    lights->lightGroup.push_back(std::make_shared<LightGroup>());
    lights->lightGroup.back()->mainLight = SceneObject::Create(name)->AddComponent<Light>();
  }
  // Joins the names of all lights that are on, so comparing with a single name also proves that
  // the others are off.
  const auto lit = [&] {
    std::string names;
    for (const auto& group : lights->lightGroup) {
      if (group->mainLight->IsActiveAndEnabled()) names += group->mainLight->GetName();
    }
    return names;
  };
  player->mask = SceneObject::Create("Cover");
  Describe({0});
  player->SetupPrelude("opening");
  Load();

  player->Play();
  EXPECT_EQ(lit(), "battle");
  EXPECT_FALSE(player->mask->IsActiveSelf());
  PassUntilEnd();
  EXPECT_EQ(lit(), "screens");
  player->Replay();
  player->SkipToPostlude();  // leaves them as they are
  EXPECT_EQ(lit(), "battle");
  player->Stop();
  EXPECT_EQ(lit(), "screens");
}

TEST_F(Player, StopEndsThePreludeToo) {
  Describe({0});
  player->SetupPrelude("opening");
  Load();
  player->Stop();
  EXPECT_THAT(events, IsEmpty());  // it hasn't played
  player->Play();
  Pass(0.25);
  player->Stop();
  EXPECT_FALSE(player->eventDirector->IsPlaying());
  // Long enough for a late event to show. A stopped battle reports "BattleSkip" and no
  // "BattleEnd".
  Pass(2);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "BattleSkip"));
}

TEST_F(Player, SkippingPlaysOnlyThePostludeAndWhatTheRunningSkillOwes) {
  Describe({0, 6});
  Strike(0, 6, "die");
  Strike(0, 6);
  player->SetupPostlude("opening");
  Load();
  player->Play();
  // The first strike is running but has not hit yet. The same pause is used in the test that
  // clears in mid-skill, where no hit is reported.
  Pass(0.25);
  player->SkipToPostlude();
  // No time has passed since the skip, so the running skill has settled its hit at once.
  EXPECT_TRUE(RoleOf(6)->IsDead());
  // What remains is the length of the postlude. The second strike is dropped, and the damage is
  // listed once.
  EXPECT_NEAR(PassUntilEnd(), 1, 0.1);
  EXPECT_THAT(events, ElementsAre("BattleBegin", "dead 6", "damage 30 to 6", "BattleEnd"));
}

TEST_F(Player, AReplayRaisesTheDeadAndDrawsTheSameNumbers) {
  Describe({0, 6});
  Strike(0, 6, "die");
  Load();
  player->Play();
  // Drawn right after Play. Replay has to put the generator back to the same state, or the next
  // draw would differ.
  const int32_t drawn = player->RandomRange(0, 1'000'000);
  PassUntilEnd();
  const Texts first = TakeEvents();

  player->Replay();
  EXPECT_EQ(player->RandomRange(0, 1'000'000), drawn);
  EXPECT_FALSE(RoleOf(6)->IsDead());
  EXPECT_TRUE(RoleOf(6)->roleGO->IsActiveInHierarchy());
  EXPECT_TRUE(RoleOf(6)->GetHud()->IsActiveAndEnabled());
  // The strike took 30, so the bar has to be refilled and not merely shown again.
  EXPECT_EQ(RoleOf(6)->GetHud()->hp, 100);
  PassUntilEnd();
  EXPECT_EQ(events, first);
}

TEST_F(Player, ClearingInMidSkillSendsNoneOfItsEvents) {
  Describe({0, 6});
  Strike(0, 6, "die");
  Load();
  player->Play();
  Pass(0.25);
  player->ClearBattle();
  // Leaves time for the hit that was still due. Unlike a skip, clearing drops it.
  Pass(3);
  EXPECT_THAT(events, ElementsAre("BattleBegin"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Player, HandlersMayEndTheBattleFromInside) {
  const auto play = [&](auto& event, const std::function<void()>& end) {
    // A battle ended by Stop is still described, so each run clears the one before it.
    player->ClearBattle();
    Describe({0, 6});
    player->RoundStart(1, 0, 0);
    player->RoundStart(2, 0, 0);
    Strike(0, 6, "die");
    Load();
    // The flag is shared by all copies of the listener and is set before `end` runs. Stop sends
    // "BattleSkip" through the event that may be calling this listener, and without the flag it
    // would call Stop again.
    const typename std::remove_reference_t<decltype(event)>::Listener once =
        [&, isDone = std::make_shared<bool>()](auto&&...) {
          if (!std::exchange(*isDone, true)) end();
        };
    event.Add(once);
    player->Play();
    Pass(3);
    // The listener refers to `end`, which lives no longer than this call, so it has to leave the
    // event before the return.
    event.Remove(once);
    return TakeEvents();
  };
  const auto stop = [&] { player->Stop(); };
  const auto clear = [&] { player->ClearBattle(); };
  EXPECT_THAT(play(BattleEvent::OnBattleEvent, stop), ElementsAre("BattleBegin", "BattleSkip"));
  EXPECT_THAT(play(BattleEvent::OnRoundBegin, stop),
              ElementsAre("BattleBegin", "round 1", "BattleSkip"));
  EXPECT_THAT(play(BattleEvent::OnRoundBegin, clear), ElementsAre("BattleBegin", "round 1"));
  // Death and damage belong to the same hit, death first. Clearing at the death must also keep
  // back the damage.
  EXPECT_THAT(play(BattleEvent::OnRoleDeadInfo, clear),
              ElementsAre("BattleBegin", "round 1", "round 2", "dead 6"));
  EXPECT_THAT(play(BattleEvent::OnBattleHpChange, clear),
              ElementsAre("BattleBegin", "round 1", "round 2", "dead 6", "damage 30 to 6"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Player, NoCallOfAClearedBattleFollowsWhereverAScriptClearedIt) {
  // Each watched method notes its call, and the n-th call clears the battle.
  RunScript(R"(
    local B = CS.Druv.Battle
    local function Watch(class, names)
      for name, answer in pairs(names) do
        hotfix(class, name, function()
          if isClearing then return answer end
          calls = calls + 1
          if calls == last then isClearing = true player:ClearBattle() isClearing = false end
          return answer
        end)
        table.insert(watched, {class, name})
      end
    end
    watched = {}
    Watch(B.BattleComponentHub, {LayoutLoaded = true, IniatilaizeAfterLoad = true,
                                 NotifyBattleBegin = true, NotifyBattleEnd = true})
    Watch(B.EpisodeLudus, {Load = true, IsLoaded = true, Play = true, IsPlaying = false, PlayComplete = true})
    Watch(B.EpisodeAction, {Load = true, IsLoaded = true, Play = true, IsPlaying = false,
                            HasAnyEpisodePlaying = false, PlayComplete = true})
    player:RegisterLoadingCompleteHandler(function() player:Play() end))");
  // Returns the number of watched calls and whether the battle came to its end. The count starts
  // from 0 and is raised before it is compared, so a `last` of 0 clears nothing and measures a
  // whole battle.
  const auto run = [&](int last) {
    RunScript(Format("calls, last = 0, {0}", last));
    player->BattleBegin(kLayout);
    player->SetupPrelude("opening");
    player->BeginSkill(0, "strike", 0);
    player->BeginSkill(0, "strike", 0);
    player->SetupPostlude("opening");
    player->Load();
    // A cleared battle has no episodes left, and one that was let run has sent its begin and its
    // end.
    const auto isOver = [&] { return player->episodes.empty() || events.size() == 2; };
    EXPECT_TRUE(game.RunUntil(isOver));
    // A few more frames, so that a call made too late is still counted.
    Pass(4 * kFrame);
    const bool hasEnded = TakeEvents().size() == 2;
    player->ClearBattle();
    return std::pair(*Global<int>("calls"), hasEnded);
  };
  const int all = run(0).first;
  // That makes 25 calls: 4 of the hub, 5 of the prelude, 6 for each of the two skills and 4 of the
  // postlude.
  EXPECT_EQ(all, 4 + 5 + 2 * 6 + 4);  // the hub, the prelude, the skills, the postlude
  // Clears at each of these calls in turn. The count must stop exactly there: with `last` at 7, an
  // eighth call would make it 8.
  for (int last = 1; last <= all; ++last) EXPECT_EQ(run(last), std::pair(last, false));
  // Takes the replacements off the classes again.
  RunScript("for _, each in ipairs(watched) do hotfix(each[1], each[2], nil) end");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Player, AFurtherBattleKeepsTheLeftTeam) {
  Describe({5, 6});
  Strike(5, 6, "die");
  Strike(5, 6);
  Load();
  player->Play();
  Pass(1.25);  // the second skill still owes its hit
  // Kept to show that the left team is not loaded a second time.
  const auto model = RoleOf(5)->roleGO;
  // A mark on the place of 6. Actor 9 takes that place later and must find the scale back at 1.
  RoleOf(6)->node->SetScale(3);
  player->ClearBattleRightPals();
  EXPECT_EQ(player->GetRole(6, false), nullptr);
  EXPECT_FALSE(player->layoutLoader->layout[6]);

  player->RegisterActor(8, 8, "hero.prefab");
  player->RegisterActor(9, 6, "hero.prefab");
  player->RegisterSummoned(20, 8, "hero.prefab");
  Strike(8, 5);
  Load();
  EXPECT_EQ(RoleOf(5)->roleGO, model);
  EXPECT_EQ(RoleOf(9)->node->GetTransform()->GetLocalScale(), Vector3(1));
  EXPECT_EQ(RoleOf(20)->node->GetName(), "Summon8");
  // The hit of the second skill was still owed and is dropped, so there is one death and one
  // damage, and no "BattleSkip" either.
  EXPECT_THAT(TakeEvents(), ElementsAre("BattleBegin", "dead 6", "damage 30 to 6"));
  // He was in the middle of a skill when the battle was cleared and must not be stuck in it.
  EXPECT_FALSE(RoleOf(5)->IsPlayingSkill());
  player->Play();
  PassUntilEnd();
  EXPECT_THAT(events, Contains("damage 30 to 5"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Player, ClosingDropsOnlyTheHandlersOfBeginAndEnd) {
  player->Play();
  DestroyImmediate(player->GetSceneObject());
  EXPECT_TRUE(BattleEvent::OnBattleEvent.Empty());
  // The listeners of the rounds outlive the player, while those of begin and end go with it.
  EXPECT_FALSE(BattleEvent::OnRoundBegin.Empty());
  EXPECT_THAT(BattlePlayer::activeList, IsEmpty());
}

// ---- Times and numbers ----

TEST_F(Player, PredictsWhenEachEntryOfTheReportPlays) {
  AddHeld(player->prelude, 1.5);
  AddHeld(player->episodes, 2.3456, 1);
  AddHeld(player->episodes, 0, 2);
  AddHeld(player->episodes, 1, 3);
  AddHeld(player->postlude, 2);
  player->BattleBegin(4);
  player->ExecuteBattleDuration();
  // The second call must not add up again: the total stays at 1.5 + 2.3456 + 0 + 1 + 2 = 6.8456.
  player->ExecuteBattleDuration();
  EXPECT_DOUBLE_EQ(player->GetBattlePredictTime(4), 6.8456);
  // The entry with report index 2 lasts no time and is left out, so its time is 0 below.
  EXPECT_EQ(player->reportTimeDataDic[4].size(), 2u);
  // Entry 3 starts at 1.5 + 2.3456 = 3.8456, which is given as 3.85. An index beyond the last
  // entry gets the start of the last one.
  for (const auto& [index, time] : {std::pair(1, 1.5), {2, 0}, {3, 3.85}, {9, 3.85}}) {
    EXPECT_EQ(player->GetTimeByTargetReportIndex(4, index), time) << index;
  }
  // Entry 1 covers 2.0 and entry 3 covers 4.0, while 5.0 lies in the postlude. 3.847 comes after
  // the end of entry 1 at 3.8456 but before the rounded start at 3.85, so it belongs to neither.
  for (const auto& [time, index] : {std::pair(2.0, 1), {4.0, 3}, {5.0, 0}, {3.847, 0}}) {
    EXPECT_EQ(player->GetReportIndexByTime(4, time), index) << time;
  }
  EXPECT_EQ(player->GetBattlePredictTime(5), 0);
  player->ClearMultipleBattleDatas();
  EXPECT_EQ(player->GetTimeByTargetReportIndex(4, 1), 0);

  player->WriteRealTimeData("strike", 1.5, 2, 3.5, "Action", 7);
  EXPECT_EQ(player->realTimeDataOutPut, "strike\t1.5\t2\t3.5\tAction\t7\n");
}

}  // namespace
}  // namespace Druv::Battle
