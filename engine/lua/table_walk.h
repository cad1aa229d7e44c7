#pragma once

#include <lua.hpp>

#include "engine/lua/lua_core.h"

namespace scenix {

// Walks a table as it is now, whatever scripts do to it meanwhile: lua_next would raise. Calls
// `work` with the stack indices of each key and its item, which is the topmost value. Not for
// functions that may raise.
template <class F>
void ForEachEntry(lua_State* state, int table, const F& work) {
  int count = 0;
  lua_pushvalue(state, table);
  Protect(state, 1, [&](lua_State* inner) {
    constexpr int kTable = 1, kEntries = 2, kKey = 3;
    lua_createtable(inner, 16, 0);
    lua_pushnil(inner);
    while (lua_next(inner, kTable) != 0) {
      lua_pushvalue(inner, kKey);
      lua_rawseti(inner, kEntries, ++count);
      lua_rawseti(inner, kEntries, ++count);
    }
    return 1;
  });
  const int entries = lua_gettop(state);
  for (int i = 1; i < count; i += 2) {
    lua_rawgeti(state, entries, i);
    lua_rawgeti(state, entries, i + 1);
    work(entries + 1, entries + 2);
    lua_settop(state, entries);
  }
  lua_settop(state, entries - 1);
}

}  // namespace scenix
