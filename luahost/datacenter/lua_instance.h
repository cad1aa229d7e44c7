#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"

namespace basetools::DataCenterLite {

// The stack of a script state. Every operation does what the function of that name of the C
// interface does. Those that make or store values may raise a script error, which jumps: they are
// called inside Protect only, by functions that own nothing at that moment. (Names in parentheses
// are macros of the C interface.)
class ILuaInstance {
 public:
  static constexpr int32_t kStackRoom = 200;

  virtual ~ILuaInstance() = default;
  virtual int32_t lua_gettop() = 0;
  virtual void lua_settop(int32_t iTop) = 0;
  virtual void(lua_newtable)() = 0;
  virtual void(lua_pop)(int32_t iNum) = 0;
  virtual void lua_gettable(int32_t iTab) = 0;
  virtual void lua_settable(int32_t iTab) = 0;
  virtual void lua_pushnumber(int32_t i) = 0;
  virtual void lua_pushnumber(double i) = 0;
  virtual void lua_pushstring(std::string_view s) = 0;
  virtual bool(lua_isnil)(int32_t iPos) = 0;
  virtual bool(lua_istable)(int32_t iPos) = 0;
  // For tables with many values.
  virtual void lua_createtable(int32_t iArray, int32_t iOthers) = 0;
  virtual void lua_rawgeti(int32_t iTab, int32_t iIndex) = 0;
  virtual void lua_rawseti(int32_t iTab, int32_t iIndex) = 0;
  virtual void lua_insert(int32_t iPos) = 0;
  virtual void luaL_loadstring(const std::string& s) = 0;
  virtual void lua_call(int32_t iArguments, int32_t iResults) = 0;

  // Runs `work` on a stack of its own with room for kStackRoom values. It holds the one at `iPos`,
  // and leaves this one as it was. Throws what `work` throws, and Error for a script error.
  virtual void Protect(int32_t iPos, const scenix::Delegate<void()>& work) = 0;
};

}  // namespace basetools::DataCenterLite
