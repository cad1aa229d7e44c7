#pragma once

#include <cmath>

#include "engine/scene/transform.h"

namespace Druv::UI {

// Whether its x axis points to the world's left, by its own doing or by that of its parents.
inline bool IsMirrored(const scenix::Transform& place) noexcept {
  return place.GetLocalToWorld()[0].x < 0;
}

// Sets the sign of its own x scale.
inline void SetFlipped(scenix::Transform& place, bool flipped) noexcept {
  scenix::Vector3 scale = place.GetLocalScale();
  scale.x = std::copysign(scale.x, flipped ? -1.0f : 1.0f);
  place.SetLocalScale(scale);
}

}  // namespace Druv::UI
