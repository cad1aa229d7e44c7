#pragma once

#include <array>
#include <optional>

#include "engine/math/shapes.h"
#include "engine/scene/scene_object.h"

namespace scenix {

class Camera;

enum class Axis { Horizontal, Vertical };

// The area that an element of the user interface takes up, in its object's own space. It hangs
// between two anchors, fractions of the parent's area, and follows when that changes or the object
// gets another parent. Its pivot is the origin of the object, so the anchored position and the
// transform's local position are two views of one place: setting either moves the other.
//
// Each setter keeps the values of all others.
class UIRectangle final : public Component {
 public:
  // The rectangle on the object of `component`. Absent when there is none, or no component.
  static Ref<UIRectangle> Of(const Ref<Component>& component);
  static Ref<UIRectangle> GetOrAdd(const Ref<SceneObject>& object);
  Ref<UIRectangle> GetParent() const;

  const Vector2& GetAnchorMin() const noexcept { return anchorMin_; }
  const Vector2& GetAnchorMax() const noexcept { return anchorMax_; }
  const Vector2& GetPivot() const noexcept { return pivot_; }
  void SetAnchorMin(const Vector2& anchor);
  void SetAnchorMax(const Vector2& anchor);
  void SetAnchors(const Vector2& min, const Vector2& max);
  void SetPivot(const Vector2& pivot);

  // From the anchors to the pivot.
  Vector2 GetAnchoredPosition() const;
  void SetAnchoredPosition(const Vector2& position);
  // How much larger it is than the room between its anchors: the size, when they are one point.
  const Vector2& GetSizeDelta() const noexcept { return sizeDelta_; }
  void SetSizeDelta(const Vector2& size);

  // From the lower left anchor to the lower left corner, and the same at the upper right. Setting
  // one leaves the other corner where it is.
  Vector2 GetOffsetMin() const;
  Vector2 GetOffsetMax() const;
  void SetOffsetMin(const Vector2& offset);
  void SetOffsetMax(const Vector2& offset);

  Rect GetRect() const;
  Vector2 GetSize() const;
  void SetSize(Axis axis, float size);  // whatever the anchors are

  // Lower left, upper left, upper right, lower right.
  std::array<Vector3, 4> GetWorldCorners() const;

  // Where a point of the screen lies in the rectangle's plane. Without a camera the world is the
  // screen, as it is for an overlay canvas. Nothing when the camera doesn't look at the plane.
  std::optional<Vector2> ScreenToLocal(const Vector2& point, const Ref<Camera>& camera) const;
  // `margin` enlarges the rectangle: left, bottom, right, top.
  bool ContainsScreenPoint(const Vector2& point, const Ref<Camera>& camera,
                           const Vector4& margin = {}) const;
  static Vector2 WorldToScreen(const Vector3& point, const Ref<Camera>& camera);

 private:
  static void FollowMove(Transform& moved, const Transform* former, bool keptWorldPlacement);
  static const bool kFollowsMoves;

  Rect GetParentRect() const;
  Rect RectIn(const Rect& parent) const noexcept;
  Vector2 AnchorIn(const Rect& parent) const noexcept;
  Vector2 PositionIn(const Rect& parent) const;
  void PlaceIn(const Rect& parent, const Vector2& position);
  void Reshape(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 sizeDelta);
  void FollowParent(const Rect& before, const Rect& after);
  void TellChange(const Rect& before, const Rect& after);

  Vector2 anchorMin_{0.5f};
  Vector2 anchorMax_{0.5f};
  Vector2 pivot_{0.5f};
  Vector2 sizeDelta_{100};
  // The position last given, so that it is read back without rounding.
  Vector2 given_{0};
};

}  // namespace scenix
