/*
 * Keeps the actor nodes of a battle layout in two views: by position in `nodes`, and as the two
 * halves of the authored list in `upNodes` and `downNodes`. Awake builds both from `nodeList`.
 * RemapNodePosition later replaces only the first, so lookups by position follow the layout while
 * friend and enemy lists stay as they were. Render orders come from one running sum, which Start
 * and Clear set back to 0.
 */
#include "battle/playback/layout/battle_actor_manager.h"

#include <algorithm>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_audio.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Both ends are clamped to the length of the list, so a short list gives a short or empty half.
// Were kSidePositions 9, a list of 12 would split into entries 0 to 8 and 9 to 11.
ActorNodes Side(const ActorNodes& nodeList, ptrdiff_t first) {
  const auto at = [&](ptrdiff_t i) { return nodeList.begin() + std::min(i, std::ssize(nodeList)); };
  return ActorNodes(at(first), at(first + kSidePositions));
}

// The list comes by value, so erasing its gaps leaves the caller's list and the indexes into it
// unchanged.
ActorNodes Present(ActorNodes nodeList) {
  std::erase(nodeList, nullptr);
  return nodeList;
}

}  // namespace

void BattleActorManager::Awake() {
  BattleComponent::Awake();
  descriptor = GetSceneObject()->GetComponent<BattleLayoutDescriptor>();
  upNodes = Side(nodeList, kSidePositions);
  downNodes = Side(nodeList, 0);
  nodes = PlaceInOrder(nodeList);
  for (const auto& [position, node] : nodes) node->manager = this;
}

void BattleActorManager::Start() {
  renderOrderBase = 0;
}

// Starts from the authored list, not from the current `nodes`, so one remap does not build on the
// last.
void BattleActorManager::RemapNodePosition(const Occupied& layout) {
  if (descriptor) nodes = descriptor->Place(nodeList, layout);
}

void BattleActorManager::InitializeAfterLoad() {
  sceneBounds = {GetTransform()->GetPosition(), Vector3(0)};
  const auto owner = hub ? hub->player : nullptr;
  for (const Node& node : Present(nodeList)) {
    BattleAudio::RouteToBattle(node);
    node->InitAnimatior();
    // Without a player the nodes are still routed and initialized; only the handover to the rig
    // controller is left out.
    if (!owner) continue;
    if (owner->lensrigController)
      owner->lensrigController->Add(node);
    else
      Log::Error("hub.player.lensrigController >>");
  }
}

void BattleActorManager::Clear() {
  for (const auto& [position, node] : Walk(nodes)) {
    if (node) node->Clear();
  }
  renderOrderBase = 0;
}

// Only an id arrives here, so the role is looked up through the player, whereas NotifyRevive is
// given the role itself. Nothing happens if there is no player, no such role or no node on it.
void BattleActorManager::NotifyDead(uint32_t id) {
  const auto role = player ? player->GetRole(id, true) : nullptr;
  if (role && role->node) role->node->NotifyDead();
}

void BattleActorManager::NotifyRevive(const SharedRef<Role>& role) {
  if (role && role->node) role->node->NotifyRevive();
}

void BattleActorManager::NotifyBattleEnd() {
  for (const Node& node : Present(nodeList)) node->AttackTrigger("ShowTrigger", true, "Show");
}

// A position that is not in the map and one that holds an empty reference both give null.
BattleActorManager::Node BattleActorManager::GetBattleActionNode(int32_t pos) const {
  const Node* node = nodes.Find(pos);
  return node == nullptr ? nullptr : *node;
}

// Where nodes overlap, the one that comes first in `nodeList` wins.
BattleActorManager::Node BattleActorManager::GetNodeAtPosition(const Vector2& pos) const {
  for (const Node& node : Present(nodeList)) {
    if (node->Intersect(pos)) return node;
  }
  return nullptr;
}

// Positions count across both sides: 0 to kSidePositions - 1 belong to the lower half, the rest to
// the upper one. `node` must not be null.
std::optional<ActorNodes> BattleActorManager::GetFriendNodes(Node node) const {
  if (node->Position < 0) return std::nullopt;
  return node->Position >= kSidePositions ? upNodes : downNodes;
}

std::optional<ActorNodes> BattleActorManager::GetEnemyNodes(Node node) const {
  if (node->Position < 0) return std::nullopt;
  return node->Position < kSidePositions ? upNodes : downNodes;
}

// The result includes the new window: starting from 0, windows of 10 and 5 return 10 and 15. The
// sum is made in 64 bits because overflow of a signed 32-bit addition is undefined, while the cast
// back just wraps around.
int32_t BattleActorManager::AssignRenderOrder(int32_t window) {
  return renderOrderBase = static_cast<int32_t>(int64_t{renderOrderBase} + window);
}

// Sorts a copy, lowest `order` first, since the halves and positions are derived from the sequence
// of `nodeList` itself. The sort is not stable, so nodes with an equal `order` come in no fixed
// sequence.
void BattleActorManager::ResolveCardSortingOrder() {
  ActorNodes sorted = Present(nodeList);
  std::ranges::sort(sorted, {}, [](const Node& node) { return node->order; });
  for (const Node& node : sorted) node->AutoAssignRenderOrder();
}

Ref<SceneObject> BattleActorManager::GetBackground(const std::string&) const {
  Log::Error("BattleActorManager.GetBackground() function is abandoned！");
  return nullptr;
}

namespace {
using M = BattleActorManager;
const auto kBattleActorManager = Register<BattleActorManager, BattleComponent>()
                                     .Method<&M::Awake>()
                                     .Method<&M::Start>()
                                     .Method<&M::InitializeAfterLoad>()
                                     .Method<&M::Clear>()
                                     .Method<&M::NotifyDead>()
                                     .Method<&M::NotifyRevive>()
                                     .Method<&M::NotifyBattleEnd>()
                                     .Method<&M::RemapNodePosition>()
                                     .Method<&M::GetBattleActionNode>()
                                     .Method<&M::GetNodeAtPosition>()
                                     .Method<&M::GetFriendNodes>()
                                     .Method<&M::GetEnemyNodes>()
                                     .Method<&M::AssignRenderOrder>()
                                     .Method<&M::ResolveCardSortingOrder>()
                                     .Method<&M::GetBackground>()
                                     .Field<&M::nodeList>()
                                     .Field<&M::backgrounds>()
                                     .Field<&M::center>()
                                     .Field<&M::nodes>()
                                     .Field<&M::upNodes>()
                                     .Field<&M::downNodes>()
                                     .Field<&M::descriptor>()
                                     .Field<&M::renderOrderBase>()
                                     .Field<&M::sceneBounds>();
}  // namespace

}  // namespace Druv::Battle
