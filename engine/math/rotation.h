#pragma once

#include "engine/math/math.h"

namespace scenix {

// Rotations as three angles in degrees, applied z, then x, then y. ToEuler answers within [0, 360);
// looking straight up or down it puts the whole turn into y and leaves z at 0.
Quaternion FromEuler(const Vector3& degrees) noexcept;
Vector3 ToEuler(const Quaternion& rotation) noexcept;

}  // namespace scenix
