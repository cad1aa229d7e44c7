#pragma once

#include "engine/math/math.h"
#include "engine/object/ref.h"

namespace scenix {
class SceneObject;
}

namespace Druv::Battle {

class ActorNodeBase;

class ParticleUtility {
 public:
  // Turns a model at A towards B, by the angle between the way there and the z axis in the way's
  // direction. Its y is half of that angle and its w is 1: it is of unit length only for no turn.
  static scenix::Quaternion GetRotation(const scenix::Vector3& A, const scenix::Vector3& B);

  // Effects are offered the shape of the node they are put on. None takes it; scripts may patch it.
  static void ReplaceMeshForNode(scenix::Ref<scenix::SceneObject> instance,
                                 scenix::Ref<ActorNodeBase> node);
};

}  // namespace Druv::Battle
