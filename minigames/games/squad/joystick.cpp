/*
 * Turns one finger's drag into a direction that is reported in every frame. A press claims the
 * finger, a drag places the knob, and Update reads the value back from the knob's local position,
 * so moving the knob is all it takes to change what is reported. Letting go or disabling the stick
 * puts everything back to rest.
 */
#include "minigames/games/squad/joystick.h"

#include <utility>

#include "engine/draw/camera.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace hxsquadsally {

using namespace scenix;

bool Joystick::IsDraging() const {
  return fingerId.has_value();
}

bool Joystick::IsDynamic() const {
  return dynamic;
}

void Joystick::SetDynamic(bool isDynamic) {
  // Only a real change counts; setting the same value again must not take a new resting place.
  if (std::exchange(dynamic, isDynamic) != isDynamic) ConfigJoystick();
}

void Joystick::ConfigJoystick() {
  if (!dynamic) backGroundOriginLocalPostion = backGround->GetLocalPosition();
}

void Joystick::RestJoystick() {
  fingerId.reset();
  // OnDisable can come before Start, when no resting place is known yet; the background then stays
  // where it is.
  if (backGround && backGroundOriginLocalPostion) {
    backGround->SetLocalPosition(*backGroundOriginLocalPostion);
  }
  if (knob) knob->SetLocalPosition(Vector3(0));
  if (arrow) arrow->GetSceneObject()->SetActive(false);
}

void Joystick::OnPointerDown(const PointerData& event) {
  const PointerEvent& press = *event;
  // The first finger keeps the stick until it rests; other presses in the meantime are ignored.
  if (IsDraging() || press.pointerId < PointerEvent::kDefaultPointer) return;
  fingerId = press.pointerId;
  pointerDownPosition = press.position;
  if (dynamic) MoveUnder(press);
  Raise(pressed, press.position);
}

void Joystick::MoveUnder(const PointerEvent& press) {
  const Ref<Camera> camera = press.GetPressCamera();
  const Vector3 position = backGround->GetPosition();
  // With a camera, the background keeps its depth and only shifts across the view. Without one,
  // screen pixels serve directly as world x and y.
  backGround->SetPosition(
      camera ? camera->ScreenToWorld({press.position, camera->WorldToScreen(position).z})
             : Vector3(press.position, position.z));
}

void Joystick::OnDrag(const PointerData& event) {
  // An empty fingerId differs from every id, so a drag without an accepted press ends here.
  if (fingerId != event->pointerId) return;
  const Vector2 way = event->position - pointerDownPosition;
  // A way of (30, 40) is 50 long; with a radius of 38 it becomes (22.8, 30.4). The axis is dropped
  // after the cut, so Horizontal leaves (22.8, 0), not the full 30.
  Vector2 offset = Normalized(way) * std::min(glm::length(way), maxRadius);
  if (activatedAxis == Direction::Horizontal) offset.y = 0;
  if (activatedAxis == Direction::Vertical) offset.x = 0;
  knob->SetLocalPosition({offset, 0});
  if (!showDirectionArrow || !arrow) return;
  arrow->GetSceneObject()->SetActive(true);
  // Measured from the right, so the arrow's picture has to point right when it isn't turned.
  arrow->SetLocalEulerAngles({0, 0, SignedAngle(Vector2(1, 0), offset)});
}

void Joystick::OnPointerUp(const PointerData& event) {
  if (fingerId != event->pointerId) return;
  // Done before the event, so that its handlers find the stick at rest and IsDraging false.
  RestJoystick();
  Raise(released, event->position);
}

void Joystick::Start() {
  backGroundOriginLocalPostion = backGround->GetLocalPosition();
}

void Joystick::Update() {
  // A knob at (22.8, 30.4) with a radius of 38 gives (0.6, 0.8). At rest it reports zero.
  // maxRadius must not be 0.
  Raise(OnValueChanged, Vector2(knob->GetLocalPosition()) / maxRadius);
}

void Joystick::OnDisable() {
  // This also forgets the finger, so lifting it later is ignored and released isn't raised for
  // that press.
  RestJoystick();
}

namespace {

using enum Joystick::Direction;
const bool kDirections = RegisterEnum<Joystick::Direction, Both, Horizontal, Vertical>();

// The two events go by the names OnPointerDown and OnPointerUp here, which in the class belong to
// the handler methods.
const auto kJoystick = Register<Joystick, Component>()
                           .Field<&Joystick::maxRadius>()
                           .Field<&Joystick::activatedAxis>()
                           .Field<&Joystick::dynamic>()
                           .Field<&Joystick::showDirectionArrow>()
                           .Field<&Joystick::showDirectionArrow>("ShowDirectionArrow")
                           .NotStored()
                           .Field<&Joystick::knob>()
                           .Field<&Joystick::backGround>()
                           .Field<&Joystick::arrow>()
                           .Field<&Joystick::OnValueChanged>()
                           .Stored()
                           .Field<&Joystick::pressed>("OnPointerDown")
                           .Stored()
                           .Field<&Joystick::released>("OnPointerUp")
                           .Stored()
                           .Property<&Joystick::IsDraging>()
                           .Property<&Joystick::IsDynamic, &Joystick::SetDynamic>()
                           .Method<&Joystick::ConfigJoystick>()
                           .Method<&Joystick::RestJoystick>();

}  // namespace

}  // namespace hxsquadsally
