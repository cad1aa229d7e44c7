/*
 * Gives the screen's current pixel width and height as one vector.
 */
#pragma once

#include "engine/device/screen.h"
#include "engine/math/math.h"

namespace scenix {

inline Vector2 GetScreenSize() noexcept {  // pixels
  return {Screen::GetWidth(), Screen::GetHeight()};
}

}  // namespace scenix
