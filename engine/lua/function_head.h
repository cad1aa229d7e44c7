#pragma once

#include <lua.hpp>

namespace scenix {

// How the runtime keeps a function of C, as far as we go by it: a head of words, one of which is
// the function's code.

// The head of the topmost value, which is a function.
void** HeadOfFunction(lua_State* state) noexcept;
// Which of the words is the code. Raises when none is.
int FindCodeWord(lua_State* state);

}  // namespace scenix
