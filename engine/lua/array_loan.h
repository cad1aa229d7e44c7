#pragma once

#include <cstddef>
#include <forward_list>
#include <memory_resource>

#include "engine/lua/pinned_array.h"

namespace scenix {

class LuaEntry;

// The way to the memory of pinned arrays. While one of these lives, the scripts of its arrays run
// on no other thread, so nothing moves. Jobs that are scheduled meanwhile may use the memory until
// they end: a script that lets such an array grow waits for them.
//
//   ArrayLoan lend;
//   job = Jobs::ScheduleParallel(count, 64, [slots = lend(numbers)](int begin, int end) { ... });
class ArrayLoan {
 public:
  ArrayLoan() noexcept;
  ~ArrayLoan();
  ArrayLoan(const ArrayLoan&) = delete;
  ArrayLoan& operator=(const ArrayLoan&) = delete;

  PinnedSlots operator()(const PinnedArray& array);  // none of an array that isn't valid

 private:
  // One for each environment, the latest first. There is room for the usual ones.
  alignas(std::max_align_t) std::byte room_[128];
  std::pmr::monotonic_buffer_resource memory_{room_, sizeof room_};
  std::pmr::forward_list<LuaEntry> entries_;
  const void* environment_ = nullptr;  // of the latest
};

}  // namespace scenix
