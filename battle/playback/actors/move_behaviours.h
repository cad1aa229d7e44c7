#pragma once

#include <memory>

#include "battle/playback/actors/acting_config.h"
#include "engine/animation/animator_controller.h"
#include "engine/math/math.h"

// What the states of a card's animator do by the card's ActingConfig. They move it only through its
// pending transform, and do nothing without that record.
namespace Druv::Battle {

// Takes an attacker to a point in front of its target while the state plays, or back from there.
class ControlBattleBehaviour : public scenix::StateBehaviour {
 public:
  using Animator = scenix::Ref<scenix::Animator>;
  using Vector3 = scenix::Vector3;
  enum class m_state { forward = 0, back = 1 };

  void OnStateEnter(Animator animator, const scenix::AnimatorStateInfo& state) override;
  void OnStateUpdate(Animator animator, const scenix::AnimatorStateInfo& state) override;
  void OnStateExit(Animator animator, const scenix::AnimatorStateInfo& state) override;

  // From A toward B, short of it by `Range`.
  Vector3 GetAttackRangeVect(const Vector3& A, const Vector3& B, float Range) const;
  void SetTargetPosition(float posPercent);  // 0 at the start point, 1 at the end point

  m_state moveState = m_state::forward;
  scenix::Curve moveCurve;  // the progress over the state's normalised time
  bool needBack = false;    // only kept

  // From the state's entry to its exit.
  e_MoveTo targetType = e_MoveTo::Target;
  bool moveFromCurPos = false;
  scenix::Ref<BattleActorNode> source;
  scenix::Ref<BattleActorNode> dest;
  Vector3 orgPos{0};
  Vector3 targetPos{0};
  Vector3 orgSize{0};  // these two are only kept
  Vector3 targetSize{0};
  scenix::Quaternion targetRote{1, 0, 0, 0};
  scenix::SharedRef<ActingConfig> config;

 private:
  Vector3 GetTargetPoint() const;

  bool isMoving_ = false;  // else the points are those of an earlier move, or none
};

// Puts the card back on its node.
class AnimMoveBehaviour : public scenix::StateBehaviour {
 public:
  void OnStateEnter(scenix::Ref<scenix::Animator> animator,
                    const scenix::AnimatorStateInfo& state) override;
};

}  // namespace Druv::Battle
