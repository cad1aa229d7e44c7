// Elements of the user interface: where they are on the screen.

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Camera;
using scenix::Ref;
using scenix::UIRectangle;
using scenix::Vector2;
using scenix::Vector3;

// Moves a UI element to where a point of the world appears: from the world to goCam's screen, then
// into the coordinates of tT's parent. Returns the anchored position it set. If an object is
// missing or the point can't be placed, it returns the offset alone and leaves the element where
// it was.
Vector3 Utility::SyncW2UI(const Vector3& position, Ref<Camera> goCam, Ref<scenix::UICanvas> cv,
                          Ref<scenix::Transform> tT, const Vector2& offset) {
  if (!goCam || !tT) return {offset, 0};
  // The anchored position is relative to the parent, so the parent's rectangle and not the
  // element's own is the frame.
  const Ref<UIRectangle> reference = UIRectangle::Of(tT->GetParent());
  if (!reference) return {offset, 0};
  const Ref<Camera> viewer = cv ? cv->GetCamera() : nullptr;
  const std::optional<Vector2> local =
      reference->ScreenToLocal(goCam->WorldToScreen(position), viewer);
  if (!local) return {offset, 0};
  UIRectangle::Of(tT)->SetAnchoredPosition(*local + offset);
  return {*local + offset, 0};
}

// Projects the four corners and measures the lower and the left edge, dropping the depth. The size
// fits a rectangle that stands upright on the screen; for a turned one it's just the extent of
// those two edges along the axes.
scenix::Rect Utility::RectTransform2ScreenSpace(Ref<Camera> camera,
                                                Ref<UIRectangle> rectTransform) {
  std::array<Vector3, 4> corners = rectTransform->GetWorldCorners();
  for (Vector3& corner : corners) corner = camera->WorldToScreen(corner);
  const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = corners;
  // A mirrored rectangle has its right corner left of the other; abs keeps the sizes from going
  // negative.
  return {lowerLeft.x, lowerLeft.y, std::abs(lowerRight.x - lowerLeft.x),
          std::abs(upperLeft.y - lowerLeft.y)};
}

namespace {
const auto kInterface = scenix::Extend<Utility>()
                            .Method<&Utility::SyncW2UI>()
                            .Method<&Utility::RectTransform2ScreenSpace>();
}  // namespace

}  // namespace Druv::Script
