/*
 * Keeps free rectangles in binary heaps, one for each power of two of area, so that a small host
 * is found early. Add, RemoveAt and Swap write down in _heapIndex where an item stands, which lets
 * Remove take one out from the middle without a search. Remove works out the class anew, so it
 * needs the rectangle that Push was given.
 */
#include "world/atlas/packing/free_bins.h"

#include <limits>
#include <utility>

namespace Vendar::DynamicAtlas {

namespace {
constexpr int kLeftoverWeight = 4;  // of the longer leftover side, against the wasted area
}

// By area, then by the shorter side: of two with 64 pixels, 2 x 32 comes before 8 x 8.
bool FreeBins::Item::operator<(const Item& other) const noexcept {
  return std::pair(w * h, std::min(w, h)) <
         std::pair(other.w * other.h, std::min(other.w, other.h));
}

void FreeBins::Push(int id, const NativeIntRect& r) {
  if (id >= std::ssize(_heapIndex)) _heapIndex.resize(id + 1, -1);
  Add(_heaps[BinOfArea(AreaOf(r))], {id, r.w, r.h});
}

void FreeBins::Remove(int id, const NativeIntRect& r) {
  if (id < std::ssize(_heapIndex) && _heapIndex[id] >= 0)
    RemoveAt(_heaps[BinOfArea(AreaOf(r))], _heapIndex[id]);
}

std::optional<int> FreeBins::TakeHost(int w, int h) {
  if (w < 1 || h < 1) return std::nullopt;
  // A host has at least the wanted area, so lower classes can't hold it: 8 x 8 starts at class 6.
  for (int bin = BinOfArea(int64_t{w} * h); bin < MAX_BINS; ++bin) {
    // A look at all of them costs less than taking a few out and putting them back.
    if (std::ranges::none_of(_heaps[bin], [=](const Item& item) { return item.Holds(w, h); }))
      continue;
    if (const auto host = TakeFromTop(_heaps[bin], w, h)) return host;
    return TakeBestFit(_heaps[bin], w, h);
  }
  return std::nullopt;
}

std::optional<int> FreeBins::TakeFromTop(Heap& heap, int w, int h) {
  std::optional<int> host;
  _scratch.clear();
  while (!host && !heap.empty() && _scratch.size() < SCAN_LIMIT) {
    const Item top = RemoveAt(heap, 0);
    if (top.Holds(w, h))
      host = top.id;
    else
      _scratch.push_back(top);
  }
  // Put back after the loop, since one that went back earlier would be on top again.
  for (const Item& item : _scratch) Add(heap, item);
  return host;
}

std::optional<int> FreeBins::TakeBestFit(Heap& heap, int w, int h) {
  size_t best = heap.size();
  int leastWaste = std::numeric_limits<int>::max();
  for (size_t place = 0; place < heap.size(); ++place) {
    const Item& item = heap[place];
    if (!item.Holds(w, h)) continue;
    // For 8 x 8, a host of 20 x 8 costs 96 + 4 * 12 = 144 and one of 13 x 13 costs 105 + 4 * 5 =
    // 125, so the larger but squarer one wins.
    const int waste = item.w * item.h - w * h + kLeftoverWeight * std::max(item.w - w, item.h - h);
    if (waste < leastWaste) best = place, leastWaste = waste;
  }
  if (best == heap.size()) return std::nullopt;
  return RemoveAt(heap, best).id;
}

void FreeBins::Add(Heap& heap, const Item& item) {
  _heapIndex[item.id] = static_cast<int>(heap.size());
  heap.push_back(item);
  SiftUp(heap, heap.size() - 1);
}

FreeBins::Item FreeBins::RemoveAt(Heap& heap, size_t place) {
  Swap(heap, place, heap.size() - 1);
  const Item removed = heap.back();
  heap.pop_back();
  // After the swap, which writes a place for this id too.
  _heapIndex[removed.id] = -1;
  // The item that fills the gap may come from another branch, so it can belong further down or
  // further up.
  if (place < heap.size()) SiftUp(heap, SiftDown(heap, place));
  return removed;
}

void FreeBins::Swap(Heap& heap, size_t a, size_t b) {
  std::swap(heap[a], heap[b]);
  _heapIndex[heap[a].id] = static_cast<int>(a);
  _heapIndex[heap[b].id] = static_cast<int>(b);
}

void FreeBins::SiftUp(Heap& heap, size_t place) {
  for (; place > 0 && heap[place] < heap[(place - 1) / 2]; place = (place - 1) / 2) {
    Swap(heap, place, (place - 1) / 2);
  }
}

size_t FreeBins::SiftDown(Heap& heap, size_t place) {
  for (size_t child = 2 * place + 1; child < heap.size(); child = 2 * place + 1) {
    if (child + 1 < heap.size() && heap[child + 1] < heap[child]) ++child;
    if (!(heap[child] < heap[place])) break;
    Swap(heap, place, child);
    place = child;
  }
  return place;
}

}  // namespace Vendar::DynamicAtlas
