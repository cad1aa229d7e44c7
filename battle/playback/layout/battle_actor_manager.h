#pragma once

#include <optional>
#include <string>

#include "battle/playback/layout/battle_component.h"
#include "battle/playback/layout/layout_positions.h"
#include "engine/math/shapes.h"

namespace Druv::Battle {

// The nodes of a layout's actors.
class BattleActorManager : public BattleComponent {
 public:
  using Node = scenix::Ref<BattleActorNode>;

  void Awake() override;
  void Start() override;
  void InitializeAfterLoad() override;
  void Clear() override;
  void NotifyDead(uint32_t id) override;
  void NotifyRevive(const scenix::SharedRef<Role>& role) override;
  void NotifyBattleEnd() override;  // everybody shows off

  void RemapNodePosition(const Occupied& layout);  // nothing without a descriptor
  Node GetBattleActionNode(int32_t pos) const;
  Node GetNodeAtPosition(const scenix::Vector2& pos) const;  // by a point of the world
  // A half of `nodeList`, empty entries included; none for a node without a position.
  std::optional<ActorNodes> GetFriendNodes(Node node) const;
  std::optional<ActorNodes> GetEnemyNodes(Node node) const;

  int32_t AssignRenderOrder(int32_t window);  // the sum of all windows so far
  void ResolveCardSortingOrder();
  scenix::Ref<scenix::SceneObject> GetBackground(const std::string& name) const;  // withdrawn

  ActorNodes nodeList;  // authored; entries may be empty
  scenix::Ref<scenix::Object> backgrounds;
  scenix::Ref<scenix::Transform> center;  // of the field

  NodesByPosition nodes;
  ActorNodes upNodes;  // the halves of `nodeList`, wherever their nodes are placed
  ActorNodes downNodes;
  scenix::Ref<BattleLayoutDescriptor> descriptor;
  int32_t renderOrderBase = 0;
  scenix::Bounds sceneBounds;
};

}  // namespace Druv::Battle
