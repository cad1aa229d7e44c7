/*
 * Provides vector operations for native code and scripts: products, rotation, direction tests, a
 * segment intersection and the passage between flat vectors and the ground plane, where a flat y
 * becomes z. The functions keep no state. The direction tests build on the float cross product,
 * while the intersection uses the one in double, because there the sign of a small difference
 * decides. The tables at the end register the functions during static initialisation.
 */
#include "core/util/vector_extension.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/object/register.h"

using scenix::Vector2;
using scenix::Vector3;

namespace global {

namespace {

// A product of two floats fits into a double without rounding, as 24 + 24 significant bits are
// within its 53. Only the subtraction can round.
double ExactCross(const Vector2& a, const Vector2& b) {
  return double{a.x} * b.y - double{a.y} * b.x;
}

// Whether both points lie beside the line from `from` to `to`, on the same side.
bool AreOnOneSide(const Vector2& from, const Vector2& to, const Vector2& a, const Vector2& b) {
  const double sideOfA = ExactCross(to - from, a - from);
  const double sideOfB = ExactCross(to - from, b - from);
  return (sideOfA > 0 && sideOfB > 0) || (sideOfA < 0 && sideOfB < 0);
}

float SquaredLength(const Vector2& vector) {
  return glm::dot(vector, vector);
}

}  // namespace

float Vector2Extension::Cross(const Vector2& self, const Vector2& other) {
  return self.x * other.y - self.y * other.x;
}

Vector2 Vector2Extension::Rotate(const Vector2& self, float degrees) {
  // The factor is pi / 180, so 90 degrees turn (1, 0) into about (0, 1).
  const float radians = degrees * 0.0174532924f;
  const float sine = std::sin(radians);
  const float cosine = std::cos(radians);
  return {self.x * cosine - self.y * sine, self.x * sine + self.y * cosine};
}

// The limit applies to the product itself, which grows with both lengths. Opposite vectors and a
// zero vector pass too.
bool Vector2Extension::SameLine(const Vector2& self, const Vector2& other) {
  return std::abs(Cross(self, other)) < 0.00001f;
}

// The dot product is negative for opposite vectors and 0 for a zero vector: (1, 0) and (-2, 0)
// share a line but no direction.
bool Vector2Extension::SameDirection(const Vector2& self, const Vector2& other) {
  return SameLine(self, other) && glm::dot(self, other) > 0;
}

Vector3 Vector2Extension::GetVector3(const Vector2& self) {
  return {self.x, 0, self.y};
}

int32_t Vector2Extension::GetCross(const Vector2& p, const Vector2& p1, const Vector2& p2) {
  const float cross = Cross(p1 - p, p2 - p);
  using Limits = std::numeric_limits<int32_t>;
  // NaN would pass through clamp, and converting it to an integer is undefined.
  if (std::isnan(cross)) return 0;
  // Clamped as double because 2147483647 has no exact float. The cast cuts toward zero, so 0.9 and
  // -0.9 both give 0.
  return static_cast<int32_t>(std::clamp<double>(cross, Limits::min(), Limits::max()));
}

bool Vector2Extension::Intersects(const Vector2& a1, const Vector2& a2, const Vector2& b1,
                                  const Vector2& b2, Vector2& intersection) {
  constexpr float kSamePlace = 1e-10f;
  intersection = {0, 0};
  // The limit is for a squared distance, so ends closer than about 0.00001 count as shared.
  for (const Vector2& apart : {a1 - b1, a2 - b1, a1 - b2, a2 - b2}) {
    if (SquaredLength(apart) < kSamePlace) return false;
  }
  const Vector2 alongA = a2 - a1;
  const Vector2 alongB = b2 - b1;
  const double cross = ExactCross(alongA, alongB);
  const double size = std::sqrt(double{SquaredLength(alongA)} * SquaredLength(alongB));
  // The cross product is both lengths times the sine of their angle, so comparing it with the
  // lengths makes the test independent of scale. With `<=` a segment without length is turned away
  // too, before the division by cross.
  if (std::abs(cross) <= std::numeric_limits<float>::epsilon() * size) return false;
  // An end exactly on the other line gives 0 and isn't turned away, so a segment that just touches
  // the middle of the other counts as crossing.
  if (AreOnOneSide(a1, a2, b1, b2) || AreOnOneSide(b1, b2, a1, a2)) return false;

  // Crossing a1 + t * alongA = b1 + s * alongB with alongB removes s. For (0, 0)-(4, 0) and (1,
  // -1)-(1, 1), cross is 8 and t is 2 / 8, which gives (1, 0).
  const double t = ExactCross(b1 - a1, alongB) / cross;
  intersection = {static_cast<float>(a1.x + t * alongA.x), static_cast<float>(a1.y + t * alongA.y)};
  return true;
}

Vector3 Vector3Extension::GetVectorXZ(const Vector3& self) {
  return {self.x, 0, self.z};
}

Vector2 Vector3Extension::GetVector2(const Vector3& self) {
  return {self.x, self.z};
}

static const auto kVector2Extension = scenix::Register<Vector2Extension>()
                                          .AnyThread()
                                          .Method<&Vector2Extension::Cross>()
                                          .Method<&Vector2Extension::Rotate>()
                                          .Method<&Vector2Extension::SameLine>()
                                          .Method<&Vector2Extension::SameDirection>()
                                          .Method<&Vector2Extension::GetVector3>()
                                          .MethodNamed<&Vector2Extension::GetCross>("__GetCross")
                                          .Method<&Vector2Extension::Intersects>()
                                          .Extensions();

namespace {
const auto kVector3Extension = scenix::Register<Vector3Extension>()
                                   .Step<&Vector3Extension::GetVectorXZ>()
                                   .Step<&Vector3Extension::GetVector2>();
}  // namespace

}  // namespace global
