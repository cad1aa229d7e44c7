#pragma once

#include <array>
#include <optional>
#include <vector>

#include "world/atlas/packing/guillotine.h"

namespace Vendar::DynamicAtlas {

// Free rectangles by their size class, each class a heap with the smallest on top. The caller knows
// them by small numbers of its own.
class FreeBins {
 public:
  static constexpr int SCAN_LIMIT = 24;

  void Push(int id, const NativeIntRect& r);
  void Remove(int id, const NativeIntRect& r);  // nothing when it isn't there

  // Takes out one that holds w by h, from the lowest class that has one: the first among that
  // class's SCAN_LIMIT smallest, else the one that fits best.
  std::optional<int> TakeHost(int w, int h);

 private:
  struct Item {
    int id, w, h;
    bool Holds(int width, int height) const noexcept { return w >= width && h >= height; }
    bool operator<(const Item& other) const noexcept;
  };
  using Heap = std::vector<Item>;

  std::optional<int> TakeFromTop(Heap& heap, int w, int h);
  std::optional<int> TakeBestFit(Heap& heap, int w, int h);
  void Add(Heap& heap, const Item& item);
  Item RemoveAt(Heap& heap, size_t place);
  void Swap(Heap& heap, size_t a, size_t b);
  void SiftUp(Heap& heap, size_t place);
  size_t SiftDown(Heap& heap, size_t place);

  std::array<Heap, MAX_BINS> _heaps;
  std::vector<int> _heapIndex;  // by id; -1 for one that is in no heap
  std::vector<Item> _scratch;
};

}  // namespace Vendar::DynamicAtlas
