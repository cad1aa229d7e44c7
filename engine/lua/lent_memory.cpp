/*
 * Puts an allocator in front of a Lua state's own when the first block is lent, and waits for all
 * jobs before a lent block is resized or freed.
 */
#include "engine/lua/lent_memory.h"

#include <algorithm>
#include <bitset>
#include <cstdint>
#include <lua.hpp>
#include <vector>

#include "engine/frame/jobs.h"

namespace scenix {

namespace {

// Stands in front of a runtime's allocator.
class Watch {
 public:
  explicit Watch(lua_State* state) : allocate_(lua_getallocf(state, &heap_)) {
    lua_setallocf(state, &Allocate, this);
  }
  Watch(const Watch&) = delete;

  // The installed allocator function tells whether a watch is there, so no other record of it is
  // needed.
  static Watch* Of(lua_State* state) noexcept {
    void* watch = nullptr;
    return lua_getallocf(state, &watch) == &Allocate ? static_cast<Watch*>(watch) : nullptr;
  }

  void StepAside(lua_State* state) const noexcept { lua_setallocf(state, allocate_, heap_); }

  void Add(const void* block) {
    if (Has(block)) return;
    blocks_.push_back(block);
    sieve_[PlaceOf(block)] = true;
  }

 private:
  static constexpr size_t kSieveSize = 4096;

  // Address 65544 gives 65544 / 8 = 8193, and 8193 % 4096 = 1. Blocks can share a place, so Has
  // still searches the list when the bit is set.
  static size_t PlaceOf(const void* block) noexcept {
    return reinterpret_cast<uintptr_t>(block) / 8 % kSieveSize;
  }

  bool Has(const void* block) const noexcept {
    return sieve_[PlaceOf(block)] && std::ranges::find(blocks_, block) != blocks_.end();
  }

  static void* Allocate(void* self, void* block, size_t oldSize, size_t newSize) noexcept {
    Watch& watch = *static_cast<Watch*>(self);
    // Once the jobs are done no loan is left, so the whole list goes. A new allocation comes with
    // a null block, which is never in it.
    if (watch.Has(block)) [[unlikely]] {
      Jobs::CompleteAll();
      watch.blocks_.clear();
      watch.sieve_.reset();
    }
    return watch.allocate_(watch.heap_, block, oldSize, newSize);
  }

  void* heap_ = nullptr;
  lua_Alloc allocate_;
  std::vector<const void*> blocks_;
  std::bitset<kSieveSize> sieve_;  // spares nearly all other blocks the search
};

}  // namespace

void LentMemory::Add(lua_State* state, const void* block) {
  if (block == nullptr) return;
  Watch* watch = Watch::Of(state);
  if (watch == nullptr) watch = new Watch(state);  // the runtime's until TakeBack
  watch->Add(block);
}

void LentMemory::TakeBack(lua_State* state) {
  Jobs::CompleteAll();
  if (const Watch* watch = Watch::Of(state)) {
    // Must come before the delete, or the state would go on calling the deleted watch.
    watch->StepAside(state);
    delete watch;
  }
}

}  // namespace scenix
