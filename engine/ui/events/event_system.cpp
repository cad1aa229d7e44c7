/*
 * Turns a frame's touches, wheel and submit key into calls of pointer handlers. Update works only
 * in the current system and hands each touch to Follow, which aims the finger's record at the
 * front-most hit, tells exits and enters, and then presses, drags or releases by the touch's
 * phase. Press stores in that record who takes the press, click and drag, and the later steps rely
 * on it. Handlers may change the selection or switch the system off midway, so state is swapped
 * out before such calls.
 */
#include "engine/ui/events/event_system.h"

#include <algorithm>
#include <utility>

#include "engine/device/input.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/events/raycaster.h"
#include "engine/ui/events/send.h"

namespace scenix {

namespace {

constexpr int kRank = -500;

// In the order of enabling. The front one is current, and when it is disabled the next takes over.
std::vector<Ref<UIEventSystem>> systems;

PointerData EventAt(const Vector2& point) {
  auto event = std::make_shared<PointerEvent>();
  event->position = point;
  return event;
}

template <class List, class T>
bool Contains(const List& list, const T& item) {
  return std::find(list.begin(), list.end(), item) != list.end();
}

}  // namespace

Ref<UIEventSystem> UIEventSystem::GetCurrent() {
  return systems.empty() ? nullptr : systems.front();
}

// Fingers are listed by their own ids, so the default -1 is first replaced by the finger that
// Input follows.
bool UIEventSystem::IsPointerOverUI(int pointerId) {
  const Ref<UIEventSystem> system = GetCurrent();
  if (pointerId == PointerEvent::kDefaultPointer) pointerId = Input::GetPointerFinger();
  return system && Contains(system->fingersOverUI_, pointerId);
}

std::vector<RaycastResult> UIEventSystem::RaycastAt(const Vector2& point) {
  std::vector<RaycastResult> hits;
  UIRaycaster::RaycastAll(EventAt(point), hits);
  return hits;
}

// The new object is stored before the old one hears of it, so GetSelected gives the new one inside
// OnDeselect. Null clears the selection.
void UIEventSystem::SetSelected(const Ref<SceneObject>& object) {
  if (object == selected_) return;
  const PointerData event = EventAt({});
  SendEvent(std::exchange(selected_, object), &DeselectHandler::OnDeselect, event);
  SendEvent(selected_, &SelectHandler::OnSelect, event);
}

void UIEventSystem::OnEnable() {
  systems.emplace_back(this);
}

void UIEventSystem::OnDisable() {
  std::erase(systems, Ref<UIEventSystem>(this));
  fingersOverUI_.clear();
  // The map is emptied first, so handlers called from Release can't disturb the loop.
  for (const auto& [id, finger] : std::exchange(fingers_, {})) {
    finger->event->currentRaycast = {};  // neither click nor drop
    Release(*finger);
  }
}

void UIEventSystem::Update() {
  if (GetCurrent().Get() != this) return;
  if (selected_) {
    const PointerData event = EventAt({});
    SendEvent(selected_, &UpdateSelectedHandler::OnUpdateSelected, event);
    if (Input::WasKeyPressed(kSubmitKey)) SendEvent(selected_, &SubmitHandler::OnSubmit, event);
  }
  // Built anew each frame. A finger that lifts still has its Ended touch here, so it counts until
  // the next Update.
  fingersOverUI_.clear();
  for (const Touch& touch : Input::GetTouches()) {
    if (IsActiveAndEnabled()) Follow(touch);
  }
  if (IsActiveAndEnabled() && Input::GetWheelDelta() != Vector2(0)) Scroll();
}

void UIEventSystem::Follow(const Touch& touch) {
  SharedRef<Finger>& known = fingers_[touch.finger];
  if (known == nullptr) known = std::make_shared<Finger>();
  const SharedRef<Finger> finger = known;  // a handler may switch the system off
  PointerEvent& event = *finger->event;
  event.pointerId = touch.finger;
  event.position = touch.position;
  event.delta = touch.delta;
  Aim(finger->event);
  if (event.currentRaycast.sceneObject) fingersOverUI_.push_back(touch.finger);

  Hover(*finger, event.currentRaycast.sceneObject);
  if (touch.phase == TouchPhase::Began) {
    Press(*finger);
  } else if (touch.phase == TouchPhase::Moved) {
    Drag(*finger);
  } else if (touch.phase == TouchPhase::Ended) {
    // Leaves the map before Release, so a handler that switches the system off doesn't make
    // OnDisable release this finger again.
    fingers_.erase(touch.finger);
    Release(*finger);
  }
}

void UIEventSystem::Aim(const PointerData& event) {
  UIRaycaster::RaycastAll(event, hits_);
  event->currentRaycast = hits_.empty() ? RaycastResult() : hits_.front();
}

void UIEventSystem::Press(Finger& finger) {
  PointerEvent& event = *finger.event;
  const Ref<SceneObject> under = event.currentRaycast.sceneObject;
  event.pressPosition = event.position;
  event.pressRaycast = event.currentRaycast;
  // Keeps the selection only when the press leads to the selected object. This step clears but
  // never selects.
  if (FindHandler<SelectHandler>(under) != selected_) SetSelected(nullptr);

  finger.clickTarget = FindHandler<ClickHandler>(under);
  const Ref<SceneObject> downTarget = FindHandler<DownHandler>(under);
  // Without a DownHandler the click's target holds the press, so it still gets the up and counts
  // in a series.
  event.pointerPress = downTarget ? downTarget : finger.clickTarget;
  event.pointerDrag = FindHandler<DragHandler>(under);

  // Measured from press to press on one object: presses at 0, 0.2 and 0.6 seconds count 1, 2 and
  // 1. A press that no object takes can't continue a series.
  const bool isSeries = event.pointerPress && event.pointerPress == lastPressed_ &&
                        Time::UnscaledNow() - lastPressTime_ < kDoubleClickSeconds;
  event.clickCount = lastClickCount_ = isSeries ? lastClickCount_ + 1 : 1;
  lastPressed_ = event.pointerPress;
  lastPressTime_ = Time::UnscaledNow();

  SendEvent(downTarget, &DownHandler::OnPointerDown, finger.event);
  SendEvent(event.pointerDrag, &PotentialDragHandler::OnPotentialDrag, finger.event);
}

void UIEventSystem::Drag(Finger& finger) {
  PointerEvent& event = *finger.event;
  if (!event.pointerDrag) return;
  if (!event.dragging) {
    // With the threshold of 10, a move of 5 pixels from the press is ignored and one of exactly 10
    // starts the drag.
    if (glm::distance(event.position, event.pressPosition) < dragThreshold) return;
    SendEvent(event.pointerDrag, &BeginDragHandler::OnBeginDrag, finger.event);
    event.dragging = true;
    // A button in a list is let go when the list begins to move.
    if (event.pointerPress != event.pointerDrag) {
      finger.clickTarget = nullptr;
      // Clearing pointerPress here keeps Release from sending a second up.
      SendEvent(std::exchange(event.pointerPress, nullptr), &UpHandler::OnPointerUp, finger.event);
    }
  }
  SendEvent(event.pointerDrag, &DragHandler::OnDrag, finger.event);
}

void UIEventSystem::Release(Finger& finger) {
  PointerEvent& event = *finger.event;
  const Ref<SceneObject> under = event.currentRaycast.sceneObject;
  SendEvent(event.pointerPress, &UpHandler::OnPointerUp, finger.event);
  if (finger.clickTarget == FindHandler<ClickHandler>(under)) {
    SendEvent(finger.clickTarget, &ClickHandler::OnPointerClick, finger.event);
  }
  if (event.dragging) {
    SendEvent(FindHandler<DropHandler>(under), &DropHandler::OnDrop, finger.event);
    SendEvent(event.pointerDrag, &EndDragHandler::OnEndDrag, finger.event);
  }
  event.dragging = false;
  event.pointerPress = event.pointerDrag = nullptr;
  Hover(finger, nullptr);
}

// Only the differences between the two chains are told. Going from button A to its neighbour B in
// panel P sends exit to A and enter to B, while P hears nothing.
void UIEventSystem::Hover(Finger& finger, const Ref<SceneObject>& under) {
  std::vector<Ref<SceneObject>> now;
  for (Ref<SceneObject> object = under; object; object = object->GetParent()) now.push_back(object);
  const std::vector<Ref<SceneObject>> before = std::exchange(finger.entered, now);
  for (const Ref<SceneObject>& object : before) {
    if (!Contains(now, object)) SendEvent(object, &ExitHandler::OnPointerExit, finger.event);
  }
  for (const Ref<SceneObject>& object : now) {
    if (!Contains(before, object)) SendEvent(object, &EnterHandler::OnPointerEnter, finger.event);
  }
}

// Uses a record of its own, so the wheel leaves the fingers' records and hovers alone.
void UIEventSystem::Scroll() {
  const PointerData event = EventAt(Input::GetPointerPosition());
  event->scrollDelta = Input::GetWheelDelta();
  Aim(event);
  SendEvent(FindHandler<ScrollHandler>(event->currentRaycast.sceneObject), &ScrollHandler::OnScroll,
            event);
}

namespace {
const auto kSystem =
    Register<UIEventSystem, Component>()
        .Rank(kRank)
        .Property<&UIEventSystem::GetCurrent>("current")
        .Property<&UIEventSystem::GetSelected, &UIEventSystem::SetSelected>("selected")
        .Field<&UIEventSystem::dragThreshold>()
        .Method<&UIEventSystem::IsPointerOverUI>(PointerEvent::kDefaultPointer)
        .Method<&UIEventSystem::RaycastAt>();
}  // namespace

}  // namespace scenix
