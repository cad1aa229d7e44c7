/*
 * Carries out what C++ does with handles to script tables and functions: reading and writing
 * fields, calling, and converting to and from Value. A handle shares a LuaHeld, which knows its
 * LuaCore and the registry slot of the Lua value. Field access opens a LuaEntry on that core,
 * fetches the table from the registry and does inside Protect what may raise or run metamethods;
 * results are read from the stack afterwards. An empty handle has no LuaHeld, which some
 * operations answer with null or false and others with an Error.
 */
#include <lua.hpp>

#include "engine/lua/foreign_value.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/object/call_frame.h"

namespace scenix {

namespace {

// The methods below call this before they touch held_->Reference(), so an empty handle throws
// instead of being dereferenced.
LuaCore& CoreOf(const std::shared_ptr<LuaHeld>& held) {
  if (held == nullptr) throw Error("use of an empty script reference");
  return held->Core();
}

// Makes the topmost value in `memory` when it fits.
bool ReadTop(lua_State* state, const TypeInfo& type, void* memory) {
  // Nil is turned down before Fit is asked. On false `memory` is untouched, so the caller must not
  // treat it as holding an object.
  const int top = lua_gettop(state);
  if (lua_isnil(state, top) || Fit(state, top, type) == 0) return false;
  ReadValue(state, top, type, memory);
  return true;
}

}  // namespace

LuaEnv* LuaReference::GetEnvironment() const noexcept {
  return held_ == nullptr ? nullptr : held_->Core().GetEnvironment();
}

bool LuaReference::Read(const TypeInfo& type, void* memory) const {
  if (held_ == nullptr) return false;
  // lua_rawgeti runs no metamethod, so this needs no Protect, unlike the field access below.
  const LuaEntry entry(held_->Core());
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, held_->Reference());
  return ReadTop(entry.State(), type, memory);
}

void LuaReference::Call(const FunctionType& type, void* const* slots, void* result) const {
  if (held_ == nullptr) throw Error("call of an empty script function");
  held_->Call(type, slots, result);
}

std::shared_ptr<ScriptFunction> LuaFunction::AsScriptFunction() const {
  return held_;
}

ValueList LuaFunction::CallAll(std::span<const Value> arguments) const {
  if (held_ == nullptr) throw Error("call of an empty script function");
  return RunOnHeld(*held_, arguments, [](lua_State* state) {
    LuaCore::LetCollect(state);
    // The function lies at the bottom and all above it are arguments: with two of them the top is
    // 3 and lua_call gets 2. It takes them all off, so the new top is the number of results.
    lua_call(state, lua_gettop(state) - 1, LUA_MULTRET);
    return lua_gettop(state);
  });
}

bool LuaTable::ReadField(const Value& key, const TypeInfo& type, void* memory) const {
  const LuaEntry entry(CoreOf(held_));
  // lua_gettable may run an __index metamethod and raise. The one value returned stays on top for
  // ReadTop.
  Protect(entry.State(), 0, [&](lua_State* inner) {
    lua_rawgeti(inner, LUA_REGISTRYINDEX, held_->Reference());
    PushValue(inner, key);
    LuaCore::LetCollect(inner);
    lua_gettable(inner, 1);
    return 1;
  });
  return ReadTop(entry.State(), type, memory);
}

bool LuaTable::ReadPath(std::string_view path, const TypeInfo& type, void* memory) const {
  const LuaEntry entry(CoreOf(held_));
  Protect(entry.State(), 0, [&](lua_State* inner) {
    lua_rawgeti(inner, LUA_REGISTRYINDEX, held_->Reference());
    // Index 1 holds the value reached so far. For "a.b" the first key is [0, 1), then `begin` is 2
    // and the second is [2, 3); `begin` becomes 4, past the size of 3, and the loop ends. An empty
    // path looks up the empty key once.
    for (size_t begin = 0; begin <= path.size() && lua_istable(inner, 1);) {
      const size_t end = std::min(path.find('.', begin), path.size());
      lua_pushlstring(inner, path.data() + begin, end - begin);
      LuaCore::LetCollect(inner);
      lua_gettable(inner, 1);
      lua_replace(inner, 1);
      begin = end + 1;
      // Parts of the path are left, but there is no table to look into. Without this nil the value
      // reached so far would be the answer, such as 3 for "ui.main.size.x" when size is 3.
      if (begin <= path.size() && !lua_istable(inner, 1)) lua_pushnil(inner);
    }
    return 1;
  });
  return ReadTop(entry.State(), type, memory);
}

void LuaTable::WriteField(const Value& key, const TypeInfo& type, const void* value) const {
  const LuaEntry entry(CoreOf(held_));
  Protect(entry.State(), 0, [&](lua_State* inner) {
    lua_rawgeti(inner, LUA_REGISTRYINDEX, held_->Reference());
    PushValue(inner, key);
    PushValue(inner, type, value);
    LuaCore::LetCollect(inner);
    lua_settable(inner, 1);
    return 0;
  });
}

void LuaTable::SetMetatable(const LuaTable& metatable) const {
  const LuaEntry entry(CoreOf(held_));
  Protect(entry.State(), 0, [&](lua_State* inner) {
    PushHeld(inner, held_.get());
    PushHeld(inner, metatable.held_.get());
    // A table of another environment arrives here as userdata, while lua_setmetatable needs a
    // table or nil on top.
    if (lua_isuserdata(inner, 2)) luaL_error(inner, "a metatable of another script environment");
    lua_setmetatable(inner, 1);
    return 0;
  });
}

size_t LuaTable::Length() const {
  const LuaEntry entry(CoreOf(held_));
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, held_->Reference());
  // Gives the raw length: __len isn't asked, so nothing can raise here.
  return lua_objlen(entry.State(), -1);
}

namespace detail {

void ReferenceCast::Push(lua_State* state, const LuaReference& value) {
  PushHeld(state, value.GetHeld().get());
}

// `kind` is a Lua type number, and -1 takes anything. A value of another environment is a userdata
// on this stack, so the kind it has at home is compared instead.
bool ReferenceCast::Fits(lua_State* state, int index, int kind) {
  if (kind == -1 || lua_type(state, index) == kind) return true;
  const ForeignValue* foreign = ForeignValue::At(state, index);
  return foreign != nullptr && foreign->kind == kind;
}

std::shared_ptr<LuaHeld> ReferenceCast::Read(lua_State* state, int index, int kind) {
  if (lua_isnoneornil(state, index)) return nullptr;
  if (!Fits(state, index, kind)) {
    throw Error(std::string("expected ") + lua_typename(state, kind) + ", got " +
                luaL_typename(state, index));
  }
  return HoldAtHome(state, index);
}

Value ReferenceCast::ToValue(const LuaReference& value) {
  return ScriptValue::Wrap(value.GetHeld());
}

// Within a call, everything that a Value holds has a script value.
std::shared_ptr<LuaHeld> ReferenceCast::FromValue(const Value& value, int kind) {
  if (value.IsNone()) return nullptr;
  const std::shared_ptr<LuaHeld> held = LuaHeld::In(value);
  // A script value is converted in its own environment. Anything else needs that of the running
  // call, and without one there is no state to push it to.
  LuaCore* core = held != nullptr ? &held->Core() : LuaCore::CurrentOrNull();
  if (core == nullptr) ThrowWrongValue("script value", value);
  const LuaEntry entry(*core);
  Protect(entry.State(), 0, [&](lua_State* inner) { return PushValue(inner, value), 1; });
  return Read(entry.State(), lua_gettop(entry.State()), kind);
}

}  // namespace detail

}  // namespace scenix
