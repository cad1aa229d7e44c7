#pragma once

#include <vector>

#include "world/atlas/packing/free_bins.h"

namespace Vendar::DynamicAtlas {

// A packer with a flat list of free rectangles, which it joins a little at every sixteenth call.
class NativeBinnedGuillotinePack : public PackedArea {
 public:
  static constexpr int COALESCE_EVERY = 16;
  static constexpr int COALESCE_BUDGET = 1024;  // comparisons; the next pass goes on from there

  void Initialize(int w, int h, int quantization);
  void Dispose();

  bool TryInsert(int w, int h, NativeIntRect& placed);  // zero when nothing fits
  void Remove(const NativeIntRect& r);  // once for each that was placed; that is not checked
  void CopyFreeRects(std::vector<NativeIntRect>& dst) const;

 private:
  struct FreeNode {
    NativeIntRect r;
    bool alive;
  };

  void AddFree(const NativeIntRect& r);
  void Kill(int id);
  void KeepHouse();
  void Coalesce(int budget);
  void Compare(int a, int b);
  void CompactIds();

  std::vector<FreeNode> _nodes;
  std::vector<int> _freeIds;  // dead ones stay until they are many
  FreeBins _heaps;
  unsigned _opCounter = 0;
  int _deadSinceCompact = 0;
  size_t _ci = 0;  // the pair that is compared next
  size_t _cj = 0;
};

}  // namespace Vendar::DynamicAtlas
