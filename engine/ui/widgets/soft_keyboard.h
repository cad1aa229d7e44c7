#pragma once

#include "engine/ui/widgets/input_field.h"

namespace scenix {

// The phone's keyboard on the screen. It is up while an input field is selected, as high as the
// device's profile says. Main thread.
class SoftKeyboard {
 public:
  // Whether it is up, its height, and the screen's, in pixels.
  static Event<bool, int, int>& Changed();
  // The field that has it, or had it last.
  static Ref<UIInputField> GetField();
  static void Hide();

 private:
  friend class UIInputField;
  static void Follow(const UIInputField& field, bool isSelected);
};

}  // namespace scenix
