#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/draw/texture.h"

namespace scenix {

// A picture outside of any texture; row 0 is the lowest one. Any thread.
struct Image {
  int width;
  int height;
  std::vector<Pixel> pixels;
};

// Reads a PNG or JPEG file. None when it is neither, is damaged or has a side above `largestSide`:
// such files come from anywhere.
std::optional<Image> DecodeImage(std::span<const uint8_t> file, int largestSide);

Bytes EncodePng(std::span<const Pixel> pixels, int width, int height);

}  // namespace scenix
