// A replay, and the next battle, begin where the first play did.
#include <gmock/gmock.h>

#include "battle/playback/test_battle.h"

namespace Druv::Battle {
namespace {

// Leaves all that it can: the caster at its target, lit, dissolved and fast.
constexpr const char* kLunge = R"({"class": "Timeline", "fields": {"fixedDuration": 1, "tracks": [
  {"class": "MoveAttackTrack", "fields": {"clips": [{"start": 0, "duration": 0.25, "asset": {
    "class": "MoveAttackClip", "fields": {"template": {"moveAttackConfig": {"moveCurve": {
      "keys": [{"time": 0, "value": 0}, {"time": 1, "value": 1}]}}}}}}]}},
  {"class": "CardDissolveTrack", "fields": {"clips": [{"start": 0, "duration": 0.25, "asset": {
    "class": "CardDissolveClip", "fields": {"template": {"autoReset": false}}}}]}},
  {"class": "AnimationSpeedTrack", "fields": {"clips": [{"start": 0, "duration": 0.25, "asset": {
    "class": "AnimationSpeedClip", "fields": {"template": {"speed": 3, "revertWhenEnd": false}}}}]}},
  {"class": "EventTrack", "fields": {"clips": [{"start": 0.5, "duration": 0.1, "asset": {
    "class": "EventClip", "fields": {"template": {"eventName": "OnHit"}}}}]}}]}})";

// The death of role 7. The dissolve isn't reset when its clip ends, so the role stays dissolved
// and a replay has something to undo.
constexpr const char* kFade = R"({"class": "Timeline", "fields": {"fixedDuration": 0.5, "tracks": [
  {"class": "CardDissolveTrack", "fields": {"clips": [{"start": 0, "duration": 0.25, "asset": {
    "class": "CardDissolveClip", "fields": {"template": {"autoReset": false}}}}]}},
  {"class": "EventTrack", "fields": {"clips": [
    {"start": 0, "duration": 0.1, "asset": {"class": "EventClip", "fields": {"template": {"eventName": "OnStartDie"}}}},
    {"start": 0.3, "duration": 0.1, "asset": {"class": "EventClip", "fields": {"template": {"eventName": "OnDie"}}}}]}}]}})";

// The one model here with a stand effect and an anchor of its own, so that Look() covers both.
constexpr const char* kSpirit = R"({"name": "Spirit", "components": [
    {"class": "Card", "fields": {"isOffline": true}}, {"class": "Animator"},
    {"class": "CardConfig", "fields": {"anchor": [0, 1, 0], "standEffectPath": "spark.prefab"}}],
  "children": [{"name": "Body", "components": [{"class": "SkinnedMeshRenderer", "fields": {
    "sharedMaterials": ["models/Skin"]}}]}]})";

// Look() writes an empty string where a role has no bar, because ipairs would stop at the first
// nil and leave out the words after it. Meddle() changes what no step of the battle is asked to
// change, as a script might.
constexpr const char* kReplayScript = R"lua(
function Describe()
  player:RegisterSummoned(20, 7, "spirit.prefab")
  player:BeginSkill(7, {1}, "born", 0)
  player:BeginSkill(1, {7}, "lunge", 1)
  player:AppendModifyMaxHp(1, 500, 0)
  player:AppendModifyHp(7, 10, 0)
  player:AppendCountDamage(7, 1, 90, 0)
  player:AppendAction(7, "fade_die", 0):SetSkillProperty("die", 1)
  player:EndSkill()
end

function Look()
  local words = {}
  for _, id in ipairs{1, 7, 20} do
    local role = player:GetRole(id)
    local card, bar = role.node.card, role.node.Hud
    local skin = card.skinnedMeshes[1].sharedMaterial
    for _, word in ipairs{id, card.transform.position, card.transform.localScale,
        role.node.transform.localScale, card:GetAnchorPoint(), card.sceneObject.activeSelf,
        role.node.sceneObject.activeSelf, card.standEffectObject ~= nil, card.animator.speed,
        skin:GetFloat("_SliceAmount"), skin:GetFloat("_SelfLightness"), role:IsDead(),
        bar and bar.hp or "", bar and bar.data.hp_max or ""} do
      words[#words + 1] = tostring(word)
    end
  end
  return table.concat(words, " ")
end

function Meddle()
  local node = player:GetRole(1).node
  node.card:SetSpriteSelfLight(1)
  node:SetScale(3)
end
)lua";

// Compares a few chosen properties of two heroes and a summoned role, read by the script's Look(),
// with what they were right after loading.
class Replays : public TestBattle {
 protected:
  Replays()
      : TestBattle({{"bundles/lunge.data.json", kLunge},
                    {"bundles/fade_die.data.json", kFade},
                    {"bundles/spirit.prefab.template.json", kSpirit},
                    Skill("born", 0.25, {{0, "OnSummonBorn", "Born"}})}) {}

  // The heroes come first, then the summoned role and the steps, and only then the loading, which
  // needs them all.
  void LoadBattle() {
    Describe({1, 7});
    RunScript("Describe()");
    Load();
    AwaitStandEffect();
  }
  // The stand effect may arrive after Load() is done. Look() reports whether it is there, so
  // without this wait the text would depend on timing.
  void AwaitStandEffect() {
    ASSERT_TRUE(game.RunUntil([&] { return bool(RoleOf(20)->GetCard()->standEffectObject); }));
  }
  static std::string Look() {
    RunScript("look = Look()");
    return *Global<std::string>("look");
  }
  // Replays up to where the first step would begin.
  std::string LookOfReplay() {
    // Stops the player from inside the event, before a step can change what Look() reads. The
    // delegate has a name so that the same one can be removed again.
    const scenix::Delegate<void(const std::string&)> hold = [&](const std::string& name) {
      if (name == "BattleBegin") player->Stop();
    };
    BattleEvent::OnBattleEvent.Add(hold);
    player->Replay();
    // Taken off at once, or it would also stop the later plays of the test.
    BattleEvent::OnBattleEvent.Remove(hold);
    AwaitStandEffect();
    return Look();
  }
  void SetUp() override {
    TestBattle::SetUp();
    RunScript(kReplayScript);
    LoadBattle();
    // Read before anything has played, so it holds the state that a replay has to restore.
    loaded = Look();
  }

  std::string loaded;
};

// Each round starts from the replay that the round before stopped, with no loading in between, so
// anything that isn't undone would carry over.
TEST_F(Replays, FindHeroesAndSummonsAsLoadingLeftThem) {
  for (const double seconds : {3.0, 0.4, 0.9, 3.0}) {  // to the end, and into the midst of things
    player->Replay();
    Pass(seconds);
    // Makes sure that the play did change something; otherwise the comparison below would prove
    // nothing.
    EXPECT_NE(Look(), loaded);
    RunScript("Meddle()");
    EXPECT_EQ(LookOfReplay(), loaded) << "after " << seconds << " s";
  }
  EXPECT_THAT(TakeErrors(), testing::IsEmpty());
}

// Takes the events of one full play as the measure, breaks off a replay after 0.4 s, and starts
// another. An event still due from the broken one would turn up as an extra in the last list.
TEST_F(Replays, HearNothingThatThePlayBeforeStillOwes) {
  player->Play();
  PassUntilEnd();
  const Texts whole = TakeEvents();
  player->Replay();
  Pass(0.4);
  // Throws away what the broken replay has raised so far, so that the last list holds only what
  // comes after it.
  TakeEvents();
  player->Replay();
  PassUntilEnd();
  EXPECT_EQ(TakeEvents(), whole);
}

TEST_F(Replays, KeepWhatScriptsDidToAModelAsItArrived) {
  player->ClearBattle();
  // The handler has to be in place before LoadBattle(), since it acts when a role's model is
  // loaded.
  RunScript(
      "player:RegisterRoleLoadedHandler(function(role) role.roleGO.transform.localScale = {5, 5, "
      "5} end)");
  LoadBattle();
  player->Play();
  PassUntilEnd();
  LookOfReplay();
  // The scale that the script set on arrival counts as the model's starting state. A replay must
  // bring back 5, and not the scale the model had before the handler ran.
  EXPECT_EQ(RoleOf(1)->roleGO->GetTransform()->GetLocalScale(), scenix::Vector3(5));
}

// Clears and loads again where the other tests replay, so the state has to be reset on the way
// through the pools. The light and the scale of 3 from Meddle() must not show in the next battle.
TEST_F(Replays, TheNextBattleGetsThePooledModelsAndNodesAsNew) {
  player->Play();
  PassUntilEnd();
  RunScript("Meddle()");
  player->ClearBattle();
  LoadBattle();
  EXPECT_EQ(Look(), loaded);
}

}  // namespace
}  // namespace Druv::Battle
