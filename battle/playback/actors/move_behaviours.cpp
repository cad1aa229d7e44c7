/*
 * Carries a card between its start and a point near its target while an animator state plays, and
 * puts a card back on its node. Entry reads the acting record and works out both end points and a
 * rotation, update follows the curve between the points, and exit settles the card exactly on one
 * of them. `isMoving_` ties the three together: it is set as entry's last step, and without it
 * update and exit do nothing.
 */
#include "battle/playback/actors/move_behaviours.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/presentation/effects/particle_utility.h"
#include "battle/presentation/register_global.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"
#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

void ControlBattleBehaviour::OnStateEnter(Animator animator, const AnimatorStateInfo&) {
  // Cleared first, so that an entry which returns early can't replay the points of the move
  // before.
  isMoving_ = false;
  const auto card = animator->GetSceneObject()->GetComponent<Card>();
  if (!card || !card->actConfig) return;
  config = card->actConfig;
  moveFromCurPos = config->moveFromOrigin;
  // Set before the nodes are checked, so the animator gets its flag even when no move follows.
  if (const auto flag = config->AttachBool) animator->SetBool(flag->animStr, flag->animBool);
  targetType = config->moveTo;
  source = config->ActingNode;
  if (!source) return Log::Error("找不到Card组件，无法移动");
  dest = config->TargetNodes.empty() ? nullptr : config->TargetNodes.front();
  if (!dest) return Log::Error("Card组件中TargetCard未初始化，无法移动");
  if (!source->card) return;

  const Vector3 home = source->GetTransform()->GetPosition();
  // Only a forward move can start where the card stands. A back move measures from the node, so
  // running it in reverse ends at home.
  const bool startsAtCard = moveState == m_state::forward && moveFromCurPos;
  orgPos = startsAtCard ? source->card->GetTransform()->GetPosition() : home;
  const Vector3 target = GetTargetPoint();
  const float range = card->config ? card->config->AttackRange() : 0;
  targetPos = orgPos + GetAttackRangeVect(orgPos, target, range);
  targetRote = ParticleUtility::GetRotation(home, target);
  source->card->SetDrityRotation(targetRote);
  // Update and exit don't read the record. The way back lets go of it here, while a forward move
  // holds it until a later entry replaces it.
  if (moveState == m_state::back) config = nullptr;
  isMoving_ = true;
}

// A layout without the anchor that is asked for has the target itself stand for it.
Vector3 ControlBattleBehaviour::GetTargetPoint() const {
  Ref<Transform> anchor;
  if (targetType == e_MoveTo::Row) anchor = dest->row;
  if (targetType == e_MoveTo::Team) anchor = dest->area;
  if (targetType == e_MoveTo::Center && dest->manager) anchor = dest->manager->center;
  return (anchor ? anchor : dest->GetTransform())->GetPosition();
}

Vector3 ControlBattleBehaviour::GetAttackRangeVect(const Vector3& A, const Vector3& B,
                                                   float Range) const {
  // The result is an offset from A, not a point, which is why entry adds `orgPos`. With A at x =
  // 2, B at x = 12 and Range 3 it is 10 - 3 = 7, so the card stops at x = 9. A Range beyond the
  // distance, say 12, gives -2 and moves it away from B.
  return B - A - Normalized(B - A) * Range;
}

void ControlBattleBehaviour::OnStateUpdate(Animator, const AnimatorStateInfo& state) {
  if (!isMoving_) return;
  const float time = state.normalizedTime;
  // Going back reads the same curve from its far end: at time 0.25 it samples 0.75.
  SetTargetPosition(moveCurve.Evaluate(moveState == m_state::forward ? time : 1 - time));
}

void ControlBattleBehaviour::OnStateExit(Animator, const AnimatorStateInfo&) {
  if (!std::exchange(isMoving_, false) || !source || !source->card) return;
  // The last update may fall short of the state's end, so the end point is set outright, whatever
  // the curve's last value.
  if (moveState == m_state::forward) return SetTargetPosition(1);
  // After a return to the node the card loses its turn toward the target, both at once and in the
  // pending rotation. With `moveFromCurPos` it keeps facing along `targetRote`.
  if (!moveFromCurPos) {
    targetRote = kNoRotation;
    source->card->GetTransform()->SetLocalRotation(kNoRotation);
  }
  source->card->SetDrityRotation(targetRote);
  SetTargetPosition(0);
}

void ControlBattleBehaviour::SetTargetPosition(float posPercent) {
  if (!source || !source->card) return;
  // Unclamped, so a curve may overshoot: from x = 0 to x = 8, a value of 1.1 gives 8.8.
  source->card->SetDrityPosition(LerpUnclamped(orgPos, targetPos, posPercent));
}

// Moves the card of the acting node, which need not be the one whose animator entered the state.
void AnimMoveBehaviour::OnStateEnter(Ref<Animator> animator, const AnimatorStateInfo&) {
  const auto card = animator->GetSceneObject()->GetComponent<Card>();
  const auto node = card && card->actConfig ? card->actConfig->ActingNode : nullptr;
  if (node && node->card) node->card->SetDrityPosition(node->GetTransform()->GetPosition());
}

namespace {
using B = ControlBattleBehaviour;
const bool kState = RegisterEnum<B::m_state, B::m_state::forward, B::m_state::back>(
    "ControlBattleBehaviour.m_state");
const auto kMover = RegisterGlobal<ControlBattleBehaviour, StateBehaviour>()
                        .Method<&B::OnStateEnter>()
                        .Method<&B::OnStateUpdate>()
                        .Method<&B::OnStateExit>()
                        .Method<&B::GetAttackRangeVect>()
                        .Method<&B::SetTargetPosition>()
                        .Field<&B::moveState>()
                        .Field<&B::moveCurve>()
                        .Field<&B::needBack>()
                        .Field<&B::targetType>()
                        .Field<&B::moveFromCurPos>()
                        .Field<&B::source>()
                        .Field<&B::dest>()
                        .Field<&B::orgPos>()
                        .Field<&B::targetPos>()
                        .Field<&B::orgSize>()
                        .Field<&B::targetSize>()
                        .Field<&B::targetRote>()
                        .Field<&B::config>();
const auto kReturn =
    Register<AnimMoveBehaviour, StateBehaviour>().Method<&AnimMoveBehaviour::OnStateEnter>();
}  // namespace

}  // namespace Druv::Battle
