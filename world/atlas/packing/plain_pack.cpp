/*
 * Packs with one unsorted list of free rectangles. TryInsert cuts the smallest host in up to two
 * rests, Remove appends what comes back, and both end with Merge. The list's order changes with
 * each removal from it, and it decides what Merge can join.
 */
#include "world/atlas/packing/plain_pack.h"

namespace Vendar::DynamicAtlas {

using Pack = NativeGuillotinePack;

void Pack::Initialize(int w, int h, int padding) {
  SetArea(w, h, padding);
  _free = {{0, 0, w, h}};
}

void Pack::Dispose() {
  *this = {};
}

bool Pack::TryInsert(int w, int h, NativeIntRect& placed) {
  // Cleared first, so that a refused call leaves zero.
  placed = {};
  size_t best = _free.size();
  for (size_t i = 0; i < _free.size(); ++i) {
    if (_free[i].w < w || _free[i].h < h) continue;
    if (best == _free.size() || AreaOf(_free[i]) < AreaOf(_free[best])) best = i;
  }
  if (best == _free.size() || w < 1 || h < 1) return false;
  const Cut cut(_free[best], w, h);
  // The cut holds its own rectangles, so the host's entry can be overwritten now.
  RemoveAtSwapBack(best);
  for (const NativeIntRect& rest : {cut.firstRest, cut.secondRest}) {
    if (AreaOf(rest) > 0) _free.push_back(rest);
  }
  placed = cut.placed;
  _freeArea -= AreaOf(placed);
  Merge();
  return true;
}

void Pack::Remove(const NativeIntRect& r) {
  // Throws before the list is touched.
  CountAsFree(r);
  _free.push_back(r);
  Merge();
}

void Pack::RemoveAtSwapBack(size_t index) {
  _free[index] = _free.back();
  _free.pop_back();
}

void Pack::Merge() {
  for (size_t i = 0; i < _free.size(); ++i) {
    for (size_t j = i + 1; j < _free.size();) {
      if (_free[i].Contains(_free[j])) {
        RemoveAtSwapBack(j);
      } else if (_free[j].Contains(_free[i])) {
        // The last rectangle now stands at i and has been compared with none of the later ones, so
        // j starts over.
        RemoveAtSwapBack(i);
        j = i + 1;
      } else if (Continues(_free[i], _free[j])) {
        // Those between i and j are not compared with the grown rectangle until the next call of
        // Merge.
        _free[i] = Joined(_free[i], _free[j]);
        RemoveAtSwapBack(j);
      } else {
        // Just here does j move on; after a removal another rectangle stands at j.
        ++j;
      }
    }
  }
}

void Pack::CopyFreeRects(std::vector<NativeIntRect>& dst) const {
  dst = _free;
}

int Pack::FreeCount() const {
  return static_cast<int>(_free.size());
}

int Pack::LargestFreeRectArea() const {
  int largest = 0;
  for (const NativeIntRect& r : _free) largest = std::max(largest, AreaOf(r));
  return largest;
}

}  // namespace Vendar::DynamicAtlas
