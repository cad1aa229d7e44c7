#pragma once

#include "engine/base/event.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

// Lets one finger push the camera of its object about in the x-y plane, smoothly.
class CameraPanner final : public Component {
 public:
  void OnEnable() override;
  void LateUpdate() override;

  float smoothTime = 0.1f;  // seconds that the camera lags behind the finger
  float distance = 20;      // from the camera to what stays under the finger
  // In each frame in which the camera has moved, by whoever's doing.
  EventOf<void(Vector3 position)> positionChanged;

 private:
  Vector3 lastPosition_{0};
  Vector3 wayLeft_{0};
  Vector3 velocity_{0};
  bool isPanning_ = false;
};

}  // namespace scenix
