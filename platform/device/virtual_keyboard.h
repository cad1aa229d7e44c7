#pragma once

#include <cstdint>
#include <string>

#include "engine/object/method_shape.h"

namespace VirtualKeyboardArea {

enum class KeyboardError { Unknown, OK, NoScenixView, NoDialog, NoDecor };

// Heights in the device's pixels.
struct KeyboardInfo {
  int32_t screenHeight = 0;
  int32_t graphicHeight = 0;  // what the keyboard covers
  int32_t decorHeight = 0;    // of the dialog with the text field
  int32_t visibleDisplayHeight = 0;
  KeyboardError error = KeyboardError::Unknown;
};

class VirtualKeyboard {
 public:
  // How much of the screen the keyboard takes, with `includeInput` also the dialog that the player
  // object holds in the named field. The factor is the engine's pixels for one of the device. 0
  // after a failure, which is logged. Main thread.
  static int32_t GetHeight(scenix::InOut<KeyboardInfo> keyboardInfo, bool includeInput,
                           const std::string& inputDlgFiledName, float screenResolutionFactor);
};

}  // namespace VirtualKeyboardArea
