#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/math/curve.h"
#include "engine/object/ref.h"

// What the tracks of a skill hand to the states of a card's animator.
namespace Druv::Battle {

class BattleActorNode;

// Where an attacker goes: to its first target, to that one's row or side, or to the field's centre.
enum class e_MoveTo { Target = 0, Row = 1, Team = 2, Center = 3 };

struct AnimAttachConfig {};

struct AttachBoolConfig : AnimAttachConfig {
  std::string animStr = "CanMove";
  bool animBool = false;
};

struct AttachIntConfig : AnimAttachConfig {
  std::string animStr = "Skill";
  int32_t value = 0;
};

struct ActingConfig {
  scenix::Ref<BattleActorNode> ActingNode;
  std::vector<scenix::Ref<BattleActorNode>> TargetNodes;
  bool moveFromOrigin = false;  // a move starts where the card stands, not at its node
  scenix::SharedRef<AttachBoolConfig> AttachBool;  // set when a move begins; may be null
  e_MoveTo moveTo = e_MoveTo::Target;
};

struct MoveAttackConfig {
  enum class MoveType { Forward = 0, Backward = 1 };

  std::vector<std::string> m_AnimStr = {"Move", "Return"};  // the trigger of each MoveType
  scenix::Curve moveCurve;
  MoveType moveType = MoveType::Forward;
  bool AnimTrigger = false;
};

struct BattleActorMoveAttackCfg {
  int32_t targetLayoutPos = 0;
  MoveAttackConfig moveAttackConfig;
};

}  // namespace Druv::Battle
