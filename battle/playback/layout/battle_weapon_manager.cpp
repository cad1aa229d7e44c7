/*
 * Keeps the nodes of summoned weapons by position and shows one when it is born. New mappings
 * enter through Take, which also saves them in `placed_`; from there Reset restores `nodes` after
 * NotifyBattleEnd has emptied them. HideAllNodes switches off the listed objects, and WeaponBorn
 * switches them on again one at a time.
 */
#include "battle/playback/layout/battle_weapon_manager.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_audio.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "engine/animation/animator.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
constexpr int32_t kBirthSkill = 3;
}

void BattleWeaponManager::Awake() {
  BattleComponent::Awake();
  Take(PlaceInOrder(nodeList));
  HideAllNodes();
}

// The left and right weapons are entered anew each time, because the mapping is built from
// `nodeList` without them. The copy is saved last, so that Reset brings them back as well.
void BattleWeaponManager::Take(NodesByPosition summons) {
  nodes = std::move(summons);
  nodes.Set(kLeftWeapon, leftWeapon);
  nodes.Set(kRightWeapon, rightWeapon);
  placed_ = nodes;
}

void BattleWeaponManager::RemapNodePosition(const Occupied& layout) {
  // Fetched when first needed, since the actor manager finds its descriptor in its own Awake,
  // which may run after this one's.
  if (!descriptor && hub && hub->actorManager) descriptor = hub->actorManager->descriptor;
  if (descriptor) Take(descriptor->Place(nodeList, layout));
}

void BattleWeaponManager::InitializeAfterLoad() {
  for (const auto& [position, node] : nodes) BattleAudio::RouteToBattle(node);
}

// Only the map is emptied; the objects stay as active as they were. Until it is filled again,
// GetSummonedNode finds nothing and WeaponBorn has no effect.
void BattleWeaponManager::NotifyBattleEnd() {
  nodes.Clear();
}

void BattleWeaponManager::Reset() {
  // Restored before hiding, so that HideAllNodes finds the saved mapping and does not replace it
  // with a new one.
  nodes = placed_;
  HideAllNodes();
}

void BattleWeaponManager::HideAllNodes() {
  if (nodes.Empty()) RemapNodePosition(Occupied(kPositions));
  if (nodes.Empty()) nodes = placed_;  // a layout without a descriptor
  for (const auto& node : Walk(nodeList)) {
    if (node) node->GetSceneObject()->SetActive(false);
  }
}

Ref<BattleActorNode> BattleWeaponManager::GetSummonedNode(int32_t pos) const {
  const auto* node = nodes.Find(pos);
  return node == nullptr ? nullptr : *node;
}

void BattleWeaponManager::WeaponBorn(int32_t pos, const std::string& res) {
  const auto node = GetSummonedNode(pos);
  if (!node) return;
  node->GetSceneObject()->SetActive(true);
  if (!node->card) return;
  node->card->GetSceneObject()->SetActive(true);
  if (const auto animator = node->card->animator) {
    // The number is set before the trigger, so that a transition started by the trigger already
    // sees it.
    animator->SetInteger("Skill", kBirthSkill);
    animator->SetTrigger(res);
  }
}

namespace {
using Weapons = BattleWeaponManager;
const auto kManager = Register<BattleWeaponManager, BattleComponent>()
                          .Method<&Weapons::Awake>()
                          .Method<&Weapons::InitializeAfterLoad>()
                          .Method<&Weapons::Reset>()
                          .Method<&Weapons::NotifyBattleEnd>()
                          .Method<&Weapons::RemapNodePosition>()
                          .Method<&Weapons::GetSummonedNode>()
                          .Method<&Weapons::HideAllNodes>()
                          .Method<&Weapons::WeaponBorn>()
                          .Field<&Weapons::leftWeapon>()
                          .Field<&Weapons::rightWeapon>()
                          .Field<&Weapons::nodeList>()
                          .Field<&Weapons::descriptor>()
                          .Field<&Weapons::nodes>();
}  // namespace

}  // namespace Druv::Battle
