#pragma once

#include "engine/object/class.h"

struct lua_State;

namespace scenix {

// References to what the first chunk leaves for us.
struct ClassFunctions {
  int metatable = 0;   // makes the metatable of a class's objects
  int classes = 0;     // table: from classes to what scripts see of them, and back
  int open = 0;        // makes what scripts see of a class
  int views = 0;       // weak table: from what has views to a weak table of them
  int callbacks = 0;   // weak table: the functions that call callbacks of C++, by their address
  int weakValues = 0;  // the metatable of such tables
};

// Runs the first chunk of a new runtime. It makes the registered classes known to scripts as
// CS.<full name>; members are looked up at their first use, so that what is registered later is
// found too. The stack holds the types of CValues. May raise.
ClassFunctions OpenClasses(lua_State* state);

// Pushes a new metatable for a class's objects. Its first item is a weak table of those that
// scripts know, by address. May raise.
void PushNewMetatable(lua_State* state, const Class& type);

// For scripts: function(value, name) gives the helpers of that name that can be called on the value
// as one function, or nothing.
int FindExtension(lua_State* state);

// The class that a script hands over as CS.<full name>. Null when it is something else.
const Class* ClassAt(lua_State* state, int index) noexcept;
void PushClass(lua_State* state, const Class* type);  // may raise

}  // namespace scenix
