#pragma once

#include "engine/math/math.h"
#include "engine/scene/component.h"
#include "engine/ui/events/ui_event.h"

// Components that look at the device in each frame, beside the event system.
namespace Druv::UI {

// Keeps the gyroscope on while it is enabled, and reports the radians turned in the last frame.
class GyroscopeInput : public scenix::Component {
 public:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

  bool m_IsEnable = false;
  scenix::Delegate<void(float x, float y, float z)> onGetGyroscopeInput;
};

// Holds a function for the scripts, which also call it.
class InputHandler : public scenix::Component {
 public:
  scenix::Delegate<void()> onHandler;
};

// Follows one finger that began on the free, right-hand part of the screen, and reports its steps
// in widths of the screen.
class SwipeOnScreen : public scenix::Component {
 public:
  static constexpr int DefaultFingerId = -1;

  void MobileInput();
  // False when the finger that it follows is not among the touches.
  bool ProcessFingers();
  // The same for a mouse; for whoever calls it.
  void DeskopInput();

  void Update() override;

  scenix::WidgetEvent<scenix::Vector2> onMove = scenix::MakeEvent<scenix::Vector2>();
  scenix::WidgetEvent<scenix::Vector2> onMoveEnd = scenix::MakeEvent<scenix::Vector2>();  // (0, 0)
  float sensitive = 10;
  float rangeForbidden = 0.3f;  // the share of the screen, from the left, where no swipe begins
  int m_FingerId = DefaultFingerId;
  bool m_CanMove = false;
};

// Reports turns of the mouse wheel, with the pointer's place in its rectangle.
class Zoomer : public scenix::Component {
 public:
  void Update() override;

  scenix::Delegate<void(scenix::Vector2 center, double delta)> onZoom;
};

}  // namespace Druv::UI
