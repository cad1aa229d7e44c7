/*
 * Builds, blends and measures rotations as unit quaternions. Directions pass through Normalized
 * first, and a zero vector coming out of it marks one without direction. LookRotation and
 * FromToRotation lean on each other and on AngleAxis for the cases where their own formula breaks
 * down.
 */
#include "engine/math/rotation.h"

#include <cmath>
#include <numbers>

#include "engine/math/vectors.h"

namespace scenix {

namespace {

constexpr double kRadians = std::numbers::pi / 180;

float WrappedDegrees(double radians) noexcept {
  double degrees = radians / kRadians;
  if (degrees < 0) degrees += 360;
  const auto rounded = static_cast<float>(degrees);
  // A tiny negative angle plus 360 can round up to 360 as a float, which would leave the range [0,
  // 360).
  return rounded < 360 ? rounded : 0;
}

}  // namespace

Quaternion FromEuler(const Vector3& degrees) noexcept {
  const glm::dvec3 half = glm::dvec3(degrees) * (kRadians / 2);
  const glm::dquat x(std::cos(half.x), std::sin(half.x), 0, 0);
  const glm::dquat y(std::cos(half.y), 0, std::sin(half.y), 0);
  const glm::dquat z(std::cos(half.z), 0, 0, std::sin(half.z));
  // The rightmost factor acts first, so this order is z, x, y; ToEuler relies on it.
  return Quaternion(y * x * z);
}

Vector3 ToEuler(const Quaternion& rotation) noexcept {
  const glm::dquat q(rotation);
  // The turned z axis tells x and y, the height of the other two tells z.
  const double forwardX = 2 * (q.x * q.z + q.w * q.y);
  const double forwardY = 2 * (q.y * q.z - q.w * q.x);
  const double forwardZ = 1 - 2 * (q.x * q.x + q.y * q.y);
  // The cosine of the x angle. Being never negative, it keeps that angle between -90 and 90 before
  // wrapping.
  const double level = std::hypot(forwardX, forwardZ);
  const float x = WrappedDegrees(std::atan2(-forwardY, level));
  // Looking straight up or down, the forward axis has no heading left, so y is read from the
  // turned x axis instead.
  if (level < 1e-6) {
    const double y = std::atan2(2 * (q.w * q.y - q.x * q.z), 1 - 2 * (q.y * q.y + q.z * q.z));
    return {x, WrappedDegrees(y), 0};
  }
  return {x, WrappedDegrees(std::atan2(forwardX, forwardZ)),
          WrappedDegrees(std::atan2(2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z)))};
}

Quaternion AngleAxis(float degrees, const Vector3& axis) noexcept {
  const Vector3 unit = Normalized(axis);
  return unit == Vector3(0) ? kNoRotation : glm::angleAxis(degrees * kRadiansPerDegree, unit);
}

Quaternion FromToRotation(const Vector3& from, const Vector3& to) noexcept {
  const Vector3 a = Normalized(from);
  const Vector3 b = Normalized(to);
  const float cosine = glm::dot(a, b);
  // This sum is the quaternion of half the angle before scaling. It shrinks to nothing as the
  // vectors become opposite, hence the limit. Zero vectors give (1, 0, 0, 0), no rotation.
  if (cosine > -1 + 1e-6f) return glm::normalize(Quaternion(1 + cosine, glm::cross(a, b)));
  // Opposite directions: half a turn about anything that is square to them.
  return AngleAxis(180, glm::cross(a, std::abs(a.x) < 0.9f ? Vector3(1, 0, 0) : Vector3(0, 0, 1)));
}

Quaternion LookRotation(const Vector3& forward, const Vector3& up) noexcept {
  const Vector3 z = Normalized(forward);
  const Vector3 x = Normalized(glm::cross(up, z));
  // Empty when `forward` has no direction or is parallel to `up`.
  if (x == Vector3(0)) return FromToRotation({0, 0, 1}, z);
  return glm::quat_cast(glm::mat3(x, glm::cross(z, x), z));
}

Quaternion Nlerp(const Quaternion& from, const Quaternion& to, float t) noexcept {
  t = Clamp01(t);
  // A quaternion and its negative are the same rotation; flipping one picks the shorter way.
  return glm::normalize(from * (1 - t) + (glm::dot(from, to) < 0 ? -to : to) * t);
}

Quaternion Slerp(const Quaternion& from, const Quaternion& to, float t) noexcept {
  return glm::normalize(glm::slerp(from, to, Clamp01(t)));
}

float Angle(const Quaternion& from, const Quaternion& to) noexcept {
  // Rounding can lift the product just above 1, where acos would give NaN.
  return 2 * std::acos(std::min(std::abs(glm::dot(from, to)), 1.0f)) * kDegreesPerRadian;
}

}  // namespace scenix
