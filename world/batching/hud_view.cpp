/*
 * Copies from a camera the values that HudView offers, so that jobs can work from plain numbers
 * without touching the camera, and notes whether it moved or turned since the previous call.
 */
#include "world/batching/hud_view.h"

#include "engine/draw/camera.h"
#include "engine/math/scalar.h"
#include "engine/scene/transform.h"

namespace Entities {

// The first call reports a move: `rotation` starts as four zeros, and the dot product with those
// is 0, which is below 1.
void HudView::Follow(const scenix::Camera& camera) {
  const scenix::Transform& transform = *camera.GetTransform();
  const scenix::Vector3 newPosition = transform.GetPosition();
  const scenix::Quaternion newRotation = transform.GetRotation();
  // Rounding may leave the product of a rotation with itself below 1.
  hasMoved = newPosition != position ||
             (newRotation != rotation && std::abs(glm::dot(newRotation, rotation)) < 1);
  // The comparison above needs the old values, so they are replaced only now.
  position = newPosition;
  rotation = newRotation;
  up = transform.GetUp();
  // At a field of view of 90 degrees this is tan 45 = 1, and HeightAt gives 200 for a point 100
  // away.
  halfTanFov = std::tan(camera.fieldOfView / 2 * scenix::kRadiansPerDegree);
  aspect = camera.GetAspect();
  pixels = {camera.GetPixelWidth(), camera.GetPixelHeight()};
}

}  // namespace Entities
