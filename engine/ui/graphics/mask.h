#pragma once

#include <optional>

#include "engine/ui/graphics/graphic.h"

namespace scenix {

// The graphics below it are seen and hit only inside its rectangle.
class UIMask : public UIElement, public RaycastFilter {
 public:
  bool IsRaycastLocationValid(const Vector2& screenPoint, const Ref<Camera>& camera) override;

  // The part of the screen that the masks above `element` leave it; nothing when there is no mask.
  static std::optional<Rect> GetVisibleArea(const UIElement& element);
  // What it leaves of such a part.
  Rect Narrow(const std::optional<Rect>& visible) const;
  // The box around the element's rectangle on the screen.
  static Rect GetScreenArea(const UIElement& element);

  bool showMaskGraphic = true;  // whether the graphic on its own object is drawn
};

}  // namespace scenix
