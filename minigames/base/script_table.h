#pragma once

#include <memory>
#include <string_view>
#include <utility>

#include "engine/base/format.h"
#include "engine/lua/lua_env.h"

// How mini-games find and call the functions of script tables.
namespace zerk {

// Empty when there is no such function, or no table. A dotted path reaches into inner tables.
inline scenix::LuaFunction FindFunction(const scenix::LuaTable& table, std::string_view path) {
  if (!table) return {};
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

// The base of a class that has an interface by calling a table's functions of the same names, with
// the table first. A missing one is an Error.
class ScriptTable {
 public:
  explicit ScriptTable(scenix::LuaTable table) : table_(std::move(table)) {}

 protected:
  template <class R = void, class... A>
  R Call(std::string_view name, const A&... arguments) const {
    const scenix::LuaTable table = table_;
    const scenix::LuaFunction function = FindFunction(table, name);
    if (!function) throw scenix::Error(scenix::Format("the table has no function {0}", name));
    return function.Call<R>(table, arguments...);
  }

 private:
  scenix::LuaTable table_;
};

// What a script gave for an interface: a table, which an Adapter then stands for, or an object that
// has the interface. Null for everything else.
template <class Interface, class Adapter>
std::shared_ptr<Interface> InterfaceOf(const scenix::LuaReference& given) {
  if (auto object = given.As<std::shared_ptr<Interface>>()) return std::move(*object);
  if (scenix::LuaTable table = AsTable(given)) return std::make_shared<Adapter>(std::move(table));
  return nullptr;
}

}  // namespace zerk
