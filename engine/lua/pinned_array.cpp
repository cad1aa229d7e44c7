/*
 * Notes the address of a script's table once and reads its slots through that. The reference held
 * by `table_` keeps the table alive, but its array part may move when it grows, so each access
 * asks PinnedSlots::Of anew instead of keeping the slots.
 */
#include "engine/lua/pinned_array.h"

#include <lua.hpp>
#include <string>

#include "engine/base/error.h"
#include "engine/lua/lua_core.h"

namespace scenix {

PinnedArray::PinnedArray(LuaTable table) : table_(std::move(table)) {
  if (!table_) return;
  if (!IsTableLayoutKnown()) throw Error("tables of this script runtime can't be pinned");
  const LuaEntry entry(table_.GetHeld()->Core());
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, table_.GetHeld()->Reference());
  address_ = lua_topointer(entry.State(), -1);
}

int PinnedArray::Capacity() const noexcept {
  return IsValid() ? PinnedSlots::Of(address_).Capacity() : 0;
}

double PinnedArray::GetNumber(int64_t index) const {
  return Read(index, &PinnedSlots::Number);
}

int64_t PinnedArray::GetInteger(int64_t index) const {
  return Read(index, &PinnedSlots::Integer);
}

template <class T>
T PinnedArray::Read(int64_t index, T (PinnedSlots::*read)(int64_t) const noexcept) const {
  // An array without a table or environment has capacity 0, so each index throws here, before the
  // held table is touched.
  if (index < 1 || index > Capacity()) {
    throw Error("no slot " + std::to_string(index) + " in a pinned array of " +
                std::to_string(Capacity()));
  }
  const LuaEntry entry(table_.GetHeld()->Core());  // keeps it in its place
  return (PinnedSlots::Of(address_).*read)(index);
}

}  // namespace scenix
