/*
 * Turns pointer input into events or delegates, or passes it on. Two components poll the input
 * each frame, while the other two are called by the event system. The pass-on repeats the raycast
 * at the click's position, because the event itself names just the object that was hit.
 */
#include "ui/pointer/click_catchers.h"

#include "engine/base/guard.h"
#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/events/send.h"

namespace Druv::UI {

using namespace scenix;

void ClickedOnScreen::Update() {
  if (Input::WasPointerPressed() && !UIEventSystem::IsPointerOverUI()) {
    Raise(onClick, Input::GetPointerPosition());
  }
}

void ClickedOnUI::OnPopulateMesh(const SharedMesh& vh) {
  // With an empty mesh nothing is drawn, but it remains a graphic that can be hit.
  vh->Clear();
}

bool ClickedOnUI::IsRaycastLocationValid(const Vector2& sp, const Ref<Camera>& eventCamera) {
  // A position that has no counterpart in the rectangle's coordinates isn't a hit. OnPointerClick
  // does the same conversion and stays silent in that case.
  return GetRectangle()->ScreenToLocal(sp, eventCamera).has_value();
}

void ClickedOnUI::OnPointerClick(const PointerData& eventData) {
  const PointerEvent& event = *eventData;
  const auto point = GetRectangle()->ScreenToLocal(event.position, event.GetPressCamera());
  if (point && onMouseClick) onMouseClick(*point);
}

void AnyTouch::Update() {
  if (!Input::GetTouches().empty()) GetSceneObject()->SetActive(false);
}

void UIEventPass::OnPointerClick(const PointerData& eventData) {
  PassEvent(eventData, [](Ref<SceneObject> to, PointerData data) {
    SendEvent(to, &ClickHandler::OnPointerClick, data);
  });
}

void UIEventPass::PassEvent(const PointerData& data, const Send& function) {
  if (hasPassedEvent || !function) return;
  // The raycast comes before the flag is set, so an exception from it can't leave the flag set and
  // block later passes.
  const auto hits = UIEventSystem::RaycastAt(data->position);
  hasPassedEvent = true;
  for (const RaycastResult& hit : hits) {
    // The object that was hit has had the event already. With A hit in front of B and C, the
    // function is called for B and then C.
    if (hit.sceneObject == data->currentRaycast.sceneObject) continue;
    Guard([&] { function(hit.sceneObject, data); }, this);
  }
  hasPassedEvent = false;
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
                              .Method<&UIEventPass::OnPointerClick>()
                              .Method<&UIEventPass::PassEvent>();
}  // namespace

}  // namespace Druv::UI
