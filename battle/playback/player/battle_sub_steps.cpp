// The description of a battle: what hangs under its steps.
#include "battle/playback/episodes/bar_episodes.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/episodes/episode_buff_fx.h"
#include "battle/playback/episodes/episode_buff_fx_sustained.h"
#include "battle/playback/episodes/episode_dim.h"
#include "battle/playback/episodes/episode_winning_streak.h"
#include "battle/playback/episodes/report_episodes.h"
#include "battle/playback/episodes/text_episodes.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/factory.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// A step for the current action; null when there is none.
template <class T>
SharedRef<T> NewSubStep(BattlePlayer& player) {
  // The test comes before the factory, so no step is taken out that nobody would hold. Each caller
  // has to check the result before it fills the step in.
  return player.currentAction ? player.factory->Create<T>(&player) : nullptr;
}

// A reaction is an EpisodeAction under another one, and its caster is the one who reacts, not the
// one who struck.
SharedRef<EpisodeAction> AppendReaction(BattlePlayer& player, uint32_t caster,
                                        const std::string& res, int32_t segment) {
  const auto step = NewSubStep<EpisodeAction>(player);
  if (!step) return nullptr;
  step->res = res;
  step->caster = caster;
  // The current step decides what the segment means. A skill keeps one list for each, and skipped
  // numbers get empty lists: with steps in 0 and 2, segment 1 exists and is empty. A round start
  // collects its sub steps as children.
  player.currentAction->AppendSubEpisode(step, segment);
  return step;
}

// Serves both kinds of icon step, which share these fields. Adding and removing differ in the
// operation alone, so both take the same way into the segment.
template <class T>
void AppendBuffIcon(BattlePlayer& player, BuffOperation operation, uint32_t caster, int32_t buffId,
                    const std::string& icon, int32_t segment) {
  const auto step = NewSubStep<T>(player);
  if (!step) return;
  step->caster = caster;
  step->buffId = buffId;
  step->icon = icon;
  step->operation = operation;
  player.currentAction->AppendSubEpisode(step, segment);
}

// The counterpart for effects that last. Here the role goes into `id`, and the level of the buff
// is kept next to its number.
void AppendSustained(BattlePlayer& player, BuffOperation operation, uint32_t id, int32_t buffId,
                     int32_t buffLevel, const std::string& res, int32_t segment) {
  const auto step = NewSubStep<EpisodeBuffFxSustained>(player);
  if (!step) return;
  step->id = id;
  step->buffId = buffId;
  step->buffLevel = buffLevel;
  step->res = res;
  step->operation = operation;
  player.currentAction->AppendSubEpisode(step, segment);
}

}  // namespace

// Each call adds one more list, so their order is the order of the calls: the targets given to
// BeginSkill come first and a further call makes the second entry.
void BattlePlayer::AppendSegmentTarget(const RoleIds& targets) {
  // The current step may also be a round or a cutscene, which has no such targets. The cast gives
  // null for those, and for no step at all, and the call then does nothing.
  if (auto* action = dynamic_cast<EpisodeAction*>(currentAction.get())) {
    action->targets.push_back(targets);
  }
}

void BattlePlayer::AppendSegmentTargetNew(const RoleIds& targets, const RoleIds& allHitTargets) {
  if (auto* action = dynamic_cast<EpisodeAction*>(currentAction.get())) {
    action->targets.push_back(targets);
    // Replaced and not added to, so after several calls the last list counts.
    action->rootSourceIds = allHitTargets;
  }
}

// Adds the reaction of the target and, when he dies, the same one for the summon at his position.
// For "hero_die_1" in segment 2, with summon 20 standing by target 3, segment 2 gets a step for 3
// and then one for 20. The result is the step of the target, so properties set through it do not
// reach the summon's.
SharedRef<EpisodeAction> BattlePlayer::AppendAction(uint32_t target, Text res, int32_t segment) {
  const auto reaction = AppendReaction(*this, target, res, segment);
  // Looks for "die" anywhere in the name, so "hero_die_1" counts as well as "die".
  if (!reaction || res.find("die") == std::string::npos) return reaction;
  const auto dying = GetRole(target, true);
  const auto summon = dying ? GetSummonByPos(dying->position) : nullptr;
  // Same segment, so that both fall on the same hit. It calls AppendReaction and not this method,
  // so the search for a summon is not repeated for the summon.
  if (summon) AppendReaction(*this, summon->id, res, segment);
  return reaction;
}

void BattlePlayer::AppendCountDamage(uint32_t target, uint32_t from, int32_t dmg, int32_t segment) {
  const auto step = NewSubStep<EpisodeCountDamage>(*this);
  if (!step) return;
  // The caster of the step is the one who is hit; the one who deals the damage goes into `from`.
  step->caster = target;
  step->from = from;
  step->damage = dmg;
  currentAction->AppendSubEpisode(step, segment);
}

// The three deltas are signed: -30 takes 30 away. The damage is passed separately, as a positive
// number in the tests, and is not worked out from the delta. As with the damage count, the caster
// of the step is the one whose bar changes.
void BattlePlayer::AppendHud(uint32_t target, int32_t deltaHp, int32_t deltaMp, int32_t deltaSP,
                             int32_t segment, uint32_t from, int32_t dmg) {
  const auto step = NewSubStep<EpisodeHud>(*this);
  if (!step) return;
  step->deltaHP = deltaHp;
  step->deltaMP = deltaMp;
  step->deltaSP = deltaSP;
  step->from = from;
  step->caster = target;
  step->dmg = dmg;
  currentAction->AppendSubEpisode(step, segment);
}

void BattlePlayer::AppendTalkingBubble(uint32_t target, Text text, int32_t segment,
                                       int32_t soundID) {
  const auto step = NewSubStep<EpisodeTalkingBubble>(*this);
  if (!step) return;
  step->caster = target;
  step->text = text;
  step->soundID = soundID;
  // A bubble need not wait for a hit. With a segment of -1 it goes to the vice actions of the
  // step, and from 0 on it belongs to that segment.
  if (segment < 0)
    currentAction->AppendViceEpisode(step);
  else
    currentAction->AppendSubEpisode(step, segment);
}

void BattlePlayer::AppendFloatText(uint32_t target, Text style, Text text, float delay,
                                   float offsetX, float offsetY, int32_t segment, Text colors) {
  const auto step = NewSubStep<EpisodeFloatText>(*this);
  if (!step) return;
  step->caster = target;
  step->style = style;
  step->text = text;
  step->delay = delay;
  step->offset = {offsetX, offsetY};
  step->colors = colors;
  currentAction->AppendSubEpisode(step, segment);
}

// The step is added to the action as a whole and starts without texts. The caller keeps the result
// and passes it to AppendMultiSegmentFloatTextInfo once for each text.
SharedRef<EpisodeMultiSegmentFloatText> BattlePlayer::AppendMultiSegmentFloatText() {
  const auto step = NewSubStep<EpisodeMultiSegmentFloatText>(*this);
  if (step) currentAction->AppendMultiSegmentEpisode(step);
  return step;
}

void BattlePlayer::AppendMultiSegmentFloatTextInfo(
    uint32_t target, Text style, Text text, float delay, float offsetX, float offsetY,
    const SharedRef<EpisodeMultiSegmentFloatText>& multiFloatText, int32_t segment,
    Text multiStyle) {
  // Null is what AppendMultiSegmentFloatText returns without a current action, so a script can
  // pass its result on unchecked. The current action is not looked at here: texts can still be
  // added after EndSkill.
  if (!multiFloatText) return;
  // The order differs from that of the parameters: `multiStyle` comes last there but goes before
  // the text here. All three are strings, so the compiler would not notice a swap.
  multiFloatText->AppendSegment({target, style, multiStyle, text, delay, {offsetX, offsetY}},
                                segment);
}

void BattlePlayer::AppendWinningStreak(uint32_t casterID, uint32_t targetId, Text assetPath,
                                       float delay, float offsetX, float offsetY, int32_t segment) {
  const auto step = NewSubStep<EpisodeWinningStreak>(*this);
  if (!step) return;
  step->caster = casterID;
  step->targetId = targetId;
  step->assetPath = assetPath;
  step->delayTime = delay;
  // The offset has three parts here, unlike that of a float text; the depth stays 0.
  step->offset = {offsetX, offsetY, 0};
  currentAction->AppendSubEpisode(step, segment);
}

// Returns the step so that the caller can set more on it, or null without a current action.
SharedRef<EpisodeDim> BattlePlayer::AppendDimEffect(uint32_t casterID, const RoleIds& targetIdList,
                                                    DimOperation operation, int32_t segment) {
  const auto step = NewSubStep<EpisodeDim>(*this);
  if (!step) return nullptr;
  step->caster = casterID;
  step->targetIdList = targetIdList;
  step->operation = operation;
  // Handed over by a call of its own and not as a common sub step, as is also done for reviving.
  currentAction->AppendDimEpisode(step, segment);
  return step;
}

BattlePlayer::Step BattlePlayer::AppendReviveEpisode(uint32_t casterID, const RoleIds& targetIdList,
                                                     int32_t segment) {
  const auto step = NewSubStep<EpisodeRevive>(*this);
  if (!step) return nullptr;
  step->caster = casterID;
  step->targetIdList = targetIdList;
  currentAction->AppendReviveEpisode(step, segment);
  return step;
}

void BattlePlayer::AppendAddBuff(uint32_t casterID, int32_t buffID, Text icon, int32_t segment) {
  AppendBuffIcon<EpisodeBuffHud>(*this, BuffOperation::Add, casterID, buffID, icon, segment);
}

// Takes no icon, unlike the removal from the array below. The caster and the buff are all that is
// given to tell which one is meant.
void BattlePlayer::AppendRemoveBuff(uint32_t casterID, int32_t buffID, int32_t segment) {
  AppendBuffIcon<EpisodeBuffHud>(*this, BuffOperation::Remove, casterID, buffID, {}, segment);
}

void BattlePlayer::AppendAddBuffArray(uint32_t casterID, int32_t buffID, Text icon,
                                      int32_t segment) {
  AppendBuffIcon<EpisodeBuffArrayHud>(*this, BuffOperation::Add, casterID, buffID, icon, segment);
}

void BattlePlayer::AppendRemoveBuffArray(uint32_t casterID, int32_t buffID, Text icon,
                                         int32_t segment) {
  // The icon goes along with the removal here, so the caller has to know it then too.
  AppendBuffIcon<EpisodeBuffArrayHud>(*this, BuffOperation::Remove, casterID, buffID, icon,
                                      segment);
}

// Both this and AppendModifyHp take a double, while AppendHud works with whole deltas.
void BattlePlayer::AppendModifyMaxHp(uint32_t casterID, double maxhp, int32_t segment) {
  const auto step = NewSubStep<EpisodeMaxHp>(*this);
  if (!step) return;
  step->caster = casterID;
  step->maxhp = maxhp;
  currentAction->AppendSubEpisode(step, segment);
}

void BattlePlayer::AppendModifyHp(uint32_t casterID, double hp, int32_t segment) {
  const auto step = NewSubStep<EpisodeHp>(*this);
  if (!step) return;
  step->caster = casterID;
  step->hp = hp;
  currentAction->AppendSubEpisode(step, segment);
}

// Stores the role in `id`, not in `caster`. InsertHightLight uses it too, with segment 0, and
// relies on it doing nothing when no step is current.
void BattlePlayer::AppendBuffFx(uint32_t casterID, Text res, int32_t segment) {
  const auto step = NewSubStep<EpisodeBuffFx>(*this);
  if (!step) return;
  step->id = casterID;
  step->res = res;
  currentAction->AppendSubEpisode(step, segment);
}

void BattlePlayer::AppendAddSustainedBuffFx(uint32_t casterID, int32_t buffId, int32_t buffLevel,
                                            Text res, int32_t segment, int32_t) {
  AppendSustained(*this, BuffOperation::Add, casterID, buffId, buffLevel, res, segment);
}

// Takes no resource: the role, the buff and its level have to be enough, so they should match
// those given when it was added.
void BattlePlayer::AppendRemoveSustainedBuffFx(uint32_t casterId, int32_t buffId, int32_t buffLevel,
                                               int32_t segment) {
  AppendSustained(*this, BuffOperation::Remove, casterId, buffId, buffLevel, {}, segment);
}

// The three values are passed on as they come, under the id of the property, without being checked
// here.
void BattlePlayer::AppendRolePropChange(uint32_t casterID, int32_t segment, double propId,
                                        double prop1, double prop2, double prop3) {
  const auto step = NewSubStep<EpisodeRoleProp>(*this);
  if (!step) return;
  step->casterID = casterID;
  step->propId = propId;
  step->prop1 = prop1;
  step->prop2 = prop2;
  step->prop3 = prop3;
  currentAction->AppendSubEpisode(step, segment);
}

namespace {
using P = BattlePlayer;
// Adds these methods to the same class as the list for the main steps. None of the names has a
// second form, so a plain member pointer is enough and Overload is not needed.
const auto kSubSteps = Extend<BattlePlayer>()
                           .Method<&P::AppendSegmentTarget>()
                           .Method<&P::AppendSegmentTargetNew>()
                           .Method<&P::AppendAction>()
                           .Method<&P::AppendCountDamage>()
                           .Method<&P::AppendHud>()
                           .Method<&P::AppendTalkingBubble>()
                           .Method<&P::AppendFloatText>()
                           .Method<&P::AppendMultiSegmentFloatText>()
                           .Method<&P::AppendMultiSegmentFloatTextInfo>()
                           .Method<&P::AppendWinningStreak>()
                           .Method<&P::AppendDimEffect>()
                           .Method<&P::AppendReviveEpisode>()
                           .Method<&P::AppendAddBuff>()
                           .Method<&P::AppendRemoveBuff>()
                           .Method<&P::AppendAddBuffArray>()
                           .Method<&P::AppendRemoveBuffArray>()
                           .Method<&P::AppendModifyMaxHp>()
                           .Method<&P::AppendModifyHp>()
                           .Method<&P::AppendBuffFx>()
                           .Method<&P::AppendAddSustainedBuffFx>()
                           .Method<&P::AppendRemoveSustainedBuffFx>()
                           .Method<&P::AppendRolePropChange>();
}  // namespace

}  // namespace Druv::Battle
