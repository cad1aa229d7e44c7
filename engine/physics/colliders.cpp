/*
 * Works out where colliders are and what form they have, as Shapes in world space made afresh from
 * the transform at each call. Bounds and closest points are computed from those shapes alone, so a
 * new kind of collider mainly has to supply them. Flat colliders lay their shapes at z 0 and take
 * the object's z only for their bounds. Colliders in space also report to the ColliderIndex when
 * they start, stop or change form.
 */
#include "engine/physics/colliders.h"

#include <algorithm>
#include <limits>

#include "engine/object/register.h"
#include "engine/physics/collider_index.h"
#include "engine/scene/transform.h"

namespace scenix {

namespace {

// Axes in the plane, the first of them along `direction`.
glm::mat3 FlatAxes(const Vector3& direction) {
  // Normalizing a zero vector would give NaN, so a side without length falls back to the x axis.
  const Vector3 x = direction == Vector3(0) ? Vector3(1, 0, 0) : glm::normalize(direction);
  return {x, Vector3(-x.y, x.x, 0), Vector3(0, 0, 1)};
}

}  // namespace

Bounds AnyCollider::GetBounds() const {
  std::vector<Shape> shapes;
  AddShapes(shapes);
  // Starts from a point of the collider, not from the origin, which would stretch the box. Without
  // shapes, as for a polygon with no corners, the box shrinks to the object's position.
  Vector3 low = shapes.empty() ? GetTransform()->GetPosition() : shapes.front().center;
  Vector3 high = low;
  for (const Shape& shape : shapes) {
    low = glm::min(low, shape.center - shape.GetExtents());
    high = glm::max(high, shape.center + shape.GetExtents());
  }
  if (IsFlat()) low.z = high.z = GetTransform()->GetPosition().z;
  return Bounds::Between(low, high);
}

Vector3 AnyCollider::ClosestPoint(const Vector3& point) const {
  const Vector3 from = IsFlat() ? Vector3(point.x, point.y, 0) : point;
  // Must come before the search through the shapes: a polygon has only its edges there, and a
  // point inside it would be drawn to the nearest edge.
  if (Encloses(from)) return from;
  std::vector<Shape> shapes;
  AddShapes(shapes);
  Vector3 closest = GetTransform()->GetPosition();
  float least = std::numeric_limits<float>::infinity();
  for (const Shape& shape : shapes) {
    const Vector3 candidate = shape.ClosestPoint(from);
    // On a tie the earlier shape wins. Without any shape the object's position is the answer.
    if (const float distance = glm::distance(candidate, from); distance < least) {
      least = distance;
      closest = candidate;
    }
  }
  return closest;
}

void AnyCollider::OnEnable() {
  Listed::OnEnable();
  ++run_;
}

void Collider::OnEnable() {
  AnyCollider::OnEnable();
  NoteChange();
}

void Collider::OnDisable() {
  AnyCollider::OnDisable();
  // The index keeps plain pointers, so a collider must be taken out when it stops running.
  ColliderIndex::Get().Leave(*this);
}

// A change while it isn't running needs no note, since OnEnable makes one later.
void Collider::NoteChange() const {
  if (IsActiveAndEnabled()) ColliderIndex::Get().Change(*this);
}

Shape Collider::GetPlacedShape() const {
  const Transform& place = *GetTransform();
  return {place.TransformPoint(center_), glm::mat3_cast(place.GetRotation())};
}

Shape BoxCollider::GetShape() const {
  Shape shape = GetPlacedShape();
  // Half the side after scaling: size 2 at scale 3 gives 3. The absolute value keeps it positive
  // for mirrored objects.
  shape.half = glm::abs(size_ * GetTransform()->GetLossyScale()) / 2.0f;
  return shape;
}

Shape SphereCollider::GetShape() const {
  const Vector3 scale = glm::abs(GetTransform()->GetLossyScale());
  Shape shape = GetPlacedShape();
  // A sphere can't be stretched, so the largest scale counts: radius 0.5 at scale (1, 2, 3)
  // becomes 1.5.
  shape.radius = std::abs(radius_) * std::max({scale.x, scale.y, scale.z});
  return shape;
}

Shape CapsuleCollider::GetShape() const {
  const Vector3 scale = glm::abs(GetTransform()->GetLossyScale());
  Shape shape = GetPlacedShape();
  shape.radius = std::abs(radius_) * std::max(scale.x, scale.z);
  // Half the length of the inner line, without the round caps. Height 2 and radius 0.5 give 0.5,
  // so the tips are at 1 and -1. A height below twice the radius would go negative and is held at
  // 0, which leaves a sphere.
  shape.half.y = std::max(0.0f, height_ * scale.y / 2 - shape.radius);
  return shape;
}

bool Collider2D::Contains(const Vector2& point) const {
  // Exact comparison works because ClosestPoint is meant to return an inside point unchanged; a
  // point outside comes back moved.
  return Vector2(ClosestPoint(Vector3(point, 0))) == point;
}

Vector3 Collider2D::ToPlane(const Vector2& local) const {
  // The z is dropped after the transform, so a tilted object is seen as its projection onto the
  // plane.
  return {Vector2(GetTransform()->TransformPoint(Vector3(offset + local, 0))), 0};
}

void BoxCollider2D::AddShapes(std::vector<Shape>& shapes) const {
  const Vector3 center = ToPlane({0, 0});
  // Measured between transformed points, so turn and scale are already in the lengths: size (4, 2)
  // at scale 1 gives halves of 2 and 1.
  const Vector3 right = ToPlane({size.x / 2, 0}) - center;
  const Vector3 up = ToPlane({0, size.y / 2}) - center;
  shapes.push_back({center, FlatAxes(right), {glm::length(right), glm::length(up), 0}});
}

void CircleCollider2D::AddShapes(std::vector<Shape>& shapes) const {
  const Vector3 scale = glm::abs(GetTransform()->GetLossyScale());
  shapes.push_back(
      {.center = ToPlane({0, 0}), .radius = std::abs(radius) * std::max(scale.x, scale.y)});
}

void PolygonCollider2D::AddShapes(std::vector<Shape>& shapes) const {
  if (points.empty()) return;
  // Starting at the last corner closes the outline, so three corners give three edges. Each edge
  // is a box with no thickness, and a lone corner gives one of zero length.
  Vector3 from = ToPlane(points.back());
  for (const Vector2& point : points) {
    const Vector3 to = ToPlane(point);
    shapes.push_back(
        {(from + to) / 2.0f, FlatAxes(to - from), {glm::distance(from, to) / 2, 0, 0}});
    from = to;
  }
}

// A line from the point to the right crosses the outline an odd number of times.
bool PolygonCollider2D::Encloses(const Vector3& point) const {
  if (points.empty()) return false;
  bool isInside = false;
  Vector3 from = ToPlane(points.back());
  for (const Vector2& corner : points) {
    const Vector3 to = ToPlane(corner);
    // Only edges with one end above the point's height and the other not above it count, which
    // also rules out dividing by zero for level edges. A corner exactly at that height counts as
    // not above for both its edges. For the edge from (2, 0) to (4, 2) and height 1 the crossing
    // is at x 3, so a point at x 1 flips the result.
    if ((from.y > point.y) != (to.y > point.y) &&
        point.x < from.x + (to.x - from.x) * (point.y - from.y) / (to.y - from.y)) {
      isInside = !isInside;
    }
    from = to;
  }
  return isInside;
}

namespace {

const auto kAny = Register<AnyCollider, Component>()
                      .Field<&AnyCollider::isTrigger>()
                      .Property<&AnyCollider::GetBounds>("bounds")
                      .Method<&AnyCollider::ClosestPoint>();
// Forms in space are registered with their setters, so that a write through them reaches
// NoteChange and the index.
const auto kCollider = Register<Collider, AnyCollider>()
                           .Property<&Collider::GetCenter, &Collider::SetCenter>("center")
                           .Stored();
const auto kBox = Register<BoxCollider, Collider>()
                      .Property<&BoxCollider::GetSize, &BoxCollider::SetSize>("size")
                      .Stored();
const auto kSphere = Register<SphereCollider, Collider>()
                         .Property<&SphereCollider::GetRadius, &SphereCollider::SetRadius>("radius")
                         .Stored();
const auto kCapsule =
    Register<CapsuleCollider, Collider>()
        .Property<&CapsuleCollider::GetRadius, &CapsuleCollider::SetRadius>("radius")
        .Stored()
        .Property<&CapsuleCollider::GetHeight, &CapsuleCollider::SetHeight>("height")
        .Stored();
// The flat ones can be plain fields: their shapes are made from them on demand, and the
// ColliderIndex takes only Colliders.
const auto kCollider2D = Register<Collider2D, AnyCollider>()
                             .Field<&Collider2D::offset>()
                             .Method<&Collider2D::Contains>();
const auto kBox2D = Register<BoxCollider2D, Collider2D>().Field<&BoxCollider2D::size>();
const auto kCircle = Register<CircleCollider2D, Collider2D>().Field<&CircleCollider2D::radius>();
const auto kPolygon = Register<PolygonCollider2D, Collider2D>().Field<&PolygonCollider2D::points>();

}  // namespace

}  // namespace scenix
