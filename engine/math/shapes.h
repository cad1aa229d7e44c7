#pragma once

#include <array>
#include <optional>

#include "engine/math/math.h"

namespace scenix {

// A rectangle by its lower left corner. Its lower and left edges belong to it, the others don't.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  static Rect Between(const Vector2& min, const Vector2& max) noexcept {
    return {min.x, min.y, max.x - min.x, max.y - min.y};
  }
  Vector2 Min() const noexcept { return {x, y}; }
  Vector2 Max() const noexcept { return {x + width, y + height}; }
  Vector2 Size() const noexcept { return {width, height}; }
  Vector2 Center() const noexcept { return Min() + Size() / 2.0f; }
  bool Contains(const Vector2& point) const noexcept {
    return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
  }
  bool Overlaps(const Rect& other) const noexcept {
    return other.Max().x > x && other.x < Max().x && other.Max().y > y && other.y < Max().y;
  }
  friend bool operator==(const Rect&, const Rect&) = default;
};

struct Ray {
  Vector3 origin{0};
  Vector3 direction{0, 0, 1};  // of unit length

  Vector3 GetPoint(float distance) const noexcept { return origin + direction * distance; }
};

// A box along the axes. Its faces belong to it.
struct Bounds {
  Vector3 center{0};
  Vector3 extents{0};  // half of its size

  static Bounds Between(const Vector3& min, const Vector3& max) noexcept {
    return {(min + max) / 2.0f, (max - min) / 2.0f};
  }
  Vector3 Min() const noexcept { return center - extents; }
  Vector3 Max() const noexcept { return center + extents; }
  Vector3 Size() const noexcept { return extents * 2.0f; }
  bool Contains(const Vector3& point) const noexcept;
  bool Intersects(const Bounds& other) const noexcept;
  void Include(const Bounds& other) noexcept;
  // The smallest box around this one after `matrix` has placed it.
  Bounds Transformed(const Matrix4& matrix) const noexcept;
  // How far along the ray it is entered; 0 from inside.
  std::optional<float> Raycast(const Ray& ray) const noexcept;
  friend bool operator==(const Bounds&, const Bounds&) = default;
};

// The points with dot(normal, point) + distance = 0.
struct Plane {
  Vector3 normal{0, 1, 0};  // of unit length
  float distance = 0;

  static Plane Through(const Vector3& point, const Vector3& normal) noexcept;
  // Positive on the side that the normal points to.
  float DistanceTo(const Vector3& point) const noexcept {
    return glm::dot(normal, point) + distance;
  }
  // How far along the ray it is met; none when it is parallel or not ahead.
  std::optional<float> Raycast(const Ray& ray) const noexcept;
};

// What a camera sees: left, right, bottom, top, near and far plane, their normals pointing inward.
struct Frustum {
  std::array<Plane, 6> planes;

  static Frustum Of(const Matrix4& worldToClip) noexcept;
  // True also for some that lie just outside of a corner.
  bool Intersects(const Bounds& box) const noexcept;
  bool Intersects(const Vector3& center, float radius) const noexcept;
};

}  // namespace scenix
