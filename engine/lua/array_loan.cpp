/*
 * Lends out the slots of pinned arrays: it keeps an entry into each array's environment and
 * records the memory as lent there.
 */
#include "engine/lua/array_loan.h"

#include "engine/lua/lent_memory.h"
#include "engine/lua/lua_core.h"

namespace scenix {

ArrayLoan::ArrayLoan() noexcept : entries_(&memory_) {}
ArrayLoan::~ArrayLoan() = default;

PinnedSlots ArrayLoan::operator()(const PinnedArray& array) {
  if (!array.IsValid()) return {};
  LuaCore& core = array.GetTable().GetHeld()->Core();
  // Only the latest environment is compared, so arrays of A, B, A make three entries.
  if (environment_ != &core) {
    entries_.emplace_front(core);
    environment_ = &core;
  }
  const PinnedSlots slots = PinnedSlots::Of(array.address_);
  LentMemory::Add(entries_.front().State(), slots.Memory());
  return slots;
}

}  // namespace scenix
