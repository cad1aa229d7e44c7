#pragma once

struct lua_State;

namespace scenix {

// Makes next, unpack, table.insert, table.concat and table.sort take the lists and maps of C++.
//
// They stay the runtime's own functions, which its interpreter and its compiler know and have short
// ways for: `for key, item in next, t` with any other function would be several times slower. Only
// the C code behind each is led through ours, which looks at the first argument.
//
// Takes a table off the stack that has a function for containers under each name. That for next
// answers with a table of the one entry, or an empty one. May raise, also when the runtime keeps
// its functions in another way than we know.
void ExtendTableLibrary(lua_State* state);

}  // namespace scenix
