#pragma once

#include <unordered_map>
#include <vector>

#include "world/atlas/packing/free_bins.h"

namespace Vendar::DynamicAtlas {

// The packer of the atlas's pages. Its cuts form a tree, and two halves that are both free again
// become one.
class NativeBspGuillotinePack : public PackedArea {
 public:
  void Initialize(int w, int h, int quantization);
  void Dispose();

  bool TryInsert(int w, int h, NativeIntRect& placed);  // zero when nothing fits
  void Remove(const NativeIntRect& r);                  // nothing for one that isn't placed
  void CopyFreeRects(std::vector<NativeIntRect>& dst) const;

 private:
  enum State : uint8_t { FREE = 0, FULL = 1, INTERNAL = 2, MERGED = 3 };
  static constexpr int kNone = -1;
  struct Node {
    NativeIntRect r;
    int parent;
    int left = kNone;
    int right = kNone;
    State state;
  };

  static uint64_t KeyOf(const NativeIntRect& r) noexcept;
  int AddNode(const NativeIntRect& r, int parent, State state);  // none for an empty one
  void Free(int id);
  void MergeAbove(int id);

  std::vector<Node> _nodes;
  FreeBins _heaps;
  std::unordered_map<uint64_t, int> _rectToLeaf;
};

}  // namespace Vendar::DynamicAtlas
