#pragma once

#include "engine/math/shapes.h"

namespace scenix {

enum class ScreenOrientation { Portrait = 1, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

// The phone's screen as its profile tells it, in pixels from the lower left. Any thread.
class Screen {
 public:
  static int GetWidth() noexcept;
  static int GetHeight() noexcept;
  static Vector2 GetSize() noexcept;
  static ScreenOrientation GetOrientation();  // upright for a name that is none
  static Rect GetSafeArea() noexcept;         // what no notch or rounded corner hides
  static int GetKeyboardHeight() noexcept;
};

}  // namespace scenix
