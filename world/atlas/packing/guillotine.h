#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "world/labels/native_shelf_pack.h"

// What the packers share. Each hands out rectangles of an area, unturned, and cuts the rest of the
// free rectangle that it took in two. Places are pixels from the lower left. Main thread.
namespace Vendar::DynamicAtlas {

constexpr int MAX_BINS = 16;

// The size class of an area: the last takes all from 32768 on.
constexpr int BinOfArea(int64_t a) noexcept {
  const int log2 =
      static_cast<int>(std::bit_width(static_cast<uint64_t>(std::max<int64_t>(a, 1)))) - 1;
  return std::min(log2, MAX_BINS - 1);
}

constexpr int AreaOf(const NativeIntRect& r) noexcept {
  return r.w * r.h;
}

// A rectangle placed in the corner of a free one. The first cut goes through the whole host and
// leaves the larger rest; either rest may be empty.
struct Cut {
  constexpr Cut(const NativeIntRect& host, int w, int h) noexcept : placed{host.x, host.y, w, h} {
    const int dw = host.w - w, dh = host.h - h;
    const bool isAcross = dw < dh;
    strip = {host.x, host.y, isAcross ? host.w : w, isAcross ? h : host.h};
    const NativeIntRect above{host.x, host.y + h, strip.w, dh};
    const NativeIntRect beside{host.x + w, host.y, dw, strip.h};
    firstRest = isAcross ? above : beside;
    secondRest = isAcross ? beside : above;
  }

  NativeIntRect placed;
  NativeIntRect strip;  // `placed` with `secondRest`
  NativeIntRect firstRest;
  NativeIntRect secondRest;
};

// Whether `b` begins where `a` ends, to its right or above it, and they make one rectangle.
constexpr bool Continues(const NativeIntRect& a, const NativeIntRect& b) noexcept {
  return (a.y == b.y && a.h == b.h && a.x + a.w == b.x) ||
         (a.x == b.x && a.w == b.w && a.y + a.h == b.y);
}
constexpr NativeIntRect Joined(const NativeIntRect& a, const NativeIntRect& b) noexcept {
  return {a.x, a.y, b.x + b.w - a.x, b.y + b.h - a.y};
}

class PackedArea {
 public:
  int Width() const noexcept { return _w; }
  int Height() const noexcept { return _h; }
  int Padding() const noexcept { return _pad; }  // as given; places get none
  int FreeArea() const noexcept { return _freeArea; }

 protected:
  void SetArea(int w, int h, int pad);  // throws Error for a size that no texture has
  // Counts a rectangle as free again. Throws Error for one that doesn't lie in the area.
  void CountAsFree(const NativeIntRect& r);

  int _w = 0;
  int _h = 0;
  int _pad = 0;
  int _freeArea = 0;
};

}  // namespace Vendar::DynamicAtlas
