/*
 * Converts colours between floats, bytes, text and linear light. Text ends up in ParseDigits,
 * named colours by way of their digits in the table, and comes out through the same byte
 * conversion that pixels use.
 */
#include "engine/math/color.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <utility>

namespace scenix {

namespace {

// Names must be in lower case, because only the given text is folded before comparing.
constexpr std::pair<std::string_view, std::string_view> kNamed[] = {
    {"aqua", "#0ff"},      {"black", "#000"},        {"blue", "#00f"},      {"brown", "#a52a2a"},
    {"cyan", "#0ff"},      {"darkblue", "#0000a0"},  {"fuchsia", "#f0f"},   {"green", "#008000"},
    {"grey", "#808080"},   {"lightblue", "#add8e6"}, {"lime", "#0f0"},      {"magenta", "#f0f"},
    {"maroon", "#800000"}, {"navy", "#000080"},      {"olive", "#808000"},  {"orange", "#ffa500"},
    {"purple", "#800080"}, {"red", "#f00"},          {"silver", "#c0c0c0"}, {"teal", "#008080"},
    {"white", "#fff"},     {"yellow", "#ff0"}};

uint8_t ToByte(float part) noexcept {
  // NaN fails the comparison and becomes 0, so the cast only sees 0.5 to 255.5. A part of 0.5
  // gives 127.5 + 0.5 = 128.
  return part > 0 ? static_cast<uint8_t>(std::min(part, 1.0f) * 255 + 0.5f) : 0;
}

float ToPart(uint8_t byte) noexcept {
  return static_cast<float>(byte) / 255;
}

std::optional<Color> ParseDigits(std::string_view digits) noexcept {
  // Up to four digits are one per part, more are two. Five get width 2 and fail the next test,
  // being neither 6 nor 8.
  const size_t width = digits.size() <= 4 ? 1 : 2;
  if (digits.size() != 3 * width && digits.size() != 4 * width) return std::nullopt;
  uint8_t parts[4] = {0, 0, 0, 255};
  for (size_t i = 0; i * width < digits.size(); ++i) {
    const char* const end = digits.data() + (i + 1) * width;
    // Parsing has to stop exactly at the end of the part; a sign or a letter beyond f stops it
    // earlier.
    if (std::from_chars(end - width, end, parts[i], 16).ptr != end) return std::nullopt;
    // Doubles the digit: 0xa becomes 0xaa, so that f reaches the full 255.
    if (width == 1) parts[i] *= 0x11;
  }
  return ToColor(Pixel{parts[0], parts[1], parts[2], parts[3]});
}

}  // namespace

Color ToColor(Pixel pixel) noexcept {
  return {ToPart(pixel.r), ToPart(pixel.g), ToPart(pixel.b), ToPart(pixel.a)};
}

Pixel ToPixel(const Color& color) noexcept {
  return {ToByte(color.r), ToByte(color.g), ToByte(color.b), ToByte(color.a)};
}

float GammaToLinear(float value) noexcept {
  return value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
}

float LinearToGamma(float value) noexcept {
  return value <= 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
}

Color GammaToLinear(const Color& color) noexcept {
  return {GammaToLinear(color.r), GammaToLinear(color.g), GammaToLinear(color.b), color.a};
}

std::optional<Color> ParseColor(std::string_view text) noexcept {
  if (text.starts_with('#')) return ParseDigits(text.substr(1));
  for (const auto& [name, digits] : kNamed) {
    // Taking the character as unsigned keeps bytes above 127 within the range that tolower
    // accepts.
    const auto same = [](unsigned char given, char known) { return std::tolower(given) == known; };
    if (std::ranges::equal(text, name, same)) return ParseColor(digits);
  }
  return std::nullopt;
}

}  // namespace scenix
