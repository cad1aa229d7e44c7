#pragma once

#include <vector>

#include "battle/playback/layout/battle_component.h"
#include "engine/math/shapes.h"

namespace Druv::Battle {

class BattleActorNode;

// Where cards jump out to, and the objects that they hang on meanwhile.
class BattleJumpoutManager : public BattleComponent {
 public:
  void Awake() override;

  // The box of the node's side, in the world.
  scenix::Bounds GetJumpBounds(scenix::Ref<BattleActorNode> node) const;
  scenix::Ref<scenix::Transform> AllocJumpoutNode();
  void ReleaseJumpoutNode(scenix::Ref<scenix::Transform> jumpoutNode);  // it stays as it is

  scenix::Bounds upper;  // in the manager's space
  scenix::Bounds lower;
  std::vector<scenix::Ref<scenix::SceneObject>> jumpoutNodeCache;
};

}  // namespace Druv::Battle
