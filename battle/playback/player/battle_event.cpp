/*
 * Makes the battle events visible to scripts and raises some of them for BattlePlayer. PlainEvents
 * lists the events once, and both clearing and registration run over that list, so the two can't
 * drift apart. OnRequireBubbleText stands outside it because its handlers return an answer;
 * scripts see it as a property with a getter and a setter. The BattlePlayer methods raise their
 * events through RaiseGuarded.
 */
#include "battle/playback/player/battle_event.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/hud/battle_hud.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

using E = BattleEvent;

// The events that scripts can add to and take from directly.
template <auto... Events>
struct EventList {
  // The fold clears the events in the order of the list. An event left out of it would keep its
  // handlers through ClearAll.
  static void Clear() { (Events->Clear(), ...); }
  // The result is only there to initialize kEvents, which makes this run during static
  // initialization.
  static bool Enter() {
    auto registration = Register<BattleEvent>();
    (std::move(registration).template Field<Events>(), ...);
    return true;
  }
};
using PlainEvents =
    EventList<&E::OnLoadingBegin, &E::OnLoadingCompleted, &E::OnLoadingProgressChanged,
              &E::OnBattleBegin, &E::OnBattleEnd, &E::OnBattleSkip, &E::OnBattleEvent,
              &E::OnRoundBegin, &E::OnRoundEnd, &E::OnRoundActionBind, &E::OnWeaponPowerChange,
              &E::OnBattleDialog, &E::OnBattleNarration, &E::OnBattleSuspend,
              &E::OnClickNodeHandler, &E::OnClickBattleSuspend, &E::OnBubbleShow,
              &E::OnBattleBossHpChange, &E::OnBattleHpChange, &E::OnRoleDeadInfo,
              &E::OnBattleLuaCallBack, &E::OnBattleBuffChangeCallback, &E::OnBattleMpMaxCallback,
              &E::OnBattleRolePropChanged, &E::OnBattleRoleLoaded>;

// Shows only the last handler, the one whose answer counts in Ask, or an empty one if there is
// none.
E::RequireBubbleTextHandler GetBubbleTextHandler() {
  return E::OnRequireBubbleText.Last();
}

// Assigning drops all handlers, also those added through RegisterRequireBubbleTextHandler. Add
// ignores an empty handler, so assigning one just clears the event.
void SetBubbleTextHandler(const E::RequireBubbleTextHandler& handler) {
  E::OnRequireBubbleText.Clear();
  E::OnRequireBubbleText.Add(handler);
}

}  // namespace

void BattleEvent::ClearAll() {
  PlainEvents::Clear();
  OnRequireBubbleText.Clear();
}

// CurrentRound is set first, so handlers that read it see the new round.
void BattlePlayer::FireRoundStart(int32_t round) {
  CurrentRound = round;
  RaiseGuarded(E::OnRoundBegin, round);
}

// Value 30 with sid 7 goes out as "30#7".
void BattlePlayer::FireWeaponPowerChanged(int32_t value, uint32_t sid) {
  RaiseGuarded(E::OnWeaponPowerChange, Format("{0}#{1}", value, sid));
}

void BattlePlayer::RolePropChanged(uint32_t caster, double propId, double prop1, double prop2,
                                   double prop3) {
  RaiseGuarded(E::OnBattleRolePropChanged, caster, propId, prop1, prop2, prop3);
}

void BattlePlayer::RoleLoaded(const SharedRef<Role>& role) {
  RaiseGuarded(E::OnBattleRoleLoaded, role);
}

namespace {

// Objects in one file are initialized in the order of their definitions, so Register for
// BattleEvent runs before the Extend below.
const bool kEvents = PlainEvents::Enter();
const auto kBubbleText =
    Extend<BattleEvent>().Property<&GetBubbleTextHandler, &SetBubbleTextHandler>(
        "OnRequireBubbleText");

const auto kBattleEventMembers = Extend<BattlePlayer>()
                                     .Method<&BattlePlayer::FireRoundStart>()
                                     .Method<&BattlePlayer::FireWeaponPowerChanged>()
                                     .Method<&BattlePlayer::RolePropChanged>()
                                     .Method<&BattlePlayer::RoleLoaded>();

}  // namespace

}  // namespace Druv::Battle
