#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

namespace scenix {

inline constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;
inline constexpr float kDegreesPerRadian = 180 / std::numbers::pi_v<float>;

// Unlike std::clamp this takes any limits, as they come from scripts and scenes: `low` is tested
// first.
template <class T>
constexpr T Clamp(T value, T low, T high) noexcept {
  return value < low ? low : value > high ? high : value;
}
constexpr float Clamp01(float value) noexcept {
  return Clamp(value, 0.0f, 1.0f);
}

// From `from` at 0 to `to` at 1, for numbers, vectors and colours.
template <class T>
constexpr T LerpUnclamped(const T& from, const T& to, float t) noexcept {
  return from + (to - from) * t;
}
template <class T>
constexpr T Lerp(const T& from, const T& to, float t) noexcept {
  return LerpUnclamped(from, to, Clamp01(t));
}
// Where `value` lies between the two, within [0, 1]; 0 when they are equal.
constexpr float InverseLerp(float from, float to, float value) noexcept {
  return from == to ? 0 : Clamp01((value - from) / (to - from));
}

// Equal but for the rounding of floats.
bool Approximately(float a, float b) noexcept;

float MoveTowards(float current, float target, float largestStep) noexcept;
float Repeat(float value, float length) noexcept;    // within [0, length]; 0 without a length
float PingPong(float value, float length) noexcept;  // up to the length and down again
float DeltaAngle(float from, float to) noexcept;     // the short way, in degrees

// One step of a critically damped spring that reaches `target` in about `smoothTime` and never
// passes it. `velocity` carries its state from step to step.
float SmoothDamp(float current, float target, float& velocity, float smoothTime, float deltaTime,
                 float maxSpeed = std::numeric_limits<float>::infinity()) noexcept;

// Whole numbers of any input: what doesn't fit is the nearest that does, NaN is 0.
constexpr int32_t TruncateToInt(double value) noexcept {
  return value == value ? static_cast<int32_t>(Clamp<double>(value, INT32_MIN, INT32_MAX)) : 0;
}
inline int32_t FloorToInt(double value) noexcept {
  return TruncateToInt(std::floor(value));
}
inline int32_t CeilToInt(double value) noexcept {
  return TruncateToInt(std::ceil(value));
}
inline int32_t RoundToInt(double value) noexcept {  // a half goes to the even neighbour
  return TruncateToInt(std::nearbyint(value));
}

}  // namespace scenix
