#pragma once

#include "engine/math/math.h"
#include "engine/math/scalar.h"

// What glm doesn't have, or has only for input that is never zero.
namespace scenix {

template <glm::length_t N>
float SquaredLength(const glm::vec<N, float>& vector) noexcept {
  return glm::dot(vector, vector);
}

// Zero for a vector shorter than 1e-5.
template <glm::length_t N>
glm::vec<N, float> Normalized(const glm::vec<N, float>& vector) noexcept {
  const float length = glm::length(vector);
  return length > 1e-5f ? vector / length : glm::vec<N, float>(0);
}

// Less than 1e-5 apart.
template <glm::length_t N>
bool NearlyEqual(const glm::vec<N, float>& a, const glm::vec<N, float>& b) noexcept {
  return SquaredLength(a - b) < 1e-10f;
}

// 0 to 180 degrees; 0 when one of them has no direction.
template <glm::length_t N>
float Angle(const glm::vec<N, float>& from, const glm::vec<N, float>& to) noexcept {
  const float lengths = std::sqrt(SquaredLength(from) * SquaredLength(to));
  if (lengths < 1e-15f) return 0;
  return std::acos(Clamp(glm::dot(from, to) / lengths, -1.0f, 1.0f)) * kDegreesPerRadian;
}
float SignedAngle(const Vector2& from, const Vector2& to) noexcept;  // counter-clockwise
float SignedAngle(const Vector3& from, const Vector3& to, const Vector3& axis) noexcept;

template <glm::length_t N>
glm::vec<N, float> ClampLength(const glm::vec<N, float>& vector, float longest) noexcept {
  const float length = glm::length(vector);
  return length > longest && length > 0 ? vector / length * longest : vector;
}

template <glm::length_t N>
glm::vec<N, float> MoveTowards(const glm::vec<N, float>& current, const glm::vec<N, float>& target,
                               float largestStep) noexcept {
  const float distance = glm::distance(current, target);
  if (distance == 0 || distance <= largestStep) return target;
  return current + (target - current) / distance * largestStep;
}

// Turns the direction evenly and blends the length; `t` is cut to [0, 1].
Vector3 Slerp(const Vector3& from, const Vector3& to, float t) noexcept;

// As the one for numbers.
Vector3 SmoothDamp(const Vector3& current, const Vector3& target, Vector3& velocity,
                   float smoothTime, float deltaTime,
                   float maxSpeed = std::numeric_limits<float>::infinity()) noexcept;

// Scales, then turns, then moves.
Matrix4 Compose(const Vector3& position, const Quaternion& rotation, const Vector3& scale) noexcept;
// For a matrix without perspective.
inline Vector3 TransformPoint(const Matrix4& matrix, const Vector3& point) noexcept {
  return matrix * Vector4(point, 1);
}

}  // namespace scenix
