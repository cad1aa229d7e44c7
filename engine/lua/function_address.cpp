/*
 * Finds the address by pushing the held function from the registry of its own environment, once
 * that environment is known to exist.
 */
#include "engine/lua/function_address.h"

#include "engine/lua/lua_core.h"

namespace scenix {

const void* AddressInScripts(const ScriptFunction* function) {
  // A null function ends here too, as the cast of null gives null.
  const auto* held = dynamic_cast<const LuaHeld*>(function);
  if (held == nullptr || held->Core().GetEnvironment() == nullptr) return nullptr;
  const LuaEntry entry(held->Core());
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, held->Reference());
  return lua_topointer(entry.State(), -1);
}

}  // namespace scenix
