#pragma once

#include <string_view>

#include "engine/base/delegate.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

class Class;

// Off the main thread a script may compute, and use what registrations allow (any_thread.h).

// Who may call a function of ours there, for Enter. They throw Error to refuse.
void AdmitNobody(lua_State* state);
inline void AdmitAnybody(lua_State*) {}
// These go by the function's first upvalue: a MethodInfo, a list of such that ends with null, a
// FieldInfo, a Class.
void AdmitByMethod(lua_State* state);
void AdmitByMethods(lua_State* state);
void AdmitByField(lua_State* state);
void AdmitByClass(lua_State* state);

// Throws Error when the script that is running may not touch an object of this class.
void RequireThreadFor(const Class& type);

// Prepares a job and its argument for a worker. What a script gave stays inside its environment on
// the way, so that the worker needn't look at it, never ends it, and is subject to the rule above.
void PrepareForWorker(Delegate<void(const Value&)>& job, Value& argument);

}  // namespace scenix
