/*
 * Turns, blends and smooths vectors, and builds transforms from position, rotation and scale.
 * Input without a direction is caught through Normalized and Angle, which give zero for it.
 */
#include "engine/math/vectors.h"

#include "engine/math/rotation.h"

namespace scenix {

float SignedAngle(const Vector2& from, const Vector2& to) noexcept {
  // The cross product gives the sign: from (1, 0) to (0, -1) it is -1, so the angle is -90.
  // Exactly opposite vectors give 0 and so +180.
  return from.x * to.y - from.y * to.x < 0 ? -Angle(from, to) : Angle(from, to);
}

float SignedAngle(const Vector3& from, const Vector3& to, const Vector3& axis) noexcept {
  return glm::dot(axis, glm::cross(from, to)) < 0 ? -Angle(from, to) : Angle(from, to);
}

Vector3 Slerp(const Vector3& from, const Vector3& to, float t) noexcept {
  const Vector3 direction = Normalized(from);
  if (direction == Vector3(0) || Normalized(to) == Vector3(0)) return Lerp(from, to, t);
  const Quaternion turn = Slerp(kNoRotation, FromToRotation(from, to), t);
  return turn * direction * Lerp(glm::length(from), glm::length(to), t);
}

Vector3 SmoothDamp(const Vector3& current, const Vector3& target, Vector3& velocity,
                   float smoothTime, float deltaTime, float maxSpeed) noexcept {
  // Keeps omega finite when smoothTime is zero or negative.
  smoothTime = std::max(smoothTime, 1e-4f);
  const float omega = 2 / smoothTime;
  const float x = omega * deltaTime;
  const float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);  // close to exp(-x)
  const Vector3 offset = ClampLength(current - target, maxSpeed * smoothTime);
  const Vector3 push = (velocity + omega * offset) * deltaTime;
  velocity = (velocity - omega * push) * decay;
  const Vector3 next = current - offset + (offset + push) * decay;
  // A positive product means the step went past the target: from 0 to 10, a next of 11 gives 10 *
  // 1. Stopping there prevents swinging back.
  if (glm::dot(target - current, next - target) <= 0) return next;
  velocity = Vector3(0);
  return target;
}

Matrix4 Compose(const Vector3& position, const Quaternion& rotation,
                const Vector3& scale) noexcept {
  Matrix4 matrix = glm::mat4_cast(rotation);
  // Scaling the columns, not the rows, applies the scale before the rotation.
  for (int axis = 0; axis < 3; ++axis) matrix[axis] *= scale[axis];
  matrix[3] = Vector4(position, 1);
  return matrix;
}

}  // namespace scenix
