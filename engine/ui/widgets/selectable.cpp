/*
 * Keeps the flags that pointer and selection events set on a control, and tints its graphic to
 * match. Handlers pass their flag to Change, which stores it and, while the control is active,
 * fades to the color of the state that GetSelectionState derives. Pressing also asks the event
 * system to select the object, and the selected flag is set only when OnSelect comes back.
 * Enabling shows the state at once.
 */
#include "engine/ui/widgets/selectable.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/events/event_system.h"
#include "engine/ui/graphics/image.h"

namespace scenix {

namespace {

const Color& ColorOf(const StateColors& colors, SelectionState state) {
  switch (state) {
    case SelectionState::Highlighted:
      return colors.highlighted;
    case SelectionState::Pressed:
      return colors.pressed;
    case SelectionState::Selected:
      return colors.selected;
    case SelectionState::Disabled:
      return colors.disabled;
    default:
      return colors.normal;
  }
}

}  // namespace

void UISelectable::SetInteractable(bool interactable) {
  Change(interactable_, interactable);
}

bool UISelectable::IsInteractable() const {
  // A group above can switch the control off, but cannot switch it on against its own flag.
  return interactable_ && UICanvasGroup::SumAbove(GetSceneObject()).interactable;
}

Ref<UIImage> UISelectable::GetImage() const {
  return dynamic_cast<UIImage*>(targetGraphic.Get());
}

SelectionState UISelectable::GetSelectionState() const {
  // The order is the priority: a control that is hovered, selected and pressed at once shows as
  // pressed, and one that is not interactable shows as disabled whatever the pointer does.
  if (!IsInteractable()) return SelectionState::Disabled;
  if (isPressed_) return SelectionState::Pressed;
  if (isSelected_) return SelectionState::Selected;
  return isEntered_ ? SelectionState::Highlighted : SelectionState::Normal;
}

void UISelectable::ShowState(SelectionState state, bool instant) {
  if (!tintsGraphic || !targetGraphic) return;
  targetGraphic->CrossFadeColor(ColorOf(colors, state), instant ? 0 : colors.fadeDuration);
}

Routine UISelectable::ShowOwnStateAfterFade() {
  const float duration = colors.fadeDuration;
  for (float passed = 0; passed < duration;) {
    // Unscaled time lets the wait end even while game time is stopped. With a fade of 0.1 and
    // frames of 0.04, it waits three frames; a duration of 0 does not wait.
    passed += Time::UnscaledDelta();
    co_await NextFrame();
  }
  // The state is read only now, so changes during the wait count.
  ShowState(GetSelectionState(), false);
}

void UISelectable::Awake() {
  UIElement::Awake();
  if (!targetGraphic) targetGraphic = GetSceneObject()->GetComponent<UIGraphic>();
}

void UISelectable::OnEnable() {
  ShowState(GetSelectionState(), true);
}

void UISelectable::OnDisable() {
  // A control that is enabled again must not look hovered or pressed because of events from
  // before.
  isEntered_ = isPressed_ = isSelected_ = false;
  if (tintsGraphic && targetGraphic) targetGraphic->CrossFadeColor(kWhite, 0);
}

void UISelectable::OnPointerEnter(const PointerData&) {
  Change(isEntered_, true);
}

void UISelectable::OnPointerExit(const PointerData&) {
  Change(isEntered_, false);
}

void UISelectable::OnPointerDown(const PointerData& event) {
  if (event->button != PointerButton::Left) return;
  const Ref<UIEventSystem> system = UIEventSystem::GetCurrent();
  if (system && IsInteractable()) system->SetSelected(GetSceneObject());
  // The flag is set even when the control is not interactable; the disabled state hides it until
  // that changes.
  Change(isPressed_, true);
}

void UISelectable::OnPointerUp(const PointerData& event) {
  if (event->button == PointerButton::Left) Change(isPressed_, false);
}

void UISelectable::OnSelect(const PointerData&) {
  Change(isSelected_, true);
}

void UISelectable::OnDeselect(const PointerData&) {
  Change(isSelected_, false);
}

void UISelectable::Change(bool& flag, bool value) {
  // The flag is stored even while inactive, since OnEnable reads the flags to choose the look.
  flag = value;
  if (IsActiveAndEnabled()) ShowState(GetSelectionState(), false);
}

namespace {
const auto kColors = Register<StateColors>()
                         .Field<&StateColors::normal>()
                         .Field<&StateColors::highlighted>()
                         .Field<&StateColors::pressed>()
                         .Field<&StateColors::selected>()
                         .Field<&StateColors::disabled>()
                         .Field<&StateColors::fadeDuration>();
const auto kSelectable =
    Register<UISelectable, UIElement>()
        .Property<&UISelectable::GetInteractable, &UISelectable::SetInteractable>("interactable")
        .Stored()
        .Property<&UISelectable::GetImage>("image")
        .Field<&UISelectable::targetGraphic>()
        .Field<&UISelectable::tintsGraphic>()
        .Field<&UISelectable::colors>()
        .Method<&UISelectable::IsInteractable>()
        .Method<&UISelectable::OnPointerDown>()
        .Method<&UISelectable::OnPointerUp>();
}  // namespace

}  // namespace scenix
