#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "engine/math/math.h"

namespace scenix {

// A colour as pictures and vertices hold it.
struct Pixel {
  uint8_t r = 0, g = 0, b = 0, a = 0;
  friend bool operator==(const Pixel&, const Pixel&) = default;
};

inline constexpr Color kWhite{1, 1, 1, 1};
inline constexpr Color kBlack{0, 0, 0, 1};
inline constexpr Color kClear{0, 0, 0, 0};

constexpr Color operator+(const Color& x, const Color& y) noexcept {
  return {x.r + y.r, x.g + y.g, x.b + y.b, x.a + y.a};
}
constexpr Color operator-(const Color& x, const Color& y) noexcept {
  return {x.r - y.r, x.g - y.g, x.b - y.b, x.a - y.a};
}
constexpr Color operator*(const Color& x, const Color& y) noexcept {
  return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a};
}
constexpr Color operator*(const Color& x, float factor) noexcept {
  return {x.r * factor, x.g * factor, x.b * factor, x.a * factor};
}
constexpr Color WithAlpha(const Color& color, float alpha) noexcept {
  return {color.r, color.g, color.b, alpha};
}

inline Vector4 ToVector(const Color& color) noexcept {
  return {color.r, color.g, color.b, color.a};
}
inline Color ToColor(const Vector4& vector) noexcept {
  return {vector.x, vector.y, vector.z, vector.w};
}
Color ToColor(Pixel pixel) noexcept;
Pixel ToPixel(const Color& color) noexcept;  // cut to [0, 1] and rounded

// Between the values that screens show and amounts of light. Alpha stays.
float GammaToLinear(float value) noexcept;
float LinearToGamma(float value) noexcept;
Color GammaToLinear(const Color& color) noexcept;

// "#rgb", "#rgba", "#rrggbb", "#rrggbbaa" or a common name ("red"), in any case.
std::optional<Color> ParseColor(std::string_view text) noexcept;

}  // namespace scenix
