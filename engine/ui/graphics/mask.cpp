/*
 * Works out what masks leave visible, as boxes on the screen. GetVisibleArea climbs from an
 * element to its ancestors and narrows the area with each enabled mask, until the root or a canvas
 * with its own sorting ends the walk. Hits are tested against the mask's rectangle itself and not
 * against such a box.
 */
#include "engine/ui/graphics/mask.h"

#include <limits>

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace scenix {

bool UIMask::IsRaycastLocationValid(const Vector2& screenPoint, const Ref<Camera>& camera) {
  return !IsActiveAndEnabled() || GetRectangle()->ContainsScreenPoint(screenPoint, camera);
}

std::optional<Rect> UIMask::GetVisibleArea(const UIElement& element) {
  std::optional<Rect> visible;
  for (Ref<SceneObject> object = element.GetSceneObject();;) {
    const auto canvas = object->GetComponent<UICanvas>();
    // Moves up before looking for a mask, so a mask doesn't cut the graphic on its own object.
    object = object->GetParent();
    if (!object || (canvas && canvas->overrideSorting)) return visible;
    const auto mask = object->GetComponent<UIMask>();
    if (mask && mask->IsActiveAndEnabled()) visible = mask->Narrow(visible);
  }
}

Rect UIMask::Narrow(const std::optional<Rect>& visible) const {
  const Rect own = GetScreenArea(*this);
  if (!visible) return own;
  const Vector2 min = glm::max(own.Min(), visible->Min());
  // Areas that don't meet give an empty box instead of an inverted one: 0 to 10 against 20 to 30
  // starts and ends at 20.
  return Rect::Between(min, glm::max(min, glm::min(own.Max(), visible->Max())));
}

Rect UIMask::GetScreenArea(const UIElement& element) {
  const Ref<UICanvas> canvas = UICanvas::Above(&element);
  const Ref<Camera> camera = canvas ? canvas->GetEventCamera() : nullptr;
  // Starts inside out, so that the first corner sets both bounds.
  Vector2 min(std::numeric_limits<float>::max()), max = -min;
  for (const Vector3& corner : element.GetRectangle()->GetWorldCorners()) {
    const Vector2 point = UIRectangle::WorldToScreen(corner, camera);
    min = glm::min(min, point);
    max = glm::max(max, point);
  }
  return Rect::Between(min, max);
}

namespace {
const auto kMask = Register<UIMask, UIElement>().Field<&UIMask::showMaskGraphic>();
}  // namespace

}  // namespace scenix
