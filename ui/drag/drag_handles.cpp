/*
 * Two handles that follow the pointer. DragOnScreen measures from its place at the start of the
 * drag, stays within a circle and goes back to its parent's origin at the end; m_PointerID ties it
 * to one finger. DragUIController notes where the pointer and the panel were at the press and puts
 * the panel at that place plus the pointer's way since; isEnter opens and closes its drag. Awake
 * and Start find the parents and rectangles that the handlers use, so they must run first.
 */
#include "ui/drag/drag_handles.h"

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

using namespace scenix;

namespace Druv::UI {

void DragOnScreen::Awake() {
  m_CanvasGroup = GetSceneObject()->GetComponent<UICanvasGroup>();
  parentToReturnTo = GetTransform()->GetParent();
  rectTransform = UIRectangle::Of(this);
  originalPos = GetTransform()->GetPosition();
  if (parentToReturnTo) parentImage = parentToReturnTo->GetSceneObject()->GetComponent<UIImage>();
  if (hideParentImage && parentImage) parentImage->SetEnabled(false);
  m_PointerID = kNoPointer;
}

void DragOnScreen::OnBeginDrag(const PointerData& eventData) {
  if (parentImage) parentImage->SetEnabled(true);
  m_PointerID = eventData->pointerId;
  // Taken anew at each start, since the handle's place in the world can have changed since Awake.
  // OnDrag measures from here.
  originalPos = GetTransform()->GetPosition();
  Raise(m_OnBeginDrag);
}

void DragOnScreen::OnDrag(const PointerData& eventData) {
  const PointerEvent& event = *eventData;
  // Steps of another finger are dropped, so two fingers can't pull the handle to and fro. A handle
  // without a parent doesn't move or report at all.
  if (!parentToReturnTo || event.pointerId != m_PointerID) return;
  const float width = Screen::GetSize().x;
  // The limit grows with the screen: a radius of 0.5 on a width of 1000 allows 500, so a finger
  // 800 to the right of originalPos leaves the handle at 500.
  GetTransform()->SetLocalPosition({ClampLength(event.position - originalPos, radius * width), 0});
  // The step is not clamped, so it is reported even when the handle rests at the edge. With
  // sensitive at 1, a delta of 20 on a width of 1000 gives 0.02.
  Raise(m_OnDrag, sensitive * event.delta / width);
}

void DragOnScreen::OnEndDrag(const PointerData&) {
  ReturnOrignalPos();
  Raise(m_OnEndDrag);
}

void DragOnScreen::OnPointerUp(const PointerData&) {}
void DragOnScreen::OnPointerExit(const PointerData&) {}

void DragOnScreen::OnDisable() {
  // Null works because OnEndDrag doesn't read its event; if it ever does, this call must change
  // too.
  OnEndDrag(nullptr);
}

void DragOnScreen::ReturnOrignalPos() {
  // Local zero, not originalPos: the offsets that OnDrag sets also count from the parent's origin.
  GetTransform()->SetLocalPosition(Vector3(0));
  m_PointerID = kNoPointer;
  if (hideParentImage && parentImage) parentImage->SetEnabled(false);
}

namespace {
const auto kDragOnScreen = Register<DragOnScreen, Component>()
                               .Field<&DragOnScreen::m_OnDrag>()
                               .Stored()
                               .Field<&DragOnScreen::m_OnDrag>("onDrag")
                               .Stored()
                               .Field<&DragOnScreen::m_OnBeginDrag>()
                               .Stored()
                               .Field<&DragOnScreen::m_OnBeginDrag>("onBeginDrag")
                               .Stored()
                               .Field<&DragOnScreen::m_OnEndDrag>()
                               .Stored()
                               .Field<&DragOnScreen::m_OnEndDrag>("onEndDrag")
                               .Stored()
                               .Field<&DragOnScreen::parentToReturnTo>()
                               .Field<&DragOnScreen::hideParentImage>()
                               .Field<&DragOnScreen::parentImage>()
                               .Field<&DragOnScreen::radius>()
                               .Field<&DragOnScreen::sensitive>()
                               .Field<&DragOnScreen::m_CanvasGroup>()
                               .Field<&DragOnScreen::m_PointerID>()
                               .Field<&DragOnScreen::rectTransform>()
                               .Method<&DragOnScreen::ReturnOrignalPos>()
                               .Method<&DragOnScreen::OnBeginDrag>()
                               .Method<&DragOnScreen::OnDrag>()
                               .Method<&DragOnScreen::OnEndDrag>()
                               .Method<&DragOnScreen::OnPointerUp>()
                               .Method<&DragOnScreen::OnPointerExit>();
}  // namespace

}  // namespace Druv::UI

namespace global {

void DragUIController::Start() {
  if (!targetObject) targetObject = UIRectangle::Of(this);
  parentRectTransform = targetObject->GetParent();
  targetRectTransform = targetObject;
}

void DragUIController::OnPointerDown(const PointerData& data) {
  Transform& panel = *targetRectTransform->GetTransform();
  if (data->currentRaycast.sceneObject == GetSceneObject()) {
    // The panel's place and the pointer's are both taken in the parent's space, so OnDrag can add
    // their difference directly.
    Panel_Local_Position = panel.GetLocalPosition();
    Local_Pointer_Position = PlaceInParent(*data).value_or(Vector2(0));
    isEnter = true;
  }
  panel.SetAsLastSibling();
}

void DragUIController::OnDrag(const PointerData& data) {
  if (!isEnter) return;
  if (const auto point = PlaceInParent(*data)) {
    // Counted from the press and not from the last step, so errors don't add up. With the panel at
    // (100, 50) and the pointer going from (10, 10) to (30, 5), the way is (20, -5) and the panel
    // lands at (120, 45).
    const Vector3 way(*point - Local_Pointer_Position, 0);
    targetRectTransform->GetTransform()->SetLocalPosition(Panel_Local_Position + way);
  }
}

void DragUIController::OnPointerUp(const PointerData&) {
  isEnter = false;
}

void DragUIController::OnDisable() {
  // Without this, a handle disabled in mid-drag would still take drag steps after it is enabled
  // again.
  isEnter = false;
}

std::optional<Vector2> DragUIController::PlaceInParent(const PointerEvent& event) const {
  // A panel at the root has no parent to measure in; with no place returned, OnDrag leaves it
  // where it is.
  if (!parentRectTransform) return std::nullopt;
  return parentRectTransform->ScreenToLocal(event.position, event.GetPressCamera());
}

namespace {
const auto kDragUIController = Register<DragUIController, Component>()
                                   .Field<&DragUIController::targetObject>()
                                   .Field<&DragUIController::parentRectTransform>()
                                   .NotStored()
                                   .Field<&DragUIController::targetRectTransform>()
                                   .NotStored()
                                   .Field<&DragUIController::isEnter>()
                                   .NotStored()
                                   .Method<&DragUIController::OnPointerDown>()
                                   .Method<&DragUIController::OnDrag>()
                                   .Method<&DragUIController::OnPointerUp>();
}  // namespace

}  // namespace global
