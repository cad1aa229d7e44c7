#pragma once

#include <optional>

#include "engine/math/math.h"

namespace scenix {

// What colliders are made of, in world space: the points within `radius` of a box, its core. A
// sphere's core is a point, a capsule's a line, and a box has no radius. Plain values, any thread.
struct Shape {
  Vector3 center{0};
  glm::mat3 axes{1};  // of unit length
  Vector3 half{0};    // of the core, along the axes
  float radius = 0;

  // Half the size of the smallest box along the world's axes that holds it.
  Vector3 GetExtents() const noexcept;
  // `point` itself when it lies inside.
  Vector3 ClosestPoint(const Vector3& point) const noexcept;
};

struct ShapeHit {
  float distance;
  Vector3 normal;
};

// Where a ray of unit `direction` enters the shape. One that begins inside doesn't.
std::optional<ShapeHit> CastRay(const Shape& shape, const Vector3& origin,
                                const Vector3& direction) noexcept;

// How two shapes lie to each other: moving the first by `normal * depth` makes them just touch.
struct Overlap {
  float depth;  // below 0 when they are apart
  Vector3 normal;
  Vector3 point;
};

// `isFlat`: both lie in the plane z = 0 and can't part along z.
Overlap FindOverlap(const Shape& first, const Shape& second, bool isFlat) noexcept;

}  // namespace scenix
