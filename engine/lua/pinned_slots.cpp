#include "engine/lua/pinned_slots.h"

#include <cstring>
#include <lua.hpp>

#include "engine/base/log.h"

namespace scenix {

namespace {

// Where the runtime keeps, in the head of a table, the address of its array part and the count of
// its slots, that of index 0 included.
constexpr size_t kArrayAt = 16;
constexpr size_t kCountAt = 48;

std::atomic<bool> isLayoutKnown{false};

template <class T>
T Read(const void* table, size_t at) noexcept {
  T value;
  std::memcpy(&value, static_cast<const char*>(table) + at, sizeof(value));
  return value;
}

PinnedSlots SlotsOf(const void* table) noexcept {
  const auto count = Read<uint32_t>(table, kCountAt);
  if (count < 2) return {};
  return {Read<uint64_t*>(table, kArrayAt), static_cast<int>(count) - 1};
}

// Leaves a table with room for `count` items on the stack. Tells whether its head says so.
bool IsRoomFound(lua_State* state, int count) {
  lua_createtable(state, count, 0);
  const void* table = lua_topointer(state, -1);
  const auto array = Read<uintptr_t>(table, kArrayAt);
  return Read<uint32_t>(table, kCountAt) == static_cast<uint32_t>(count) + 1 && array != 0 &&
         array % sizeof(double) == 0;
}

// Tells whether numbers pass both ways between a script and the slots.
bool DoNumbersPass(lua_State* state) {
  for (int i = 1; i <= 3; ++i) {
    lua_pushnumber(state, i + 0.5);
    lua_rawseti(state, -2, i);
  }
  const PinnedSlots slots = SlotsOf(lua_topointer(state, -1));
  if (slots.Number(1) != 1.5 || slots.Number(3) != 3.5) return false;
  slots.Write(2, 7.25);
  lua_rawgeti(state, -1, 2);
  const bool isWritten = lua_tonumber(state, -1) == 7.25;
  lua_pop(state, 1);
  return isWritten;
}

}  // namespace

PinnedSlots PinnedSlots::Of(const void* table) noexcept {
  return isLayoutKnown ? SlotsOf(table) : PinnedSlots();
}

int64_t PinnedSlots::RareInteger(uint64_t bits) noexcept {
  if (bits >> 32 == kInteger) return static_cast<int32_t>(bits);
  const auto number = std::bit_cast<double>(bits);
  return number > 0 && number < 0x1p64 ? static_cast<int64_t>(static_cast<uint64_t>(number)) : 0;
}

bool IsTableLayoutKnown() noexcept {
  return isLayoutKnown;
}

void CheckTableLayout(lua_State* state) {
  const int top = lua_gettop(state);
  // Two sizes: a small table keeps its array inside its head, and no chance value fits both.
  isLayoutKnown = IsRoomFound(state, 5) && IsRoomFound(state, 1000) && DoNumbersPass(state);
  if (!isLayoutKnown)
    Log::Error("This script runtime keeps tables in an unknown way: none is pinned");
  lua_settop(state, top);
}

}  // namespace scenix
