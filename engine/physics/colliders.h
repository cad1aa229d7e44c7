#pragma once

#include <cstdint>
#include <vector>

#include "engine/math/shapes.h"
#include "engine/physics/listed.h"
#include "engine/physics/shape.h"

namespace scenix {

// The solid form of a scene object. It counts while it is enabled on an active object, and is
// always where its transform is. There are two worlds that don't meet: the Colliders in space and
// the Collider2Ds in the plane of x and y. Sizes are in the object's own space.
class AnyCollider : public Listed<AnyCollider> {
 public:
  // A trigger holds nothing up; it only tells of what is inside.
  bool isTrigger = false;

  Bounds GetBounds() const;
  // `point` itself when it lies inside.
  Vector3 ClosestPoint(const Vector3& point) const;

  virtual bool IsFlat() const noexcept = 0;
  virtual void AddShapes(std::vector<Shape>& shapes) const = 0;
  // For a collider whose shapes are only its outline.
  virtual bool Encloses([[maybe_unused]] const Vector3& point) const { return false; }

  // How often it has begun to run. Contacts don't last from one run into the next.
  uint32_t GetRun() const noexcept { return run_; }
  void OnEnable() override;

 private:
  uint32_t run_ = 0;
};

class Collider : public AnyCollider {
 public:
  const Vector3& GetCenter() const noexcept { return center_; }
  void SetCenter(const Vector3& center) { Change(center_, center); }

  virtual Shape GetShape() const = 0;

  bool IsFlat() const noexcept final { return false; }
  void AddShapes(std::vector<Shape>& shapes) const final { shapes.push_back(GetShape()); }
  void OnEnable() override;
  void OnDisable() override;

 protected:
  // A point at its centre, turned as the object is.
  Shape GetPlacedShape() const;
  // Whatever its shape depends on is set through this.
  template <class T>
  void Change(T& field, const T& value) {
    field = value;
    NoteChange();
  }

 private:
  void NoteChange() const;

  Vector3 center_{0};
};

class BoxCollider : public Collider {
 public:
  const Vector3& GetSize() const noexcept { return size_; }
  void SetSize(const Vector3& size) { Change(size_, size); }
  Shape GetShape() const override;

 private:
  Vector3 size_{1};
};

class SphereCollider : public Collider {
 public:
  float GetRadius() const noexcept { return radius_; }
  void SetRadius(float radius) { Change(radius_, radius); }
  Shape GetShape() const override;

 private:
  float radius_ = 0.5f;
};

// Stands along the object's y.
class CapsuleCollider : public Collider {
 public:
  float GetRadius() const noexcept { return radius_; }
  void SetRadius(float radius) { Change(radius_, radius); }
  float GetHeight() const noexcept { return height_; }  // from tip to tip
  void SetHeight(float height) { Change(height_, height); }
  Shape GetShape() const override;

 private:
  float radius_ = 0.5f;
  float height_ = 2;
};

class Collider2D : public AnyCollider {
 public:
  Vector2 offset{0};

  bool IsFlat() const noexcept final { return true; }
  // Whether it covers a point of the world's plane.
  bool Contains(const Vector2& point) const;

 protected:
  Vector3 ToPlane(const Vector2& local) const;
};

class BoxCollider2D : public Collider2D {
 public:
  Vector2 size{1};
  void AddShapes(std::vector<Shape>& shapes) const override;
};

class CircleCollider2D : public Collider2D {
 public:
  float radius = 0.5f;
  void AddShapes(std::vector<Shape>& shapes) const override;
};

class PolygonCollider2D : public Collider2D {
 public:
  std::vector<Vector2> points;  // the corners in their order; it may be concave
  void AddShapes(std::vector<Shape>& shapes) const override;
  bool Encloses(const Vector3& point) const override;
};

}  // namespace scenix
