#include "engine/lua/finalizers.h"

#include <atomic>
#include <exception>
#include <lua.hpp>
#include <string_view>

#include "engine/base/log.h"
#include "engine/lua/lua_function.h"

namespace scenix {

namespace {

enum Guarded { kNewProxy, kSetMetatable, kSetFinalizer, kSetMetatype };

// The runtime's own functions, the same in every runtime of the process.
std::atomic<lua_CFunction> unguarded[4];

constexpr char kHeraldName[] = "scenix.Herald";

// Calls the topmost value with the first argument.
int CallFinalizer(lua_State* state) noexcept {
  try {
    lua_pushvalue(state, 1);
    LuaCore::Current().Call(state, 1, 0);
  } catch (const std::exception& error) {
    Log::Exception(error);
  }
  return 0;
}

// ---- Userdata. Scripts write to a metatable whenever they like, so its __gc is guarded at the
// last moment. Of what becomes garbage together the youngest is finalized first. So each userdata
// gets a herald, a younger one that only it refers to, whose turn comes before its own.

// The finalizer of what a herald has announced.
int FinalizeUserdata(lua_State* state) {
  lua_pushvalue(state, lua_upvalueindex(1));
  lua_setmetatable(state, 1);
  lua_pushstring(state, "__gc");
  lua_rawget(state, lua_upvalueindex(1));
  return lua_isnil(state, -1) ? 0 : CallFinalizer(state);
}

// Whether a metatable's key is one of those that the runtime looks for.
bool IsMetamethod(lua_State* state, int index) {
  return lua_type(state, index) == LUA_TSTRING &&
         std::string_view(lua_tostring(state, index)).starts_with("__");
}

// The finalizer of a herald. Until its owner's turn comes, a copy of the metatable stands in for
// it: another finalizer may have let scripts know the owner again.
int Announce(lua_State* state) {
  constexpr int kHerald = 1, kLink = 2, kOwner = 3, kMetatable = 4, kCopy = 5;
  lua_getfenv(state, kHerald);
  lua_pushinteger(state, 1);
  if (lua_next(state, kLink) == 0) return 0;  // the owner has no finalizer, and has gone
  lua_settop(state, kOwner);
  lua_getfenv(state, kOwner);
  const bool isOwners = lua_rawequal(state, kLink, -1) != 0;
  lua_settop(state, kOwner);
  if (!isOwners || lua_getmetatable(state, kOwner) == 0) return 0;
  lua_pushstring(state, "__gc");
  lua_rawget(state, kMetatable);
  if (lua_isnil(state, -1)) return 0;  // its turn won't come
  lua_settop(state, kMetatable);
  lua_newtable(state);
  lua_pushvalue(state, kMetatable);
  lua_setfield(state, kCopy, "__metatable");
  for (lua_pushnil(state); lua_next(state, kMetatable) != 0;) {
    if (IsMetamethod(state, -2)) {
      lua_pushvalue(state, -2);
      lua_pushvalue(state, -2);
      lua_rawset(state, kCopy);
    }
    lua_pop(state, 1);
  }
  lua_pushvalue(state, kMetatable);
  lua_pushcclosure(state, &Enter<&FinalizeUserdata, &AdmitAnybody>, 1);
  lua_setfield(state, kCopy, "__gc");
  lua_setmetatable(state, kOwner);
  return 0;
}

// The two are linked by a table that is the environment of both, and that doesn't keep the owner.
void SendHerald(lua_State* state, int owner) {
  lua_createtable(state, 1, 1);
  const int link = lua_gettop(state);
  lua_newuserdata(state, 0);
  lua_pushvalue(state, link);
  lua_setfenv(state, -2);
  luaL_getmetatable(state, kHeraldName);
  lua_pushvalue(state, -1);
  lua_setmetatable(state, -3);
  lua_setmetatable(state, link);
  lua_rawseti(state, link, 1);
  lua_pushvalue(state, owner);
  lua_pushboolean(state, 1);
  lua_rawset(state, link);
  lua_setfenv(state, owner);
}

// What is left above the top may lie in the caller's frame, and would keep a herald alone.
void ClearAboveTop(lua_State* state) {
  const int top = lua_gettop(state);
  lua_settop(state, top + 5);
  lua_settop(state, top);
}

int NewProxy(lua_State* state) {
  const int results = unguarded[kNewProxy].load()(state);
  if (lua_getmetatable(state, -1) == 0) return results;
  lua_pop(state, 1);
  SendHerald(state, lua_gettop(state));
  ClearAboveTop(state);
  return results;
}

int SetMetatable(lua_State* state) {
  if (lua_type(state, 1) == LUA_TUSERDATA) {
    // A view and a C library need their environment. What has a herald has another one, too.
    lua_getfenv(state, 1);
    const bool isFree = lua_rawequal(state, -1, LUA_ENVIRONINDEX) != 0;
    lua_pop(state, 1);
    if (isFree) SendHerald(state, 1);
    ClearAboveTop(state);
  }
  return unguarded[kSetMetatable].load()(state);
}

// ---- C values. What the runtime has for them are functions that call the scripts' own.

int CallUpvalue(lua_State* state) {
  lua_pushvalue(state, lua_upvalueindex(1));
  return CallFinalizer(state);
}

void GuardValue(lua_State* state, int index) {
  lua_pushvalue(state, index);
  lua_pushcclosure(state, &FinalizeCValue, 1);
  lua_replace(state, index);
}

// (value, finalizer): nil takes it off.
int SetFinalizer(lua_State* state) {
  if (!lua_isnoneornil(state, 2)) GuardValue(state, 2);
  return unguarded[kSetFinalizer].load()(state);
}

// (type, metatable)
int SetMetatype(lua_State* state) {
  if (lua_istable(state, 2)) lua_pushvalue(state, 2);  // the result takes the place of the last one
  const int results = unguarded[kSetMetatype].load()(state);
  lua_pushstring(state, "__gc");
  lua_rawget(state, 2);
  if (!lua_isnil(state, -1) && lua_tocfunction(state, -1) != &FinalizeCValue) {
    GuardValue(state, lua_gettop(state));
    lua_pushstring(state, "__gc");
    lua_insert(state, -2);
    lua_rawset(state, 2);
  } else {
    lua_pop(state, 1);
  }
  return results;
}

// Puts ours in the place of a function of the topmost value, a library.
void Replace(lua_State* state, const char* name, Guarded function, lua_CFunction ours) {
  lua_getfield(state, -1, name);
  unguarded[function] = lua_tocfunction(state, -1);
  if (unguarded[function] == nullptr) {
    luaL_error(state, "this script runtime has no %s of the kind that is known", name);
  }
  const int upvalues = lua_getupvalue(state, -1, 1) == nullptr ? 0 : 1;
  lua_pushcclosure(state, ours, upvalues);
  lua_setfield(state, -3, name);
  luaL_ref(state, LUA_REGISTRYINDEX);  // the runtime counts on what its function holds
}

}  // namespace

void GuardFinalizers(lua_State* state) {
  luaL_newmetatable(state, kHeraldName);
  lua_pushstring(state, "k");
  lua_setfield(state, -2, "__mode");
  lua_pushcfunction(state, &Announce);
  lua_setfield(state, -2, "__gc");
  lua_getfield(state, LUA_REGISTRYINDEX, "_LOADED");
  lua_getfield(state, -1, "_G");
  Replace(state, "newproxy", kNewProxy, &NewProxy);
  lua_getfield(state, -2, "debug");
  Replace(state, "setmetatable", kSetMetatable, &SetMetatable);
  lua_getfield(state, -3, "ffi");
  Replace(state, "gc", kSetFinalizer, &SetFinalizer);
  Replace(state, "metatype", kSetMetatype, &SetMetatype);
  lua_pop(state, 5);
}

int FinalizeCValue(lua_State* state) {
  return Enter<&CallUpvalue, &AdmitAnybody>(state);
}

}  // namespace scenix
