#pragma once

#include "engine/ui/events/event_system.h"
#include "engine/ui/events/send.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/graphics/graphic.h"

// Small components that notice a press or a click.
namespace Druv::UI {

// Reports a press that begins outside of the user interface, with its place on the screen.
class ClickedOnScreen : public scenix::Component {
 public:
  void Update() override;

  scenix::WidgetEvent<scenix::Vector2> onClick = scenix::MakeEvent<scenix::Vector2>();
};

// An invisible graphic that reports clicks on its rectangle, in its own coordinates.
class ClickedOnUI : public scenix::UIGraphic,
                    public scenix::ClickHandler,
                    public scenix::RaycastFilter {
 public:
  void OnPopulateMesh(const scenix::SharedMesh& vh) override;
  bool IsRaycastLocationValid(const scenix::Vector2& sp,
                              const scenix::Ref<scenix::Camera>& eventCamera) override;
  void OnPointerClick(const scenix::PointerData& eventData) override;

  scenix::Delegate<void(scenix::Vector2 mousePos)> onMouseClick;
};

// Deactivates its object as soon as the screen is touched.
class AnyTouch : public scenix::Component {
 public:
  void Update() override;
};

// Hands a click on to all other objects under the pointer, front to back.
class UIEventPass : public scenix::Component, public scenix::ClickHandler {
 public:
  void OnPointerClick(const scenix::PointerData& eventData) override;

  // The same for any kind of event, which `function` tells to an object. A pass that it sets off
  // itself does nothing.
  using Send =
      scenix::Delegate<void(scenix::Ref<scenix::SceneObject> to, scenix::PointerData data)>;
  void PassEvent(const scenix::PointerData& data, const Send& function);

  bool hasPassedEvent = false;  // a pass is under way
};

}  // namespace Druv::UI
