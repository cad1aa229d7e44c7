/*
 * Takes a world point through the camera to the screen and from there into a rectangle's own
 * coordinates, then places elements by the result.
 */
#include "battle/presentation/hud/canvas_point.h"

#include "engine/draw/camera.h"

namespace Druv::Battle {

using namespace scenix;

std::optional<Vector2> WorldToCanvas(const Vector3& point, Ref<Component> area,
                                     Ref<Camera> camera) {
  const auto rectangle = UIRectangle::Of(area);
  if (!rectangle || !camera) return std::nullopt;
  return rectangle->ScreenToLocal(UIRectangle::WorldToScreen(point, camera), camera);
}

void PinToWorld(Ref<UIRectangle> element, const Vector3& point, Ref<Camera> camera,
                const Vector2& offset) {
  if (!element) return;
  // The parent's rectangle is used because the anchored position is set within it.
  if (const auto local = WorldToCanvas(point, element->GetTransform()->GetParent(), camera)) {
    element->SetAnchoredPosition(*local + offset);
  }
}

}  // namespace Druv::Battle
