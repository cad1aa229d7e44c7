/*
 * Keeps a grid as one flat array of bytes, where the cell at (x, y) sits at x + y * width. The
 * constructor fixes the size; after that the cells change in bulk or one by one, and single
 * accesses share one bounds check. Beside it stand logging helpers and a formatter for sizes, and
 * both classes are registered during static initialization.
 */
#include "world/fog/fog_mask_data.h"

#include <algorithm>

#include "engine/base/limits.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Fog {

// A negative side counts as 0 and gives an empty grid. The product is taken in 64 bits, since
// 65536 * 65536 would overflow an int before CheckedCount sees it. The cells are built last and so
// use the clamped sides.
FogMaskData::FogMaskData(int width, int height)
    : width_(std::max(width, 0)),
      height_(std::max(height, 0)),
      cells_(scenix::CheckedCount(int64_t{width_} * height_, "cells of a fog mask",
                                  scenix::kMostBytesAtOnce / 4)) {}

int FogMaskData::Width() const {
  return width_;
}

int FogMaskData::Height() const {
  return height_;
}

bool FogMaskData::ValidateCoordinates(int x, int y) const {
  return x >= 0 && x < width_ && y >= 0 && y < height_;
}

const scenix::Bytes& FogMaskData::GetMapData() const {
  return cells_;
}

// Surplus values are dropped; with too few, the remaining cells keep their old state.
void FogMaskData::SetMapData(const std::vector<int32_t>& data) {
  std::copy_n(data.begin(), std::min(data.size(), cells_.size()), cells_.begin());
}

void FogMaskData::ClearMapData() {
  std::ranges::fill(cells_, 0);
}

uint8_t FogMaskData::GetMapDataNode(int x, int y) const {
  return ValidateCoordinates(x, y) ? cells_.at(x + static_cast<size_t>(y) * width_) : 0;
}

void FogMaskData::SetMapDataNode(int x, int y, uint8_t state) {
  if (ValidateCoordinates(x, y)) cells_.at(x + static_cast<size_t>(y) * width_) = state;
}

void FogDebug::Log(const std::string& text) {
  scenix::Log::Info("[Fog]{0}", text);
}

void FogDebug::LogError(const std::string& text) {
  Log(text);
}

void FogDebug::LogAllocSize(const std::string&, int, int) {}

std::string FogDebug::GetSize(int baseSize, int num) {
  double size = static_cast<double>(baseSize) * num;
  for (const char* unit : {" B", " KB", " MB", " GB"}) {
    if (size <= 1024) {
      std::string number = scenix::Format("{0:F3}", size);
      // The decimal point stops the cut, so zeros of the whole part survive: "1000.000" becomes
      // "1000." and then "1000".
      number.erase(number.find_last_not_of('0') + 1);
      if (number.ends_with('.')) number.pop_back();
      return (size == 0 ? "" : number) + unit;
    }
    size /= 1024;
  }
  return scenix::Format("{0:F3} TB", size);
}

namespace {

const auto kData = scenix::Register<FogMaskData>()
                       .Constructor<int, int>()
                       .Property<&FogMaskData::Width>()
                       .Property<&FogMaskData::Height>()
                       .Method<&FogMaskData::ValidateCoordinates>()
                       .Method<&FogMaskData::GetMapData>()
                       .Method<&FogMaskData::SetMapData>()
                       .Method<&FogMaskData::ClearMapData>()
                       .Method<&FogMaskData::GetMapDataNode>()
                       .Method<&FogMaskData::SetMapDataNode>();

const auto kDebug = scenix::Register<FogDebug>()
                        .Method<&FogDebug::Log>()
                        .Method<&FogDebug::LogError>()
                        .Method<&FogDebug::LogAllocSize>()
                        .Method<&FogDebug::GetSize>();

}  // namespace

}  // namespace Fog
