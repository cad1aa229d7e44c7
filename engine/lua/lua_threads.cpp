/*
 * Decides what scripts may do off the main thread and throws Error to refuse. The Admit functions
 * for members find their registration in the running function's first upvalue and ask
 * IsForAnyThread about it. RequireThreadFor does the same for a class but lets the main thread
 * pass by itself. PrepareForWorker turns a job and its argument into script values before a worker
 * gets them.
 */
#include "engine/lua/lua_threads.h"

#include <lua.hpp>
#include <string>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/object/any_thread.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

[[noreturn]] void RefuseOffMainThread(std::string_view what) {
  throw Error(fmt::format("{} can only be used on the main thread", what));
}

template <class T>
const T* Subject(lua_State* state) noexcept {
  return static_cast<const T*>(lua_touserdata(state, lua_upvalueindex(1)));
}

void AdmitMember(const Class& owner, std::string_view name) {
  if (IsForAnyThread(owner, name)) return;
  RefuseOffMainThread(fmt::format("{}.{}", owner.GetFullName(), name));
}

}  // namespace

void AdmitNobody(lua_State* state) {
  lua_Debug call{};
  // Level 0 is the running function itself. Lua takes its name from the calling code, so there may
  // be none.
  if (lua_getstack(state, 0, &call) != 0) lua_getinfo(state, "n", &call);
  RefuseOffMainThread(call.name == nullptr ? "this function" : fmt::format("'{}'", call.name));
}

void AdmitByMethod(lua_State* state) {
  const MethodInfo& method = *Subject<MethodInfo>(state);
  AdmitMember(*method.owner, method.name);
}

void AdmitByMethods(lua_State* state) {
  // The arguments haven't been matched yet, so one method that isn't allowed refuses the call for
  // the whole list.
  for (const auto* method = Subject<const MethodInfo*>(state); *method != nullptr; ++method) {
    AdmitMember(*(*method)->owner, (*method)->name);
  }
}

void AdmitByField(lua_State* state) {
  const FieldInfo& field = *Subject<FieldInfo>(state);
  AdmitMember(*field.owner, field.name);
}

void AdmitByClass(lua_State* state) {
  RequireThreadFor(*Subject<Class>(state));
}

void RequireThreadFor(const Class& type) {
  if (LuaCore::Current().IsOnMainThread() || IsForAnyThread(type)) return;
  RefuseOffMainThread(type.GetContainer() == nullptr ? type.GetFullName() : "a shared list or map");
}

void PrepareForWorker(Delegate<void(const Value&)>& job, Value& argument) {
  // A C++ job handed over inside a running script becomes a function of that script's environment,
  // so the steps below apply to it too.
  if (job && job.Script() == nullptr && LuaCore::CurrentOrNull() != nullptr) {
    job = FromValue<LuaFunction>(ToValue(job)).To<void(const Value&)>();
  }
  const auto* function = dynamic_cast<const LuaHeld*>(job.Script());
  // Kinds up to Bytes go to the worker as they are.
  if (function == nullptr || argument.GetKind() <= Value::Kind::Bytes) return;
  const LuaEntry entry(function->Core());
  Protect(entry.State(), 0, [&](lua_State* inner) { return PushValue(inner, argument), 1; });
  argument = ScriptValue::Wrap(function->Core().Hold(entry.State(), lua_gettop(entry.State())));
}

}  // namespace scenix
