#pragma once

#include "engine/base/event.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/events/pointer_event.h"

namespace Druv::UI {

// What scripts put on an object to hear what the pointer does to it. A click is any release that
// was no swipe, wherever the pointer is by then. A failing handler reaches the caller.
class EventTriggerListener : public scenix::Component,
                             public scenix::EnterHandler,
                             public scenix::ExitHandler,
                             public scenix::DownHandler,
                             public scenix::UpHandler,
                             public scenix::ClickHandler,
                             public scenix::UpdateSelectedHandler,
                             public scenix::SelectHandler {
 public:
  // Handlers get the listener's object and the event; a swipe has none.
  using VoidDelegate = scenix::Event<scenix::Ref<scenix::SceneObject>, scenix::PointerData>;

  // Adds one when the object has none.
  static scenix::Ref<EventTriggerListener> Get(const scenix::Ref<scenix::SceneObject>& go);

  // Judges the last press and release, and raises the swipe when they were one.
  bool DetectSwipe();
  void OnClear();  // takes all handlers away

  void OnPointerEnter(const scenix::PointerData& eventData) override;
  void OnPointerExit(const scenix::PointerData& eventData) override;
  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnPointerClick(const scenix::PointerData& eventData) override;
  void OnUpdateSelected(const scenix::PointerData& eventData) override;
  void OnSelect(const scenix::PointerData& eventData) override;

  VoidDelegate onClick;
  VoidDelegate onDown;
  VoidDelegate onEnter;
  VoidDelegate onExit;
  VoidDelegate onUp;
  VoidDelegate onSelect;
  VoidDelegate onUpdateSelect;
  VoidDelegate onSwipeLeft;
  VoidDelegate onSwipeRight;

 private:
  static constexpr float swipeThreshold = 50;  // pixels

  scenix::Vector2 startTouchPosition{0};
  scenix::Vector2 endTouchPosition{0};
};

}  // namespace Druv::UI
