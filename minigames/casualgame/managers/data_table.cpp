/*
 * Turns comma-separated text into a DataTable and copies single rows of it into Lua tables.
 * ConvertCSVtoDataTable prepares the line ends and Parse splits the text; SetLuaValue later reads
 * each cell by the type that row 0 gives for its column. Parse keeps a row only if it has a cell
 * for each column, and SetLuaValue relies on that when it indexes cells by column.
 */
#include "minigames/casualgame/managers/data_table.h"

#include <algorithm>
#include <optional>

#include "engine/base/log.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

// Counted from 0, so this is the second line.
constexpr size_t kHeaderLine = 1;
constexpr std::string_view kTypes[] = {"int",      "float", "bool",    "string",
                                       "string[]", "int[]", "float[]", "bool[]"};

// The array types and "string" take the last branch and keep the cell's text unchanged.
Value ReadCell(const std::string& cell, const std::string& type) {
  const Value value = type == "int"     ? ToValue(ParseInt32(cell))
                      : type == "float" ? ToValue(ParseFloat(cell))
                      : type == "bool"  ? ToValue(ParseBool(cell))
                                        : Value(cell);
  if (value.IsNone()) throw Error(Format("the cell \"{0}\" is no {1}", cell, type));
  return value;
}

}  // namespace

SharedRef<DataTable> DataTable::Parse(std::string_view text) {
  const auto table = std::make_shared<DataTable>();
  const std::vector<std::string> lines = Split(text, '\n');
  // Without a line of names the table stays empty, with neither columns nor rows.
  if (lines.size() <= kHeaderLine) return table;
  table->columns = Split(lines[kHeaderLine], ',');
  for (const std::string& name : table->columns) {
    // The names become field names in SetLuaValue, where a second column of one name would
    // overwrite the first.
    if (std::ranges::count(table->columns, name) > 1) throw Error("two columns are named " + name);
  }
  for (size_t line = kHeaderLine + 1; line < lines.size(); ++line) {
    std::vector<std::string> cells = Split(lines[line], ',');
    if (cells.size() == table->columns.size()) table->rows.push_back(std::move(cells));
  }
  return table;
}

SharedRef<DataTable> ConfigMgr::ConvertCSVtoDataTable(std::string_view text) {
  // Without this, lines that end in "\r\n" would leave a "\r" in their last cell, and so in the
  // last column's name and type.
  return DataTable::Parse(Replace(text, "\r", ""));
}

void ConfigMgr::SetLuaValue(const SharedRef<DataTable>& dataTable, int32_t index,
                            const LuaTable& lua) {
  // Row 0 holds the types and no settings, so asking for it is logged and leaves the Lua table as
  // it was.
  if (index == 0) return Log::Info("index cannot be 0");
  const DataTable& table = *dataTable;
  if (index < 0 || index >= std::ssize(table.rows)) {
    throw Error(Format("the table has no row {0}", index));
  }
  for (size_t column = 0; column < table.columns.size(); ++column) {
    const std::string& type = table.rows[0][column];
    // An unknown type costs just its own column. A cell that can't be read throws instead, and the
    // fields set before it stay set.
    if (std::ranges::count(kTypes, type) == 0)
      Log::Error("not supported type : {0}", type);
    else if (lua)
      lua.Set(table.columns[column],
              ReadCell(table.rows[static_cast<size_t>(index)][column], type));
  }
}

namespace {

const auto kTable =
    Register<DataTable>().Property<&DataTable::GetColumns>("columns").Property<&DataTable::GetRows>(
        "rows");

const auto kConfig = Register<ConfigMgr, TulmG::TulmBehvSingleton>()
                         .Property<&ConfigMgr::_Instance>()
                         .Method<&ConfigMgr::ConvertCSVtoDataTable>()
                         .Method<&ConfigMgr::SetLuaValue>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
