/*
 * Tests boxes, planes and view frustums against points, rays and each other. Boxes are kept as
 * centre and half size, which turns most tests into comparing a distance between centres with a
 * reach. Frustum::Of takes its planes from a matrix, and both Intersects then reject whatever lies
 * wholly behind one of them.
 */
#include "engine/math/shapes.h"

#include <algorithm>
#include <limits>

#include "engine/math/vectors.h"

namespace scenix {

bool Bounds::Contains(const Vector3& point) const noexcept {
  // A point is a box without size.
  return Intersects({point, Vector3(0)});
}

bool Bounds::Intersects(const Bounds& other) const noexcept {
  return glm::all(glm::lessThanEqual(glm::abs(other.center - center), extents + other.extents));
}

void Bounds::Include(const Bounds& other) noexcept {
  *this = Between(glm::min(Min(), other.Min()), glm::max(Max(), other.Max()));
}

Bounds Bounds::Transformed(const Matrix4& matrix) const noexcept {
  Vector3 reach(0);
  // Each box axis adds the absolute value of its placed half edge, since some corner has every
  // sign in its favour.
  for (int axis = 0; axis < 3; ++axis) reach += glm::abs(Vector3(matrix[axis]) * extents[axis]);
  return {TransformPoint(matrix, center), reach};
}

std::optional<float> Bounds::Raycast(const Ray& ray) const noexcept {
  // Starting at 0 gives 0 for a ray from inside, and leaves a box behind the origin with `leave`
  // below `enter`.
  float enter = 0;
  float leave = std::numeric_limits<float>::infinity();
  for (int axis = 0; axis < 3; ++axis) {
    const float offset = center[axis] - ray.origin[axis];
    // Parallel to this pair of faces, the ray either stays between them throughout or misses;
    // dividing would fail.
    if (ray.direction[axis] == 0) {
      if (std::abs(offset) > extents[axis]) return std::nullopt;
      continue;
    }
    const float middle = offset / ray.direction[axis];
    // Absolute, so that a negative direction doesn't swap entering and leaving.
    const float half = std::abs(extents[axis] / ray.direction[axis]);
    enter = std::max(enter, middle - half);
    leave = std::min(leave, middle + half);
  }
  return enter <= leave ? std::optional(enter) : std::nullopt;
}

Plane Plane::Through(const Vector3& point, const Vector3& normal) noexcept {
  const Vector3 unit = Normalized(normal);
  return {unit, -glm::dot(unit, point)};
}

std::optional<float> Plane::Raycast(const Ray& ray) const noexcept {
  const float approach = glm::dot(ray.direction, normal);
  if (Approximately(approach, 0)) return std::nullopt;
  // From height 4 straight down to a plane at height 1: -3 / -1 = 3.
  const float along = -DistanceTo(ray.origin) / approach;
  return along > 0 ? std::optional(along) : std::nullopt;
}

Frustum Frustum::Of(const Matrix4& worldToClip) noexcept {
  const Matrix4 rows = glm::transpose(worldToClip);
  Frustum frustum;
  for (int side = 0; side < 6; ++side) {
    // A visible point has -w <= x <= w, and y and z likewise. Row 3 plus row 0 is thus the left
    // plane, row 3 minus row 0 the right one.
    const Vector4 plane = side % 2 == 0 ? rows[3] + rows[side / 2] : rows[3] - rows[side / 2];
    const float length = glm::length(Vector3(plane));
    // Scaled to a unit normal, so that DistanceTo can be compared with radii and extents.
    frustum.planes[static_cast<size_t>(side)] = {Vector3(plane) / length, plane.w / length};
  }
  return frustum;
}

bool Frustum::Intersects(const Bounds& box) const noexcept {
  return std::ranges::none_of(planes, [&](const Plane& plane) {
    // The product is how far the box reaches along the normal from its centre.
    return plane.DistanceTo(box.center) < -glm::dot(glm::abs(plane.normal), box.extents);
  });
}

bool Frustum::Intersects(const Vector3& center, float radius) const noexcept {
  return std::ranges::none_of(
      planes, [&](const Plane& plane) { return plane.DistanceTo(center) < -radius; });
}

}  // namespace scenix
