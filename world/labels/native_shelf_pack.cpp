/*
 * Packs rectangles on shelves by keeping each shelf's free runs twice: in the shelf, sorted by x,
 * and in bins by size class. TryAlloc searches the bins, opens a new shelf if no run will do, and
 * puts the unused rest of the run back. Free merges a rectangle with the free runs beside it.
 * Insert and Remove change both places together, and the shelf must exist when they are called,
 * since its height chooses the bin.
 */
#include "world/labels/native_shelf_pack.h"

#include <algorithm>

namespace Vendar {

// Adds in 64 bits, because an overflow of int would be undefined; a sum out of range wraps in the
// cast.
int NativeIntRect::xMax() const {
  return static_cast<int>(int64_t{x} + w);
}

int NativeIntRect::yMax() const {
  return static_cast<int>(int64_t{y} + h);
}

bool NativeIntRect::Contains(const NativeIntRect& b) const {
  return x <= b.x && y <= b.y && b.xMax() <= xMax() && b.yMax() <= yMax();
}

// With a step of 8, a height of 28 gives (27 / 8 + 1) * 8 = 32, 32 stays 32, and 0 becomes 8.
int NativeShelfPack::QuantizeHeight(int h, int step) noexcept {
  step = std::max(step, 1);
  return ((std::max(h, step) - 1) / step + 1) * step;
}

std::optional<NativeShelfPack::Placed> NativeShelfPack::TryAlloc(int wantW, int wantH,
                                                                 int heightStep) {
  if (wantW < 1 || wantW > width_ || wantH > height_) return std::nullopt;
  const int height = QuantizeHeight(wantH, heightStep);
  std::optional<Seg> run = FindBest(wantW, height);
  if (!run) run = CreateShelf(height);
  if (!run) return std::nullopt;

  Remove(*run);
  if (run->w > wantW) Insert({run->shelf, run->x + wantW, run->w - wantW});
  const Shelf& shelf = shelves_[run->shelf];
  return Placed{run->shelf, {run->x, shelf.y, wantW, shelf.h}};
}

std::optional<NativeShelfPack::Seg> NativeShelfPack::FindBest(int width, int height) const {
  std::optional<Seg> best;
  for (int high = BinUtil::Log2Ceil(height); high <= BinUtil::Log2Ceil(height_); ++high) {
    for (int wide = BinUtil::Log2Ceil(width); wide <= BinUtil::Log2Ceil(width_); ++wide) {
      const std::vector<Seg>& bin = bins_[high][wide];
      for (auto run = bin.rbegin(); run != bin.rend(); ++run) {
        // A class spans several lengths, such as 5 to 8, so a run from the right bin may still be
        // too small.
        if (run->w < width || shelves_[run->shelf].h < height) continue;
        if (run->w == width) return *run;
        if (!best || run->w < best->w) best = *run;
      }
    }
  }
  return best;
}

std::optional<NativeShelfPack::Seg> NativeShelfPack::CreateShelf(int height) {
  if (height > height_ - GetNextY()) return std::nullopt;
  const Seg run{static_cast<int>(shelves_.size()), 0, width_};
  shelves_.push_back({GetNextY(), height, {}});
  Insert(run);
  return run;
}

int NativeShelfPack::GetNextY() const noexcept {
  return shelves_.empty() ? 0 : shelves_.back().y + shelves_.back().h;
}

// With free runs at 0 to 30 and 60 to 100, freeing x 30, width 30 first gives 30 to 100 and then 0
// to 100.
void NativeShelfPack::Free(int shelfIdx, int xPad, int wPad) {
  if (static_cast<size_t>(shelfIdx) >= shelves_.size() || wPad < 1) return;
  const std::vector<Seg>& runs = shelves_[shelfIdx].runs;
  Seg freed{shelfIdx, xPad, wPad};
  const auto right = std::ranges::find(runs, xPad + wPad, &Seg::x);
  if (right != runs.end()) {
    freed.w += right->w;
    Remove(*right);
  }
  const auto left = std::ranges::find(runs, xPad, [](const Seg& run) { return run.x + run.w; });
  if (left != runs.end()) {
    freed = {shelfIdx, left->x, left->w + freed.w};
    Remove(*left);
  }
  Insert(freed);
}

// Only shelves at the end go, so the indices that callers hold for the others stay right. An empty
// shelf below a used one keeps its height.
void NativeShelfPack::ReclaimTopEmptyShelves() {
  while (!shelves_.empty()) {
    const std::vector<Seg>& runs = shelves_.back().runs;
    if (runs.size() != 1 || runs[0].w != width_) return;
    Remove(runs[0]);
    shelves_.pop_back();
  }
}

std::vector<NativeShelfPack::Seg>& NativeShelfPack::BinOf(const Seg& run) {
  return bins_[BinUtil::Log2Ceil(shelves_[run.shelf].h)][BinUtil::Log2Ceil(run.w)];
}

void NativeShelfPack::Insert(const Seg& run) {
  std::vector<Seg>& runs = shelves_[run.shelf].runs;
  runs.insert(std::ranges::lower_bound(runs, run.x, {}, &Seg::x), run);
  BinOf(run).push_back(run);
}

// Takes a copy because callers pass an element of the very lists it erases from.
void NativeShelfPack::Remove(Seg run) {
  std::erase(shelves_[run.shelf].runs, run);
  std::erase(BinOf(run), run);
}

}  // namespace Vendar
