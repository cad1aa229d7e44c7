#pragma once

#include <span>

#include "engine/object/class.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

// Functions of C++ as functions of scripts. All of these may raise.
//
// An argument that is left out or nil takes its default value. Of several functions of a name, the
// one that the arguments fit best is called; the first one when several do.
void PushMethods(lua_State* state, std::span<const MethodInfo* const> methods);
// What makes an object of a class: without arguments when it has no constructors.
void PushConstructors(lua_State* state, const Class& type,
                      std::span<const MethodInfo* const> constructors);

// What reads and writes a field: function(object) and function(object, value). That of
// a static one is ignored. Setting an event replaces its listeners.
void PushGetter(lua_State* state, const FieldInfo& field);
void PushSetter(lua_State* state, const FieldInfo& field);
// What adds a function to an event and takes it back: function(object, listener).
void PushAdder(lua_State* state, const FieldInfo& event);
void PushRemover(lua_State* state, const FieldInfo& event);

// What a class's indexer does: function(object, key), which gives nil for a key of another type.
void PushItemGetter(lua_State* state, const MethodInfo& getter);

// A callback of C++ as a function: the same one each time while scripts know it.
void PushCallbackFunction(lua_State* state, const Value& callback);
// The callback that such a function calls; null for every other value.
const Value* CallbackAt(lua_State* state, int index) noexcept;

// A new Value that the runtime owns, on the stack.
Value& PushValueBox(lua_State* state);

}  // namespace scenix
