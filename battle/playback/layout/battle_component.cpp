/*
 * Links a manager of the layout to its hub and gives it an empty answer to each notification, so
 * that it overrides only those it needs. Awake finds the hub and enters the component in the hub's
 * list, through which the hub then calls it.
 */
#include "battle/playback/layout/battle_component.h"

#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

void BattleComponent::Awake() {
  hub = GetSceneObject()->GetComponentInParent<BattleComponentHub>();
  // Appending makes the order of the Awake calls the order in which the hub notifies.
  if (hub) hub->components.emplace_back(this);
}

// Needs `hub`, so it has an effect only after BattleComponent::Awake. The scaler is merely listed
// here; it gets its mode at the hub's next UpdateScaler.
void BattleComponent::JoinScalers() {
  const auto scaler = GetSceneObject()->GetComponent<UICanvasScaler>();
  if (hub && scaler) hub->scalers.push_back(scaler);
}

void BattleComponent::InitializeAfterLoad() {}
void BattleComponent::Clear() {}
void BattleComponent::UpdateScaler(ScreenMatch) {}
void BattleComponent::Reset() {}
void BattleComponent::LayoutLoaded() {}
void BattleComponent::NotifyDead(uint32_t) {}
void BattleComponent::NotifyRevive(const SharedRef<Role>&) {}
void BattleComponent::NotifyBattleBegin() {}
void BattleComponent::NotifyBattleEnd() {}

namespace {
const auto kComponent = Register<BattleComponent, Component>()
                            .Method<&BattleComponent::Awake>()
                            .Method<&BattleComponent::InitializeAfterLoad>()
                            .Method<&BattleComponent::Clear>()
                            .Method<&BattleComponent::UpdateScaler>()
                            .Method<&BattleComponent::Reset>()
                            .Method<&BattleComponent::LayoutLoaded>()
                            .Method<&BattleComponent::NotifyDead>()
                            .Method<&BattleComponent::NotifyRevive>()
                            .Method<&BattleComponent::NotifyBattleBegin>()
                            .Method<&BattleComponent::NotifyBattleEnd>()
                            .Field<&BattleComponent::hub>()
                            .Field<&BattleComponent::player>();
}  // namespace

}  // namespace Druv::Battle
