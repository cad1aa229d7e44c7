#pragma once

#include <cstdint>
#include <utility>

#include "engine/lua/lua_env.h"
#include "engine/lua/pinned_slots.h"

namespace scenix {

// A script's table of numbers whose memory native jobs use in place. As a parameter of a registered
// method it takes a plain table; scripts make the room with `require "table.new"(n, 0)`. The table
// lives as long as somebody holds one of these, and all those made from one table share its memory.
//
// An ArrayLoan gives its memory to native code. While jobs use that, scripts are not to let the
// table grow. One that does so waits for the jobs; what these write into a table that was made with
// a few slots only is lost then.
class PinnedArray {
 public:
  PinnedArray() noexcept = default;
  // Throws Error when the runtime keeps tables in a way that we don't know.
  explicit PinnedArray(LuaTable table);

  // Whether there is a table, and its environment still runs.
  bool IsValid() const noexcept { return table_.GetEnvironment() != nullptr; }
  int Capacity() const noexcept;

  // One slot, counted from 1. Throws Error for one outside the array.
  double GetNumber(int64_t index) const;
  int64_t GetInteger(int64_t index) const;

  const LuaTable& GetTable() const noexcept { return table_; }
  friend bool operator==(const PinnedArray& a, const PinnedArray& b) noexcept {
    return a.table_ == b.table_;
  }

 private:
  friend class ArrayLoan;

  template <class T>
  T Read(int64_t index, T (PinnedSlots::*read)(int64_t) const noexcept) const;

  LuaTable table_;
  const void* address_ = nullptr;
};

template <>
struct ScriptCast<PinnedArray> {
  static void Push(lua_State* state, const PinnedArray& array) {
    ScriptCast<LuaTable>::Push(state, array.GetTable());
  }
  static PinnedArray Read(lua_State* state, int index) {
    return PinnedArray(ScriptCast<LuaTable>::Read(state, index));
  }
  static bool Fits(lua_State* state, int index) { return ScriptCast<LuaTable>::Fits(state, index); }
  static Value To(const PinnedArray& array) { return ToValue(array.GetTable()); }
  static PinnedArray From(const Value& value) { return PinnedArray(FromValue<LuaTable>(value)); }
};
template <>
struct ValueCast<PinnedArray> : ScriptCast<PinnedArray> {};

}  // namespace scenix
