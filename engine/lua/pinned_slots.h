#pragma once

#include <atomic>
#include <bit>
#include <cmath>
#include <cstdint>

struct lua_State;

namespace scenix {

// The numbers of a script's table where they lie, for jobs: an address and a capacity, nothing else
// of the script. Slots are counted from 1, as scripts do. The table must stay alive and may not
// grow while somebody uses this.
//
// Any thread, also when others read and write the same slot: a reader then gets the old number or
// the new one. An index outside the array reads as 0 and is not written, so counts and indices that
// come from scripts need no check of their own.
class PinnedSlots {
 public:
  PinnedSlots() noexcept = default;
  // `slots` begins with that of index 0, which doesn't count.
  PinnedSlots(uint64_t* slots, int capacity) noexcept
      : slots_(slots), capacity_(static_cast<uint64_t>(capacity)) {}
  // Of a table by its address, as lua_topointer gives it. None when the runtime keeps tables in
  // another way than we know.
  static PinnedSlots Of(const void* table) noexcept;

  int Capacity() const noexcept { return static_cast<int>(capacity_); }
  const void* Memory() const noexcept { return slots_; }

  double Number(int64_t index) const noexcept {
    const uint64_t bits = Load(index);
    if (bits <= kLastNumber) [[likely]]
      return std::bit_cast<double>(bits);
    return bits >> 32 == kInteger ? static_cast<int32_t>(bits) : 0;
  }

  // A fraction is cut toward zero. Numbers from 2^63 on give the bits of an unsigned 64-bit mask.
  int64_t Integer(int64_t index) const noexcept {
    const uint64_t bits = Load(index);
    if (bits << 1 < kFirstHuge << 1) [[likely]]  // the shift drops the sign
      return static_cast<int64_t>(std::bit_cast<double>(bits));
    return RareInteger(bits);
  }

  // The 64 bits of a number, for slots that carry something else in a number's place.
  uint64_t Bits(int64_t index) const noexcept { return std::bit_cast<uint64_t>(Number(index)); }

  void Write(int64_t index, double number) const noexcept {
    if (!Holds(index)) [[unlikely]]
      return;
    // Other forms of "not a number" mean tables and functions to the scripts.
    if (number != number) [[unlikely]]
      number = std::bit_cast<double>(kLastNumber);
    std::atomic_ref(slots_[index])
        .store(std::bit_cast<uint64_t>(number), std::memory_order_relaxed);
  }

 private:
  static constexpr uint64_t kLastNumber = 0xFFF8000000000000;
  static constexpr uint64_t kInteger = 0xFFF90000;  // upper half of a slot with a 32-bit integer

  static constexpr uint64_t kFirstHuge = std::bit_cast<uint64_t>(0x1p63);

  [[gnu::cold, gnu::const]] static int64_t RareInteger(uint64_t bits) noexcept;

  bool Holds(int64_t index) const noexcept { return static_cast<uint64_t>(index) - 1 < capacity_; }
  uint64_t Load(int64_t index) const noexcept {
    if (!Holds(index)) [[unlikely]]
      return 0;
    return std::atomic_ref(slots_[index]).load(std::memory_order_relaxed);
  }

  uint64_t* slots_ = nullptr;
  uint64_t capacity_ = 0;
};

// Looks whether the runtime keeps tables as PinnedSlots expects, once for each environment. Logs an
// error when it doesn't.
void CheckTableLayout(lua_State* state);
bool IsTableLayoutKnown() noexcept;

}  // namespace scenix
