/*
 * Three buttons that act in OnPointerDown instead of waiting for a whole click. ClickButton raises
 * an event and leaves its sprite to whoever calls Select or UnSelect; SelectButton keeps
 * m_Selected and lets a press call the method that reverses it; PressButton follows the press with
 * an event for the release. The first two change sprites through GetImage, so they need an image
 * on the object.
 */
#include "ui/buttons/press_buttons.h"

#include "engine/object/register.h"
#include "engine/ui/graphics/image.h"

namespace Druv::UI {

using namespace scenix;

void ClickButton::Select() {
  GetImage()->SetOverrideSprite(selectedSprite);
}

void ClickButton::UnSelect() {
  GetImage()->SetOverrideSprite(unSelectedSprite);
}

void ClickButton::OnPointerDown(const PointerData&) {
  if (IsInteractable()) RaiseToCaller(m_OnClick);
}

void SelectButton::Select() {
  // Set before the event is raised, so a listener that reads m_Selected finds the new value.
  m_Selected = true;
  GetImage()->SetOverrideSprite(selectedSprite);
  Raise(m_OnSelect);
}

void SelectButton::UnSelect() {
  m_Selected = false;
  GetImage()->SetOverrideSprite(unSelectedSprite);
  Raise(m_UnSelect);
}

void SelectButton::OnPointerDown(const PointerData&) {
  // The flag starts as false, so the first press selects and the second unselects. A script that
  // calls Select in between shifts this, as the press goes by the flag.
  if (IsInteractable()) m_Selected ? UnSelect() : Select();
}

void PressButton::OnPointerDown(const PointerData& eventData) {
  // A locked button returns before the base class hears of the press, so it raises no m_OnPress
  // either.
  if (!IsInteractable()) return;
  UISelectable::OnPointerDown(eventData);
  Raise(m_OnPress);
}

// One that was locked while it was held must not look pressed when it is unlocked.
void PressButton::OnPointerUp(const PointerData& eventData) {
  UISelectable::OnPointerUp(eventData);
  // Asked at the release, not remembered from the press: a button locked in between raises no
  // m_OnExit.
  if (IsInteractable()) Raise(m_OnExit);
}

void PressButton::OnSubmit(const PointerData&) {
  if (!IsUsable()) return;
  // The routine started next takes the pressed look off again; neither m_OnPress nor m_OnExit is
  // raised.
  ShowState(SelectionState::Pressed, false);
  StartRoutine(ShowOwnStateAfterFade());
}

namespace {
// The constant matters for its initializer, which does the registering during static
// initialization. m_OnClick goes in twice, once with a name given, and both entries lead to the
// one member.
const auto kClickButton = Register<ClickButton, UISelectable>()
                              .Field<&ClickButton::selectedSprite>()
                              .Field<&ClickButton::unSelectedSprite>()
                              .Field<&ClickButton::m_OnClick>()
                              .Stored()
                              .Field<&ClickButton::m_OnClick>("onClick")
                              .Stored()
                              .Method<&ClickButton::Select>()
                              .Method<&ClickButton::UnSelect>()
                              .Method<&ClickButton::OnPointerDown>();
const auto kSelectButton = Register<SelectButton, UISelectable>()
                               .Field<&SelectButton::selectedSprite>()
                               .Field<&SelectButton::unSelectedSprite>()
                               .Field<&SelectButton::m_OnSelect>()
                               .Stored()
                               .Field<&SelectButton::m_OnSelect>("onSelect")
                               .Stored()
                               .Field<&SelectButton::m_UnSelect>()
                               .Stored()
                               .Field<&SelectButton::m_UnSelect>("onUnSelect")
                               .Stored()
                               .Field<&SelectButton::m_Selected>()
                               .Method<&SelectButton::Select>()
                               .Method<&SelectButton::UnSelect>()
                               .Method<&SelectButton::OnPointerDown>();
const auto kPressButton = Register<PressButton, UISelectable>()
                              .Field<&PressButton::m_OnPress>()
                              .Stored()
                              .Field<&PressButton::m_OnPress>("onPress")
                              .Stored()
                              .Field<&PressButton::m_OnExit>()
                              .Stored()
                              .Field<&PressButton::m_OnExit>("onExit")
                              .Stored()
                              .Method<&PressButton::OnPointerDown>()
                              .Method<&PressButton::OnPointerUp>()
                              .Method<&PressButton::OnSubmit>();
}  // namespace

}  // namespace Druv::UI
