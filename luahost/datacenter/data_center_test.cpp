/*
 * Checks data sets from end to end: descriptions and binary files are built in memory, opened
 * through the exported library, exported into Lua tables and compared there with a Lua expression.
 * Node writes descriptions, DataFileWriter writes data files, and DataSet joins them with a data
 * center and the tables that receive the export. The first tests cover good data, the middle ones
 * pin the exact error texts, and the last two damage the input and ask only that a failed export
 * leaves a text. The tables come from the shared Lua environment, so a DataSet can exist only
 * while the test suite runs.
 */
#include "luahost/datacenter/data_center.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <memory>
#include <random>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "luahost/datacenter/test_data_set.h"

namespace basetools {
namespace {

using scenix::LuaEnv;
using scenix::LuaTable;
using testing::HasSubstr;

// Scramble and the library under test both get this key; with different ones the scrambled
// descriptions wouldn't open.
constexpr uint32_t kKey = 0x9E3779B9;
// The rounds take turns over four forms of the description, so each form gets 500.
constexpr int kDamagedSets = 2000;

// A node of a description, written in both forms.
struct Node {
  std::string name;
  std::string attributes;
  std::vector<Node> children;

  // Nothing is escaped, so names and attributes mustn't hold markup, and attribute values no
  // single quote.
  std::string Raw() const {
    std::string text = "<" + name + " " + attributes + ">";
    for (const Node& child : children) text += child.Raw();
    return text + "</" + name + ">";
  }
  // The numbers start at 0, so the highest is one less than the count: a tree of 3 nodes gets
  // maxobjid 2. The tree has to be written before the root tag, because only then is the count
  // known.
  std::string Structured() const {
    int count = 0;
    const std::string tree = Numbered(count);
    return fmt::format("<script magic='tw562' maxobjid='{}'>{}</script>", count - 1, tree);
  }

 private:
  // Gives a node its number before its children get theirs, so parents come before children and
  // siblings go from left to right. The count is shared by reference, which keeps the numbers
  // unique over the whole tree.
  std::string Numbered(int& count) const {
    std::string text =
        fmt::format("<node _r_nname_='{}' _r_nid_='{}' {}>", name, count++, attributes);
    for (const Node& child : children) text += child.Numbered(count);
    return text + "</node>";
  }
};

// Extra attributes such as FIELD_COUNT or IS_POINTER go into the last argument. The tag itself
// doesn't matter to the reader: other tests write fields as "f".
Node Field(std::string_view name, std::string_view type, std::string_view more = "") {
  return {"field", fmt::format("NAME='{}' FIELD_TYPE='{}' {}", name, type, more), {}};
}

// One script environment serves all tests.
class DataCenter : public testing::Test {
 protected:
  static void SetUpTestSuite() { env = std::make_unique<LuaEnv>(); }
  static void TearDownTestSuite() { env = nullptr; }

 public:
  // Public because DataSet, which is no fixture, takes its tables from here.
  static inline std::unique_ptr<LuaEnv> env;
};

// Description and data files share one in-memory file system. Tests can replace a data file after
// opening, since each export reads it again.
struct DataSet {
  // Opens `description` and answers the error, or nothing.
  std::string Open(const std::string& description) {
    files->files["set.dsr"] = description;
    // A data center can be opened only once, so each call makes a new one. The library is a
    // temporary here and lives on through the reference that the center keeps.
    center = CBaseToolsExporter::CreateBaseToolsLib(kKey)->CreateDataCenter();
    return center->OpenDataSet("set.dsr", "", files) ? "" : center->GetLastError();
  }
  // A set of one file of records of one structure.
  std::string OpenOne(const std::string& data, std::vector<Node> fields,
                      std::vector<Node> structures = {}, const std::string& more = "") {
    files->files["a.bin"] = data;
    // Item goes behind the structures it may use, because a field type has to be defined before
    // the field that names it.
    structures.push_back({"Item", "", std::move(fields)});
    // RECORD_LEN deliberately differs from the record lengths in the data files: the exported
    // iRecordLen is 77 although the records of AllNumbers take 166 bytes.
    const std::string file = "BIN_FILE_NAME='a.bin' STRCUT_NAME='Item' RECORD_LEN='77' " + more;
    return Open(
        Node{"set",
             "",
             {{"FileInfo", "", {{"file", file, {}}}}, {"StructDefine", "", std::move(structures)}}}
            .Raw());
  }
  std::string ExportFile(int32_t file = 0) {
    return Export(*center, file, tables) ? "" : center->GetLastError();
  }
  // Where `expression`, of the tables T, differs from the expected one; nothing when it doesn't.
  std::string Difference(const std::string& expression, const std::string& expected) {
    // The comparison walks both tables. The first loop finds keys that only the actual table has;
    // the second finds missing and different values, since a missing one compares as nil. The
    // answer is the path to the first difference, such as "T.iRecordLen is 5", and the path starts
    // with T whatever the expression was.
    DataCenter::env->GetGlobals().Set("T", tables);
    return DataCenter::env
        ->Load(R"(
          local function compare(path, a, b)
            if type(a) ~= 'table' or type(b) ~= 'table' then
              return a ~= b and path .. ' is ' .. tostring(a) or nil
            end
            for key in pairs(a) do if b[key] == nil then return path .. ' has ' .. key end end
            for key in pairs(b) do
              local text = compare(path .. '.' .. key, a[key], b[key])
              if text then return text end
            end
          end
          return compare('T', )" +
               expression + ", " + expected + ") or ''")
        .Call<std::string>();
  }

  scenix::SharedRef<MemoryFiles> files = std::make_shared<MemoryFiles>();
  scenix::SharedRef<DataCenterLite::IDataCenterLite> center;
  LuaTable tables = DataCenter::env->NewTable();
};

// One record that has every kind of number alone, as a static and as a dynamic array.
struct AllNumbers {
  explicit AllNumbers(std::endian order) : file(order) {
    // One value of each type takes 42 bytes together. Each type is stored three times in the
    // record, which gives 126, and its dynamic array adds a 4-byte reference, 40 for the ten
    // types: 166.
    file.Records(166);
    // TInt8Array is refused as a text type, so the dynamic array of int8 goes through the
    // structure Bytes, which the test defines with an int8 data field.
    Add<int8_t>("int8", "Bytes");
    Add<int16_t>("int16", "TInt16Array");
    Add<int32_t>("int32", "TInt32Array");
    Add<int64_t>("int64", "TInt64Array");
    Add<uint8_t>("uint8", "TUint8Array");
    Add<uint16_t>("uint16", "TUint16Array");
    Add<uint32_t>("uint32", "TUint32Array");
    Add<uint64_t>("uint64", "TUint64Array");
    Add<float>("float", "TFloatArray");
    Add<double>("double", "TDoubleArray");
  }

  // Adds the three fields of one type. The second value has different bytes in its low half, so a
  // wrong byte order shows: it is 0x091A2B3C for int32, 0x2B3C for int16 and 60 for int8. Single,
  // static and dynamic fields get the two values in different order, so mixed-up elements show as
  // well.
  template <class T>
  void Add(const std::string& type, const std::string& arrayType) {
    const T least = std::numeric_limits<T>::lowest();
    const T other = static_cast<T>(0x12345678) / T{2};
    file.Put(least).Put(other).Put(least).Array({other, least, other});
    fields.push_back(Field(type + "_one", type));
    fields.push_back(Field(type + "_two", type, "FIELD_COUNT='2'"));
    fields.push_back(Field(type + "_many", arrayType));
    // Both values of each type are exact as doubles, even the lowest int64, and 17 digits carry a
    // double through text unchanged.
    const auto a = static_cast<double>(least);
    const auto b = static_cast<double>(other);
    expected += fmt::format(
        "{0}_one = {1:.17g}, {0}_two = {{[0] = {2:.17g}, {1:.17g}}}, "
        "{0}_many = {{count = 3, data = {{[0] = {2:.17g}, {1:.17g}, {2:.17g}}}}}, ",
        type, a, b);
  }

  DataFileWriter file;
  std::vector<Node> fields;
  std::string expected;
};

TEST_F(DataCenter, EveryKindOfNumberInBothByteOrders) {
  const Node bytes{"Bytes", "", {Field("data", "int8")}};
  for (const std::endian order : {std::endian::little, std::endian::big}) {
    const AllNumbers all(order);
    DataSet set;
    ASSERT_EQ(set.OpenOne(all.file.Build(), all.fields, {bytes},
                          order == std::endian::big ? "LITTLE_ENDIAN='0'" : ""),
              "");
    ASSERT_EQ(set.ExportFile(), "");
    // An exported file is a table with the indices at 1 and the records at 2. This file has no
    // index, so the first is empty. Records count from 1, static arrays and the data of dynamic
    // ones from 0.
    EXPECT_EQ(set.Difference("T[0]", "{iRecordLen = 77, {}, {{" + all.expected + "}}}"), "");
  }
}

// The same texts out of both encodings, with two indices, from plain and scrambled descriptions of
// both forms.
TEST_F(DataCenter, TextsAndIndices) {
  const auto items = [](const std::string& sword, const std::string& empty) {
    DataFileWriter file;
    // The lengths follow from the fields, with 4 bytes for each text reference: 4 for the number
    // of the first index, 4 + 2 for text and int16 in the second, and 4 + 3 * 4 for a record with
    // three texts.
    file.Index(4).Put(7).Put(8).Put(9);
    file.Index(6).Text(sword).Put<int16_t>(1);
    file.Records(16);
    file.Put(7).Text(sword).Text(empty).Text("b");
    file.Put(8).Text(empty).Text("c").Text(sword);
    return file.Build();
  };
  const std::string indices = "STRCUT_NAME='Item' INDEX_NAME_0='ById' INDEX_NAME_1='ByName' ";
  // File 1 is listed before file 0, so the identifiers and not the order must decide where a file
  // goes. File 0 names no encoding and is read as GBK. IS_POINTER turns int8 into a text but
  // leaves the int16 a plain number.
  const Node description{
      "set",
      "",
      {{"FileInfo",
        "",
        {{"file", indices + "FILEID='1' BIN_FILE_NAME='utf8.bin' STR_ENCODING='2'", {}},
         {"file", indices + "FILEID='0' BIN_FILE_NAME='gbk.bin'", {}}}},
       {"StructDefine",
        "",
        {{"ById", "", {Field("id", "int32")}},
         {"ByName",
          "",
          {Field("name", "int8", "IS_POINTER='1'"), Field("at", "int16", "IS_POINTER='1'")}},
         {"Item",
          "",
          {Field("id", "int32"), Field("name", "string"),
           Field("names", "int8", "IS_POINTER='1' FIELD_COUNT='2'")}}}}}};
  const std::string expected = R"({iRecordLen = 0,
    {[0] = {{id = 7}, {id = 8}, {id = 9}}, {{name = '剑€', at = 1}}},
    {{id = 7, name = '剑€', names = {[0] = '', 'b'}}, {id = 8, name = '', names = {[0] = 'c', '剑€'}}}})";
  for (const std::string& text :
       {description.Raw(), description.Structured(), Scramble(description.Raw(), kKey),
        Scramble(description.Structured(), kKey)}) {
    DataSet set;
    // These bytes are the same two characters in GBK, where the euro sign is the single byte 0x80.
    set.files->files["gbk.bin"] = items("\xBD\xA3\x80", "");
    set.files->files["utf8.bin"] = items("剑€", "");
    ASSERT_EQ(set.Open(text), "");
    ASSERT_EQ(set.ExportFile(-1), "");
    EXPECT_EQ(set.Difference("T", "{[0] = " + expected + ", " + expected + "}"), "");
    // Records have to replace the old ones here; appending would leave four instead of two.
    ASSERT_EQ(set.ExportFile(1), "") << "again, into the same tables";
    EXPECT_EQ(set.Difference("T[1]", expected), "");
  }
}

// The names hold brackets, a keyword and a backslash, which would break a Lua chunk if they were
// pasted in unquoted. 250 fields are also more than the 200 local variables that Lua allows in one
// function.
TEST_F(DataCenter, AnyNumberOfFieldsOfAnyName) {
  DataFileWriter file;
  file.Records(250);
  std::vector<Node> fields;
  std::string expected;
  for (int i = 0; i < 250; ++i) {
    const std::string name = fmt::format("]=1;end \\{}剑", i);
    fields.push_back(Field(name, "uint8"));
    file.Put(static_cast<uint8_t>(i));
    // The long bracket takes the name without escapes, as it contains no "]=]". The space after
    // the first bracket is needed, because "[[" would open a long string by itself.
    expected += fmt::format("[ [=[{}]=] ] = {}, ", name, i);
  }
  DataSet set;
  ASSERT_EQ(set.OpenOne(file.Build(), fields), "");
  ASSERT_EQ(set.ExportFile(), "");
  EXPECT_EQ(set.Difference("T[0][2][1]", "{" + expected + "}"), "");
}

TEST_F(DataCenter, DescriptionsThatDoNotOpen) {
  const std::string good = "<s><FileInfo/><StructDefine/></s>";
  const auto files = [](const std::string& list) {
    return "<s><FileInfo>" + list + "</FileInfo><StructDefine/></s>";
  };
  const auto structures = [](const std::string& list) {
    return "<s><FileInfo/><StructDefine>" + list + "</StructDefine></s>";
  };
  std::string halfWord = Scramble(good, kKey);
  // Keeps 29 bytes of head and 30 of text; 30 is no multiple of the 4 bytes that are scrambled
  // together.
  halfWord.resize(29 + 30);
  std::string tooLong = Scramble(good, kKey);
  tooLong[27] = 1;
  std::string version2 = Scramble(good, kKey);
  // With this byte changed the file isn't taken as scrambled at all, so the XML parser gets it.
  // The error is at byte 65, its full length: 29 of head and 33 of text filled up to 36.
  version2[4] = 2;
  // Such a depth must be answered with an error, as a reader that recurses without a limit could
  // run out of stack.
  std::string deep;
  for (int i = 0; i < 100'000; ++i) deep += "<a>";
  for (int i = 0; i < 100'000; ++i) deep += "</a>";
  const std::string magic = "<s magic='tw562' maxobjid='3'>";

  // Some cases depend on defaults and on the order of checks. A file without FILEID has identifier
  // 0, so two such files collide, and that is reported before the missing name of the second.
  // Identifiers must be below the number of files, so 1 is refused for a single file. A type that
  // is defined only later counts as unknown, and built-in names such as int32 are already taken.
  const std::pair<std::string, std::string> cases[] = {
      {good, ""},
      {halfWord, "解密文件时发生错误.   file:set.dsr"},
      {tooLong, "解密文件时发生错误.   file:set.dsr"},
      {version2, "No document element found at byte 65"},
      {"", "No document element found at byte 0"},
      {"<s><FileInfo></s>", "Start-end tags mismatch at byte 15"},
      {deep, "Elements are nested too deeply"},
      {"<?xml version='1.0' encoding='klingon'?>" + good, "unknown text encoding \"klingon\""},
      {"<s/>", "数据集文件损坏, 找不到FileInfo结点"},
      {"<s><FileInfo/></s>", "数据集文件损坏, 找不到StructDefine结点"},
      {magic + "</s>",
       "RootElement 结点为null, 脚本文件已经损坏. 如果不是手工编辑文件, 请联系开发人员."},
      {magic + "<a _r_nid_='1'><a _r_nid_='1'/></a></s>", "注册结点时发现重复的ObjID: 1"},
      {magic + "<a _r_nid_='4'/></s>", "注册结点时ID产生异常,  ObjID: 4     MaxObjID:3 "},
      {magic + "<a _r_nid_='x'/></s>", "<a>: \"x\" is no node identifier"},
      {magic + "<a _r_nid_='0'><!-- hides --><b _r_nname_='FileInfo' _r_nid_='1'/></a></s>",
       "数据集文件损坏, 找不到FileInfo结点"},
      {files("<f FILEID='1'/>"), "文件ID异常.  iFileID:1  > 1"},
      {files("<f FILEID='-1'/>"), "文件ID异常.  iFileID:-1  > 1"},
      {files("<f FILEID='one'/>"), "f: FILEID=\"one\" is no 32-bit number"},
      {files("<f/>"), "bin文件名为NULL"},
      {files("<f BIN_FILE_NAME='set.dsr'/><f/>"), "存在多个ID相同的数据块.  iFileID:0"},
      {files("<f BIN_FILE_NAME='b'/>"), "加载数据文件发生错误.  FileID:0   Reason:b文件不存在"},
      {structures("<int32/>"), "int32  定义已经存在"},
      {structures("<A><f/></A>"), "A 结构中, 第0个字段的名称为空"},
      {structures("<A><f NAME='x' FIELD_TYPE='B'/></A><B/>"), "A.x 数据类型异常,  Type:B  "},
      {structures("<A><f NAME='x' FIELD_TYPE='int8'/><f NAME='x' FIELD_TYPE='int8'/></A>"),
       "A.x (int8)无法添加到结构定义中, 请联系开发人员查证."},
  };
  for (const auto& [description, error] : cases) {
    EXPECT_EQ(DataSet().Open(description), error) << description.substr(0, 200);
  }
}

TEST_F(DataCenter, DescriptionsInOtherEncodings) {
  DataSet set;
  // The description spells this name in GB2312, where the bytes BD A3 are U+5251. Opening succeeds
  // only when the name reaches the file system as UTF-8.
  set.files->files["\u5251.bin"] = DataFileWriter().Build();
  EXPECT_EQ(set.Open("<?xml version='1.0' encoding='gb2312'?><s><FileInfo>"
                     "<f BIN_FILE_NAME='\xBD\xA3.bin'/></FileInfo><StructDefine/></s>"),
            "");
}

// Opening must succeed in each case, as it only looks whether the file is there; the mismatch
// shows in the export. The prefixes name the loading stage in which it is found.
TEST_F(DataCenter, FilesThatDoNotMatchTheirDescription) {
  const std::string head = "加载数据块头结构发生异常.  File:a.bin     Reason:";
  const std::string indexHeads = "加载索引头结构发生异常.  File:a.bin     Reason:";
  const std::string records = "加载记录数据发生异常.  File:a.bin     Reason:";
  const std::string end = "已达数据流尾";
  const std::string good = DataFileWriter().Records(4).Put<uint32_t>(0).Build();
  std::string manyRecords = good;
  // The record count is at byte 14, after mark (4), file size (4), number of indices (2) and
  // record length (4). It becomes 2147483647, so the records would need four times as many bytes.
  manyRecords.replace(14, 4, "\xFF\xFF\xFF\x7F");
  std::string emptyRecords = manyRecords;
  // With a record length of 0 at byte 10 the same count needs no bytes, so the size of the area
  // can't expose it. The string is built by length, since a literal of zeros would end at the
  // first one.
  emptyRecords.replace(10, 4, std::string(4, '\0'));
  const std::string text = DataFileWriter().Records(4).Text("a").Build();
  // The head takes 51 bytes and the only record 4, so byte 55 is where the variable area starts,
  // with the number of elements.
  const std::string badArray =
      DataFileWriter().Records(4).Array({1}).Build().replace(55, 4, "\xFF\xFF\xFF\x7F");
  const std::string select = "__SelectMethod 类型发生未预期情况. ";

  struct Case {
    std::string file;
    Node field;
    std::string error;
  };
  const Case cases[] = {
      {good, Field("x", "int32"), ""},
      {"", Field("x", "int32"), head + end},
      {good.substr(0, 50), Field("x", "int32"), head + end},
      {DataFileWriter(std::endian::big).Build(), Field("x", "int32"), head + "文件识别标记错误"},
      {manyRecords, Field("x", "int32"), indexHeads + end},
      {emptyRecords, Field("x", "int32"), indexHeads + end},
      {good, Field("x", "int64"), records + end},
      {good, Field("x", "int32", "FIELD_COUNT='2147483647'"), records + end},
      {good, Field("x", "string", "FIELD_COUNT='2147483647'"), records + end},
      {good, Field("x", "string"), records + "字符串读取错误, 流数据中未发现结束符"},
      {text.substr(0, text.size() - 1), Field("x", "string"),
       records + "字符串读取错误, 流数据中未发现结束符"},
      {badArray, Field("x", "TInt32Array"), records + end},
      {text, Field("x", "TInt8Array"), records + "动态不支持字符串类型"},
      {good, Field("x", "data"), select + "发现非基础类型的动态数组 pFieldType=byte []"},
      {good, Field("x", "data", "FIELD_COUNT='4'"),
       select + "发现非基础类型的静态数组 pFieldType=byte []"},
      {good, Field("x", "Other"), select + "预期的动态数组类型不带data字段.  pFieldType=Other"},
      {DataFileWriter().Index(4).Put(0).Build(), Field("x", "int32"),
       "0 号文件对应的不存在0号索引, 请检查数据文件的索引项.  file:a.bin"},
  };
  for (const Case& wrong : cases) {
    DataSet set;
    ASSERT_EQ(set.OpenOne(wrong.file, {wrong.field}, {{"Other", "", {}}}), "");
    EXPECT_EQ(set.ExportFile(), wrong.error) << wrong.field.attributes;
  }
}

TEST_F(DataCenter, AFailureKeepsWhatWasExportedBefore) {
  DataSet set;
  // Two records of 5 bytes, but the fields need 8 each. Of the 10 bytes the first record takes 8,
  // and the second runs out after 2, so one record is left in the table.
  const std::string file =
      DataFileWriter().Records(5).Put(7).Put<int8_t>(0).Put(8).Put<int8_t>(0).Build();
  ASSERT_EQ(set.OpenOne(file, {Field("id", "int32"), Field("more", "int32")}), "");
  EXPECT_THAT(set.ExportFile(), HasSubstr("已达数据流尾"));
  EXPECT_EQ(set.Difference("#T[0][2]", "1"), "");
  EXPECT_EQ(set.ExportFile(1), "指定的数据文件不存在, id = 1");

  set.tables.Set(0, 5);
  EXPECT_EQ(set.ExportFile(), "创建文件时校验失败, 栈顶对象类型不是table");
  env->GetGlobals().Set("T", set.tables);
  // The entry has to be nil first, because Lua calls __newindex only for keys that are absent. The
  // error raised inside Lua must come back as a text.
  env->Run("T[0] = nil; setmetatable(T, {__newindex = function() error('no more tables') end})");
  EXPECT_THAT(set.ExportFile(), HasSubstr("no more tables"));
}

// Whatever a byte is damaged to, the export ends, and with a text when it fails.
TEST_F(DataCenter, DamagedBytes) {
  const std::string data = DataFileWriter()
                               .Index(8)
                               .Text("abc")
                               .Put(1)
                               .Records(8)
                               .Text("d")
                               .Array<int16_t>({1, 2})
                               .Build();
  const std::vector<Node> fields = {Field("name", "string"), Field("list", "TInt16Array")};
  const Node entry{"Entry", "", {Field("name", "string"), Field("at", "int32")}};
  DataSet set;
  ASSERT_EQ(set.OpenOne(data, fields, {entry}, "INDEX_NAME_0='Entry'"), "");
  ASSERT_EQ(set.ExportFile(), "");
  const auto check = [&] {
    const bool isDone = Export(*set.center, 0, env->NewTable());
    EXPECT_TRUE(isDone || !set.center->GetLastError().empty());
  };
  // Each round tries the file cut off at this byte, then whole with this byte set to four values.
  // The set is opened once, and each export gets a new table, so nothing carries over.
  for (size_t at = 0; at < data.size(); ++at) {
    set.files->files["a.bin"] = data.substr(0, at);
    check();
    for (const char byte : {'\x00', '\x01', '\x7F', '\xFF'}) {
      // The assignment restores the whole file first, so exactly one byte is wrong at a time.
      std::string& file = set.files->files["a.bin"] = data;
      file[at] = byte;
      check();
    }
  }
}

// Does to a file what bad memory, a broken download or a careless editor would.
void Damage(std::string& file, std::mt19937& random) {
  // An earlier erase can have emptied the file, and the remainders below need a size above 0.
  if (file.empty()) return;
  const size_t at = random() % file.size();
  // From 1 to 40 bytes, and never past the end.
  const size_t length = random() % std::min<size_t>(file.size() - at, 40) + 1;
  switch (random() % 5) {
    case 0:
      file[at] = static_cast<char>(random());
      break;
    case 1:
      file.erase(at, length);
      break;
    case 2:
      file.insert(random() % file.size(), file.substr(at, length));
      break;
    case 3:
      // Copies another stretch of the file over this one. Near the end the source can be shorter,
      // and then the file shrinks.
      file.replace(at, length, file, random() % file.size(), length);
      break;
    default: {  // another number
      constexpr const char* kNumbers[] = {"", "-1", "0", "2", "255", "2147483647", "4294967296"};
      // Takes the next digits at or after the position. Inside a number only its tail is replaced:
      // 77 hit at the second digit can become 7255.
      const size_t digit = file.find_first_of("0123456789", at);
      if (digit == std::string::npos) break;
      const size_t end = std::min(file.find_first_not_of("0123456789", digit), file.size());
      file.replace(digit, end - digit, kNumbers[random() % std::size(kNumbers)]);
    }
  }
}

// With --gtest_shuffle --gtest_repeat=100 there are others each time.
TEST_F(DataCenter, DamagedSetsFailWithAText) {
  const Node description{
      "set",
      "",
      {{"FileInfo",
        "",
        {{"file",
          "FILEID='0' BIN_FILE_NAME='a.bin' STRCUT_NAME='Item' INDEX_NAME_0='ByName' "
          "LITTLE_ENDIAN='1' STR_ENCODING='1'",
          {}},
         {"file", "FILEID='1' BIN_FILE_NAME='a.bin' STRCUT_NAME='ByName'", {}}}},
       {"StructDefine",
        "",
        {{"Many", "", {Field("data", "int8")}},
         {"ByName", "", {Field("name", "int8", "IS_POINTER='1'"), Field("at", "int32")}},
         {"Item",
          "",
          {Field("names", "string", "FIELD_COUNT='2'"), Field("levels", "TInt16Array"),
           Field("marks", "Many"), Field("id", "uint64"), Field("size", "float")}}}}}};
  DataFileWriter data;
  data.Index(8).Text("abc").Put(1).Text("d").Put(2);
  // A record has two texts (8), two dynamic arrays (4 each), a uint64 (8) and a float (4), which
  // makes 28 bytes.
  data.Records(28).Text("abc").Text("").Array<int16_t>({1, 2}).Array<int8_t>({3});
  data.Put<uint64_t>(1).Put(2.5f);
  const std::string forms[] = {description.Raw(), description.Structured(),
                               Scramble(description.Raw(), kKey),
                               Scramble(description.Structured(), kKey)};
  // Without shuffling GoogleTest gives the seed 0, so a plain run repeats the same damage each
  // time.
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  for (int i = 0; i < kDamagedSets; ++i) {
    std::string text = forms[i % std::size(forms)];
    std::string file = data.Build();
    // Description and data each get 0 to 3 damages, so about one round in 16 uses an intact set.
    for (auto n = random() % 4; n > 0; --n) Damage(text, random);
    for (auto n = random() % 4; n > 0; --n) Damage(file, random);
    DataSet set;
    set.files->files["a.bin"] = file;
    // A description that no longer opens has already given its text, so there is nothing to
    // export.
    if (!set.Open(text).empty()) continue;
    const bool isDone = Export(*set.center, -1, set.tables);
    EXPECT_TRUE(isDone || !set.center->GetLastError().empty()) << text;
  }
}

}  // namespace
}  // namespace basetools
