#include "engine/math/rotation.h"

#include <cmath>
#include <numbers>

namespace scenix {

namespace {

constexpr double kRadians = std::numbers::pi / 180;

float WrappedDegrees(double radians) noexcept {
  double degrees = radians / kRadians;
  if (degrees < 0) degrees += 360;
  const auto rounded = static_cast<float>(degrees);
  return rounded < 360 ? rounded : 0;
}

}  // namespace

Quaternion FromEuler(const Vector3& degrees) noexcept {
  const glm::dvec3 half = glm::dvec3(degrees) * (kRadians / 2);
  const glm::dquat x(std::cos(half.x), std::sin(half.x), 0, 0);
  const glm::dquat y(std::cos(half.y), 0, std::sin(half.y), 0);
  const glm::dquat z(std::cos(half.z), 0, 0, std::sin(half.z));
  return Quaternion(y * x * z);
}

Vector3 ToEuler(const Quaternion& rotation) noexcept {
  const glm::dquat q(rotation);
  // The turned z axis tells x and y, the height of the other two tells z.
  const double forwardX = 2 * (q.x * q.z + q.w * q.y);
  const double forwardY = 2 * (q.y * q.z - q.w * q.x);
  const double forwardZ = 1 - 2 * (q.x * q.x + q.y * q.y);
  const double level = std::hypot(forwardX, forwardZ);
  const float x = WrappedDegrees(std::atan2(-forwardY, level));
  if (level < 1e-6) {
    const double y = std::atan2(2 * (q.w * q.y - q.x * q.z), 1 - 2 * (q.y * q.y + q.z * q.z));
    return {x, WrappedDegrees(y), 0};
  }
  return {x, WrappedDegrees(std::atan2(forwardX, forwardZ)),
          WrappedDegrees(std::atan2(2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z)))};
}

}  // namespace scenix
