// Elements of the user interface: where they are on the screen, and presses made by scripts.

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/send.h"
#include "engine/ui/rectangle.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Camera;
using scenix::Ref;
using scenix::UIRectangle;
using scenix::Vector2;
using scenix::Vector3;

namespace {

// The game's widgets stand above this folder: only their names are known here.
constexpr std::string_view kPressButton = "Druv.UI.PressButton";
constexpr std::string_view kStateButton = "Druv.UI.StateButton";

enum EventType : int32_t { kAnyButton = -1, kPressDown = 2, kPressUp = 3, kStateUp = 4 };

bool Has(const scenix::SceneObject& object, std::string_view className) {
  const scenix::Class* type = scenix::Class::Find(className);
  return type != nullptr && object.GetComponent(*type);
}

bool HandlesClicks(const scenix::SceneObject& object) {
  for (const auto& component : object.GetComponents(scenix::ClassOf<scenix::Component>())) {
    if (dynamic_cast<scenix::ClickHandler*>(component.Get()) != nullptr) return true;
  }
  return false;
}

}  // namespace

Vector3 Utility::SyncW2UI(const Vector3& position, Ref<Camera> goCam, Ref<scenix::UICanvas> cv,
                          Ref<scenix::Transform> tT, const Vector2& offset) {
  if (!goCam || !tT) return {offset, 0};
  const Ref<UIRectangle> reference = UIRectangle::Of(tT->GetParent());
  if (!reference) return {offset, 0};
  const Ref<Camera> viewer = cv ? cv->GetCamera() : nullptr;
  const std::optional<Vector2> local =
      reference->ScreenToLocal(goCam->WorldToScreen(position), viewer);
  if (!local) return {offset, 0};
  UIRectangle::Of(tT)->SetAnchoredPosition(*local + offset);
  return {*local + offset, 0};
}

scenix::Rect Utility::RectTransform2ScreenSpace(Ref<Camera> camera,
                                                Ref<UIRectangle> rectTransform) {
  std::array<Vector3, 4> corners = rectTransform->GetWorldCorners();
  for (Vector3& corner : corners) corner = camera->WorldToScreen(corner);
  const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = corners;
  return {lowerLeft.x, lowerLeft.y, std::abs(lowerRight.x - lowerLeft.x),
          std::abs(upperLeft.y - lowerLeft.y)};
}

void Utility::ExecuteUIEvents(Ref<scenix::SceneObject> go, int32_t nType) {
  if (!go) return;
  const auto send = [&](auto method) {
    scenix::SendEvent(go, method, std::make_shared<scenix::PointerEvent>());
  };
  const bool isAny = nType == kAnyButton;
  if (isAny && HandlesClicks(*go))
    send(&scenix::ClickHandler::OnPointerClick);
  else if ((isAny || nType == kPressDown) && Has(*go, kPressButton))
    send(&scenix::DownHandler::OnPointerDown);
  else if (nType == kPressUp && Has(*go, kPressButton))
    send(&scenix::UpHandler::OnPointerUp);
  else if ((isAny || nType == kStateUp) && Has(*go, kStateButton))
    send(&scenix::UpHandler::OnPointerUp);
}

namespace {
const auto kInterface = scenix::Extend<Utility>()
                            .Method<&Utility::SyncW2UI>()
                            .Method<&Utility::RectTransform2ScreenSpace>()
                            .Method<&Utility::ExecuteUIEvents>();
}  // namespace

}  // namespace Druv::Script
