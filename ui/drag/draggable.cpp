/*
 * Carries an element through a drag: OnBeginDrag notes its parent and index and lifts it onto the
 * canvas, OnDrag moves it with the pointer, and OnEndDrag puts it into parentToReturnTo. A drop
 * changes that outcome, so OnDrop has to come before OnEndDrag: another element swaps at once and
 * empties parentToReturnTo, while a zone writes itself into it. curDraggable is shared by all
 * elements and blocks a second drag until it is cleared. Handlers may hide or destroy the element,
 * so flags are set before they run and checked again afterwards.
 */
#include "ui/drag/draggable.h"

#include "engine/base/guard.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

using namespace scenix;

namespace {

// It keeps its place in the world and its local scale.
void MoveUnder(Transform& element, const Ref<Transform>& parent, int siblingIndex) {
  // Keeping the world pose makes SetParent recompute the local scale: from a parent of scale 1 to
  // one of scale 2, a scale of 1 would become 0.5. Writing the old value back prevents that.
  const Vector3 scale = element.GetLocalScale();
  element.SetParent(parent, true);
  element.SetSiblingIndex(siblingIndex);
  element.SetLocalScale(scale);
}

void PutInto(Transform& element, const Ref<Transform>& parent, int siblingIndex) {
  MoveUnder(element, parent, siblingIndex);
  element.SetLocalPosition(Vector3(0));
}

Ref<UICanvas> CanvasAbove(const Component& element) {
  return UICanvas::Above(element.GetTransform()->GetParent());
}

}  // namespace

void Draggable::CancelDragging(const Ref<Draggable>& draggable) {
  if (!curDraggable || (draggable && draggable != curDraggable)) return;
  curDraggable->_CancelDragging();
  curDraggable = nullptr;
}

Ref<Draggable> Draggable::Of(const PointerData& eventData) {
  const Ref<SceneObject> dragged = eventData->pointerDrag;
  return dragged ? dragged->GetComponent<Draggable>() : nullptr;
}

bool Draggable::IsDragEnable() const {
  return m_bDragEnable;
}

bool Draggable::IsAcceptedBy(const Accept& accept) const {
  return accept && accept(getUserData ? getUserData() : UserData());
}

void Draggable::OnBeginDrag(const PointerData& eventData) {
  // Cleared first, so that a refusal or an error in getDragEnable leaves OnDrag, OnDrop and
  // OnEndDrag without effect for this gesture.
  m_bDragEnable = false;
  if ((getDragEnable && !getDragEnable()) || curDraggable) return;
  // Set before the handler runs, because hiding the element there clears it again through
  // OnDisable.
  m_bDragEnable = true;
  Notify(onBeginDrag);
  if (!m_bDragEnable) return;  // the handler has hidden it
  CancelDragging(nullptr);
  curDraggable = this;
  AfterBeginDrag(eventData);
}

void Draggable::OnDrag(const PointerData& eventData) {
  if (m_bDragEnable) AfterDrag(eventData);
}

void Draggable::OnDrop(const PointerData& eventData) {
  const Ref<Draggable> dragged = Of(eventData);
  // An element whose slot has ended can't swap, as it has no place to offer in return.
  if (!dragged || !dragged->IsDragEnable() || dragged->HasLostItsPlace()) return;
  if (dragged->IsAcceptedBy(onAccept)) {
    AfterDrop(dragged, eventData);
  }
}

void Draggable::OnEndDrag(const PointerData& eventData) {
  if (!m_bDragEnable) return;
  Notify(onEndDrag);
  if (IsAlive()) AfterEndDrag(eventData);
}

void Draggable::AfterBeginDrag(const PointerData&) {
  Transform& element = *GetTransform();
  // Parent and index must be read before MoveUnder changes both.
  parentToReturnTo = element.GetParent();
  SetHittable(false);  // so that the drop finds what lies beneath
  siblingIndex = element.GetSiblingIndex();
  if (const Ref<UICanvas> canvas = CanvasAbove(*this)) {
    MoveUnder(element, canvas->GetTransform(), INT32_MAX);
  }
}

void Draggable::AfterDrag(const PointerData& eventData) {
  const Ref<UICanvas> canvas = CanvasAbove(*this);
  if (!canvas) return;
  Vector2 point = eventData->position;
  if (const Ref<Camera> camera = canvas->GetCamera()) point = camera->ScreenToWorld({point, 0});
  GetTransform()->SetPosition({point, 0});
}

void Draggable::AfterEndDrag(const PointerData&) {
  _CancelDragging();
  if (curDraggable.Get() == this) curDraggable = nullptr;
}

void Draggable::AfterDrop(const Ref<Draggable>& dropObj, const PointerData&) {
  Transform &element = *GetTransform(), &dropped = *dropObj->GetTransform();
  // One that drags a copy of itself has never left its place.
  const Ref<Transform> left = std::exchange(dropObj->parentToReturnTo, nullptr);
  // A lifted element offers the slot it came from. Having emptied parentToReturnTo keeps the
  // following OnEndDrag from pulling the element back. When the card of slot 0 is dropped on that
  // of slot 200, left is slot 0: the dropped card goes into 200 and the other one into 0.
  const Ref<Transform> vacated = left ? left : dropped.GetParent();
  const int vacatedIndex = left ? dropObj->siblingIndex : dropped.GetSiblingIndex();
  PutInto(dropped, element.GetParent(), element.GetSiblingIndex());
  PutInto(element, vacated, vacatedIndex);
}

// An id of 0 means that no place was noted; a nonzero id on a reference that tests false belongs
// to a place that has ended.
bool Draggable::HasLostItsPlace() const {
  return parentToReturnTo.GetInstanceId() != 0 && !parentToReturnTo;
}

void Draggable::_CancelDragging() {
  if (HasLostItsPlace()) Destroy(GetSceneObject());
  // After the exchange a second call finds no parent and moves nothing. A place that has ended
  // tests false, so the destroyed element isn't put anywhere either.
  if (const Ref<Transform> parent = std::exchange(parentToReturnTo, nullptr)) {
    PutInto(*GetTransform(), parent, siblingIndex);
  }
  SetHittable(true);
}

void Draggable::Awake() {
  m_CanvasGroup = GetSceneObject()->GetComponent<UICanvasGroup>();
}

// Clearing the flag makes OnDrag and OnEndDrag ignore the rest of the gesture; curDraggable is
// emptied only if this is the dragged one.
void Draggable::OnDisable() {
  m_bDragEnable = false;
  CancelDragging(this);
}

void Draggable::OnDestroy() {
  onAccept = nullptr;
  onBeginDrag = onEndDrag = nullptr;
  getDragEnable = nullptr;
  getUserData = nullptr;
}

void Draggable::SetHittable(bool hittable) {
  if (m_CanvasGroup)
    m_CanvasGroup->blocksRaycasts = hittable;
  else if (const auto graphic = GetSceneObject()->GetComponent<UIGraphic>())
    graphic->raycastTarget = hittable;
}

// The element stays in its slot and parentToReturnTo isn't set here, which is how AfterDrop on the
// target comes to use its current parent.
void DraggableImage::AfterBeginDrag(const PointerData&) {
  if (m_goReplace) return;
  m_goReplace = SceneObject::Create(GetName() + "_drag_replace");
  const auto copy = m_goReplace->AddComponent<UIImage>();
  if (const auto image = GetSceneObject()->GetComponent<UIImage>()) {
    copy->SetSprite(image->GetSprite());
    copy->SetPreserveAspect(true);
  }
  if (const Ref<UICanvas> canvas = CanvasAbove(*this)) {
    m_goReplace->GetTransform()->SetParent(canvas->GetTransform(), false);
  }
  // Otherwise the copy under the pointer would catch the drop.
  m_goReplace->AddComponent<UICanvasGroup>()->blocksRaycasts = false;
}

void DraggableImage::AfterDrag(const PointerData& eventData) {
  if (m_goReplace) m_goReplace->GetTransform()->SetPosition({eventData->position, 0});
}

void DraggableImage::AfterEndDrag(const PointerData&) {
  Destroy(std::exchange(m_goReplace, nullptr));
  GetSceneObject()->SetActive(true);
  if (curDraggable.Get() == this) curDraggable = nullptr;
}

// As a target it may accept a drop, but nothing swaps; when it is the one dragged, the target's
// AfterDrop does the work.
void DraggableImage::AfterDrop(const Ref<Draggable>&, const PointerData&) {}

void DraggableImage::OnDisable() {
  Draggable::OnDisable();
  Destroy(std::exchange(m_goReplace, nullptr));
}

void DraggableImage::OnDestroy() {
  Draggable::OnDestroy();
  Destroy(m_goReplace);
}

void DropZone::OnDrop(const PointerData& eventData) {
  const Ref<Draggable> dragged = Draggable::Of(eventData);
  if (!dragged) return;
  // Read before the handler runs, since hiding the card there empties parentToReturnTo. The
  // handler may also destroy the card, hence the second test of it below.
  const bool isLifted = bool(dragged->parentToReturnTo);
  if (!dragged->IsAcceptedBy(onAccept) || !dragged) return;
  // Only the destination changes here; for a drag still going on, OnEndDrag makes the move. This
  // also gives a new place to a card whose own slot has ended.
  dragged->parentToReturnTo = GetTransform();
  dragged->siblingIndex = 0;
  // Hidden by the handler, its drag is over already.
  if (isLifted && !dragged->IsDragEnable()) dragged->_CancelDragging();
}

void DropZone::OnPointerEnter(const PointerData&) {}
void DropZone::OnPointerExit(const PointerData&) {}

void DropZone::OnDestroy() {
  onAccept = nullptr;
}

namespace {
// NotStored marks the state of a running drag and the group that Awake looks up.
const auto kDraggable = Register<Draggable, Component>()
                            .Field<&Draggable::curDraggable>()
                            .Field<&Draggable::onAccept>()
                            .Field<&Draggable::onBeginDrag>()
                            .Field<&Draggable::onEndDrag>()
                            .Field<&Draggable::getDragEnable>()
                            .Field<&Draggable::getUserData>()
                            .Field<&Draggable::parentToReturnTo>()
                            .NotStored()
                            .Field<&Draggable::siblingIndex>()
                            .NotStored()
                            .Field<&Draggable::m_bDragEnable>()
                            .NotStored()
                            .Field<&Draggable::m_CanvasGroup>()
                            .NotStored()
                            .Method<&Draggable::CancelDragging>()
                            .Method<&Draggable::IsDragEnable>()
                            .Method<&Draggable::OnBeginDrag>()
                            .Method<&Draggable::OnDrag>()
                            .Method<&Draggable::OnDrop>()
                            .Method<&Draggable::OnEndDrag>()
                            .Method<&Draggable::AfterBeginDrag>()
                            .Method<&Draggable::AfterDrag>()
                            .Method<&Draggable::AfterEndDrag>()
                            .Method<&Draggable::AfterDrop>()
                            .Method<&Draggable::_CancelDragging>();
const auto kDraggableImage = Register<DraggableImage, Draggable>()
                                 .Field<&DraggableImage::m_goReplace>()
                                 .NotStored()
                                 .Method<&DraggableImage::AfterBeginDrag>()
                                 .Method<&DraggableImage::AfterDrag>()
                                 .Method<&DraggableImage::AfterEndDrag>()
                                 .Method<&DraggableImage::AfterDrop>();
const auto kDropZone = Register<DropZone, Component>()
                           .Field<&DropZone::onAccept>()
                           .Method<&DropZone::OnDrop>()
                           .Method<&DropZone::OnPointerEnter>()
                           .Method<&DropZone::OnPointerExit>();
}  // namespace

}  // namespace Druv::UI
