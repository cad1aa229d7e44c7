// The description of a battle: the steps of its three lists.
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/episodes/episode_cutscene.h"
#include "battle/playback/episodes/episode_high_light.h"
#include "battle/playback/episodes/episode_ludus.h"
#include "battle/playback/episodes/episode_suspend.h"
#include "battle/playback/episodes/group_episodes.h"
#include "battle/playback/episodes/report_episodes.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/factory.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr const char* kReleaseEffect =
    "art/effects/prefabs/characters_common/skill_common_shifang.prefab";

// Makes a step through the factory and puts it at the end of the list. The reference stays good
// when the list grows, because the list holds shared references and not the steps themselves. The
// current action stays as it was.
template <class T>
T& Add(BattlePlayer& player, Episodes& list) {
  const auto step = player.factory->Create<T>(&player);
  list.push_back(step);
  return *step;
}

// As Add, but sub steps now go to the new step, until another one takes its place or EndSkill is
// called.
template <class T>
T& AddAsCurrent(BattlePlayer& player, Episodes& list) {
  T& step = Add<T>(player, list);
  // Takes the shared reference from the list, so the step stays alive as the current action too.
  player.currentAction = list.back();
  return step;
}

}  // namespace

void BattlePlayer::SetupPrelude(Text path) {
  AddAsCurrent<EpisodeLudus>(*this, prelude).res = path;
}

void BattlePlayer::SetupPreludeCutscene(Text resrouce) {
  AddAsCurrent<EpisodeCutscene>(*this, prelude).res = resrouce;
}

void BattlePlayer::SetupContainer(const Delegate<void()>& action) {
  AddAsCurrent<EpisodeContainer>(*this, prelude).action = action;
}

// The postlude becomes the current step as well, so whatever is appended after this call hangs
// under it and no longer under the last skill.
void BattlePlayer::SetupPostlude(Text path) {
  AddAsCurrent<EpisodeLudus>(*this, postlude).res = path;
}

void BattlePlayer::SetupPostludeCutscene(Text resrouce) {
  AddAsCurrent<EpisodeCutscene>(*this, postlude).res = resrouce;
}

// A round start can carry sub steps like a skill. An effect appended before the first BeginSkill
// of the round ends up here.
void BattlePlayer::RoundStart(int32_t round, int32_t reportIndex, float minDuring) {
  auto& step = AddAsCurrent<EpisodeRoundStart>(*this, episodes);
  step.reportIndex = reportIndex;
  step.round = round;
  step.minDuring = minDuring;
}

void BattlePlayer::RoundEnd(int32_t reportIndex) {
  AddAsCurrent<EpisodeRoundEnd>(*this, episodes).reportIndex = reportIndex;
}

void BattlePlayer::BeginSkill(uint32_t casterID, const RoleIds& targets, Text resource,
                              int32_t reportIndex) {
  // The step has to be current before the targets are added. The other way round they would go to
  // the skill before it, or nowhere.
  BeginSkill(casterID, resource, reportIndex);
  AppendSegmentTarget(targets);
}

// Leaves the list of targets empty. AppendSegmentTarget can fill it later, as long as this skill
// is the current step.
void BattlePlayer::BeginSkill(uint32_t casterID, Text resource, int32_t reportIndex) {
  auto& step = AddAsCurrent<EpisodeAction>(*this, episodes);
  step.res = resource;
  step.caster = casterID;
  step.reportIndex = reportIndex;
}

void BattlePlayer::SetupSuspend(uint32_t casterID, Text resource) {
  auto& step = AddAsCurrent<EpisodeSuspend>(*this, episodes);
  step.caster = casterID;
  step.res = resource;
}

void BattlePlayer::SetupSuspendNew(uint32_t casterID, Text resource,
                                   const Delegate<bool()>& function) {
  auto& step = AddAsCurrent<EpisodeSuspendNew>(*this, episodes);
  step.caster = casterID;
  step.res = resource;
  step.RegisterSuspendEndHandler(function);
}

void BattlePlayer::SetupCutscene(Text resrouce) {
  AddAsCurrent<EpisodeCutscene>(*this, episodes).res = resrouce;
}

// The step stays in its list and will be played; it just takes no more sub steps. Until the next
// step that becomes current, the Append calls that need one do nothing, and those with a result
// return null.
void BattlePlayer::EndSkill() {
  currentAction = nullptr;
}

// The highlight is an entry of its own but not the current action. After BeginSkill,
// InsertHightLight and AppendHud, the change of the bar therefore belongs to the skill. Switching
// on also shows an effect on the caster, which is left out when no step is current; switching off
// shows none.
void BattlePlayer::InsertHightLight(uint32_t casterID, bool enable) {
  auto& step = Add<EpisodeHighLight>(*this, episodes);
  step.caster = casterID;
  step.IsHighLight = enable;
  if (enable) AppendBuffFx(casterID, kReleaseEffect, 0);  // to the step before this one
}

void BattlePlayer::WeaponPowerChange(uint32_t casterID, uint32_t masterId, int32_t value,
                                     int32_t segment) {
  WeaponPowerChangeBySegment(casterID, masterId, value, segment);
}

// The change is an entry of the list and not a sub step, so it works without a current action and
// leaves the current one as it is.
void BattlePlayer::WeaponPowerChangeBySegment(uint32_t casterID, uint32_t masterId, int32_t value,
                                              int32_t) {
  auto& step = Add<EpisodeWeaponHub>(*this, episodes);
  step.caster = casterID;
  step.value = value;
  step.masterId = masterId;
}

// The step comes ready made from the caller and not from the factory. It does not become current,
// so later sub steps still go to the step before it.
void BattlePlayer::AppendEpisode(const Step& episode) {
  episode.Require();
  episodes.push_back(episode);
}

// Adds no step. The text is handed to the manager under the id of the caster, to be there when a
// skill's event asks for it.
void BattlePlayer::InsertSkillDetail(uint32_t casterID, Text name, Colors keyColor,
                                     Text imageName) {
  BattleOutsideSkillManager::SetSkillInfoData(casterID, name, keyColor, imageName);
}

// Here the resource of the skill is part of the entry, so one caster can have a different name for
// each of his skills.
void BattlePlayer::InsertNormalSkillDetail(uint32_t casterID, Text res, Text name, Colors keyColor,
                                           Text imageName) {
  BattleOutsideSkillManagerNew::SetSkillInfoData(casterID, res, name, keyColor, imageName);
}

void BattlePlayer::InsertOutsideSkill(uint32_t, Text, Colors, Text) {}
void BattlePlayer::Reset(uint32_t, Text) {}
void BattlePlayer::BattleEnd() {}

namespace {
using P = BattlePlayer;
// BeginSkill exists in two forms, and a plain member pointer could mean either. Overload picks one
// by its parameters, so both forms need an entry of their own.
const auto kSteps =
    Extend<BattlePlayer>()
        .Method<&P::SetupPrelude>()
        .Method<&P::SetupPreludeCutscene>()
        .Method<&P::SetupContainer>()
        .Method<&P::SetupPostlude>()
        .Method<&P::SetupPostludeCutscene>()
        .Method<&P::RoundStart>()
        .Method<&P::RoundEnd>()
        .Method<Overload<void(uint32_t, const RoleIds&, P::Text, int32_t)>(&P::BeginSkill)>()
        .Method<Overload<void(uint32_t, P::Text, int32_t)>(&P::BeginSkill)>()
        .Method<&P::SetupSuspend>()
        .Method<&P::SetupSuspendNew>()
        .Method<&P::SetupCutscene>()
        .Method<&P::EndSkill>()
        .Method<&P::InsertHightLight>()
        .Method<&P::WeaponPowerChange>()
        .Method<&P::WeaponPowerChangeBySegment>()
        .Method<&P::AppendEpisode>()
        .Method<&P::InsertSkillDetail>()
        .Method<&P::InsertNormalSkillDetail>()
        .Method<&P::InsertOutsideSkill>()
        .Method<&P::Reset>()
        .Method<&P::BattleEnd>();
}  // namespace

}  // namespace Druv::Battle
