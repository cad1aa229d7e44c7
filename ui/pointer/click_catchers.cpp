#include "ui/pointer/click_catchers.h"

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void ClickedOnScreen::Update() {
  if (Input::WasPointerPressed() && !UIEventSystem::IsPointerOverUI()) {
    Raise(onClick, Input::GetPointerPosition());
  }
}

void ClickedOnUI::OnPopulateMesh(const SharedMesh& vh) {
  Given(vh).Clear();
}

bool ClickedOnUI::IsRaycastLocationValid(const Vector2& sp, const Ref<Camera>& eventCamera) {
  return GetRectangle()->ScreenToLocal(sp, eventCamera).has_value();
}

void ClickedOnUI::OnPointerClick(const PointerData& eventData) {
  const PointerEvent& event = Given(eventData);
  const auto point = GetRectangle()->ScreenToLocal(event.position, event.GetPressCamera());
  if (point && onMouseClick) onMouseClick(*point);
}

void AnyTouch::Update() {
  if (!Input::GetTouches().empty()) GetSceneObject()->SetActive(false);
}

void UIEventPass::OnPointerClick(const PointerData& eventData) {
  PassEvent(eventData, &ClickHandler::OnPointerClick);
}

namespace {
const auto kClickedOnScreen =
    Register<ClickedOnScreen, Component>().Field<&ClickedOnScreen::onClick>().Stored();
const auto kClickedOnUI = Register<ClickedOnUI, UIGraphic>()
                              .Field<&ClickedOnUI::onMouseClick>()
                              .Method<&ClickedOnUI::IsRaycastLocationValid>()
                              .Method<&ClickedOnUI::OnPointerClick>();
const auto kAnyTouch = Register<AnyTouch, Component>();
const auto kUIEventPass = Register<UIEventPass, Component>()
                              .Field<&UIEventPass::hasPassedEvent>()
                              .NotStored()
                              .Method<&UIEventPass::OnPointerClick>();
}  // namespace

}  // namespace Druv::UI
