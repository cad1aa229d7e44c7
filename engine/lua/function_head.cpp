/*
 * Finds out at run time which word of a C function's head is its code, by comparing the words of
 * unpack with the address that the runtime gives for it.
 */
#include "engine/lua/function_head.h"

namespace scenix {

void** HeadOfFunction(lua_State* state) noexcept {
  return static_cast<void**>(const_cast<void*>(lua_topointer(state, -1)));
}

int FindCodeWord(lua_State* state) {
  constexpr int kWords = 6;
  lua_getglobal(state, "unpack");
  int word = kWords - 1;
  // If unpack is not a function of C, code is null, no head is read and word runs down to -1. A
  // match in word 0 is refused as well.
  const auto code = reinterpret_cast<void*>(lua_tocfunction(state, -1));
  while (word >= 0 && (code == nullptr || HeadOfFunction(state)[word] != code)) --word;
  lua_pop(state, 1);
  if (word < 1) luaL_error(state, "this script runtime keeps functions in a way that is not known");
  return word;
}

}  // namespace scenix
