/*
 * Answers geometric questions about rounded boxes: the nearest point, where a ray enters and how
 * deeply two of them overlap. Rays are first turned into the shape's own axes, where a plain box
 * is met as three pairs of planes and a round shape as two balls with a tube between them. The
 * overlap of two plain boxes comes from trying separating directions. With a round shape it comes
 * from the distance between the cores, and from the directions again when the cores meet.
 */
#include "engine/physics/shape.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace scenix {

namespace {

constexpr float kTiny = 1e-5f;
constexpr float kInfinity = std::numeric_limits<float>::infinity();

Vector3 ClosestInCore(const Shape& shape, const Vector3& point) noexcept {
  // A vector times the matrix is a product with its transpose, which undoes the turn only while
  // the axes are of unit length and at right angles.
  const Vector3 local = (point - shape.center) * shape.axes;
  return shape.center + shape.axes * glm::clamp(local, -shape.half, shape.half);
}

// The rays below are in the shape's own space.

std::optional<ShapeHit> EnterBox(const Vector3& half, const Vector3& origin,
                                 const Vector3& direction) noexcept {
  ShapeHit entry{-kInfinity, Vector3(0)};
  float exit = kInfinity;
  for (int axis = 0; axis < 3; ++axis) {
    // A ray along a pair of faces never crosses them: it misses if it begins outside them, and
    // otherwise they set no limit. Dividing by the zero would spoil both distances.
    if (direction[axis] == 0) {
      if (std::abs(origin[axis]) > half[axis]) return std::nullopt;
      continue;
    }
    const float side = direction[axis] > 0 ? -1.0f : 1.0f;
    // From x = -3 towards +x with a half of 1, the side is -1, the entry (-1 + 3) / 1 = 2 and the
    // exit 4. The latest entry counts, as the ray must be between all the pairs at once.
    const float near = (side * half[axis] - origin[axis]) / direction[axis];
    exit = std::min(exit, (-side * half[axis] - origin[axis]) / direction[axis]);
    if (near > entry.distance) {
      entry = {near, Vector3(0)};
      entry.normal[axis] = side;
    }
  }
  // A negative entry means that the ray begins inside or past the box. The negated test also
  // refuses distances that are no number.
  if (!(entry.distance >= 0 && entry.distance <= exit)) return std::nullopt;
  return entry;
}

// The distance to a ball around the zero point. `direction` may have any length.
std::optional<float> EnterBall(float radius, const Vector3& origin,
                               const Vector3& direction) noexcept {
  const float speed = glm::dot(direction, direction);
  if (speed < kTiny * kTiny) return std::nullopt;
  // By way of the nearest point, which keeps its digits for a small ball far away.
  const float nearest = -glm::dot(origin, direction) / speed;
  const Vector3 miss = origin + direction * nearest;
  const float inside = radius * radius - glm::dot(miss, miss);
  if (!(inside >= 0)) return std::nullopt;
  // `speed` is a squared length, so the result counts in lengths of `direction`. With radius 1,
  // origin x = -3 and direction x = 2, the nearest point is at 6 / 4 = 1.5 and the entry at 1.5 -
  // sqrt(1 / 4) = 1.
  const float distance = nearest - std::sqrt(inside / speed);
  if (distance < 0) return std::nullopt;
  return distance;
}

// For a core that is a point or a line along one axis.
std::optional<ShapeHit> EnterCapsule(const Vector3& half, float radius, const Vector3& origin,
                                     const Vector3& direction) noexcept {
  const auto outward = [&](const Vector3& point) { return point - glm::clamp(point, -half, half); };
  // Otherwise a ray that begins in the tube could report entering one of the end balls from
  // within.
  if (glm::length(outward(origin)) < radius) return std::nullopt;

  float distance = std::min(EnterBall(radius, origin - half, direction).value_or(kInfinity),
                            EnterBall(radius, origin + half, direction).value_or(kInfinity));
  const Vector3 along = glm::sign(half);
  // The tube is a ball once the part along the core is dropped. The distance still fits the full
  // ray, since EnterBall divides by the shortened direction's own length.
  if (const auto side = EnterBall(radius, origin * (1.0f - along), direction * (1.0f - along))) {
    const float height = glm::dot(origin + direction * *side, along);
    if (std::abs(height) <= glm::dot(half, along)) distance = std::min(distance, *side);
  }
  if (distance == kInfinity) return std::nullopt;
  return ShapeHit{distance, glm::normalize(outward(origin + direction * distance))};
}

// The point of a round shape's core that is nearest to the other's core. The distance along a line
// has one valley, so halving the line by its slope finds it.
Vector3 NearestOnLine(const Shape& round, const Shape& other) noexcept {
  constexpr int kHalvings = 24;
  const Vector3 half = round.axes * round.half;
  if (half == Vector3(0)) return round.center;
  float low = -1, high = 1;
  for (int i = 0; i < kHalvings; ++i) {
    const float middle = (low + high) / 2;
    const Vector3 point = round.center + half * middle;
    // Has the sign of the distance's slope: above 0 the nearest point is already passed, so the
    // upper half goes.
    const float slope = glm::dot(point - ClosestInCore(other, point), half);
    if (slope == 0) return point;
    (slope > 0 ? high : low) = middle;
  }
  return round.center + half * low;
}

float ReachAlong(const Shape& shape, const Vector3& direction) noexcept {
  // `direction` must be of unit length, because the radius is added unscaled.
  return glm::dot(glm::abs(direction * shape.axes), shape.half) + shape.radius;
}

// The least of the overlaps along the directions in which two boxes can part.
Overlap LeastOverlap(const Shape& first, const Shape& second, bool isFlat) noexcept {
  const Vector3 apart = first.center - second.center;
  Overlap least{kInfinity, Vector3(0, 1, 0), {}};
  const auto test = [&](Vector3 direction) {
    if (isFlat) direction.z = 0;
    const float length = glm::length(direction);
    // Parallel edges have no cross product to speak of, and in the flat case an axis along z has
    // just lost its length.
    if (length < 1e-3f) return;
    // The sign turns the direction from the second towards the first, the way in which the first
    // must move.
    direction /= glm::dot(direction, apart) < 0 ? -length : length;
    const float depth =
        ReachAlong(first, direction) + ReachAlong(second, direction) - glm::dot(direction, apart);
    if (depth < least.depth) least = {depth, direction, {}};
  };
  for (int i = 0; i < 3; ++i) {
    test(first.axes[i]);
    test(second.axes[i]);
  }
  for (int i = 0; i < 3 && !isFlat; ++i) {
    for (int j = 0; j < 3; ++j) test(glm::cross(first.axes[i], second.axes[j]));
  }
  least.point = second.ClosestPoint(first.ClosestPoint(second.ClosestPoint(first.center)));
  return least;
}

}  // namespace

Vector3 Shape::GetExtents() const noexcept {
  return glm::abs(axes[0]) * half.x + glm::abs(axes[1]) * half.y + glm::abs(axes[2]) * half.z +
         radius;
}

Vector3 Shape::ClosestPoint(const Vector3& point) const noexcept {
  const Vector3 core = ClosestInCore(*this, point);
  const float distance = glm::distance(core, point);
  // Also keeps a box, whose radius is 0, from dividing by a distance of 0.
  if (distance <= radius + kTiny) return point;
  return core + (point - core) * (radius / distance);
}

std::optional<ShapeHit> CastRay(const Shape& shape, const Vector3& origin,
                                const Vector3& direction) noexcept {
  const Vector3 from = (origin - shape.center) * shape.axes;
  const Vector3 heading = direction * shape.axes;
  auto hit = shape.radius > 0 ? EnterCapsule(shape.half, shape.radius, from, heading)
                              : EnterBox(shape.half, from, heading);
  if (hit) hit->normal = shape.axes * hit->normal;
  return hit;
}

Overlap FindOverlap(const Shape& first, const Shape& second, bool isFlat) noexcept {
  if (first.radius == 0 && second.radius == 0) return LeastOverlap(first, second, isFlat);
  // NearestOnLine needs a core that is a point or a line, so the round shape goes first and the
  // normal is turned back afterwards.
  if (first.radius == 0) {
    Overlap overlap = FindOverlap(second, first, isFlat);
    overlap.normal = -overlap.normal;
    return overlap;
  }
  const Vector3 own = NearestOnLine(first, second);
  const Vector3 other = ClosestInCore(second, own);
  const float distance = glm::distance(own, other);
  if (distance < kTiny) return LeastOverlap(first, second, isFlat);  // the cores themselves meet
  const Vector3 normal = (own - other) / distance;
  // Balls of radius 1 and 2 whose centers are 2.5 apart overlap by 0.5. The point lies on the
  // second's surface.
  return {first.radius + second.radius - distance, normal, other + normal * second.radius};
}

}  // namespace scenix
