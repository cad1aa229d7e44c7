/*
 * Turns collider pointer events into one click callback. A press starts tracking, Update watches
 * the pointer each frame while it lasts, and the release calls the callback unless Update marked
 * the press as spoilt.
 */
#include "world/effects/sprite_button.h"

#include <utility>

#include "engine/device/input.h"
#include "engine/object/register.h"
#include "world/input/ui_blocking.h"

namespace TextMeshUtil {

// A new function replaces the previous one, so the button has one listener at a time.
void SpriteButton::RegisterClickEvent(scenix::Delegate<void()> clickCallBack) {
  if (clickCallBack) onClick_ = std::move(clickCallBack);
}

void SpriteButton::OnColliderPointer(scenix::ColliderPointer event) {
  if (event == scenix::ColliderPointer::Down) OnMouseDown();
  if (event == scenix::ColliderPointer::Up) OnMouseUp();
}

void SpriteButton::OnMouseDown() {
  isPressed_ = true;
  // Gives the first Update after the press a point to measure from, instead of one left by an
  // earlier press.
  lastPointer_ = scenix::Input::GetPointerPosition();
}

void SpriteButton::OnMouseUp() {
  isPressed_ = false;
  // The mark is cleared whatever the outcome, so a spoilt press does not block the next one.
  if (!std::exchange(isSpoilt_, false) && onClick_) onClick_();
}

void SpriteButton::Update() {
  if (!isPressed_) return;
  const scenix::Vector2 pointer = scenix::Input::GetPointerPosition();
  // The stored point moves along every frame, so speed counts and not the total distance: with a
  // threshold of 1, a step of 3 pixels in one frame spoils the press, while steps of half a pixel
  // do not.
  if (glm::distance(pointer, std::exchange(lastPointer_, pointer)) > dragThreshold ||
      Druv::Script::EventListenerHepler::IsRayCastUI()) {
    isSpoilt_ = true;
  }
}

void SpriteButton::OnDestroy() {
  onClick_ = nullptr;
}

namespace {
const auto kButton = scenix::Register<SpriteButton, scenix::Component>()
                         .Field<&SpriteButton::dragThreshold>()
                         .Method<&SpriteButton::RegisterClickEvent>();
}

// A static member, since its initializer may name the private methods, which the registration
// above cannot.
const bool SpriteButton::kSteps = scenix::Extend<SpriteButton>()
                                      .Step<&SpriteButton::OnMouseDown>()
                                      .Step<&SpriteButton::OnMouseUp>();

}  // namespace TextMeshUtil
