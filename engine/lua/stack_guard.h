#pragma once

struct lua_State;

namespace scenix {

// Scripts can have functions of C call them again, and so on: a text that names itself in
// string.gsub, coroutines that start each other. The runtime doesn't look at the thread's stack
// then. Here every call of a function of C does, and raises an error while there is enough left to
// report it.
//
// Once in a runtime, after its libraries are open. May raise.
void GuardStack(lua_State* state);

}  // namespace scenix
