#pragma once

#include "engine/math/math.h"

namespace scenix {
class Camera;
}

namespace Entities {

// What jobs need to know of the camera to keep things facing it at one size on the screen.
struct HudView {
  static constexpr float kUsualOrthographicSize = 6.4f;
  static constexpr float kUsualCanvasHeight = 1440;

  // Takes the camera as it is now.
  void Follow(const scenix::Camera& camera);

  // In units of the world, at the distance of `point`.
  float HeightAt(const scenix::Vector3& point) const noexcept {
    return 2 * halfTanFov * glm::distance(point, position);
  }

  scenix::Vector3 position{0};
  scenix::Quaternion rotation{0, 0, 0, 0};
  scenix::Vector3 up{0};
  float halfTanFov = 0;
  float aspect = 0;
  scenix::Vector2 pixels{0};
  bool hasMoved = false;  // or turned, between the last two calls of Follow
};

}  // namespace Entities
