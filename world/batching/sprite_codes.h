#pragma once

#include <bit>
#include <cstdint>

#include "engine/math/shapes.h"

// What a sprite's shader is told in the place of floats. The bits of each code are those of the
// float: it must be copied and never computed with.
namespace Entities {

namespace detail {

// Not a number counts as the highest value.
inline uint32_t Quantized(float value, float highest, float factor) noexcept {
  const float capped = value <= highest ? value : highest;
  return static_cast<uint32_t>((capped < 0 ? 0 : capped) * factor);
}

}  // namespace detail

// Red, green, blue and alpha from the highest byte down. A channel outside 0 to 1 spills over.
inline float EncodeColorToFloat(const scenix::Vector4& data) noexcept {
  const auto byte = [](float channel) {
    const float scaled = channel * 255;
    return std::abs(scaled) < 0x1p31f ? static_cast<uint32_t>(static_cast<int32_t>(scaled)) : 0;
  };
  return std::bit_cast<float>(byte(data.x) << 24 | byte(data.y) << 16 | byte(data.z) << 8 |
                              byte(data.w));
}

// The sprite's corner as fractions of its texture, 16 bits each.
inline float EncodeRectXY(float rectX, float rectY) noexcept {
  return std::bit_cast<float>(detail::Quantized(rectX, 1, 65535) << 16 |
                              detail::Quantized(rectY, 1, 65535));
}

// The draw mode in 2 bits, the flips, and the sprite's size as fractions in 14 bits each.
inline float EncodeSpriteMetadata(int drawMode, int flipX, int flipY, float rectZ,
                                  float rectW) noexcept {
  return std::bit_cast<float>(static_cast<uint32_t>(drawMode) << 30 | (flipX & 1u) << 29 |
                              (flipY & 1u) << 28 | detail::Quantized(rectZ, 1, 16383) << 14 |
                              detail::Quantized(rectW, 1, 16383));
}

// The sprite's part of its texture, out of the two codes above. A negative size mirrors it.
inline scenix::Rect DecodePart(float rectXY, float metadata) noexcept {
  const auto corner = std::bit_cast<uint32_t>(rectXY);
  const auto rest = std::bit_cast<uint32_t>(metadata);
  const scenix::Vector2 from = scenix::Vector2(corner >> 16, corner & 0xFFFF) / 65535.f;
  const scenix::Vector2 size = scenix::Vector2(rest >> 14 & 0x3FFF, rest & 0x3FFF) / 16383.f;
  const scenix::Vector2 flip(rest >> 29 & 1, rest >> 28 & 1);
  return scenix::Rect::Between(from + flip * size, from + (1.f - flip) * size);
}

// In hundredths: 17 bits of the width, the lower 15 of the height.
inline float EncodeTileSize(float tiledWidth, float tiledHeight) noexcept {
  return std::bit_cast<float>(detail::Quantized(tiledWidth, 1000, 100) << 15 |
                              (detail::Quantized(tiledHeight, 1000, 100) & 0x7FFF));
}

// A byte each, 127 for the highest speed of 10.
inline float EncodeAnimationSpeed(float animX, float animY, float animZ, float animW) noexcept {
  const auto byte = [](float speed) { return detail::Quantized(speed, 10, 12.7f); };
  return std::bit_cast<float>(byte(animX) << 24 | byte(animY) << 16 | byte(animZ) << 8 |
                              byte(animW));
}

}  // namespace Entities
