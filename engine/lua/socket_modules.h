#pragma once

struct lua_State;

namespace scenix {

// Adds what makes the modules "socket" and "socket.core" to the table on the stack. May raise.
void AddSocketModules(lua_State* state);

}  // namespace scenix
