// The geometry of BezierAnimationHelper.
#include <cmath>

#include "engine/base/limits.h"
#include "engine/math/chance.h"
#include "engine/object/register.h"
#include "ui/motion/bezier_animation_helper.h"

namespace Common_Util {

using Helper = BezierAnimationHelper;
using scenix::Vector3;

Vector3 Helper::CalculateBezierPoint(float t, const Vector3& p0, const Vector3& p1,
                                     const Vector3& p2) {
  return QuadraticPoint(t, p0, p1, p2);
}

// Sums the points by their Bernstein weights, for any degree; three points at t = 0.3 weigh 0.49,
// 0.42 and 0.09. No points give the zero vector.
Vector3 Helper::CalculateBezierPoint(float t, const std::vector<Vector3>& controlPoints) {
  const int32_t degree = static_cast<int32_t>(controlPoints.size()) - 1;
  Vector3 sum(0);
  for (int32_t i = 0; i <= degree; ++i) {
    // std::pow(0, 0) is 1, so t = 0 gives exactly the first point and t = 1 the last.
    const double weight =
        BinomialCoefficient(degree, i) * std::pow(1 - t, degree - i) * std::pow(t, i);
    sum += static_cast<float>(weight) * controlPoints[static_cast<size_t>(i)];
  }
  return sum;
}

float Helper::BinomialCoefficient(int32_t n, int32_t k) {
  // Outside 0 ... n there is nothing to choose, hence 0. For 4 and 2: 24 / (2 * 2) = 6.
  return k < 0 || k > n ? 0 : Factorial(n) / (Factorial(k) * Factorial(n - k));
}

float Helper::Factorial(int32_t n) {
  float product = 1;
  // Stops once the product is infinite, as more factors wouldn't change it; 34! is the last that a
  // float holds. Below 2 the result is 1.
  for (int32_t i = 2; i <= n && std::isfinite(product); ++i) product *= static_cast<float>(i);
  return product;
}

Vector3 Helper::BezierDerivative(float t, const Vector3& p0, const Vector3& p1, const Vector3& p2) {
  return 2 * (1 - t) * (p1 - p0) + 2 * t * (p2 - p1);
}

// The speed along the curve at `t`, which the length integrates.
float Helper::LengthAtT(float t, const Vector3& p0, const Vector3& p1, const Vector3& p2) {
  return glm::length(BezierDerivative(t, p0, p1, p2));
}

float Helper::CalculateBezierLengthUsingSimpson(const Vector3& p0, const Vector3& p1,
                                                const Vector3& p2, float tStart, float tEnd,
                                                int32_t precisionSteps) {
  // Simpson's rule needs an even number of steps, so an odd one gets one more, in 64 bits because
  // INT32_MAX + 1 doesn't fit into 32.
  const int64_t steps = int64_t{precisionSteps} + (precisionSteps & 1);
  if (steps <= 0) return 0;
  scenix::CheckedCount(steps, "steps along a curve");
  const float step = (tEnd - tStart) / static_cast<float>(steps);
  float sum = 0;
  for (int64_t i = 0; i <= steps; ++i) {
    // The weights run 1, 4, 2, 4 ... 4, 1; with two steps they are 1, 4, 1.
    const float weight = i == 0 || i == steps ? 1 : i % 2 == 1 ? 4 : 2;
    sum += weight * LengthAtT(tStart + static_cast<float>(i) * step, p0, p1, p2);
  }
  return step / 3 * sum;
}

scenix::Vector2 Helper::GetRandomPointInCircle(float minRadius, float maxRadius) {
  const float angle = scenix::Chance::Between(0, 6.2831855f);
  // The root favours the outer part, where a circle has more room; with a minimum of 0 the points
  // spread evenly over the disc. For 10 and 20, a draw of 0.25 gives 15.
  const float radius =
      (maxRadius - minRadius) * std::sqrt(scenix::Chance::Between(0, 1)) + minRadius;
  return {std::cos(angle) * radius, std::sin(angle) * radius};
}

namespace {
// The overloaded name needs its signature spelled out, or its address would be ambiguous.
const auto kCurves =
    scenix::Extend<Helper>()
        .Method<scenix::Overload<Vector3(float, const Vector3&, const Vector3&, const Vector3&)>(
            &Helper::CalculateBezierPoint)>()
        .Method<scenix::Overload<Vector3(float, const std::vector<Vector3>&)>(
            &Helper::CalculateBezierPoint)>()
        .Method<&Helper::BinomialCoefficient>()
        .Method<&Helper::Factorial>()
        .Method<&Helper::BezierDerivative>()
        .Method<&Helper::LengthAtT>()
        .Method<&Helper::CalculateBezierLengthUsingSimpson>()
        .Method<&Helper::GetRandomPointInCircle>();
}  // namespace

}  // namespace Common_Util
