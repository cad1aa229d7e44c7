#pragma once

#include <memory>
#include <string_view>
#include <utility>

#include "engine/lua/lua_env.h"

namespace scenix {

// The base of a class that has an interface by calling a table's functions of the same names, with
// the table first. A missing one is an Error.
//
//   class TableSink final : public ISink, ScriptTable {
//    public:
//     using ScriptTable::ScriptTable;
//     void Take(int code) override { Call("Take", code); }
//   };
//   const auto kSink = Register<ISink>().Method<&ISink::Take>().TakesTable<TableSink>();
class ScriptTable {
 public:
  explicit ScriptTable(LuaTable table) noexcept : table_(std::move(table)) {}

 protected:
  template <class R = void, class... A>
  R Call(std::string_view name, const A&... arguments) const {
    const LuaTable table = table_;  // the call may end this object
    return GetFunction(name).Call<R>(table, arguments...);
  }

 private:
  LuaFunction GetFunction(std::string_view name) const;

  LuaTable table_;
};

// The object that stands for a table as an interface that takes tables: the same one as long as
// somebody holds it. Any thread.
SharedObject ObjectOfTable(const Class& interface, const LuaTable& table);
// The table that such an object stands for; null for every other object.
const LuaTable* TableOfObject(const SharedObject& object) noexcept;

}  // namespace scenix
