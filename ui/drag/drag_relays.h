#pragma once

#include "engine/scene/component.h"
#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"

// Components that hand drags on to the scripts and move nothing themselves.
namespace Druv::UI {

// With the pointer's place on the screen.
class Drag : public scenix::Component,
             public scenix::BeginDragHandler,
             public scenix::DragHandler,
             public scenix::EndDragHandler,
             public scenix::DropHandler {
 public:
  using Call = scenix::Delegate<void(scenix::Vector2 vtPos)>;

  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;
  void OnDrop(const scenix::PointerData& eventData) override;

  Call onBeginDrag;
  Call onDrag;
  Call onEndDrag;
  Call onDrop;
};

// With the whole event. A press counts as a step of a drag, and a release as its end.
class DragInforTransmit : public scenix::Component,
                          public scenix::BeginDragHandler,
                          public scenix::DragHandler,
                          public scenix::EndDragHandler,
                          public scenix::DownHandler,
                          public scenix::UpHandler {
 public:
  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;
  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;

  scenix::WidgetEvent<scenix::PointerData> m_OnBeginDrag = scenix::MakeEvent<scenix::PointerData>();
  scenix::WidgetEvent<scenix::PointerData> m_OnDrag = scenix::MakeEvent<scenix::PointerData>();
  scenix::WidgetEvent<scenix::PointerData> m_OnEndDrag = scenix::MakeEvent<scenix::PointerData>();
};

}  // namespace Druv::UI
