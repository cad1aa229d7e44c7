/*
 * Turns text with commas into a table of records and writes it back. Both loaders hand their lines
 * to AddLine, which numbers a line, lets a header set the bias and perhaps the column names, and
 * stores the cells under those names. Headers are kept as records too, so Save can write the whole
 * table from parsedData, and bias tells where the rows begin. Names have to come before the cells
 * that use them, since a cell without a name is logged and dropped.
 */
#include "tools/tables/csv_parser.h"

#include <filesystem>
#include <utility>

#include "core/util/text_encoding.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "tools/project/text_files.h"

namespace global {

using namespace scenix;
using RecordData = CSVParser::RecordData;
using RecordFile = CSVParser::RecordFile;

namespace {

constexpr std::string_view kNameFlag = "{name}";
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// What semanticFlagPattern finds.
std::string FindFlag(const std::string& line) {
  const size_t open = line.find('{');
  const size_t close = line.rfind('}');
  // The pattern wants at least one character between the braces, so "{}" is no flag.
  if (open == std::string::npos || close == std::string::npos || close < open + 2) return {};
  // The flag runs to the first comma after the last brace: "{name}id,title" gives "{name}id".
  // Without such a comma the length exceeds the rest, and substr stops at the end of the line.
  return line.substr(open, line.find(',', close) - open);
}

void AddLine(RecordFile& file, const std::string& line) {
  const auto record = std::make_shared<RecordData>();
  record->idx = static_cast<int>(file.parsedData.size()) + 1;
  if (const std::string flag = FindFlag(line); !flag.empty()) {
    file.bias = record->idx;
    file.ParseColName(line, flag);
  }
  int column = 0;
  for (const std::string& cell : Split(line, ','))
    record->AddColValue(column++, cell, file.colName);
  file.parsedData.push_back(record);
}

bool HasByteOrderMark(const Bytes& content) {
  // The size is passed along because UTF-16 text can contain zero bytes.
  const std::string_view text(reinterpret_cast<const char*>(content.data()), content.size());
  return text.starts_with(kByteOrderMark) || text.starts_with("\xFF\xFE") ||
         text.starts_with("\xFE\xFF");
}

}  // namespace

bool RecordData::AddColValue(int colIdx, const std::string& value, const Names& colName) {
  if (colIdx < 0 || colIdx >= std::ssize(colName)) {
    Log::Error("添加第{0}列失败，超出最大列:{1}", colIdx, colName.size());
    return false;
  }
  data.Set(colName[static_cast<size_t>(colIdx)], value);
  return true;
}

// A cell that is missing gives no value, and an empty one gives "". The search by value relies on
// this difference.
std::optional<std::string> RecordData::Get(const std::string& colName) const {
  const std::string* cell = data.Find(colName);
  return cell == nullptr ? std::nullopt : std::optional(*cell);
}

// The names set the order and number of the cells, and missing ones become empty: with id and
// title, a line "3" is written as "3,".
std::string RecordData::ToString(const Names& colNameSet) const {
  Names cells;
  for (const std::string& name : colNameSet) cells.push_back(Get(name).value_or(""));
  return Join(cells, ",");
}

bool RecordFile::ParseColName(const std::string& recoredLine, const std::string& matches) {
  if (matches.find(kNameFlag) == std::string::npos) return false;
  Names names = Split(recoredLine, ',');
  // The first name loses its marker, so "{name}id,title" names the columns id and title.
  names.front() = Replace(matches, kNameFlag, "");
  colName.insert(colName.end(), names.begin(), names.end());
  return true;
}

CSVParser::Record RecordFile::GetRecord(int rowIdx) const {
  // The sum is made in 64 bits so that a large row number can't overflow. Negative rows reach back
  // into the headers: with a bias of 3, row -1 is the last header and row -4 is out of range.
  const int64_t place = int64_t{rowIdx} + bias;
  if (place >= 0 && place < std::ssize(parsedData)) return parsedData[static_cast<size_t>(place)];
  Log::Error("最大行数:{0},行数越界:{1}", MaxRecord(), int64_t{rowIdx} + 1);
  return nullptr;
}

std::vector<CSVParser::Record> RecordFile::GetRecord(
    const std::string& colName, const std::optional<std::string>& colValue) const {
  std::vector<Record> found;
  for (const Record& record : parsedData) {
    // Two missing values are equal, which is how a search without a value finds the lines that
    // lack the cell.
    if (record->Get(colName) == colValue) found.push_back(record);
  }
  return found;
}

int RecordFile::MaxRecord() const {
  return static_cast<int>(std::ssize(parsedData) - bias);
}

void RecordFile::ClearRecord(bool bClearHeader) {
  // Keeping the header means keeping the first bias lines. The min stops resize from filling a
  // shorter table with null records.
  parsedData.resize(bClearHeader ? 0 : std::min(parsedData.size(), static_cast<size_t>(bias)));
}

CSVParser::File CSVParser::Load(const std::string& filePath, const std::string& encodingName) {
  const std::filesystem::path path = std::filesystem::absolute(filePath).lexically_normal();
  if (!is_regular_file(path)) {
    Log::Error("文件不存在:" + path.string());
    return nullptr;
  }
  const Bytes content = ReadFile(path);
  // The named encoding is tried even for marked files, so an unknown name throws in either case. A
  // mark then overrules the name.
  std::string text = Druv::Common::DecodeText(content, encodingName);
  if (HasByteOrderMark(content)) text = DecodeText(content);
  const auto file = std::make_shared<RecordFile>();
  for (const std::string& line : tools::SplitLines(text)) AddLine(*file, line);
  return file;
}

CSVParser::File CSVParser::LoadFileData(const std::string& strFileData) {
  if (strFileData.empty()) {
    Log::Error("文件内容为空");
    return nullptr;
  }
  const auto file = std::make_shared<RecordFile>();
  // With "\r" removed, "\n" is the only line end left to split at.
  for (const std::string& line : Split(Replace(strFileData, "\r", ""), '\n')) {
    if (!line.empty()) AddLine(*file, line);
  }
  return file;
}

// The try spans the whole body, so a null table, an unknown encoding and a failed write all end as
// a logged false.
bool CSVParser::Save(const std::string& filePath, const File& recordFile,
                     const std::string& encodingName) try {
  if (!recordFile) throw NullReference("there is no table");
  Names lines;
  for (const Record& record : recordFile->parsedData)
    lines.push_back(record->ToString(recordFile->colName));
  const bool isMarked = ToLower(encodingName).starts_with("utf-");
  // The mark is added before encoding and so comes out in the form of the target encoding. No line
  // end follows the last line.
  const std::string text = std::string(isMarked ? kByteOrderMark : "") + Join(lines, "\r\n");
  // The text is encoded before the write begins, so an encoding error can't touch the old file.
  WriteFileAtomic(std::filesystem::absolute(filePath),
                  Druv::Common::EncodeText(text, encodingName));
  Log::Warning("保存:" + filePath + ", 成功。");
  return true;
} catch (const std::exception& error) {
  Log::Error("保存:{0}, 失败。{1}", filePath, error.what());
  return false;
}

namespace {
const auto kRecordData = Register<RecordData>()
                             .Field<&RecordData::idx>()
                             .Field<&RecordData::data>()
                             .Method<&RecordData::AddColValue>()
                             .Method<&RecordData::ToString>()
                             .Indexer<&RecordData::Get>();
const auto kRecordFile =
    Register<RecordFile>()
        .Field<&RecordFile::bias>()
        .Field<&RecordFile::colName>()
        .Field<&RecordFile::parsedData>()
        .Method<&RecordFile::ParseColName>()
        .Method<&RecordFile::MaxRecord>()
        .Method<&RecordFile::ClearRecord>()
        .Method<Overload<CSVParser::Record(int) const>(&RecordFile::GetRecord)>()
        .Method<Overload<std::vector<CSVParser::Record>(const std::string&,
                                                        const std::optional<std::string>&) const>(
            &RecordFile::GetRecord)>();
const auto kCSVParser = Register<CSVParser>()
                            .Constant<&CSVParser::semanticFlagPattern>()
                            .Method<&CSVParser::Load>()
                            .Method<&CSVParser::LoadFileData>()
                            .Method<&CSVParser::Save>();
}  // namespace

}  // namespace global
