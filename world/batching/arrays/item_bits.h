#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "engine/lua/pinned_slots.h"

namespace Entities {

// One bit for each item of a parallel job. The job's batches are whole words, and it stores every
// word: so no two workers share one, and nothing is cleared between frames.
class ItemBits {
 public:
  static constexpr int kWordSize = 64;

  // Of a job over `count` items: about one batch for each worker.
  static int BatchSize(int count);

  void Resize(int count);
  // The bits of the items from `firstItem` on, which counts from 0 and begins a word.
  void Store(int firstItem, uint64_t word) noexcept { words_[firstItem / kWordSize] = word; }

  // Calls `visit` with the items that are set, counted from 1 and in order, `most` at most. Gives
  // their number.
  template <class Visit>
  int ForEach(int most, const Visit& visit) const {
    int count = 0;
    for (size_t index = 0; index < words_.size(); ++index) {
      for (uint64_t word = words_[index]; word != 0; word &= word - 1) {
        if (count >= most) return count;
        visit(static_cast<int>(index) * kWordSize + std::countr_zero(word) + 1);
        ++count;
      }
    }
    return count;
  }

  // Into a script's queue: the count in slot 1, then the items. Those that don't fit are dropped;
  // the next frame finds them again.
  void Gather(const scenix::PinnedSlots& queue) const noexcept;

 private:
  std::vector<uint64_t> words_;
};

}  // namespace Entities
