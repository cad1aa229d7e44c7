#include "luahost/datacenter/lua_state_instance.h"

#include <exception>
#include <lua.hpp>

#include "engine/lua/lua_core.h"

// Some of the names are macros of the C interface.
#undef lua_newtable
#undef lua_pop
#undef lua_isnil
#undef lua_istable

namespace Druv::Script {

int32_t LuaInstance::lua_gettop() {
  return ::lua_gettop(L_);
}
void LuaInstance::lua_settop(int32_t iTop) {
  ::lua_settop(L_, iTop);
}
void LuaInstance::lua_newtable() {
  ::lua_createtable(L_, 0, 0);
}
void LuaInstance::lua_pop(int32_t iNum) {
  ::lua_settop(L_, -iNum - 1);
}
void LuaInstance::lua_gettable(int32_t iTab) {
  ::lua_gettable(L_, iTab);
}
void LuaInstance::lua_settable(int32_t iTab) {
  ::lua_settable(L_, iTab);
}
void LuaInstance::lua_pushnumber(int32_t i) {
  ::lua_pushnumber(L_, i);
}
void LuaInstance::lua_pushnumber(double i) {
  ::lua_pushnumber(L_, i);
}
void LuaInstance::lua_pushstring(std::string_view s) {
  ::lua_pushlstring(L_, s.data(), s.size());
}
bool LuaInstance::lua_isnil(int32_t iPos) {
  return ::lua_type(L_, iPos) == LUA_TNIL;
}
bool LuaInstance::lua_istable(int32_t iPos) {
  return ::lua_type(L_, iPos) == LUA_TTABLE;
}
void LuaInstance::lua_createtable(int32_t iArray, int32_t iOthers) {
  ::lua_createtable(L_, iArray, iOthers);
}
void LuaInstance::lua_rawgeti(int32_t iTab, int32_t iIndex) {
  ::lua_rawgeti(L_, iTab, iIndex);
}
void LuaInstance::lua_rawseti(int32_t iTab, int32_t iIndex) {
  ::lua_rawseti(L_, iTab, iIndex);
}
void LuaInstance::lua_insert(int32_t iPos) {
  ::lua_insert(L_, iPos);
}
void LuaInstance::luaL_loadstring(const std::string& s) {
  ::luaL_loadstring(L_, s.c_str());
}
void LuaInstance::lua_call(int32_t iArguments, int32_t iResults) {
  ::lua_call(L_, iArguments, iResults);
}

namespace {

// While this lives, the scripts' garbage stays. An export makes much that stays anyway: going
// through all of it again and again would take longer than making it.
class GarbageStays {
 public:
  explicit GarbageStays(lua_State* L) : L_(::lua_gc(L, LUA_GCISRUNNING, 0) != 0 ? L : nullptr) {
    if (L_ != nullptr) ::lua_gc(L_, LUA_GCSTOP, 0);
  }
  ~GarbageStays() {
    if (L_ != nullptr) ::lua_gc(L_, LUA_GCRESTART, 0);
  }
  GarbageStays(const GarbageStays&) = delete;
  GarbageStays& operator=(const GarbageStays&) = delete;

 private:
  lua_State* L_;
};

}  // namespace

void LuaInstance::Protect(int32_t iPos, const scenix::Delegate<void()>& work) {
  const int top = ::lua_gettop(L_);
  std::exception_ptr failure;
  const GarbageStays garbageStays(L_);
  ::lua_pushvalue(L_, iPos);
  try {
    scenix::Protect(L_, 1, [&](lua_State* inner) {
      luaL_checkstack(inner, kStackRoom, "tables");
      try {
        work();
      } catch (const std::exception&) {
        failure = std::current_exception();
      }
      return 0;
    });
  } catch (...) {
    ::lua_settop(L_, top);
    throw;
  }
  if (failure != nullptr) std::rethrow_exception(failure);
}

}  // namespace Druv::Script
