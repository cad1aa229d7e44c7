/*
 * Moves 64-bit integers between C++ and LuaJIT scripts. Small values travel as plain numbers; for
 * the others a Lua chunk, run once per state and kept in the registry, makes or recognises the
 * value, and C++ copies its eight bytes in or out.
 */
#include "engine/lua/wide_integer.h"

#include <cstring>
#include <lua.hpp>

namespace scenix {

namespace {

constexpr int kWideType = 10;  // lua_type of the runtime's own C values
constexpr int64_t kExact = int64_t{1} << 53;

// The functions by which scripts make and recognise the two types; the C interface has none.
constexpr const char* kTypes = R"(
  local ffi = require "ffi"
  local signed, unsigned = ffi.typeof "int64_t", ffi.typeof "uint64_t"
  return {
    signed = function() return signed() end,
    unsigned = function() return unsigned() end,
    is = function(value) return ffi.istype(signed, value) or ffi.istype(unsigned, value) end,
  })";

void PushFunction(lua_State* state, const char* name) {
  lua_getfield(state, LUA_REGISTRYINDEX, "scenix.wide");
  if (lua_isnil(state, -1)) {
    lua_pop(state, 1);
    if (luaL_loadstring(state, kTypes) != 0) lua_error(state);
    lua_call(state, 0, 1);
    // Setting the field pops this copy, so the table itself stays on the stack for the lookup
    // below.
    lua_pushvalue(state, -1);
    lua_setfield(state, LUA_REGISTRYINDEX, "scenix.wide");
  }
  lua_getfield(state, -1, name);
  lua_remove(state, -2);
}

void PushBits(lua_State* state, const char* type, uint64_t bits) {
  PushFunction(state, type);
  lua_call(state, 0, 1);
  // The call above made a new value, so writing over its bytes changes no other.
  std::memcpy(const_cast<void*>(lua_topointer(state, -1)), &bits, sizeof(bits));
}

}  // namespace

void PushWide(lua_State* state, int64_t value) {
  // Beyond 2^53 doubles skip whole numbers: 2^53 + 1 would arrive as 2^53.
  if (value >= -kExact && value <= kExact)
    lua_pushnumber(state, static_cast<lua_Number>(value));
  else
    PushBits(state, "signed", static_cast<uint64_t>(value));
}

void PushWide(lua_State* state, uint64_t value) {
  if (value <= uint64_t{kExact})
    lua_pushnumber(state, static_cast<lua_Number>(value));
  else
    PushBits(state, "unsigned", value);
}

std::optional<uint64_t> ReadWide(lua_State* state, int index) {
  if (lua_type(state, index) != kWideType) return std::nullopt;
  // Copied before anything else is pushed, since a negative index would then name another slot.
  lua_pushvalue(state, index);
  PushFunction(state, "is");
  lua_insert(state, -2);
  lua_call(state, 1, 1);
  const bool isWide = lua_toboolean(state, -1) != 0;
  lua_pop(state, 1);
  if (!isWide) return std::nullopt;
  uint64_t bits;
  // The stack is back at its entry height, so a negative index fits again.
  std::memcpy(&bits, lua_topointer(state, index), sizeof(bits));
  return bits;
}

}  // namespace scenix
