#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/lua/lua_env.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace CasualGame::lib_Pelvar {

// A text of lines with cells between commas, without any quoting. The first line is free and the
// second names the columns. A line with another number of cells is no row.
struct DataTable {
  // Throws Error when two columns have one name.
  static scenix::SharedRef<DataTable> Parse(std::string_view text);

  using Row = std::vector<std::string>;
  // Scripts only read them.
  const Row& GetColumns() const noexcept { return columns; }
  const std::vector<Row>& GetRows() const noexcept { return rows; }

  Row columns;
  std::vector<Row> rows;
};

// Reads tables of settings for scripts. Row 0 holds each column's type.
class ConfigMgr : public TulmG::TulmManager<ConfigMgr> {
 public:
  scenix::SharedRef<DataTable> ConvertCSVtoDataTable(std::string_view text);
  // Each cell of a row becomes the table's field of its column's name; arrays stay texts. Throws
  // Error for a row that isn't there, and at a cell that isn't of its type.
  void SetLuaValue(const scenix::SharedRef<DataTable>& dataTable, int32_t index,
                   const scenix::LuaTable& lua);
};

}  // namespace CasualGame::lib_Pelvar
