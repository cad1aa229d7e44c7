#pragma once

#include <vector>

#include "world/atlas/packing/guillotine.h"

namespace Vendar::DynamicAtlas {

// The simplest packer: it looks through all free rectangles for the smallest that fits, and after
// each call joins each with the later ones that continue it.
class NativeGuillotinePack : public PackedArea {
 public:
  void Initialize(int w, int h, int padding);
  void Dispose();

  bool TryInsert(int w, int h, NativeIntRect& placed);  // zero when nothing fits
  void Remove(const NativeIntRect& r);  // once for each that was placed; that is not checked
  void CopyFreeRects(std::vector<NativeIntRect>& dst) const;

  int FreeCount() const;
  int LargestFreeRectArea() const;

 private:
  void RemoveAtSwapBack(size_t index);
  void Merge();

  std::vector<NativeIntRect> _free;
};

}  // namespace Vendar::DynamicAtlas
