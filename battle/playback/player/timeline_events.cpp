// What the event clips of timelines bring about.
#include "battle/playback/actors/card.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_weapon_manager.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

using P = BattlePlayer;

// Null for a null step as well as for a step of another kind, so each handler tests the result
// before it uses it.
SharedRef<EpisodeAction> AsAction(const P::Step& step) {
  return std::dynamic_pointer_cast<EpisodeAction>(step);
}

// Null either because the step isn't an action or because the action gives no role. Callers need
// just one test for both.
SharedRef<Role> CasterOf(const P::Step& step) {
  const auto action = AsAction(step);
  return action ? action->GetRole(true) : nullptr;
}

// Text that doesn't parse as a number means segment 0: "2" gives 2, while "x" gives 0.
int32_t SegmentOf(const std::string& param) {
  return ParseInt32(param).value_or(0);
}

}  // namespace

void BattlePlayer::EnterInternalHandlers() {
  const Ref self(this);
  // The keys are the event names that OnEventEpisode looks up, so a handler without an entry here
  // isn't reached from a timeline. The assignment replaces the whole table, which makes a second
  // call harmless to the entries.
  internalHandlers = {{"OnHit", Bind<&P::OnHitHandler>(self)},
                      {"OnDie", Bind<&P::OnDieHandler>(self)},
                      {"OnNext", Bind<&P::OnNextHandler>(self)},
                      {"OnRevive", Bind<&P::OnRevive>(self)},
                      {"OnSummoned", Bind<&P::OnSummoned>(self)},
                      {"OnChangeBody", Bind<&P::OnChangeBody>(self)},
                      {"OnHideBody", Bind<&P::OnHideBody>(self)},
                      {"OnLuaCallback", Bind<&P::OnLuaCallbackHandler>(self)},
                      {"OnShowSkillInfo", Bind<&P::OnShowSkillInfo>(self)},
                      {"OnShowNormalSkillInfo", Bind<&P::OnShowNormalSkillInfo>(self)},
                      {"OnStartDie", Bind<&P::OnStartDie>(self)},
                      {"OnSummonBorn", Bind<&P::OnSummonBorn>(self)}};
  Role::Init();
}

void BattlePlayer::OnEventEpisode(Text eventName, Text param, const Step& ep,
                                  BoundObject bindObject) {
  // Clearing ends running timelines, and so does the end of this object. Their last events would
  // meet half of a battle.
  if (isClearing_ || !GetSceneObject()->IsActiveInHierarchy()) return;
  // A name without an entry is dropped without a message.
  if (const auto* found = internalHandlers.Find(eventName)) {
    // Copied out of the table first, because `found` points into it and would dangle if the
    // handler's work changed internalHandlers.
    const InternalEventHandler handler = *found;
    handler(param, ep, bindObject);
  }
}

void BattlePlayer::OnHitHandler(Text param, const Step& ep, BoundObject) {
  if (const auto action = AsAction(ep)) action->OnHit(SegmentOf(param));
}

void BattlePlayer::OnDieHandler(Text, const Step& ep, BoundObject) {
  if (const auto action = AsAction(ep)) action->OnDie();
}

void BattlePlayer::OnNextHandler(Text, const Step& ep, BoundObject) {
  // Just the action that is playing now may open the way for the next one. An event that comes
  // late from an earlier action has another `ep` and changes nothing.
  if (ep == playingAction) canPlayNext = true;
}

void BattlePlayer::OnRevive(Text param, const Step& ep, BoundObject) {
  if (const auto action = AsAction(ep)) action->OnRevive(SegmentOf(param));
}

// This name and the two below have entries in the table, but their events change nothing here.
void BattlePlayer::OnSummoned(Text, const Step&, BoundObject) {}
void BattlePlayer::OnChangeBody(Text, const Step&, BoundObject) {}
void BattlePlayer::OnHideBody(Text, const Step&, BoundObject) {}

// Of a skill: "param#caster#target,target", with the targets of its first segment.
void BattlePlayer::OnLuaCallbackHandler(Text param, const Step& ep, BoundObject bindObject) {
  // For a step that isn't an action the text stays the bare parameter, without any "#".
  std::string text = param;
  if (const auto action = AsAction(ep)) {
    // The role's own id comes first, and the caster number of the action serves when it has no
    // role. With parameter "shake", caster 3 and targets 5 and 6 in the first segment, the result
    // is "shake#3#5,6".
    text += "#" + ToText(action->role ? action->role->id : action->caster);
    // An action without segments yields two parts, "shake#3". One whose first segment is empty
    // yields "shake#3#", so listeners can't count on a filled third part.
    if (!action->targets.empty()) {
      std::vector<std::string> ids;
      for (const uint32_t id : action->targets.front()) ids.push_back(ToText(id));
      text += "#" + Join(ids, ",");
    }
  }
  RaiseGuarded(BattleEvent::OnBattleLuaCallBack, text, bindObject);
}

void BattlePlayer::OnShowSkillInfo(Text param, const Step& ep, BoundObject bindObject) {
  // Both event names lead to the same display.
  OnShowNormalSkillInfo(param, ep, bindObject);
}

void BattlePlayer::OnShowNormalSkillInfo(Text param, const Step& ep, BoundObject) {
  const auto action = AsAction(ep);
  // The information is shown by the outside manager of the layout's hub, so the event is passed
  // over while either of them is absent.
  if (!action || !hub || !hub->outsideManagerNew) return;
  hub->outsideManagerNew->ShowSkillInfo(action->caster, action->res, param);
}

void BattlePlayer::OnStartDie(Text, const Step& ep, BoundObject) {
  // The effect goes when dying starts, apart from OnDie, which is an event of its own. A caster
  // may have no card, hence the second test.
  const auto caster = CasterOf(ep);
  if (caster && caster->GetCard()) caster->GetCard()->UnloadStandEffect();
}

void BattlePlayer::OnSummonBorn(Text param, const Step& ep, BoundObject) {
  const auto caster = CasterOf(ep);
  if (!caster || !hub || !hub->weaponManager) return;
  // The caster counts as a summoner if at least one entry of `weapons` has it as master. The
  // masters are compared by id, not by pointer, and a weapon without a master is passed over.
  const bool hasSummon = std::ranges::any_of(weapons, [&](const auto& entry) {
    return entry.second->master && entry.second->master->id == caster->id;
  });
  // The place is the caster's position, not the weapon's, and the parameter goes on unread. For a
  // caster without a summon the event does nothing.
  if (hasSummon) hub->weaponManager->WeaponBorn(caster->position, param);
}

namespace {
// The constant is there for its initializer, which adds these methods to the registration of
// BattlePlayer. The list is separate from the table in EnterInternalHandlers, so a new handler
// goes into both.
const auto kTimelineEventsMembers = Extend<BattlePlayer>()
                                        .Method<&P::OnEventEpisode>()
                                        .Method<&P::OnHitHandler>()
                                        .Method<&P::OnDieHandler>()
                                        .Method<&P::OnNextHandler>()
                                        .Method<&P::OnRevive>()
                                        .Method<&P::OnSummoned>()
                                        .Method<&P::OnChangeBody>()
                                        .Method<&P::OnHideBody>()
                                        .Method<&P::OnLuaCallbackHandler>()
                                        .Method<&P::OnShowSkillInfo>()
                                        .Method<&P::OnShowNormalSkillInfo>()
                                        .Method<&P::OnStartDie>()
                                        .Method<&P::OnSummonBorn>();
}  // namespace

}  // namespace Druv::Battle
