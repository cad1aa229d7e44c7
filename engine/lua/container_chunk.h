#pragma once

struct lua_State;

namespace scenix {

// Teaches the standard library of a new runtime the lists and maps of C++. Pushes a function that
// makes a metatable one of theirs: function(metatable, "list" or "map", Member), where
// Member(container, key) gives what is neither an item nor a method. May raise.
void OpenContainers(lua_State* state);

}  // namespace scenix
