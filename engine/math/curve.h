#pragma once

#include <vector>

#include "engine/math/math.h"

namespace scenix {

struct CurveKey {
  float time = 0;
  float value = 0;
  float inSlope = 0;   // how the curve arrives, in value per time
  float outSlope = 0;  // and how it leaves; an infinite one holds the value until the next key
  friend bool operator==(const CurveKey&, const CurveKey&) = default;
};

// An authored value over time: cubic between its keys, flat before and after them, 0 without any.
struct Curve {
  std::vector<CurveKey> keys;  // in the order of their times

  static Curve Linear(float fromTime, float fromValue, float toTime, float toValue);
  static Curve EaseInOut(float fromTime, float fromValue, float toTime, float toValue);
  float Evaluate(float time) const noexcept;
  float GetEndTime() const noexcept { return keys.empty() ? 0 : keys.back().time; }
  friend bool operator==(const Curve&, const Curve&) = default;
};

struct ColorKey {
  float time = 0;
  Color color;
  friend bool operator==(const ColorKey&, const ColorKey&) = default;
};

// An authored colour over time: straight between its keys, white without any.
struct ColorGradient {
  std::vector<ColorKey> keys;  // in the order of their times

  Color Evaluate(float time) const noexcept;
  friend bool operator==(const ColorGradient&, const ColorGradient&) = default;
};

}  // namespace scenix
