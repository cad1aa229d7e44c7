/*
 * Shapes a generator's raw numbers into ranges, directions, rotations and points. The samplers
 * build on one another: points in balls and shells take a direction from RandomUnitVector and then
 * draw a distance. The generator is the only state, and each draw moves it on, so adding, dropping
 * or moving a draw changes the results of later calls too.
 */
#include "core/util/random.h"

#include <cmath>
#include <cstdint>

#include "engine/object/register.h"

// C++ leaves open in which order arguments are evaluated, so every number drawn has a variable of
// its own.
namespace Druv::Common {

using scenix::Quaternion;
using scenix::Vector2;
using scenix::Vector3;

namespace {

constexpr float kTwoPi = 6.2831855f;
constexpr float kThird = 0.33333334f;

// Single-precision functions differ in the last bit between processors. Rounded from double
// precision they don't.
float Sin(float angle) {
  return static_cast<float>(std::sin(static_cast<double>(angle)));
}
float Cos(float angle) {
  return static_cast<float>(std::cos(static_cast<double>(angle)));
}
// The exponent is the float closest to a third, widened with its rounding error. An exact cube
// root could differ in the last bits and so move the points.
float CubeRoot(float value) {
  return static_cast<float>(std::pow(static_cast<double>(value), static_cast<double>(kThird)));
}

RandomCore& Use(const Random::Core& core) {
  if (core == nullptr) throw scenix::NullReference("random numbers without a generator");
  return *core;
}

Vector3 Scaled(const Vector3& vector, float factor) {
  return {vector.x * factor, vector.y * factor, vector.z * factor};
}

// A quaternion and its negative are the same rotation; this picks the one whose w isn't negative.
Quaternion WithPositiveW(float x, float y, float z, float w) {
  return w < 0 ? Quaternion(-w, -x, -y, -z) : Quaternion(w, x, y, z);
}

}  // namespace

float Random::RangedRandom(const Core& core, float min, float max) {
  const float part = Use(core).GetFloat();
  // The number weighs min, not max, so 0 gives max. With min 2, max 10 and 0.25 the result is 0.5
  // + 7.5 = 8.
  return part * min + (1 - part) * max;
}

int32_t Random::RangedRandom(const Core& core, int32_t min, int32_t max) {
  // Also keeps the remainder below from dividing by zero.
  if (min == max) return min;
  const auto from = static_cast<uint32_t>(min);
  const auto to = static_cast<uint32_t>(max);
  const uint32_t number = Use(core).Get();
  // Unsigned, since the span between two int32_t values may not fit into an int32_t. With the
  // number 9, the range 3 to 7 gives 3 + 9 % 4 = 4, and 7 to 3 gives 7 - 1 = 6.
  return static_cast<int32_t>(min < max ? from + number % (to - from)
                                        : from - number % (from - to));
}

float Random::Random01(const Core& core) {
  return Use(core).GetFloat();
}

Vector3 Random::RandomUnitVector(const Core& core) {
  // Slices of a sphere of equal height have equal area, so an even z and an even angle spread the
  // directions evenly.
  const float z = Use(core).GetSignedFloat();
  const float angle = RangedRandom(core, 0.0f, kTwoPi);
  const float radius = std::sqrt(1 - z * z);
  return {Cos(angle) * radius, Sin(angle) * radius, z};
}

Vector3 Random::RandomUnitVector2(const Core& core) {
  const float angle = RangedRandom(core, 0.0f, kTwoPi);
  return {Cos(angle), Sin(angle), 0};
}

Quaternion Random::RandomQuaternion(const Core& core) {
  const float x = RangedRandom(core, -1.0f, 1.0f);
  const float y = RangedRandom(core, -1.0f, 1.0f);
  const float z = RangedRandom(core, -1.0f, 1.0f);
  const float w = RangedRandom(core, -1.0f, 1.0f);
  // Scaling a point of a four-dimensional cube to length 1 favours the directions of its corners;
  // the next method avoids that.
  const float scale = 1 / std::sqrt(x * x + y * y + z * z + w * w);
  return WithPositiveW(x * scale, y * scale, z * scale, w * scale);
}

Quaternion Random::RandomQuaternionUniformDistribution(const Core& core) {
  const float u = RangedRandom(core, 0.0f, 1.0f);
  const float first = RangedRandom(core, 0.0f, kTwoPi);
  const float second = RangedRandom(core, 0.0f, kTwoPi);
  // The squares of a and b add up to 1, so the result has unit length without being normalized.
  const float a = std::sqrt(1 - u);
  const float b = std::sqrt(u);
  return WithPositiveW(a * Sin(first), a * Cos(first), b * Sin(second), b * Cos(second));
}

Vector3 Random::RandomPointInsideCube(const Core& core, const Vector3& extents) {
  const float x = RangedRandom(core, -extents.x, extents.x);
  const float y = RangedRandom(core, -extents.y, extents.y);
  const float z = RangedRandom(core, -extents.z, extents.z);
  return {x, y, z};
}

Vector3 Random::RandomPointBetweenCubes(const Core& core, const Vector3& min, const Vector3& max) {
  // The sign of the number picks the side, separately for each axis. Between 2 and 5, 0.5 gives 2
  // + 1.5 = 3.5 and -0.5 gives -1.5 - 2 = -3.5.
  const auto between = [&](float low, float high) {
    const float number = Use(core).GetSignedFloat();
    const float part = number * (high - low);
    return number > 0 ? low + part : part - low;
  };
  const float x = between(min.x, max.x);
  const float y = between(min.y, max.y);
  const float z = between(min.z, max.z);
  return {x, y, z};
}

Vector3 Random::RandomPointInsideUnitSphere(const Core& core) {
  const Vector3 direction = RandomUnitVector(core);
  // Volume grows with the cube of the radius, so the root evens out the density: 0.125 becomes
  // radius 0.5, within which an eighth of the volume lies.
  return Scaled(direction, CubeRoot(Random01(core)));
}

Vector3 Random::RanomPointInsideEllipsoid(const Core& core, const Vector3& extents) {
  const Vector3 point = RandomPointInsideUnitSphere(core);
  return {extents.x * point.x, extents.y * point.y, extents.z * point.z};
}

Vector3 Random::RandomPointBetweenSphere(const Core& core, float minRadius, float maxRadius) {
  const Vector3 direction = RandomUnitVector(core);
  const float part = CubeRoot(Use(core).GetFloat());
  // With radii 2 and 4, a drawn 0.125 gives a part of 0.5 and a distance of 3.
  return Scaled(direction, (maxRadius - minRadius) * part + minRadius);
}

Vector3 Random::RandomPointBetweenEllipsoid(const Core& core, const Vector3& maxExtents,
                                            float minRange) {
  const Vector3 direction = RandomUnitVector(core);
  // minRange applies before the root, so it is the cube of the smallest share of the extents:
  // 0.125 keeps points at half of them or farther out. It must not be negative, as the root would
  // be NaN.
  const float part = CubeRoot(RangedRandom(core, minRange, 1.0f));
  return {maxExtents.x * direction.x * part, maxExtents.y * direction.y * part,
          maxExtents.z * direction.z * part};
}

Vector2 Random::RandomPointInsideUnitCircle(const Core& core) {
  const Vector3 direction = RandomUnitVector2(core);
  // Area grows with the square of the radius, hence the square root: 0.25 becomes 0.5.
  const float radius = std::sqrt(Use(core).GetFloat());
  return {direction.x * radius, direction.y * radius};
}

Vector3 Random::RandomBarycentricCoord(const Core& core) {
  float a = Use(core).GetFloat();
  float b = Use(core).GetFloat();
  // Pairs beyond the diagonal of the unit square are mirrored back: 0.7 and 0.6 become 0.3 and
  // 0.4, leaving 0.3 for the third. Drawing again instead would make the count of numbers vary.
  if (a + b > 1) {
    a = 1 - a;
    b = 1 - b;
  }
  return {a, b, 1 - a - b};
}

// RangedRandom has two overloads, so each needs its signature spelled out.
static const auto kRandom =
    scenix::Register<Random>()
        .Method<scenix::Overload<float(const Random::Core&, float, float)>(&Random::RangedRandom)>()
        .Method<scenix::Overload<int32_t(const Random::Core&, int32_t, int32_t)>(
            &Random::RangedRandom)>()
        .Method<&Random::Random01>()
        .Method<&Random::RandomUnitVector>()
        .Method<&Random::RandomUnitVector2>()
        .Method<&Random::RandomQuaternion>()
        .Method<&Random::RandomQuaternionUniformDistribution>()
        .Method<&Random::RandomPointInsideCube>()
        .Method<&Random::RandomPointBetweenCubes>()
        .Method<&Random::RandomPointInsideUnitSphere>()
        .Method<&Random::RanomPointInsideEllipsoid>()
        .Method<&Random::RandomPointBetweenSphere>()
        .Method<&Random::RandomPointBetweenEllipsoid>()
        .Method<&Random::RandomPointInsideUnitCircle>()
        .Method<&Random::RandomBarycentricCoord>()
        .Extensions();

}  // namespace Druv::Common
