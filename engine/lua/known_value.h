#pragma once

struct lua_State;

namespace scenix {

// Tables with weak values that find what scripts know of something by its address.
//
// A userdata is taken out of such a table before its finalizer runs. A function isn't as long as
// another finalizer can reach it, though the userdata that it calls ends. That is the function's
// first upvalue, and is kept beside it to tell.

// Pushes nothing when there is none.
bool PushKnownValue(lua_State* state, int table, const void* address) noexcept;
// Adds the topmost value, which stays there. May raise.
void KeepKnownValue(lua_State* state, int table, const void* address);

}  // namespace scenix
