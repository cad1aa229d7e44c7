// Battles as the game's scripts run them.
#include <gmock/gmock.h>

#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/player/factory.h"
#include "battle/playback/test_battle.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// What a game's battle module does with the server's report.
constexpr const char* kModule = R"lua(
local report = {
  seed = 11,
  actors = {{id = 1, pos = 0}, {id = 2, pos = 4}, {id = 7, pos = 6}},
  rounds = {
    {{caster = 1, target = 7, damage = 30}, {caster = 7, target = 2, damage = 80}},
    {{caster = 2, target = 7, damage = 70, kills = true}},
  },
}

local function DescribeHit(hit, index)
  player:BeginSkill(hit.caster, {hit.target}, "strike", index)
  local reaction = player:AppendAction(hit.target, hit.kills and "die" or "hurt", 0)
  if hit.kills then reaction:SetSkillProperty("die", 1) end
  player:AppendHud(hit.target, -hit.damage, 0, 0, 0, hit.caster, hit.damage)
  player:AppendHud(hit.caster, 0, 100, 0, 0, hit.caster, 0)
  player:AppendCountDamage(hit.target, hit.caster, hit.damage, 0)
  player:AppendFloatText(hit.target, "damage", "-" .. hit.damage, 0, 0, 10, 0, nil)
  player:AppendBuffFx(hit.target, "spark.prefab", 0)
  player:AppendAddSustainedBuffFx(hit.caster, 5, 1, "spark.prefab", 0, 0)
  player:AppendAddBuff(hit.caster, 5, "fire", 0)
  player:AppendTalkingBubble(hit.caster, "Take that", -1, 0)
  player:EndSkill()
end

function Fight()
  heard = {}
  player:ClearBattle()
  player:BattleBegin(3)
  player:InitializeRandom(report.seed)
  for _, actor in ipairs(report.actors) do
    player:RegisterActor(actor.id, actor.pos, "hero.prefab")
    player:SetActorHudData(actor.id, 100, 0, 100, 100, 20, "ziran", false, 1, false)
  end
  player:RegisterWeapon(13)
  player:RegisterSummoned(20, 1, "hero.prefab")
  player:SetupPrelude("opening")
  for round, hits in ipairs(report.rounds) do
    player:RoundStart(round, round * 10, 0.2)
    for i, hit in ipairs(hits) do DescribeHit(hit, round * 10 + i) end
    player:RoundEnd(round * 10 + 9)
  end
  player:SetupPostlude("opening")
  player:SetNeedSaveTimeDataDic(true)
  player:Load()
end

local function Hear(what) heard[#heard + 1] = what end
player:RegisterLoadingCompleteHandler(function() player:Play() end)
player:RegisterBattleEventHandler(Hear)
player:RegisterRoundEventHandler(function(round) Hear("round " .. round) end)
player:RegisterOnHpChangedHandler(function(damage, from, to) Hear(from .. " hits " .. to) end)
player:RegisterOnRoleDeadHandler(function(id) Hear(id .. " dies") end)
)lua";

// The module registers its handlers once, in SetUp, and they stay through the ClearBattle at the
// start of Fight. A case can therefore fight several battles in a row, each with a fresh `heard`.
// Its loading handler calls Play, so no case has to start the playback itself.
class BattleScripts : public TestBattle {
 protected:
  void SetUp() override {
    TestBattle::SetUp();
    RunScript(kModule);
  }
  // Fight only describes and loads the battle. The wait ends with the first event, and if none
  // comes the failure shows the log.
  void BeginFight() {
    events.clear();
    RunScript("Fight()");
    ASSERT_TRUE(game.RunUntil([&] { return !events.empty(); }))
        << testing::PrintToString(log.Take());
  }
  // Takes the value over through the global `answer`, as text, so numbers are compared with
  // strings such as "20".
  static std::string Ask(const std::string& expression) {
    RunScript("answer = tostring(" + expression + ")");
    return *Global<std::string>("answer");
  }
  static std::string Heard() { return Ask("table.concat(heard, ', ')"); }
};

TEST_F(BattleScripts, DescribeLoadAndPlayAReportToItsEnd) {
  BeginFight();
  EXPECT_EQ(Ask("player.layoutLoader.path"), kLayout);
  // Actor 2 was registered at position 4.
  EXPECT_EQ(Ask("player:GetRole(2).node.name"), "Node4");
  EXPECT_EQ(Ask("player:GetRole(20).node.name"), "Summon0");
  EXPECT_EQ(Ask("player:GetWeapon(13).node.name"), "Left");

  // The prelude, three skills up to their hand-over, the rest of the last one's target, the
  // postlude.
  EXPECT_NEAR(PassUntilEnd(), 5, 0.2);
  // The casters' own bar steps carry a damage of 0 and add no entry, so there is one "hits" for
  // each blow.
  EXPECT_EQ(Heard(),
            "BattleBegin, round 1, 1 hits 7, 7 hits 2, round 2, 7 dies, 2 hits 7, BattleEnd");
  // Role 2 starts with 100 and loses 80. Role 7 loses 30 and then 70, which leaves it nothing.
  EXPECT_EQ(Ask("player:GetRole(2).node.Hud.hp"), "20");
  EXPECT_EQ(Ask("player:GetRole(7):IsDead()"), "true");
  EXPECT_FALSE(RoleOf(7)->roleGO->IsActiveSelf());
  EXPECT_EQ(Ask("player:GetBattlePredictTime(3)"), "5");
  // The index is the one given to BeginSkill: round 1 times 10 plus hit 2 makes 12, the skill
  // running 2.5 seconds into the battle.
  EXPECT_EQ(Ask("player:GetReportIndexByTime(3, 2.5)"), "12");
  EXPECT_NEAR(player->realTimeOfBattle, 4, 0.2);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(BattleScripts, SkipsARunningBattle) {
  BeginFight();
  Pass(1.25);  // the first skill has begun and not yet hit
  RunScript("player:Stop()");
  // As long as the whole battle would take, so whatever still ran on after the stop would be
  // heard.
  Pass(5);
  // The skill that had begun still counts its hit, while the later ones are dropped. BattleSkip
  // stands in the place of BattleEnd.
  EXPECT_EQ(Heard(), "BattleBegin, round 1, 1 hits 7, BattleSkip");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// Bundles used only by steps must have no holder left after each round of three battles. Objects,
// models, layouts and pooled steps may stay, but their numbers must not grow.
TEST_F(BattleScripts, ManyBattlesLeaveNothingBehind) {
  // In turn to the end, skipped, and cleared in the middle of a hit.
  const auto fightThree = [&] {
    BeginFight();
    PassUntilEnd();
    BeginFight();
    Pass(2.25);
    RunScript("player:SkipToPostlude()");
    PassUntilEnd();
    BeginFight();
    Pass(1.6);
    // Lua's own references to battle objects last until its collector runs, so it is run before
    // anything is counted.
    RunScript("player:ClearBattle() collectgarbage()");
    Pass(kFrame);
    for (const char* bundle : {"opening", "strike", "hurt", "die", "spark.prefab"}) {
      EXPECT_EQ(CountHolders(bundle), 0) << bundle;
    }
    return std::tuple(ObjectTable::LivingCount(), CountHolders("hero.prefab"),
                      CountHolders(kLayout), player->factory->rolePool.size(),
                      player->factory->GetPool(ClassOf<EpisodeAction>()).size());
  };
  // The first run fills the pools. The second gives the numbers that each of the three later runs
  // has to match exactly.
  fightThree();
  const auto settled = fightThree();
  for (int i = 0; i < 3; ++i) EXPECT_EQ(fightThree(), settled);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(BattleScripts, APlayerThatEndsInMidBattleGivesItsBundlesBack) {
  BeginFight();
  Pass(1.25);
  // The player goes in the middle of the first skill, with no Stop or ClearBattle before it.
  DestroyImmediate(player->GetSceneObject());
  Pass(1);
  EXPECT_EQ(CountHolders("strike") + CountHolders("spark.prefab"), 0);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(BattleScripts, AFailingHandlerCostsNeitherTheOthersNorTheBattle) {
  // The failing handler is registered before the other, so `last` can reach 2 only if the error
  // doesn't end the round of calls. The battle has two rounds, hence two errors.
  RunScript(R"(player:RegisterRoundEventHandler(function() error "no banner" end)
               player:RegisterRoundEventHandler(function(round) last = round end))");
  BeginFight();
  PassUntilEnd();
  EXPECT_EQ(Global<int>("last"), 2);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("no banner"), HasSubstr("no banner")));
}

// Eight events times six actions make 48 pairs. Replay is left out for the two loading events, so
// 46 are played. In each, a handler interferes with one battle, and the battle after it must run
// to its end with nothing missing and no error.
TEST_F(BattleScripts, WhateverAHandlerDoesToTheBattleTheNextOnePlaysThrough) {
  for (const std::string event : {"OnLoadingProgressChanged", "OnBattleRoleLoaded", "OnRoundBegin",
                                  "OnRoundActionBind", "OnBattleHpChange", "OnBattleMpMaxCallback",
                                  "OnBattleBuffChangeCallback", "OnRoleDeadInfo"}) {
    for (const std::string action :
         {"Stop", "SkipToPostlude", "Replay", "Load", "ClearBattle", "ClearBattleRightPals"}) {
      const bool isLoading = event.find("Load") != std::string::npos;
      if (isLoading && action == "Replay") continue;  // half of a battle can't play
      SCOPED_TRACE(action + " in " + event);
      // The handler takes itself off before it acts: the action may raise the same event again,
      // and the second battle has to run undisturbed.
      RunScript("local event, action = CS.Druv.Battle.BattleEvent." + event + ", player." + action +
                R"(
        local function Once()
          event:Remove(Once)
          done = true
          action(player)
        end
        done = false
        event:Add(Once)
        Fight())");
      // The condition itself moves the time on by a quarter of a second at each try, as some of
      // the events come only in the middle of a battle.
      ASSERT_TRUE(game.RunUntil([&] {
        Pass(0.25);
        return *Global<bool>("done");
      }));
      Pass(0.25);
      BeginFight();
      PassUntilEnd();
      EXPECT_EQ(Heard(),
                "BattleBegin, round 1, 1 hits 7, 7 hits 2, round 2, 7 dies, 2 hits 7, BattleEnd");
      EXPECT_THAT(TakeErrors(), IsEmpty());
    }
  }
}

TEST_F(BattleScripts, WhatStandsInForAMethodMayClearTheBattle) {
  // Each entry holds the inner quotes of two Lua strings. Set between the outer quotes below,
  // "Role', 'LateUpdate" becomes the class name 'Role' and the method name 'LateUpdate'.
  for (const std::string method :
       {"Role', 'CollectLoadingTask", "Role', 'LateUpdate", "EpisodeAction', 'GetDuration",
        "EpisodeAction', 'HasAnyEpisodePlaying", "EpisodeHud', 'Play"}) {
    SCOPED_TRACE(method);
    // The replacement removes itself before it clears the battle, so it runs once and the second
    // battle has the method back. It returns nothing, even where the caller expects a duration or
    // a yes or no.
    RunScript("local class, method = '" + method + R"('
        class, done = CS.Druv.Battle[class], false
        hotfix(class, method, function()
          hotfix(class, method, nil)
          done = true
          player:ClearBattle()
        end)
        Fight())");
    ASSERT_TRUE(game.RunUntil([&] {
      Pass(0.25);
      return *Global<bool>("done");
    }));
    Pass(0.25);
    TakeErrors();  // what returns nothing may have been of use
    BeginFight();
    PassUntilEnd();
    EXPECT_EQ(Heard(),
              "BattleBegin, round 1, 1 hits 7, 7 hits 2, round 2, 7 dies, 2 hits 7, BattleEnd");
    EXPECT_THAT(TakeErrors(), IsEmpty());
  }
}

// The same function is registered twice, once through the player and once on the event itself, so
// the first change is noted twice. Taking it back removes one of the two, and taking back `print`,
// which was never registered, removes none. The second change is therefore noted once.
TEST_F(BattleScripts, HandlersAreTakenBackOneAtATime) {
  RunScript(R"(
    local texts = {}
    local function Note(text) texts[#texts + 1] = text end
    player:RegisterWeaponPowerEventHandler(Note)
    CS.Druv.Battle.BattleEvent.OnWeaponPowerChange:Add(Note)
    player:FireWeaponPowerChanged(-5, 14)
    player:UnRegisterWeaponPowerEventHandler(Note)
    player:UnRegisterWeaponPowerEventHandler(print)
    player:FireWeaponPowerChanged(1, 13)
    heard = texts)");
  EXPECT_EQ(Heard(), "-5#14, -5#14, 1#13");
}

TEST_F(BattleScripts, ATextIsALayoutAndANumberAStage) {
  RunScript(R"(player:BattleBegin(5, 9) player:BattleBegin("7"))");
  // The answer is the path "7" followed by the layout id -1. The stage stays 9 from the call
  // before, as a text doesn't set it.
  EXPECT_EQ(Ask("player.layoutLoader.path .. player.layoutLoader.layoutID"), "7-1");
  EXPECT_EQ(player->battleStageType, 9);
  RunScript("player:BattleBegin(7)");
  // Given as a number, the same 7 becomes the stage, and the path is "auto".
  EXPECT_EQ(Ask("player.layoutLoader.path .. player.battleStageType"), "auto7");
}

TEST_F(BattleScripts, ScriptsMakeStepsOfTheirOwnAndPatchOthers) {
  Describe({0});
  // The step is built without the factory, so the script has to set its player itself. RoundEnd's
  // step exists before its class is patched, which shows that a patch reaches steps already made.
  RunScript(R"(
    heard = {}
    local Battle = CS.Druv.Battle
    local step = Battle.EpisodeBuffArrayHud()
    step.player, step.caster, step.buffId = player, 0, 1001
    step.operation = Battle.EpisodeBuffArrayHud.BuffOperation.Remove
    player:AppendEpisode(step)
    player:RoundEnd(1)
    hotfix(Battle.EpisodeRoundEnd, "Play", function(self, main) heard[#heard + 1] = "patched" end))");
  Load();
  EXPECT_EQ(Heard(), "BattleBegin, patched, BattleEnd");
  EXPECT_THAT(events, ElementsAre("BattleBegin", "removeBuff#0#1001", "BattleEnd"));
}

// Handlers, the flag and the list of players are static and would outlive the game that set them.
// The restart comes in the middle of a hit, and a new game must then play a battle without errors.
TEST_F(BattleScripts, ARestartInMidBattleDropsTheScriptsHandlers) {
  BeginFight();
  RunScript("CS.Druv.Battle.Episode.CanExecuteBeforeResLoad = true");
  Pass(1.6);
  End();
  EXPECT_TRUE(BattleEvent::OnRoundBegin.Empty());
  EXPECT_FALSE(Episode::CanExecuteBeforeResLoad);
  EXPECT_THAT(BattlePlayer::activeList, IsEmpty());

  SetUp();
  BeginFight();
  PassUntilEnd();
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

// A game whose only script does nothing: no player is made and no battle module runs.
class BeforeAnyBattle : public Script::ScriptGame {
 protected:
  BeforeAnyBattle() : ScriptGame({{"bundles/luascript/init.lua", "function Update() end"}}) {}
};

// The handler is added to the event directly, so dropping it can't depend on a player that ends.
TEST_F(BeforeAnyBattle, ARestartDropsTheScriptsHandlersToo) {
  Start();
  Script::LuaEnvironment::LuaEnv()->Run("CS.Druv.Battle.BattleEvent.OnBattleDialog:Add(print)");
  End();
  EXPECT_TRUE(BattleEvent::OnBattleDialog.Empty());
}

// Calls from C++ must reach a script's replacement just as calls from Lua do. Each replacement
// notes its name, and the end checks that all five were called.
TEST_F(BattleScripts, ReplaceTheHandlersMethodsAndTheBarsInnerSteps) {
  RunScript(R"(
    local B = CS.Druv.Battle
    replaced = {{B.BattlePlayer, "RegisterRoundEventHandler"}, {B.BattlePlayer, "UnRegisterOnHitHandler"},
                {B.BattleHud, "Init"}, {B.EpisodeRoundEnd, "Stop"}, {B.EpisodeBuffFx, "Clear"}}
    called = {}
    for _, it in ipairs(replaced) do hotfix(it[1], it[2], function() called[it[2]] = true end) end)");
  // With the method replaced, this handler is never registered. If the original ran after all, the
  // first round would report a failure.
  player->RegisterRoundEventHandler([](int32_t) { ADD_FAILURE(); });
  player->UnRegisterOnHitHandler(nullptr);
  BeginFight();
  // Stopping and clearing are what bring about the calls to the steps' Stop and Clear. The
  // replacements go before the checks, so a failed check doesn't leave them in place.
  RunScript(R"(
    player:Stop()
    player:ClearBattle()
    for _, it in ipairs(replaced) do hotfix(it[1], it[2], nil) end
    for _, it in ipairs(replaced) do assert(called[it[2]], it[2]) end)");
}

TEST_F(BattleScripts, ReachTheMapsThatAreKeyedByObjectsAndClasses) {
  // The map is indexed by a class. The new entry counts and passes on to the one it replaces, so
  // the events still arrive. `own` is local, hence the global PutBack for restoring it later.
  RunScript(R"(
    local bindings = CS.Druv.Battle.BattleAssistant.trackbinding.bindings
    local own = bindings[CS.EventTrack]
    bound = 0
    bindings[CS.EventTrack] = function(...) bound = bound + 1 own(...) end
    function PutBack() bindings[CS.EventTrack] = own end)");
  BeginFight();
  PassUntilEnd();
  RunScript("PutBack()");
  EXPECT_EQ(Ask("bound"), "7");  // two in each skill, one in the death
  EXPECT_THAT(Heard(), HasSubstr("2 hits 7"));
  // Looks up maps by a mesh, a director, an enum value and a class. Setting `skillType` through
  // the map must change the group's own entry, or IsExistSkillType wouldn't find OnHit. The pool
  // holds two round starts at the end because the battle had two rounds and ClearBattle returned
  // their steps.
  RunScript(R"(
    local B, node = CS.Druv.Battle, player:GetRole(1).node
    node.card:EnableSimpleShadow(true)
    assert(#node.card.sourceMaterials[node.card.skinnedMeshes[1]] == 2)

    local group = B.EpisodeDirectorGroup(node.sceneObject)
    local director = group.idleGroup[1]
    group:Play(player.episodes[2], B.SkillType.Unknown, function() end)
    group.playingGroup[director].skillType = B.SkillType.OnHit
    assert(group:IsExistSkillType(B.SkillType.OnHit))
    group:Clear()

    local dim, wasDimmed = player.factory:CreateEpisode(B.EpisodeDim, player), false
    dim.operation = B.EpisodeDim.Operation.Dim
    dim.operationHandler[dim.operation] = function() wasDimmed = true end
    dim:Play(false)
    assert(wasDimmed)

    player:ClearBattle()
    assert(#player.factory.pools[B.EpisodeRoundStart] == 2))");
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

}  // namespace
}  // namespace Druv::Battle
