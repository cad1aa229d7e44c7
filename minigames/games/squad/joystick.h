#pragma once

#include <optional>

#include "engine/scene/transform.h"
#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"

namespace hxsquadsally {

// A stick on the screen, for one finger at a time.
class Joystick : public scenix::Component,
                 public scenix::DownHandler,
                 public scenix::DragHandler,
                 public scenix::UpHandler {
 public:
  enum class Direction { Both, Horizontal, Vertical };
  using Event = scenix::WidgetEvent<scenix::Vector2>;

  float maxRadius = 38;  // pixels
  Direction activatedAxis = Direction::Both;
  bool dynamic = true;  // it comes to where the finger is put
  bool showDirectionArrow = true;
  scenix::Ref<scenix::Transform> knob, backGround, arrow;  // the last may be absent

  // In every frame, with the knob's place as a share of the radius.
  Event OnValueChanged = scenix::MakeEvent<scenix::Vector2>();
  // With the place on the screen. Scripts and scenes know them as OnPointerDown and OnPointerUp.
  Event pressed = scenix::MakeEvent<scenix::Vector2>();
  Event released = scenix::MakeEvent<scenix::Vector2>();

  bool IsDraging() const;
  bool IsDynamic() const;
  void SetDynamic(bool isDynamic);
  void ConfigJoystick();  // one that isn't dynamic rests where it is now
  void RestJoystick();

  void OnPointerDown(const scenix::PointerData& event) override;
  void OnDrag(const scenix::PointerData& event) override;
  void OnPointerUp(const scenix::PointerData& event) override;

  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  void MoveUnder(const scenix::PointerEvent& press);

  std::optional<scenix::Vector3> backGroundOriginLocalPostion;
  scenix::Vector2 pointerDownPosition{0};
  std::optional<int> fingerId;
};

}  // namespace hxsquadsally
