/*
 * Starts a scale tween at each press and release, after ending the one before, so that two never
 * pull at the same transform. FixScale gives the target the signs of the present scale. Disabling
 * skips the tween and sets the resting scale at once.
 */
#include "ui/buttons/button_scale.h"

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void ButtonScale::SetScaleRate(float scaleRate) {
  originScale = GetTransform()->GetLocalScale();
  down = originScale * scaleRate;
}

void ButtonScale::OnPointerUp(const PointerData&) {
  if (_enable) Scale(EvenOutOrigin());
}

void ButtonScale::OnPointerDown(const PointerData&) {
  if (_enable) Scale(down);
}

void ButtonScale::OnDisable() {
  if (!_enable) return;
  // Ended first, since a running tween could overwrite the scale set next.
  if (tween_) tween_->Kill();
  GetTransform()->SetLocalScale(EvenOutOrigin());
}

const Vector3& ButtonScale::EvenOutOrigin() {
  // A resting scale of (3, 2, 1) becomes (2, 2, 1). A y of 0 gives an x of 1 and stays 0 itself.
  originScale.x = originScale.y == 0 ? 1 : originScale.y;
  return originScale;
}

void ButtonScale::Scale(const Vector3& to) try {
  if (tween_) tween_->Kill();
  tween_ = Tween::Scale(GetTransform(), FixScale(to), duration)->SetEase(Ease::OutBack);
} catch (const std::exception& error) {
  SetEnabled(false);
  Log::Info("ButtonScale tween error: {0}", error.what());
}

Vector3 ButtonScale::FixScale(Vector3 to) const {
  const Vector3& now = GetTransform()->GetLocalScale();
  for (int axis = 0; axis < 3; ++axis) {
    // With a present scale of (-1, 1, 1), a target of 1.05 becomes (-1.05, 1.05, 1.05). An axis at
    // exactly 0 is flipped too.
    if (!(now[axis] > 0)) to[axis] = -to[axis];
  }
  return to;
}

namespace {
const auto kButtonScale = Register<ButtonScale, Component>()
                              .Field<&ButtonScale::_enable>()
                              .Field<&ButtonScale::down>()
                              .Field<&ButtonScale::duration>()
                              .Field<&ButtonScale::originScale>()
                              .Method<&ButtonScale::SetScaleRate>()
                              .Method<&ButtonScale::OnPointerUp>()
                              .Method<&ButtonScale::OnPointerDown>();
}  // namespace

// As a static member, its initialiser may name the private methods.
const bool ButtonScale::kSteps =
    Extend<ButtonScale>().Step<&ButtonScale::Scale>().Step<&ButtonScale::FixScale>();

}  // namespace Druv::UI
