#pragma once

#include "engine/device/device.h"
#include "engine/math/math.h"

namespace scenix {

inline Vector2 GetScreenSize() noexcept {  // pixels
  return {Device::Profile().screenWidth, Device::Profile().screenHeight};
}

}  // namespace scenix
