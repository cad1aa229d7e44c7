/*
 * Reads device input each frame and reports it through events and delegates: gyroscope turns,
 * swipes and wheel zoom. A swipe belongs to one finger, chosen when it touches down and followed
 * by its id until it lifts, so other fingers don't disturb it.
 */
#include "ui/pointer/device_input.h"

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/rectangle.h"

namespace Druv::UI {

using namespace scenix;

void GyroscopeInput::OnEnable() {
  Input::SetGyroscopeEnabled(true);
  m_IsEnable = true;
}

void GyroscopeInput::OnDisable() {
  Input::SetGyroscopeEnabled(false);
  m_IsEnable = false;
}

void GyroscopeInput::Update() {
  if (!m_IsEnable || !onGetGyroscopeInput) return;
  // The rate times the frame's duration is the turn within this frame: 90 per second over 0.02
  // seconds gives 1.8.
  const Vector3 turn = Input::GetRotationRate() * Time::Delta();
  onGetGyroscopeInput(turn.x, turn.y, turn.z);
}

void SwipeOnScreen::Update() {
  MobileInput();
}

void SwipeOnScreen::MobileInput() {
  // False means that the followed finger is no longer among the touches, perhaps without an end
  // having been seen. Freeing the id and going through them again lets a finger that began in this
  // same frame take over at once.
  if (ProcessFingers()) return;
  m_FingerId = DefaultFingerId;
  ProcessFingers();
}

bool SwipeOnScreen::ProcessFingers() {
  const float width = Screen::GetSize().x;
  bool isFollowing = false;
  for (const Touch& touch : Input::GetTouches()) {
    if (touch.phase == TouchPhase::Began) {
      // A finger is taken on only as it begins, so one that starts over the interface or in the
      // left strip is ignored until it lifts. With a width of 1000 and a strip of 0.4, x = 400 is
      // refused and 401 accepted.
      if (m_FingerId != DefaultFingerId || UIEventSystem::IsPointerOverUI(touch.finger)) continue;
      if (touch.position.x <= rangeForbidden * width) continue;
      m_FingerId = touch.finger;
    }
    if (touch.finger != m_FingerId) continue;
    isFollowing = true;
    if (touch.phase == TouchPhase::Moved) {
      // Dividing by the width makes the step independent of resolution: 50 pixels out of 1000 are
      // 0.05 before the sensitivity. The vertical part is divided by the width too, which keeps
      // the direction.
      Raise(onMove, sensitive * touch.delta / width);
    } else if (touch.phase == TouchPhase::Ended) {
      Raise(onMoveEnd, Vector2(0));
      m_FingerId = DefaultFingerId;
    }
  }
  return isFollowing;
}

void SwipeOnScreen::DeskopInput() {
  const float width = Screen::GetSize().x;
  if (Input::WasPointerPressed()) {
    if (UIEventSystem::IsPointerOverUI()) return;
    // Decided at the press alone, so a drag that began outside the strip may go on into it.
    m_CanMove = Input::GetPointerPosition().x > rangeForbidden * width;
  }
  if (Input::WasPointerReleased()) {
    // Cleared before the movement is looked at, so no move follows the end within the same frame.
    m_CanMove = false;
    Raise(onMoveEnd, Vector2(0));
  }
  const Vector2 step = Input::GetPointerDelta();
  if (step != Vector2(0) && Input::IsPointerHeld() && m_CanMove) {
    Raise(onMove, sensitive * step / width);
  }
}

void Zoomer::Update() {
  const float notches = Input::GetWheelDelta().y;
  if (notches == 0 || !onZoom) return;
  // The point is in the rectangle's own coordinates, converted without a camera; if that fails,
  // zero stands in and the zoom is still reported.
  const auto point = UIRectangle::Of(this)->ScreenToLocal(Input::GetPointerPosition(), nullptr);
  onZoom(point.value_or(Vector2(0)), notches);
}

namespace {
const auto kGyroscopeInput = Register<GyroscopeInput, Component>()
                                 .Field<&GyroscopeInput::m_IsEnable>()
                                 .NotStored()
                                 .Field<&GyroscopeInput::onGetGyroscopeInput>();
const auto kInputHandler = Register<InputHandler, Component>().Field<&InputHandler::onHandler>();
const auto kSwipeOnScreen = Register<SwipeOnScreen, Component>()
                                .Constant<&SwipeOnScreen::DefaultFingerId>()
                                .Field<&SwipeOnScreen::onMove>()
                                .Stored()
                                .Field<&SwipeOnScreen::onMoveEnd>()
                                .Stored()
                                .Field<&SwipeOnScreen::sensitive>()
                                .Field<&SwipeOnScreen::rangeForbidden>()
                                .Field<&SwipeOnScreen::m_FingerId>()
                                .Field<&SwipeOnScreen::m_CanMove>()
                                .Method<&SwipeOnScreen::MobileInput>()
                                .Method<&SwipeOnScreen::ProcessFingers>()
                                .Method<&SwipeOnScreen::DeskopInput>();
const auto kZoomer = Register<Zoomer, Component>().Field<&Zoomer::onZoom>();
}  // namespace

}  // namespace Druv::UI
