/*
 * Keeps the size and the count of free pixels for the packers, and registers them with the
 * engine's object system. SetArea starts with all of it free, and CountAsFree adds what comes
 * back.
 */
#include "world/atlas/packing/guillotine.h"

#include <algorithm>
#include <cstdint>

#include "engine/draw/texture.h"
#include "engine/object/register.h"
#include "world/atlas/packing/binned_pack.h"
#include "world/atlas/packing/bsp_pack.h"
#include "world/atlas/packing/plain_pack.h"

namespace Vendar::DynamicAtlas {

void PackedArea::SetArea(int w, int h, int pad) {
  if (std::min(w, h) < 0 || std::max(w, h) > scenix::Texture::kLargestSide) {
    throw scenix::Error(scenix::Format("an area of {0} x {1} pixels can't be packed", w, h));
  }
  _w = w;
  _h = h;
  _pad = pad;
  _freeArea = w * h;
}

void PackedArea::CountAsFree(const NativeIntRect& r) {
  // Negative numbers are ruled out first, so the subtractions can't overflow as r.x + r.w could.
  // With x 32 and a width of 1,000,000,000 in an area 64 wide, the width is compared with 32. An
  // empty rectangle inside passes and adds nothing.
  if (std::min({r.x, r.y, r.w, r.h}) < 0 || r.w > _w - r.x || r.h > _h - r.y) {
    throw scenix::Error(scenix::Format("{0} x {1} pixels at {2}, {3} lie outside of {4} x {5}", r.w,
                                       r.h, r.x, r.y, _w, _h));
  }
  // A rectangle given back repeatedly is counted each time, so the sum is made in 64 bits and
  // stops at the largest int.
  _freeArea = static_cast<int>(std::min<int64_t>(int64_t{_freeArea} + AreaOf(r), INT32_MAX));
}

namespace {

template <class Pack>
auto RegisterPack() {
  return scenix::Register<Pack, PackedArea>()
      .NoHotfix()
      .template Method<&Pack::Initialize>()
      .template Method<&Pack::Dispose>()
      .template Method<&Pack::CopyFreeRects>()
      .template Method<&Pack::TryInsert>()
      .template Method<&Pack::Remove>();
}

// Statics of one source file are initialized from top to bottom, so the base is registered before
// the packers that name it.
const auto kArea = scenix::Register<PackedArea>()
                       .NoHotfix()
                       .Property<&PackedArea::Width>()
                       .Property<&PackedArea::Height>()
                       .Property<&PackedArea::Padding>()
                       .Property<&PackedArea::FreeArea>();
const auto kTree = RegisterPack<NativeBspGuillotinePack>();
const auto kBinned = RegisterPack<NativeBinnedGuillotinePack>();
const auto kPlain = RegisterPack<NativeGuillotinePack>()
                        .Property<&NativeGuillotinePack::FreeCount>()
                        .Property<&NativeGuillotinePack::LargestFreeRectArea>();

}  // namespace

}  // namespace Vendar::DynamicAtlas
