/*
 * Keeps a rectangle that hangs on its parent's by anchors, with its pivot as the origin of its own
 * space. Changes of anchors, pivot and size go through Reshape, which holds the anchored position,
 * moves the transform and passes the change on. TellChange then has the rectangles below follow,
 * and afterwards calls the elements on the object itself. The transform holds the true position;
 * given_ only remembers the exact number last set. When an object changes its parent, FollowMove
 * adjusts it to the new surroundings.
 */
#include "engine/ui/rectangle.h"

#include <cmath>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/scene/move_listener.h"
#include "engine/ui/element.h"

namespace scenix {

Ref<UIRectangle> UIRectangle::Of(const Ref<Component>& component) {
  return component ? component->GetSceneObject()->GetComponent<UIRectangle>() : nullptr;
}

Ref<UIRectangle> UIRectangle::GetOrAdd(const Ref<SceneObject>& object) {
  if (const auto present = object->GetComponent<UIRectangle>()) return present;
  const auto added = object->AddComponent<UIRectangle>();
  added->TellChange({}, added->GetRect());  // what is below it was placed without one
  return added;
}

Ref<UIRectangle> UIRectangle::GetParent() const {
  return Of(GetTransform()->GetParent());
}

void UIRectangle::SetAnchorMin(const Vector2& anchor) {
  Reshape(anchor, anchorMax_, pivot_, sizeDelta_);
}

void UIRectangle::SetAnchorMax(const Vector2& anchor) {
  Reshape(anchorMin_, anchor, pivot_, sizeDelta_);
}

void UIRectangle::SetAnchors(const Vector2& min, const Vector2& max) {
  Reshape(min, max, pivot_, sizeDelta_);
}

void UIRectangle::SetPivot(const Vector2& pivot) {
  Reshape(anchorMin_, anchorMax_, pivot, sizeDelta_);
}

void UIRectangle::SetSizeDelta(const Vector2& size) {
  Reshape(anchorMin_, anchorMax_, pivot_, size);
}

Vector2 UIRectangle::GetAnchoredPosition() const {
  return PositionIn(GetParentRect());
}

void UIRectangle::SetAnchoredPosition(const Vector2& position) {
  PlaceIn(GetParentRect(), position);
}

// Anchored at 10, with size delta 40 and pivot 0.5, the offsets are -10 and 30.
Vector2 UIRectangle::GetOffsetMin() const {
  return GetAnchoredPosition() - sizeDelta_ * pivot_;
}

Vector2 UIRectangle::GetOffsetMax() const {
  return GetAnchoredPosition() + sizeDelta_ * (1.0f - pivot_);
}

void UIRectangle::SetOffsetMin(const Vector2& offset) {
  // The size must be taken first, since the opposite offset is read from the position. With
  // offsets -10 and 30, a new lower one of 0 gives size 30 and position 15.
  const Vector2 size = GetOffsetMax() - offset;
  SetAnchoredPosition(offset + size * pivot_);
  SetSizeDelta(size);
}

void UIRectangle::SetOffsetMax(const Vector2& offset) {
  const Vector2 size = offset - GetOffsetMin();
  SetAnchoredPosition(offset - size * (1.0f - pivot_));
  SetSizeDelta(size);
}

Rect UIRectangle::GetRect() const {
  // Anchors that coincide take no share of the parent, so its rectangle needn't be worked out up
  // the tree.
  return RectIn(anchorMin_ == anchorMax_ ? Rect{} : GetParentRect());
}

Vector2 UIRectangle::GetSize() const {
  return GetRect().Size();
}

void UIRectangle::SetSize(Axis axis, float size) {
  const int along = static_cast<int>(axis);
  Vector2 delta = sizeDelta_;
  // With a parent 200 wide and anchors 0 and 0.5, the parent gives 100, so a size of 130 needs a
  // delta of 30.
  delta[along] = size - (GetParentRect().Size() * (anchorMax_ - anchorMin_))[along];
  SetSizeDelta(delta);
}

std::array<Vector3, 4> UIRectangle::GetWorldCorners() const {
  const Rect rect = GetRect();
  const Vector2 min = rect.Min(), max = rect.Max();
  const Transform& place = *GetTransform();
  return {place.TransformPoint({min, 0}), place.TransformPoint({min.x, max.y, 0}),
          place.TransformPoint({max, 0}), place.TransformPoint({max.x, min.y, 0})};
}

std::optional<Vector2> UIRectangle::ScreenToLocal(const Vector2& point,
                                                  const Ref<Camera>& camera) const {
  const Transform& place = *GetTransform();
  const Ray ray = camera ? camera->ScreenToRay(point) : Ray{{point, 0}, {0, 0, 1}};
  const Vector3 normal = place.GetForward();
  const float approach = glm::dot(normal, ray.direction);
  // A ray along the plane has no single point on it, and the division below would blow up.
  if (std::abs(approach) < 1e-6f) return std::nullopt;
  const float distance = glm::dot(normal, place.GetPosition() - ray.origin) / approach;
  // With a camera, a plane behind the ray's start doesn't count; without one, either side does.
  if (camera && distance < 0) return std::nullopt;
  return Vector2(place.InverseTransformPoint(ray.origin + ray.direction * distance));
}

bool UIRectangle::ContainsScreenPoint(const Vector2& point, const Ref<Camera>& camera,
                                      const Vector4& margin) const {
  const std::optional<Vector2> local = ScreenToLocal(point, camera);
  if (!local) return false;
  const Vector3 scale = GetTransform()->GetLossyScale();
  if (scale.x == 0 || scale.y == 0) return false;  // every point would come out at the pivot
  const Rect rect = GetRect();
  // A negative size can turn the corners round, hence the sorting. A positive margin widens the
  // area, in the order left, bottom, right, top.
  const Vector2 min = glm::min(rect.Min(), rect.Max()) - Vector2(margin.x, margin.y);
  const Vector2 max = glm::max(rect.Min(), rect.Max()) + Vector2(margin.z, margin.w);
  return local->x >= min.x && local->x <= max.x && local->y >= min.y && local->y <= max.y;
}

Vector2 UIRectangle::WorldToScreen(const Vector3& point, const Ref<Camera>& camera) {
  return camera ? camera->WorldToScreen(point) : point;
}

Rect UIRectangle::GetParentRect() const {
  const Ref<UIRectangle> parent = GetParent();
  return parent ? parent->GetRect() : Rect{};
}

Rect UIRectangle::RectIn(const Rect& parent) const noexcept {
  const Vector2 size = parent.Size() * (anchorMax_ - anchorMin_) + sizeDelta_;
  // Measured from the pivot: 100 wide with pivot 0.25 runs from -25 to 75.
  return {-size.x * pivot_.x, -size.y * pivot_.y, size.x, size.y};
}

Vector2 UIRectangle::AnchorIn(const Rect& parent) const noexcept {
  // With anchors apart, the pivot picks the point between them: anchors 0 and 1, pivot 0.5 and a
  // parent from -100 to 100 give 0.
  return parent.Min() + parent.Size() * (anchorMin_ + (anchorMax_ - anchorMin_) * pivot_);
}

Vector2 UIRectangle::PositionIn(const Rect& parent) const {
  const Vector2 anchor = AnchorIn(parent);
  const Vector2 local = GetTransform()->GetLocalPosition();
  // Returns the exact number that was set while the transform still stands there, as subtracting
  // could give it back rounded. If something else has moved the transform, the difference counts.
  return anchor + given_ == local ? given_ : local - anchor;
}

void UIRectangle::PlaceIn(const Rect& parent, const Vector2& position) {
  given_ = position;
  Transform& place = *GetTransform();
  place.SetLocalPosition({AnchorIn(parent) + given_, place.GetLocalPosition().z});
}

void UIRectangle::Reshape(Vector2 anchorMin, Vector2 anchorMax, Vector2 pivot, Vector2 sizeDelta) {
  const Rect parent = GetParentRect();
  const Rect before = RectIn(parent);
  // Read before the fields change, as the old place makes sense only against the old anchors. The
  // anchored position stays, and the object moves with its anchors.
  const Vector2 position = PositionIn(parent);
  anchorMin_ = anchorMin;
  anchorMax_ = anchorMax;
  pivot_ = pivot;
  sizeDelta_ = sizeDelta;
  PlaceIn(parent, position);
  TellChange(before, RectIn(parent));
}

void UIRectangle::FollowParent(const Rect& before, const Rect& after) {
  // The transform still stands where the former parent rectangle put it, so its position is
  // measured against that before it is placed in the new one.
  PlaceIn(after, PositionIn(before));
  TellChange(RectIn(before), RectIn(after));
}

void UIRectangle::TellChange(const Rect& before, const Rect& after) {
  // The places below depend on no more than this rectangle, so the descent ends where it is
  // unchanged.
  if (before == after) return;
  const Ref<SceneObject> object = GetSceneObject();
  const Ref<Transform> place = GetTransform();
  // Children that an element makes when it is told are in their places already.
  for (size_t i = 0, count = place->GetChildCount(); place && i < count; ++i) {
    // Callbacks can remove children while this loop runs.
    if (i >= place->GetChildCount()) break;
    if (const auto child = Of(place->GetChild(i))) child->FollowParent(before, after);
  }
  if (!object) return;
  for (const Ref<Component>& element : object->GetComponents(ClassOf<UIElement>())) {
    if (element && element->IsActiveAndEnabled()) {
      static_cast<UIElement&>(*element).OnRectangleChanged();
    }
  }
}

void UIRectangle::FollowMove(Transform& moved, const Transform* former, bool keptWorldPlacement) {
  const auto rectangle = moved.GetSceneObject()->GetComponent<UIRectangle>();
  if (!rectangle) return;
  const Ref<UIRectangle> formerParent = Of(former);
  const Rect before = formerParent ? formerParent->GetRect() : Rect{};
  const Rect after = rectangle->GetParentRect();
  if (keptWorldPlacement) {
    // Keeps the size as it was: a move from a parent 200 wide to one of 300, with anchors 0 and 1,
    // takes 100 off the delta. The rectangle comes out the same, so nothing below is told.
    const Vector2 span = rectangle->anchorMax_ - rectangle->anchorMin_;
    rectangle->sizeDelta_ += (before.Size() - after.Size()) * span;
  } else {
    rectangle->FollowParent(before, after);
  }
}

// The value itself means nothing; its initialisation installs the listener.
const bool UIRectangle::kFollowsMoves = (SetMoveListener(&UIRectangle::FollowMove), true);

namespace {

std::vector<Vector3> ListWorldCorners(const Ref<UIRectangle>& rectangle) {
  const auto corners = rectangle->GetWorldCorners();
  return {corners.begin(), corners.end()};
}

const bool kAxis = RegisterEnum<Axis, Axis::Horizontal, Axis::Vertical>();
// Offsets, rect and size follow from the five stored properties and aren't stored themselves.
const auto kRectangle =
    Register<UIRectangle, Component>()
        .Property<&UIRectangle::GetAnchorMin, &UIRectangle::SetAnchorMin>("anchorMin")
        .Stored()
        .Property<&UIRectangle::GetAnchorMax, &UIRectangle::SetAnchorMax>("anchorMax")
        .Stored()
        .Property<&UIRectangle::GetPivot, &UIRectangle::SetPivot>("pivot")
        .Stored()
        .Property<&UIRectangle::GetSizeDelta, &UIRectangle::SetSizeDelta>("sizeDelta")
        .Stored()
        .Property<&UIRectangle::GetAnchoredPosition, &UIRectangle::SetAnchoredPosition>(
            "anchoredPosition")
        .Stored()
        .Property<&UIRectangle::GetOffsetMin, &UIRectangle::SetOffsetMin>("offsetMin")
        .Property<&UIRectangle::GetOffsetMax, &UIRectangle::SetOffsetMax>("offsetMax")
        .Property<&UIRectangle::GetRect>("rect")
        .Property<&UIRectangle::GetSize>("size")
        .Method<&UIRectangle::Of>()
        .Method<&UIRectangle::SetSize>()
        .MethodNamed<&ListWorldCorners>("GetWorldCorners")
        .Method<&UIRectangle::ScreenToLocal>()
        .Method<&UIRectangle::ContainsScreenPoint>(Vector4(0));

}  // namespace

}  // namespace scenix
