#pragma once

#include "engine/math/math.h"

namespace scenix {

// Where in a box its content stands.
enum class Alignment {
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};

// The shares of the spare room that lie left of the content and above it.
inline Vector2 GetSpareShare(Alignment alignment) noexcept {
  const int index = static_cast<int>(alignment);
  return Vector2(index % 3, index / 3) * 0.5f;
}

}  // namespace scenix
