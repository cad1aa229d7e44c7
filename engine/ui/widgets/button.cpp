/*
 * Turns clicks and submits into events for a push button and an on/off control, both of which
 * react to them only while usable. A toggle's click goes through OnSubmit to SetOn, which changes
 * the state, fades the mark and raises the event. Enabling the toggle puts the mark right at once
 * and raises nothing.
 */
#include "engine/ui/widgets/button.h"

#include "engine/object/register.h"
#include "engine/ui/graphics/graphic.h"

namespace scenix {

void UIButton::OnPointerClick(const PointerData& event) {
  if (event->button == PointerButton::Left && IsUsable()) Raise(onClick);
}

void UIButton::OnSubmit(const PointerData&) {
  if (!IsUsable()) return;
  // A submit sets no pressed flag and brings no pointer release, so the routine puts the look of
  // the real state back after the fade.
  ShowState(SelectionState::Pressed, false);
  StartRoutine(ShowOwnStateAfterFade());
  Raise(onClick);
}

void UIToggle::SetOn(bool isOn) {
  if (isOn_ == isOn) return;
  isOn_ = isOn;
  if (graphic) graphic->CrossFadeAlpha(isOn ? 1 : 0, colors.fadeDuration);
  if (IsActiveAndEnabled()) Raise(onValueChanged, isOn);
}

void UIToggle::OnEnable() {
  UISelectable::OnEnable();
  if (graphic) graphic->CrossFadeAlpha(isOn_ ? 1 : 0, 0);
}

void UIToggle::OnPointerClick(const PointerData& event) {
  if (event->button == PointerButton::Left) OnSubmit(event);
}

void UIToggle::OnSubmit(const PointerData&) {
  if (IsUsable()) SetOn(!isOn_);
}

namespace {
const auto kButton = Register<UIButton, UISelectable>()
                         .Field<&UIButton::onClick>()
                         .Stored()
                         .Method<&UIButton::OnPointerClick>();
const auto kToggle = Register<UIToggle, UISelectable>()
                         .Property<&UIToggle::IsOn, &UIToggle::SetOn>("isOn")
                         .Stored()
                         .Field<&UIToggle::graphic>()
                         .Field<&UIToggle::onValueChanged>()
                         .Stored();
}  // namespace

}  // namespace scenix
