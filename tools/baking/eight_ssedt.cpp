/*
 * Measures how far each pixel lies from the nearest marked one and packs the result into a new
 * texture. ComputeEDT seeds a grid with 0 for marked pixels and `unreached` for the rest, lets
 * four sweeps lower the cells in place, then has EncodeFloatRG split each share over red and
 * green. The decoders add the channels back up by weight.
 */
#include "tools/baking/eight_ssedt.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/object/register.h"

namespace global {

using namespace scenix;

namespace {

constexpr float kDiagonal = 1.4142135f;
// Fraction(1) is 0, so a share of 1 would be stored like that of a marked pixel.
constexpr float kMostShare = 0.999999f;
constexpr float kStep = 1 / 255.f;

float Fraction(float x) {
  return x - std::floor(x);
}

bool IsMarked(Pixel pixel, EdgeType channel, bool reverse) {
  const int unmarked = reverse ? 255 : 0;
  switch (channel) {
    case EdgeType::Red:
      return pixel.r != unmarked;
    case EdgeType::Green:
      return pixel.g != unmarked;
    case EdgeType::Blue:
      return pixel.b != unmarked;
  }
  return false;
}

struct Distances {
  // Walks in the directions (dx, dy); each cell learns from the three neighbours behind it.
  void Sweep(int dx, int dy) {
    for (int row = 0; row < height; ++row) {
      float* const line = &cells[static_cast<size_t>((dy > 0 ? row : height - 1 - row) * width)];
      for (int column = 0; column < width; ++column) {
        float* const cell = line + (dx > 0 ? column : width - 1 - column);
        // Reads only cells that this sweep has already passed, so one pass carries a distance
        // across the grid. An untouched cell stays exactly at `unreached`, which the equality
        // tests rely on.
        if (row > 0) *cell = std::min(*cell, cell[-dy * width] + 1);
        if (column > 0) *cell = std::min(*cell, cell[-dx] + 1);
        if (row > 0 && column > 0) *cell = std::min(*cell, cell[-dy * width - dx] + kDiagonal);
        if (*cell != unreached) largest = std::max(largest, *cell);
      }
    }
  }

  int width, height;
  // Above any real distance, which is at most width + height - 2. It needs the two members
  // declared before it.
  float unreached = static_cast<float>(width * height);
  float largest = 0;
  std::vector<float> cells = {};
};

}  // namespace

Ref<Texture> EightSSEDT::ComputeEDT(Ref<Texture> tex, float basicMaxDistance, EdgeType edgeType,
                                    bool reverse) {
  Distances grid{tex->GetWidth(), tex->GetHeight()};
  grid.cells.reserve(tex->GetPixels().size());
  for (const Pixel pixel : tex->GetPixels()) {
    grid.cells.push_back(IsMarked(pixel, edgeType, reverse) ? 0 : grid.unreached);
  }
  // One sweep for each diagonal direction. The cell one column after and one row before a lone
  // mark holds 2 after the first two, and 1.414 only after Sweep(1, -1).
  grid.Sweep(1, 1);
  grid.Sweep(-1, -1);
  grid.Sweep(1, -1);
  grid.Sweep(-1, 1);

  // Cancels out of the share, which is distance / basicMaxDistance: 5 of 10 gives 0.5. It only
  // mustn't be 0, as `largest` is when every pixel is marked.
  const float maxD =
      grid.largest > 0 ? grid.largest : static_cast<float>(std::max(grid.width, grid.height));
  const Ref<Texture> field = Create<Texture>(grid.width, grid.height);
  std::ranges::transform(grid.cells, field->GetPixels().begin(), [&](float distance) {
    const float share =
        distance == grid.unreached ? 1 : maxD / basicMaxDistance * (distance / maxD);
    const Vector2 packed = EncodeFloatRG(std::clamp(share, 0.f, kMostShare));
    return ToPixel({packed.x, packed.y, 0, 0});
  });
  return field;
}

Vector2 EightSSEDT::EncodeFloatRG(float v) {
  // For 0.5, low is Fraction(127.5) = 0.5 and red is 0.5 - 0.5 / 255 = 127 / 255, a whole 8-bit
  // step. Green holds the rest.
  const float low = Fraction(255 * v);
  return {Fraction(v) - low * kStep, low};
}

float EightSSEDT::DecodeFloatRG(const Vector2& enc) {
  return enc.x + enc.y * kStep;
}

Vector4 EightSSEDT::EncodeFloatRGBA(float v) {
  // The factors are powers of 255; each of the first three channels gives up the part that the
  // next one holds.
  const Vector4 u{Fraction(v), Fraction(255 * v), Fraction(65025 * v), Fraction(16581375 * v)};
  return u - Vector4(u.y, u.z, u.w, u.w) * kStep;
}

float EightSSEDT::DecodeFloatRGBA(const Vector4& enc) {
  return enc.x + enc.y * kStep + enc.z * (1 / 65025.f) + enc.w * (1 / 16581375.f);
}

const bool kEdgeTypes = RegisterEnum<EdgeType, EdgeType::Red, EdgeType::Green, EdgeType::Blue>();
namespace {
const auto kEightSSEDT = Register<EightSSEDT>()
                             .Method<&EightSSEDT::ComputeEDT>()
                             .Method<&EightSSEDT::EncodeFloatRG>()
                             .Method<&EightSSEDT::DecodeFloatRG>()
                             .Method<&EightSSEDT::EncodeFloatRGBA>()
                             .Method<&EightSSEDT::DecodeFloatRGBA>();
}  // namespace

}  // namespace global
