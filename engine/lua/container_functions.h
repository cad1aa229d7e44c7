#pragma once

struct lua_State;

namespace scenix {

// Pushes a table of what works on the lists and maps that scripts hold, views and shared ones
// alike. container_chunk.cpp makes their methods and walks out of it. May raise.
void PushContainerFunctions(lua_State* state);

}  // namespace scenix
