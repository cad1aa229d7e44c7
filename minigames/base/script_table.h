#pragma once

#include <string_view>

#include "engine/lua/lua_env.h"

// How mini-games find and call the functions of script tables.
namespace zerk {

// False for none, and once its environment has ended: a mini-game's objects may outlive its
// scripts.
inline bool IsLive(const scenix::LuaReference& value) noexcept {
  return value.GetEnvironment() != nullptr;
}

// Empty when there is no such function, or no live table. A dotted path reaches into inner tables.
inline scenix::LuaFunction FindFunction(const scenix::LuaTable& table, std::string_view path) {
  if (!IsLive(table)) return {};
  return table.GetByPath<scenix::LuaFunction>(path).value_or(scenix::LuaFunction());
}

// Empty for every other value.
inline scenix::LuaTable AsTable(const scenix::LuaReference& value) {
  return value.As<scenix::LuaTable>().value_or(scenix::LuaTable());
}

// What require gives for a module, if that is a table. Throws LuaError.
inline scenix::LuaTable RequireTable(scenix::LuaEnv& environment, std::string_view module) {
  return AsTable(
      FindFunction(environment.GetGlobals(), "require").Call<scenix::LuaReference>(module));
}

}  // namespace zerk
