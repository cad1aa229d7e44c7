/*
 * Turns a direction into a rotation about the y axis, using half the angle itself where a unit
 * quaternion has its sine, and offers a mesh hook that does nothing.
 */
#include "battle/presentation/effects/particle_utility.h"

#include "battle/playback/actors/actor_node_base.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using scenix::Vector3;

scenix::Quaternion ParticleUtility::GetRotation(const Vector3& A, const Vector3& B) {
  // With A and B at the same z the reference vector is zero, and so is the angle: a way of (1, 2,
  // 0) gives no turn.
  const float degrees = scenix::SignedAngle(Vector3(0, 0, B.z - A.z), B - A, Vector3(0, 1, 0));
  return {1, 0, degrees * scenix::kRadiansPerDegree / 2, 0};  // w first
}

void ParticleUtility::ReplaceMeshForNode(scenix::Ref<scenix::SceneObject>,
                                         scenix::Ref<ActorNodeBase>) {}

static const auto kUtility = scenix::Register<ParticleUtility>()
                                 .Method<&ParticleUtility::GetRotation>()
                                 .Method<&ParticleUtility::ReplaceMeshForNode>();

}  // namespace Druv::Battle
