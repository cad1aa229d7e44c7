#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "luahost/datacenter/lua_instance.h"

struct lua_State;

namespace Druv::Script {

// The stack of a function that a script called.
class LuaInstance final : public basetools::DataCenterLite::ILuaInstance {
 public:
  explicit LuaInstance(lua_State* L) : L_(L) {}

  int32_t lua_gettop() override;
  void lua_settop(int32_t iTop) override;
  void(lua_newtable)() override;
  void(lua_pop)(int32_t iNum) override;
  void lua_gettable(int32_t iTab) override;
  void lua_settable(int32_t iTab) override;
  void lua_pushnumber(int32_t i) override;
  void lua_pushnumber(double i) override;
  void lua_pushstring(std::string_view s) override;
  bool(lua_isnil)(int32_t iPos) override;
  bool(lua_istable)(int32_t iPos) override;
  void lua_createtable(int32_t iArray, int32_t iOthers) override;
  void lua_rawgeti(int32_t iTab, int32_t iIndex) override;
  void lua_rawseti(int32_t iTab, int32_t iIndex) override;
  void lua_insert(int32_t iPos) override;
  void luaL_loadstring(const std::string& s) override;
  void lua_call(int32_t iArguments, int32_t iResults) override;
  void Protect(int32_t iPos, const scenix::Delegate<void()>& work) override;

 private:
  lua_State* L_;
};

}  // namespace Druv::Script
