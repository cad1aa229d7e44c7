// How scripts listen to battles.
#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/player/battle_event.h"
#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"

namespace Druv::Battle {

// The events are static, so a handler hears the battles of every player, not just of the one it
// was registered through. It also stays from battle to battle until it is taken off or ClearAll
// runs. This holds for the other Register methods here as well.
void BattlePlayer::RegisterLoadingBeginHandler(const BattleEvent::LoadingEventHandler& handler) {
  BattleEvent::OnLoadingBegin.Add(handler);
}

// Registration returns no token: the handler itself is the key, so a script has to keep what it
// registered in order to take it off. Any player will do for that, as the event is shared.
void BattlePlayer::UnRegisterLoadingBeginHandler(const BattleEvent::LoadingEventHandler& handler) {
  BattleEvent::OnLoadingBegin.Remove(handler);
}

// Called when the set-up after loading is done, one frame later. A loading that ends early because
// the layout failed never gets there, so don't rely on this alone to close a loading screen.
void BattlePlayer::RegisterLoadingCompleteHandler(const BattleEvent::LoadingEventHandler& handler) {
  BattleEvent::OnLoadingCompleted.Add(handler);
}

// Begin and completion share a handler type but are separate events. A handler added to both has
// to be taken off both.
void BattlePlayer::UnRegisterLoadingCompleteHandler(
    const BattleEvent::LoadingEventHandler& handler) {
  BattleEvent::OnLoadingCompleted.Remove(handler);
}

// The handler first gets 0, then the share of tasks that are over. With four tasks, 0.25 follows
// once the first is over, and 1 comes at the end. Several tasks may end in one frame, so steps can
// be skipped. Failed tasks count as well.
void BattlePlayer::RegisterLoadingProgressChangedHandler(
    const BattleEvent::LoadingProgressEventHandler& handler) {
  BattleEvent::OnLoadingProgressChanged.Add(handler);
}

void BattlePlayer::UnRegisterLoadingProgressChangedHandler(
    const BattleEvent::LoadingProgressEventHandler& handler) {
  BattleEvent::OnLoadingProgressChanged.Remove(handler);
}

// One handler serves beginning, end and skip, and tells them apart by the name it is given.
// OnBattleBegin, OnBattleEnd and OnBattleSkip are separate events that this doesn't touch.
void BattlePlayer::RegisterBattleEventHandler(const BattleEvent::BattleEventHandler& handler) {
  BattleEvent::OnBattleEvent.Add(handler);
}

void BattlePlayer::UnRegisterBattleEventHandler(const BattleEvent::BattleEventHandler& handler) {
  BattleEvent::OnBattleEvent.Remove(handler);
}

// Covers only the start of a round, not OnRoundEnd. When FireRoundStart raises it, CurrentRound
// already holds the number that is passed.
void BattlePlayer::RegisterRoundEventHandler(const BattleEvent::RoundEventHandler& handler) {
  BattleEvent::OnRoundBegin.Add(handler);
}

void BattlePlayer::UnRegisterRoundEventHandler(const BattleEvent::RoundEventHandler& handler) {
  BattleEvent::OnRoundBegin.Remove(handler);
}

// Both numbers arrive in one text, which the handler has to split at "#": "30#7" is the value 30
// for the id 7.
void BattlePlayer::RegisterWeaponPowerEventHandler(
    const BattleEvent::WeaponPowerEventHandler& handler) {
  BattleEvent::OnWeaponPowerChange.Add(handler);
}

void BattlePlayer::UnRegisterWeaponPowerEventHandler(
    const BattleEvent::WeaponPowerEventHandler& handler) {
  BattleEvent::OnWeaponPowerChange.Remove(handler);
}

// These handlers return something, and their order matters: all are asked, but the one added last
// decides, even if it has no text. If the first answers "Hello" and the second nothing, the result
// is nothing.
void BattlePlayer::RegisterRequireBubbleTextHandler(
    const BattleEvent::RequireBubbleTextHandler& handler) {
  BattleEvent::OnRequireBubbleText.Add(handler);
}

// Takes off the latest equal handler only, so one that was added twice stays once. If it was the
// last in the list, the one before it decides from then on.
void BattlePlayer::UnRegisterRequireBubbleTextHandler(
    const BattleEvent::RequireBubbleTextHandler& handler) {
  BattleEvent::OnRequireBubbleText.Remove(handler);
}

// The doubled r belongs to the name and the table below refers to it, while the method that takes
// the handler off has a single one.
void BattlePlayer::RegisterClickNodeHandlerr(const BattleEvent::ClickNodeHandler& handler) {
  BattleEvent::OnClickNodeHandler.Add(handler);
}

void BattlePlayer::UnRegisterClickNodeHandler(const BattleEvent::ClickNodeHandler& handler) {
  BattleEvent::OnClickNodeHandler.Remove(handler);
}

// In spite of the name, the handler gets the change of a boss's hp, with the hp and the maximum.
// RegisterOnHpChangedHandler is the one that gives the ids of source and target.
void BattlePlayer::RegisterOnHitHandler(const BattleEvent::BattleBossHpChangeInfo& handler) {
  BattleEvent::OnBattleBossHpChange.Add(handler);
}

void BattlePlayer::UnRegisterOnHitHandler(const BattleEvent::BattleBossHpChangeInfo& handler) {
  BattleEvent::OnBattleBossHpChange.Remove(handler);
}

// The source's id comes before the target's. Both have the same type, so a handler that swaps them
// still compiles. The remaining hp isn't passed.
void BattlePlayer::RegisterOnHpChangedHandler(const BattleEvent::BattleHpChangeInfo& handler) {
  BattleEvent::OnBattleHpChange.Add(handler);
}

void BattlePlayer::UnRegisterOnHpChangedHandler(const BattleEvent::BattleHpChangeInfo& handler) {
  BattleEvent::OnBattleHpChange.Remove(handler);
}

// Only the id is passed; GetRole turns it into the role as long as that is in one of the tables.
void BattlePlayer::RegisterOnRoleDeadHandler(const BattleEvent::BattleRoleDeadInfo& handler) {
  BattleEvent::OnRoleDeadInfo.Add(handler);
}

void BattlePlayer::UnRegisterOnRoleDeadHandler(const BattleEvent::BattleRoleDeadInfo& handler) {
  BattleEvent::OnRoleDeadInfo.Remove(handler);
}

// The message has more than one form, so the handler has to look at the first field before it
// reads the others. "removeBuff#7#12" means that buff 12 has ended on role 7.
void BattlePlayer::RegisterOnLuaCallbackHandler(const BattleEvent::BattleLuaCallBack& handler) {
  BattleEvent::OnBattleLuaCallBack.Add(handler);
}

void BattlePlayer::UnRegisterOnLuaCallbackHandler(const BattleEvent::BattleLuaCallBack& handler) {
  BattleEvent::OnBattleLuaCallBack.Remove(handler);
}

// The property's id arrives as a double, like the three values after it, because RolePropChanged
// passes its arguments on unchanged.
void BattlePlayer::RegisterRolePropChangedHandler(
    const BattleEvent::BattleRolePropChangedHandler& handler) {
  BattleEvent::OnBattleRolePropChanged.Add(handler);
}

void BattlePlayer::UnRegisterRolePropChangedHandler(
    const BattleEvent::BattleRolePropChangedHandler& handler) {
  BattleEvent::OnBattleRolePropChanged.Remove(handler);
}

// The handler gets the role itself, not its id. Storing that reference shares ownership, so drop
// it when the role is no longer needed.
void BattlePlayer::RegisterRoleLoadedHandler(const BattleEvent::BattleRoleLoaded& handler) {
  BattleEvent::OnBattleRoleLoaded.Add(handler);
}

void BattlePlayer::UnRegisterRoleLoadedHandler(const BattleEvent::BattleRoleLoaded& handler) {
  BattleEvent::OnBattleRoleLoaded.Remove(handler);
}

// The same handler hears of buffs that come and buffs that go, told apart by isAdded.
void BattlePlayer::RegisterOnBattleBuffChangeCallbackHandler(
    const BattleEvent::BattleBuffChangeCallback& handler) {
  BattleEvent::OnBattleBuffChangeCallback.Add(handler);
}

void BattlePlayer::UnRegisterOnBattleBuffChangeCallbackHandler(
    const BattleEvent::BattleBuffChangeCallback& handler) {
  BattleEvent::OnBattleBuffChangeCallback.Remove(handler);
}

namespace {
// Each method is entered by hand. A new pair needs both of its lines here, or scripts could add a
// handler that they can't take off again.
const auto kHandlers = scenix::Extend<BattlePlayer>()
                           .Method<&BattlePlayer::RegisterLoadingBeginHandler>()
                           .Method<&BattlePlayer::UnRegisterLoadingBeginHandler>()
                           .Method<&BattlePlayer::RegisterLoadingCompleteHandler>()
                           .Method<&BattlePlayer::UnRegisterLoadingCompleteHandler>()
                           .Method<&BattlePlayer::RegisterLoadingProgressChangedHandler>()
                           .Method<&BattlePlayer::UnRegisterLoadingProgressChangedHandler>()
                           .Method<&BattlePlayer::RegisterBattleEventHandler>()
                           .Method<&BattlePlayer::UnRegisterBattleEventHandler>()
                           .Method<&BattlePlayer::RegisterRoundEventHandler>()
                           .Method<&BattlePlayer::UnRegisterRoundEventHandler>()
                           .Method<&BattlePlayer::RegisterWeaponPowerEventHandler>()
                           .Method<&BattlePlayer::UnRegisterWeaponPowerEventHandler>()
                           .Method<&BattlePlayer::RegisterRequireBubbleTextHandler>()
                           .Method<&BattlePlayer::UnRegisterRequireBubbleTextHandler>()
                           .Method<&BattlePlayer::RegisterClickNodeHandlerr>()
                           .Method<&BattlePlayer::UnRegisterClickNodeHandler>()
                           .Method<&BattlePlayer::RegisterOnHitHandler>()
                           .Method<&BattlePlayer::UnRegisterOnHitHandler>()
                           .Method<&BattlePlayer::RegisterOnHpChangedHandler>()
                           .Method<&BattlePlayer::UnRegisterOnHpChangedHandler>()
                           .Method<&BattlePlayer::RegisterOnRoleDeadHandler>()
                           .Method<&BattlePlayer::UnRegisterOnRoleDeadHandler>()
                           .Method<&BattlePlayer::RegisterOnLuaCallbackHandler>()
                           .Method<&BattlePlayer::UnRegisterOnLuaCallbackHandler>()
                           .Method<&BattlePlayer::RegisterRolePropChangedHandler>()
                           .Method<&BattlePlayer::UnRegisterRolePropChangedHandler>()
                           .Method<&BattlePlayer::RegisterRoleLoadedHandler>()
                           .Method<&BattlePlayer::UnRegisterRoleLoadedHandler>()
                           .Method<&BattlePlayer::RegisterOnBattleBuffChangeCallbackHandler>()
                           .Method<&BattlePlayer::UnRegisterOnBattleBuffChangeCallbackHandler>();
}  // namespace

}  // namespace Druv::Battle
