/*
 * Keeps values in a table under the light userdata of an address, with a second entry for a
 * function that holds its first upvalue, without which a lookup no longer accepts the function.
 */
#include "engine/lua/known_value.h"

#include <lua.hpp>

namespace scenix {

namespace {

// No value's own address, as those are even.
void PushCalleeKey(lua_State* state, const void* address) noexcept {
  lua_pushlightuserdata(state, static_cast<char*>(const_cast<void*>(address)) + 1);
}

}  // namespace

bool PushKnownValue(lua_State* state, int table, const void* address) noexcept {
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_rawget(state, table);
  bool isKnown = !lua_isnil(state, -1);
  if (lua_isfunction(state, -1)) {
    PushCalleeKey(state, address);
    lua_rawget(state, table);
    isKnown = !lua_isnil(state, -1);
    lua_pop(state, 1);
  }
  if (!isKnown) lua_pop(state, 1);
  return isKnown;
}

void KeepKnownValue(lua_State* state, int table, const void* address) {
  const int value = lua_gettop(state);
  if (lua_isfunction(state, value)) {
    PushCalleeKey(state, address);
    // A function must have an upvalue: lua_getupvalue pushes nothing for one without, and
    // lua_rawset would then take the wrong slots.
    lua_getupvalue(state, value, 1);
    lua_rawset(state, table);
  }
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_pushvalue(state, value);
  lua_rawset(state, table);
}

}  // namespace scenix
