/*
 * Passes an input field's gain or loss of selection on to the listeners, together with the
 * keyboard's height, and remembers that field past its deselection.
 */
#include "engine/ui/widgets/soft_keyboard.h"

#include "engine/base/guard.h"
#include "engine/device/screen.h"
#include "engine/ui/events/event_system.h"

namespace scenix {

namespace {
Ref<UIInputField> lastField;
}  // namespace

Event<bool, int, int>& SoftKeyboard::Changed() {
  static Event<bool, int, int> changed;
  return changed;
}

Ref<UIInputField> SoftKeyboard::GetField() {
  return lastField;
}

void SoftKeyboard::Hide() {
  if (UIInputField::GetFocused()) UIEventSystem::GetCurrent()->SetSelected(nullptr);
}

void SoftKeyboard::Follow(const UIInputField& field, bool isSelected) {
  lastField = &field;
  // Listeners get a height of 0 when it goes down, whatever the device's profile says.
  RaiseGuarded(Changed(), isSelected, isSelected ? Screen::GetKeyboardHeight() : 0,
               Screen::GetHeight());
}

}  // namespace scenix
