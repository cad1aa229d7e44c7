#pragma once

#include "engine/math/math.h"

namespace scenix {

inline constexpr Quaternion kNoRotation{1, 0, 0, 0};

// Rotations as three angles in degrees, applied z, then x, then y. ToEuler answers within [0, 360);
// looking straight up or down it puts the whole turn into y and leaves z at 0.
Quaternion FromEuler(const Vector3& degrees) noexcept;
Vector3 ToEuler(const Quaternion& rotation) noexcept;

// Each of these is no rotation when a vector that it needs has no direction.
Quaternion AngleAxis(float degrees, const Vector3& axis) noexcept;
Quaternion FromToRotation(const Vector3& from, const Vector3& to) noexcept;  // the shortest arc
// Turns z to `forward`, and y as near to `up` as that allows.
Quaternion LookRotation(const Vector3& forward, const Vector3& up = {0, 1, 0}) noexcept;

// Both go the short way, with `t` cut to [0, 1]; Slerp at an even pace.
Quaternion Nlerp(const Quaternion& from, const Quaternion& to, float t) noexcept;
Quaternion Slerp(const Quaternion& from, const Quaternion& to, float t) noexcept;

float Angle(const Quaternion& from, const Quaternion& to) noexcept;  // 0 to 180 degrees

}  // namespace scenix
