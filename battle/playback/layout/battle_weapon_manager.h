#pragma once

#include <string>

#include "battle/playback/layout/battle_component.h"
#include "battle/playback/layout/layout_positions.h"

namespace Druv::Battle {

// The nodes of a layout's two weapons, and those of its summons, which are hidden until they are
// born.
class BattleWeaponManager : public BattleComponent {
 public:
  static constexpr int32_t kLeftWeapon = 13;
  static constexpr int32_t kRightWeapon = 14;

  void Awake() override;
  void InitializeAfterLoad() override;
  void Reset() override;
  void NotifyBattleEnd() override;  // no node is found until the next remap

  void RemapNodePosition(const Occupied& layout);  // nothing without a descriptor
  // A summon's by its master's position, a weapon's by its id.
  scenix::Ref<BattleActorNode> GetSummonedNode(int32_t pos) const;
  void HideAllNodes();
  void WeaponBorn(int32_t pos, const std::string& res);  // `res`: the animator's trigger

  scenix::Ref<BattleActorNode> leftWeapon;
  scenix::Ref<BattleActorNode> rightWeapon;
  ActorNodes nodeList;                             // of the summons; entries may be empty
  scenix::Ref<BattleLayoutDescriptor> descriptor;  // else the actor manager's
  NodesByPosition nodes;

 private:
  void Take(NodesByPosition summons);

  NodesByPosition placed_;  // `nodes` before the battle's end
};

}  // namespace Druv::Battle
