/*
 * Finds the points around an actor's node where effects are put, and works out how an authored
 * flight must be stretched and turned to fit a wanted one. Derived components combine the two:
 * they ask for points, move the parts with UpdateEffect, and apply the result of FitFlight
 * themselves.
 */
#include "battle/presentation/effects/effect_placement.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/layout/battle_actor_manager.h"
#include "engine/base/log.h"
#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using scenix::Vector3;

// The node itself must exist; only its `row` may be absent.
Vector3 EffectPlacement::GetRowPosClamped(Node node) const {
  return (node->row ? node->row : node->GetTransform())->GetPosition();
}

Vector3 EffectPlacement::GetAreaPosClamped(Node node) const {
  return (node->area ? node->area : node->GetTransform())->GetPosition();
}

// A node without a manager and a manager without a centre both lead to the node's own position.
Vector3 EffectPlacement::GetCenterPosClamped(Node node) const {
  const auto center = node->manager ? node->manager->center : nullptr;
  return (center ? center : node->GetTransform())->GetPosition();
}

void EffectPlacement::UpdateEffect(Effect go, const Vector3& pos) const {
  if (go) go->GetTransform()->SetPosition(pos);
}

void EffectPlacement::ResetEffect(Effect go) const {
  if (go) go->GetTransform()->SetLocalPosition(Vector3(0));
}

// Takes directions from start to end, not points. Authored (0, 0, 5) and wanted (10, 0, 0) give a
// stretch of 2 and a turn from z to x.
EffectPlacement::Fit EffectPlacement::FitFlight(const Vector3& authored,
                                                const Vector3& wanted) const {
  const float length = glm::length(authored);
  // Written as a negation so that a length that is not a number is caught along with zero.
  if (!(length > 0)) {
    scenix::Log::Error("StretchFlyingEffect:{0},请检查 sourcePoint, destPoint. 未正确初始化",
                       GetName());
  }
  return {length > 0 ? glm::length(wanted) / length : 1,
          scenix::FromToRotation(scenix::Normalized(authored), scenix::Normalized(wanted))};
}

static const auto kPlacement = scenix::Register<EffectPlacement, scenix::Component>()
                                   .Method<&EffectPlacement::GetRowPosClamped>()
                                   .Method<&EffectPlacement::GetAreaPosClamped>()
                                   .Method<&EffectPlacement::GetCenterPosClamped>()
                                   .Method<&EffectPlacement::UpdateEffect>()
                                   .Method<&EffectPlacement::ResetEffect>();

}  // namespace Druv::Battle
