/*
 * Turns a pointer position along a track into a value in a range, and shows that value through a
 * fill and a handle. A press counts as the first step of a drag, so the value jumps to the pointer
 * at once. All changes go through SetValue, which while inactive only stores the value; OnEnable
 * then brings the display up to date.
 */
#include "engine/ui/widgets/slider.h"

#include "engine/draw/camera.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"

namespace scenix {

void UISlider::SetValue(float value) {
  // NaN equals nothing, itself included, so the test for a change below could not stop it.
  if (std::isnan(value)) return;
  // Clamping comes last, so the bounds win over whole numbers: with a minimum of 0.5, 0.2 rounds
  // to 0 and ends as 0.5.
  value = Clamp(wholeNumbers ? std::round(value) : value, minValue, maxValue);
  if (value == value_) return;
  value_ = value;
  if (!IsActiveAndEnabled()) return;
  Show();
  Raise(onValueChanged, value);
}

void UISlider::OnEnable() {
  UISelectable::OnEnable();
  Show();
}

void UISlider::OnPointerDown(const PointerData& event) {
  UISelectable::OnPointerDown(event);
  OnDrag(event);
}

void UISlider::OnDrag(const PointerData& event) {
  if (event->button != PointerButton::Left || !IsUsable()) return;
  const Ref<UIRectangle> shown = handle ? handle : fill;
  // Handle and fill move within their parent, so that is the track to measure against.
  const Ref<UIRectangle> track = shown && shown->GetParent() ? shown->GetParent() : GetRectangle();
  if (const auto point = track->ScreenToLocal(event->position, event->GetPressCamera())) {
    const Rect rect = track->GetRect();
    // On a track from -50 to 50, a point at 25 is a share of 0.75, which is 7.5 in a range of 0 to
    // 10.
    SetValue(Lerp(minValue, maxValue, InverseLerp(rect.x, rect.Max().x, point->x)));
  }
}

void UISlider::Show() {
  const float share = InverseLerp(minValue, maxValue, value_);
  if (fill) {
    const auto image = fill->GetSceneObject()->GetComponent<UIImage>();
    if (image && image->GetType() == ImageType::Filled)
      image->SetFillAmount(share);
    else
      fill->SetAnchors({0, 0}, {share, 1});
  }
  if (handle) handle->SetAnchors({share, 0}, {share, 1});
}

namespace {
const auto kSlider = Register<UISlider, UISelectable>()
                         .Field<&UISlider::minValue>()
                         .Field<&UISlider::maxValue>()
                         .Field<&UISlider::wholeNumbers>()
                         .Property<&UISlider::GetValue, &UISlider::SetValue>("value")
                         .Stored()
                         .Field<&UISlider::fill>()
                         .Field<&UISlider::handle>()
                         .Field<&UISlider::onValueChanged>()
                         .Stored();
}  // namespace

}  // namespace scenix
