/*
 * Keeps one combatant through a battle: the values of its bar, its state bits, the timeline on its
 * director and the start that a replay returns to. An Init readies the object, SetHud fills the
 * bar, and SavePlayState records state, values, place and model together for Reset. Death and
 * revival change the state bits before they tell the player's hub, so the hub finds the new state.
 * Skills share one director, so starting one ends the one before it.
 */
#include "battle/playback/actors/role.h"

#include <algorithm>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/card_snapshot.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/hud/hud_manager.h"
#include "battle/presentation/tracks/event_track.h"
#include "engine/audio/audio_source.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

int Bits(Role::State state) {
  return static_cast<int>(state);
}

}  // namespace

Role::Role(Ref<BattlePlayer> player) : player(player) {
  if (player) player->SetEnableInterruptSkillBySelf(false);
}

void Role::Init() {}

void Role::Init(uint32_t id) {
  this->id = id;
  loadingState = LoadingState::Unloaded;
  // Drops the start of the earlier use; until SetHud or SavePlayState fills it again, Reset goes
  // back to empty values.
  start_ = {};
}

// The data objects are overwritten in place, so whoever holds `hudData` goes on seeing this role.
// The assignment through the base covers only the BattleHudValues part, hence the separate one for
// the boss data.
void Role::Init(uint32_t id, const std::string& res, int32_t pos) {
  Init(id);
  this->res = res;
  position = pos;
  roleState = State::Unknown;
  bubbleData->valid = false;
  // Nothing stays of the battle that used this object before.
  static_cast<BattleHudValues&>(*hudData) = {};
  *hudData->bossHpData = {};
}

void Role::Init(uint32_t id, const std::string& res, const SharedRef<Role>& master) {
  // The master must not be null. Its position is copied once, so a later change of it isn't
  // followed.
  Init(id, res, master->position);
  this->master = master;
}

void Role::SetHud(uint32_t id, int32_t hp, int32_t mp, int32_t maxhp, int32_t maxmp, int32_t level,
                  const std::string& faction, bool isLargeHp, int32_t hpLayer, bool isBoss) {
  BattleHudData& data = *hudData;
  data.isLargeHp = isLargeHp;
  data.hp = hp;
  // At least 1, so that a share of the maximum can be taken without dividing by zero.
  data.hp_max = std::max(maxhp, 1);
  data.id = id;
  data.faction = faction;
  data.level = level;
  data.layerCount = hpLayer;
  data.mp = static_cast<float>(mp);
  data.mp_max = static_cast<float>(std::max(maxmp, 1));
  data.bossHpData->isBoss = isBoss;
  // Has to follow the line that bounds `hp_max`: a `maxhp` of 0 gives 1 here too, and 500 gives
  // 500.
  data.sp_max = static_cast<float>(data.hp_max);
  // Lets a Reset before the first SavePlayState find these values already.
  start_.values = data;
}

void Role::SetBossData(double hpStart, double hpEnd) {
  // Bands add up over calls, and SetHud doesn't clear them; the Init for actors and summons does.
  hudData->bossHpData->AddData({hpStart, hpEnd});
}

void Role::SetBubbleData(const std::string& heroName, int32_t starLv, const std::string& info1,
                         const std::string& info2, int32_t campID, const std::string& words) {
  *bubbleData = {true, heroName, starLv, info1, info2, words, campID};
}

void Role::EnableSimpleShadow(bool enable) {
  isSimpleShadow = enable;
}

void Role::Clear() {
  // Comes first, while `res`, `position` and `master` still describe what was loaded.
  Unload();
  bubbleData->valid = false;
  // A weapon or summon that gets this object next sets none of these.
  res.clear();
  position = 0;
  master = nullptr;
  roleState = State::Unknown;
  isSimpleShadow = false;
}

void Role::SavePlayState() {
  // Only death is carried into a replay: Dead with OnHit (3) is saved as Dead (1), and OnHit alone
  // (2) as Unknown (0). Replacing the whole record also drops an older place and model, which
  // would otherwise outlast their node or card.
  start_ = {IsDead() ? State::Dead : State::Unknown, *hudData, {}, {}};
  if (node) start_.place = TransformSnapshot::Of(*node->GetTransform());
  if (const auto card = GetCard()) start_.model = std::make_shared<CardSnapshot>(*card);
}

void Role::Reset() {
  // Stopping sends the timeline's last events, which may still change the state or the bar. The
  // saved ones are therefore put back afterwards.
  StopAllDirector();
  roleState = start_.state;
  static_cast<BattleHudValues&>(*hudData) = start_.values;
  if (!node) return;

  // Asks about the state just restored, not the one the role had when Reset was called.
  if (!IsDead()) node->NotifyRevive();
  node->Reset();
  // After the node's own reset, so that the saved place has the last word.
  if (start_.place) start_.place->Restore(*node->GetTransform());
  if (start_.model) start_.model->Restore();
  node->InitAnimatior();
  if (const auto card = GetCard()) {
    card->EnableShadow(card->enableShadow);  // the simple one is an object of its own
    if (!IsDead() && !card->standEffectObject) card->LoadStandEffect();
  }
  const auto hud = GetHud();
  if (hud && hud->manager && hud->HasData() && !hud->GetIsSkipResetHud()) hud->ResetHud();
}

void Role::LateUpdate() {}

Ref<Card> Role::GetCard() const {
  return node ? node->card : nullptr;
}

Ref<BattleHud> Role::GetHud() const {
  return node ? node->Hud : nullptr;
}

// ---- State ----

bool Role::IsDead() const {
  return IsState(State::Dead);
}

bool Role::IsState(State s) const {
  // True if any bit is shared. Unknown has no bits, so asking for it gives false even while the
  // state is Unknown.
  return (Bits(roleState) & Bits(s)) != 0;
}

void Role::SetState(State s) {
  // Only the exact value Dead takes this way and reaches the hub. Other values just add their
  // bits, and Unknown changes nothing.
  if (s == State::Dead) return NotifyDead();
  roleState = static_cast<State>(Bits(roleState) | Bits(s));
}

void Role::RemoveState(State s) {
  // Clears the bits without telling the hub, so taking Dead off this way is no revival;
  // NotifyRevive is.
  roleState = static_cast<State>(Bits(roleState) & ~Bits(s));
}

void Role::NotifyDead() {
  roleState = static_cast<State>(Bits(roleState) | Bits(State::Dead));
  if (player && player->hub) player->hub->NotifyDead(id);
}

void Role::NotifyRevive() {
  // Must come before the state is cleared: the last events of a stopped death may mark the role
  // dead once more, and the next line wipes that.
  EndDeath();
  // Clears all the bits, OnHit included.
  roleState = State::Unknown;
  if (player && player->hub) player->hub->NotifyRevive(Shared(this));
}

// It plays on after the blow, and would kill and hide a role that lives again. Its last events come
// now. A timeline that raises its own role as well goes on.
void Role::EndDeath() {
  const auto played = IsPlayingSkill() ? director->GetTimeline() : nullptr;
  if (played && FindEvent(*played, "OnDie") && !FindEvent(*played, "OnRevive")) StopAllDirector();
}

void Role::SetSkillType(const SharedRef<Episode>&, SkillType) {
  // Both arguments are ignored. The mark stays until PlayDirector, a revival or another state
  // change takes it off.
  SetState(State::OnHit);
}

// ---- Skills ----

void Role::PlayDirector(const SharedRef<EpisodeAction>& action, SkillType,
                        const BindTimeline& bind) {
  RemoveState(State::OnHit);
  // Ending the play before sends its last events, after which the role may be unloaded.
  if (director) director->SetTimeline(action->skill);
  // The director is tested again at each step because the step before may have cleared it. Binding
  // sits between the other two: it needs the new timeline, and Play needs the tracks tied.
  if (director && bind) bind(director, action->skill);
  if (director) director->Play();
}

bool Role::IsPlayingSkill() const {
  return director && director->IsPlaying();
}

bool Role::IsPlayingSkill(double fixDuring) const {
  // The bound is exclusive: with `fixDuring` at 2, a time of 1.9 gives true and 2.0 gives false.
  return IsPlayingSkill() && director->GetTime() < fixDuring;
}

std::string Role::GetPlayingAssetName() const {
  // Doesn't ask whether it still plays: a timeline that has stopped but is still set gives its
  // name too.
  return director && director->GetTimeline() ? director->GetTimeline()->GetName() : "";
}

void Role::StopDirector(const SharedRef<Episode>&) {
  // Stops whatever plays, whichever episode is passed.
  StopAllDirector();
}

void Role::StopAllDirector() {
  if (IsPlayingSkill()) director->Stop();
}

void Role::SetDirector(Ref<Director> director, Ref<SceneObject>) {
  this->director = director;
}

Ref<Transform> Role::GetRoleTransform() const {
  return director ? director->GetTransform() : nullptr;
}

namespace {
using Text = const std::string&;
const bool kSkillTypes = RegisterEnum<SkillType, SkillType::Unknown, SkillType::OnHit>();
const bool kRoleStates =
    RegisterEnum<Role::State, Role::State::Unknown, Role::State::Dead, Role::State::OnHit>();
const auto kRole =
    Register<Role, LoadingTask>()
        .Constructor<Ref<BattlePlayer>>()
        .Method<Overload<void(uint32_t, Text, int32_t)>(&Role::Init)>()
        .Method<Overload<void(uint32_t)>(&Role::Init)>()
        .Method<Overload<void(uint32_t, Text, const SharedRef<Role>&)>(&Role::Init)>()
        .Method<static_cast<void (*)()>(&Role::Init)>()
        .Method<&Role::SetHud>()
        .Method<&Role::SetBossData>()
        .Method<&Role::SetBubbleData>()
        .Method<&Role::EnableSimpleShadow>()
        .Method<&Role::Clear>()
        .Method<&Role::Reset>()
        .Method<&Role::LateUpdate>()
        .Method<&Role::IsDead>()
        .Method<&Role::IsState>()
        .Method<&Role::SetState>()
        .Method<&Role::RemoveState>()
        .Method<&Role::NotifyDead>()
        .Method<&Role::NotifyRevive>()
        .Method<&Role::PlayDirector>()
        .Method<Overload<bool() const>(&Role::IsPlayingSkill)>()
        .Method<Overload<bool(double) const>(&Role::IsPlayingSkill)>()
        .Method<&Role::GetPlayingAssetName>()
        .Method<&Role::StopDirector>()
        .Method<&Role::StopAllDirector>()
        .Method<&Role::SetSkillType>()
        .Method<&Role::SetDirector>()
        .Method<&Role::GetRoleTransform>()
        .Field<&Role::roleRes>()
        .Field<&Role::roleProto>()
        .Field<&Role::loadProto>()
        .Field<&Role::id>()
        .Field<&Role::res>()
        .Field<&Role::position>()
        .Field<&Role::master>()
        .Field<&Role::roleGO>()
        .Field<&Role::player>()
        .Field<&Role::node>()
        .Field<&Role::hudData>()
        .Field<&Role::bubbleData>()
        .Field<&Role::roleState>()
        .Field<&Role::director>()
        .Field<&Role::audio>()
        .Field<&Role::isDefaultRes>()
        .Field<&Role::loadingState>()
        .Field<&Role::isSimpleShadow>();
}  // namespace

}  // namespace Druv::Battle
