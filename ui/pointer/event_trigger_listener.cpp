/*
 * Turns the event system's pointer callbacks into events that scripts can subscribe to, each
 * raised with the listener's own object. A press stores its position and a release stores another;
 * the release then raises onUp and after it either one swipe or onClick, so that one gesture is
 * never both. Besides the handlers, those two positions are the whole state kept between
 * callbacks. The registration at the end makes the events and methods reachable by name.
 */
#include "ui/pointer/event_trigger_listener.h"

#include <cmath>

#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

Ref<EventTriggerListener> EventTriggerListener::Get(const Ref<SceneObject>& go) {
  const auto present = go->GetComponent<EventTriggerListener>();
  return present ? present : go->AddComponent<EventTriggerListener>();
}

// The way must be more than 50 pixels sideways and longer sideways than up or down; equal values
// are no swipe. From (100, 200) to (160, 210) it is (60, 10), which raises onSwipeRight, while
// (150, 200) gives exactly 50 and returns false. The positions are kept, so a second call raises
// the same swipe again.
bool EventTriggerListener::DetectSwipe() {
  const Vector2 way = endTouchPosition - startTouchPosition;
  if (std::abs(way.x) <= swipeThreshold || std::abs(way.x) <= std::abs(way.y)) return false;
  (way.x > 0 ? onSwipeRight : onSwipeLeft).RaiseToCaller(GetSceneObject(), nullptr);
  return true;
}

void EventTriggerListener::OnClear() {
  // An event missing from this list would keep its handlers after a clear, so a new VoidDelegate
  // field has to be added here too.
  for (VoidDelegate* handlers : {&onClick, &onDown, &onEnter, &onExit, &onUp, &onSelect,
                                 &onUpdateSelect, &onSwipeLeft, &onSwipeRight}) {
    handlers->Clear();
  }
}

void EventTriggerListener::OnPointerEnter(const PointerData& eventData) {
  onEnter.RaiseToCaller(GetSceneObject(), eventData);
}

void EventTriggerListener::OnPointerExit(const PointerData& eventData) {
  onExit.RaiseToCaller(GetSceneObject(), eventData);
}

void EventTriggerListener::OnPointerDown(const PointerData& eventData) {
  // Stored before the handlers run: if one of them throws, the next release is still measured from
  // this press and not from an older one.
  startTouchPosition = eventData->position;
  onDown.RaiseToCaller(GetSceneObject(), eventData);
}

void EventTriggerListener::OnPointerUp(const PointerData& eventData) {
  endTouchPosition = eventData->position;
  onUp.RaiseToCaller(GetSceneObject(), eventData);
  // Comes after onUp, so a handler of onUp that throws prevents both the swipe and the click.
  if (!DetectSwipe()) onClick.RaiseToCaller(GetSceneObject(), eventData);
}

// Being a handler keeps the click from the objects above.
void EventTriggerListener::OnPointerClick(const PointerData&) {}

void EventTriggerListener::OnUpdateSelected(const PointerData& eventData) {
  onUpdateSelect.RaiseToCaller(GetSceneObject(), eventData);
}

void EventTriggerListener::OnSelect(const PointerData& eventData) {
  onSelect.RaiseToCaller(GetSceneObject(), eventData);
}

namespace {
const auto kEventTriggerListener = Register<EventTriggerListener, Component>()
                                       .Field<&EventTriggerListener::onClick>()
                                       .Field<&EventTriggerListener::onDown>()
                                       .Field<&EventTriggerListener::onEnter>()
                                       .Field<&EventTriggerListener::onExit>()
                                       .Field<&EventTriggerListener::onUp>()
                                       .Field<&EventTriggerListener::onSelect>()
                                       .Field<&EventTriggerListener::onUpdateSelect>()
                                       .Field<&EventTriggerListener::onSwipeLeft>()
                                       .Field<&EventTriggerListener::onSwipeRight>()
                                       .Method<&EventTriggerListener::Get>()
                                       .Method<&EventTriggerListener::DetectSwipe>()
                                       .Method<&EventTriggerListener::OnClear>()
                                       .Method<&EventTriggerListener::OnPointerEnter>()
                                       .Method<&EventTriggerListener::OnPointerExit>()
                                       .Method<&EventTriggerListener::OnPointerDown>()
                                       .Method<&EventTriggerListener::OnPointerUp>()
                                       .Method<&EventTriggerListener::OnPointerClick>()
                                       .Method<&EventTriggerListener::OnUpdateSelected>()
                                       .Method<&EventTriggerListener::OnSelect>();
}  // namespace

}  // namespace Druv::UI
