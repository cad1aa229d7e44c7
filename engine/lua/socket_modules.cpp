/*
 * Offers LuaSocket's two modules as loader functions, with the script half built into the program.
 */
#include "engine/lua/socket_modules.h"

#include <lua.hpp>

extern "C" {
int luaopen_socket_core(lua_State* state);

// The script half of the library, as its package has it.
extern const char socket_script[];
extern const char socket_script_end[];
}
// The text is read at build time and has no zero at its end, so its length comes from the two
// labels.
asm(R"(
  .section .rodata
  .globl socket_script, socket_script_end
socket_script:
  .incbin "/usr/share/lua/5.1/socket.lua"
socket_script_end:
  .previous
)");

namespace scenix {

void AddSocketModules(lua_State* state) {
  lua_pushcfunction(state, &luaopen_socket_core);
  lua_setfield(state, -2, "socket.core");
  const auto size = static_cast<size_t>(socket_script_end - socket_script);
  // This only compiles the text; the resulting function is stored, not run.
  if (luaL_loadbuffer(state, socket_script, size, "=socket") != 0) lua_error(state);
  lua_setfield(state, -2, "socket");
}

}  // namespace scenix
