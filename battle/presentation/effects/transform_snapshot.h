#pragma once

#include "engine/math/rotation.h"
#include "engine/scene/transform.h"

namespace Druv::Battle {

// The local place of an object, to put it back later.
struct TransformSnapshot {
  static TransformSnapshot Of(const scenix::Transform& transform);
  void Restore(scenix::Transform& transform) const;

  scenix::Vector3 pos{0};
  scenix::Quaternion rotate = scenix::kNoRotation;
  scenix::Vector3 scale{1};
};

}  // namespace Druv::Battle
