/*
 * Comparing, stepping and wrapping of single numbers. PingPong and DeltaAngle are built on Repeat,
 * and the scalar SmoothDamp runs the vector one along x, so both share one formula.
 */
#include "engine/math/scalar.h"

#include "engine/math/vectors.h"

namespace scenix {

bool Approximately(float a, float b) noexcept {
  // The tolerance grows with the larger number, about 0.0001 around 100. The tiny lower bound lets
  // two zeros pass the strict comparison.
  return std::abs(a - b) < std::max(1e-6f * std::max(std::abs(a), std::abs(b)),
                                    8 * std::numeric_limits<float>::denorm_min());
}

float MoveTowards(float current, float target, float largestStep) noexcept {
  if (std::abs(target - current) <= largestStep) return target;
  return target > current ? current + largestStep : current - largestStep;
}

float Repeat(float value, float length) noexcept {
  if (length == 0) return 0;
  // Rounding down makes negative values wrap upwards; Clamp removes what rounding leaves outside
  // the range.
  return Clamp(value - std::floor(value / length) * length, 0.0f, length);
}

float PingPong(float value, float length) noexcept {
  return length - std::abs(Repeat(value, 2 * length) - length);
}

float DeltaAngle(float from, float to) noexcept {
  const float delta = Repeat(to - from, 360);
  return delta > 180 ? delta - 360 : delta;
}

float SmoothDamp(float current, float target, float& velocity, float smoothTime, float deltaTime,
                 float maxSpeed) noexcept {
  Vector3 along(velocity, 0, 0);
  const Vector3 next = SmoothDamp(Vector3(current, 0, 0), Vector3(target, 0, 0), along, smoothTime,
                                  deltaTime, maxSpeed);
  velocity = along.x;
  return next.x;
}

}  // namespace scenix
