#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"

namespace global {

// Tables of lines with commas between the cells, without quoting. A line with braces is a header,
// and one that has "{name}" gives the columns their names:
//
//   {name}id,title
//   1,sword
class CSVParser {
 public:
  using Names = std::vector<std::string>;

  // One line, also of a header.
  struct RecordData {
    bool AddColValue(int colIdx, const std::string& value, const Names& colName);
    std::optional<std::string> Get(const std::string& colName) const;  // to scripts record[name]
    std::string ToString(const Names& colNameSet) const;

    int idx = 0;  // its line, from 1
    scenix::OrderedMap<std::string, std::string> data;
  };
  using Record = scenix::SharedRef<RecordData>;

  struct RecordFile {
    // `matches` is what semanticFlagPattern finds in the line.
    bool ParseColName(const std::string& recoredLine, const std::string& matches);

    // Rows count from 0 after the last header. One that isn't there is logged, and null.
    Record GetRecord(int rowIdx) const;
    // Of all lines. Without a value, those that lack the cell.
    std::vector<Record> GetRecord(const std::string& colName,
                                  const std::optional<std::string>& colValue) const;
    int MaxRecord() const;
    void ClearRecord(bool bClearHeader);

    int bias = 0;  // the line of the last header
    Names colName;
    std::vector<Record> parsedData;
  };
  using File = scenix::SharedRef<RecordFile>;

  static constexpr std::string_view semanticFlagPattern = R"(\{.+\}[^,]*)";

  // Null, and logged, for a missing file or an empty text. Empty lines count in a file, and not in
  // a text. Load throws Error for an unknown encoding (text_encoding.h); a byte-order mark comes
  // before its name.
  static File Load(const std::string& filePath, const std::string& encodingName);
  static File LoadFileData(const std::string& strFileData);
  // With a byte-order mark. A failure is logged, and leaves the file as it was.
  static bool Save(const std::string& filePath, const File& recordFile,
                   const std::string& encodingName);
};

}  // namespace global
