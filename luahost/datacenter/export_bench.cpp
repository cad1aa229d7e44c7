/*
 * Sets the export of a generated data set against a script loop that builds the same tables. The
 * files are made in memory, and the data set is opened and the scripts are loaded before the two
 * closures exist, so neither closure repeats that work.
 */
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>

#include "benchmark/compare.h"
#include "engine/lua/lua_env.h"
#include "luahost/datacenter/test_data_set.h"

namespace basetools {
namespace {

// The script loop and the row's title spell this number out, so all three have to change together.
constexpr int32_t kRecords = 100'000;

scenix::SharedRef<MemoryFiles> MakeFiles() {
  DataFileWriter data;
  // Twelve int32 fields of 4 bytes make 48.
  data.Records(48);
  std::string fields;
  for (int field = 0; field < 12; ++field) {
    fields += "<f NAME='field" + std::to_string(field) + "' FIELD_TYPE='int32'/>";
  }
  // Record 1 holds 1 to 12 and record 2 holds 2 to 13, the values that the script loop computes.
  for (int32_t record = 1; record <= kRecords; ++record) {
    for (int32_t field = 0; field < 12; ++field) data.Put(record + field);
  }
  auto files = std::make_shared<MemoryFiles>();
  files->files["a"] = data.Build();
  // FILEID is left out, so the file gets the default identifier 0, which the export below asks
  // for.
  files->files["set.dsr"] =
      "<s><FileInfo><f BIN_FILE_NAME='a' STRCUT_NAME='Item'/></FileInfo><StructDefine><Item>" +
      fields + "</Item></StructDefine></s>";
  return files;
}

const scenix::bench::Row kExport{
    "100,000 records of 12 fields into script tables", "a script loop that builds them", 2, [] {
      const auto env = std::make_shared<scenix::LuaEnv>();
      const auto center = CBaseToolsExporter::CreateBaseToolsLib(0)->CreateDataCenter();
      if (!center->OpenDataSet("set.dsr", "", MakeFiles())) {
        throw std::runtime_error(center->GetLastError());
      }
      const auto loop = env->Load(R"(
        local records = {}
        for i = 1, 100000 do
          records[i] = {
            field0 = i, field1 = i + 1, field2 = i + 2, field3 = i + 3, field4 = i + 4,
            field5 = i + 5, field6 = i + 6, field7 = i + 7, field8 = i + 8, field9 = i + 9,
            field10 = i + 10, field11 = i + 11}
        end)");
      const auto collect = env->Load("collectgarbage()");
      // Each run fills a new table. Both sides end with a garbage collection, so neither leaves
      // its dead tables for the other to clear.
      return scenix::bench::Pair{[env, center, collect] {
                                   if (!Export(*center, 0, env->NewTable()))
                                     throw std::runtime_error(center->GetLastError());
                                   env->Tick();
                                   collect.Call();
                                 },
                                 [env, loop, collect] {
                                   loop.Call();
                                   collect.Call();
                                 }};
    }};

}  // namespace
}  // namespace basetools
