#pragma once

struct lua_State;

namespace scenix {

// Scripts give the collector functions to call at a value's end: the __gc of a proxy's metatable or
// of a C type, and ffi.gc. The runtime passes on what these raise to whatever script is running
// just then, and ends the process when that is compiled code. Here it is logged. Scripts must not
// write to a C type's metatable once the type has it, as the runtime says: a __gc that comes later
// has no guard.
//
// Once in a runtime, after its libraries are open. May raise.
void GuardFinalizers(lua_State* state);

// The function of C that calls the finalizer of a C value.
int FinalizeCValue(lua_State* state);

}  // namespace scenix
