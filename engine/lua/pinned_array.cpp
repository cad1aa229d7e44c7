#include "engine/lua/pinned_array.h"

#include <lua.hpp>
#include <string>

#include "engine/base/error.h"
#include "engine/lua/lent_memory.h"
#include "engine/lua/lua_core.h"

namespace scenix {

PinnedArray::PinnedArray(LuaTable table) : table_(std::move(table)) {
  if (!table_) return;
  if (!IsTableLayoutKnown()) throw Error("tables of this script runtime can't be pinned");
  const LuaEntry entry(table_.GetHeld()->Core());
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, table_.GetHeld()->Reference());
  address_ = lua_topointer(entry.State(), -1);
}

PinnedSlots PinnedArray::Slots() const noexcept {
  return IsValid() ? PinnedSlots::Of(address_) : PinnedSlots();
}

PinnedSlots PinnedArray::LendToJobs() const {
  if (!IsValid()) return {};
  const LuaEntry entry(table_.GetHeld()->Core());
  const PinnedSlots slots = Slots();
  LentMemory::Add(entry.State(), slots.Memory());
  return slots;
}

PinnedSlots PinnedArray::SlotsWith(int64_t index) const {
  const PinnedSlots slots = Slots();
  if (index < 1 || index > slots.Capacity()) {
    throw Error("no slot " + std::to_string(index) + " in a pinned array of " +
                std::to_string(slots.Capacity()));
  }
  return slots;
}

}  // namespace scenix
