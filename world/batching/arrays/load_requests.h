#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <utility>

namespace Entities {

// The wish to load or unload resources of one point.
struct FilterWord {
  int32_t index = 0;      // of the point, from 0
  float dist = 0;         // squared, from the view's centre to its edge
  uint64_t viewWord = 0;  // a bit for each resource
};

// Some of the nearest requests, in a heap with the nearest on top. When it is full a request
// competes with the one in the last place only: that is cheap, and what is dropped comes again in
// the next frame.
class LoadRequests {
 public:
  static constexpr int kCapacity = 16;

  std::span<const FilterWord> All() const noexcept { return {heap_.data(), count_}; }

  void Add(const FilterWord& request) noexcept {
    if (count_ < kCapacity) {
      ++count_;
    } else if (!(request.dist < heap_.back().dist)) {
      return;
    }
    size_t place = count_ - 1;
    for (; place > 0 && request.dist < heap_[(place - 1) / 2].dist; place = (place - 1) / 2) {
      heap_[place] = heap_[(place - 1) / 2];
    }
    heap_[place] = request;
  }

  // Of a heap that isn't empty.
  FilterWord TakeNearest() noexcept {
    const FilterWord nearest = heap_[0];
    const FilterWord moved = heap_[--count_];
    size_t place = 0;
    for (size_t child = 1; child < count_; place = child, child = 2 * child + 1) {
      if (child + 1 < count_ && heap_[child + 1].dist < heap_[child].dist) ++child;
      if (!(heap_[child].dist < moved.dist)) break;
      heap_[place] = heap_[child];
    }
    heap_[place] = moved;
    return nearest;
  }

 private:
  std::array<FilterWord, kCapacity> heap_;
  size_t count_ = 0;
};

}  // namespace Entities
