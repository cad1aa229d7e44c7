#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <initializer_list>
#include <lua.hpp>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "luahost/datacenter/data_center.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/lua_state_instance.h"

namespace basetools {

// Writes binary data files for tests.
//
//   DataFileWriter file(std::endian::big);
//   file.Index(4).Put<int32_t>(7);
//   file.Records(8).Put<int32_t>(7).Text("seven");
//   files["items.bin"] = file.Build();
class DataFileWriter {
 public:
  explicit DataFileWriter(std::endian order = std::endian::little) : order_(order) {}

  // What follows are entries of a new index, or the records. `length` is that of one.
  DataFileWriter& Index(uint32_t length) {
    area_ = &indices_.emplace_back(Area{length, {}}).bytes;
    return *this;
  }
  DataFileWriter& Records(uint32_t length) {
    records_.length = length;
    area_ = &records_.bytes;
    return *this;
  }

  template <class T>
  DataFileWriter& Put(T value) {
    Append(*area_, value);
    return *this;
  }
  DataFileWriter& Text(std::string_view bytes) {
    Put(static_cast<uint32_t>(variable_.size()));
    variable_.append(bytes).push_back('\0');
    return *this;
  }
  template <class T>
  DataFileWriter& Array(std::initializer_list<T> values) {
    Put(static_cast<uint32_t>(variable_.size()));
    Append(variable_, static_cast<int32_t>(values.size()));
    for (T value : values) Append(variable_, value);
    return *this;
  }

  std::string Build() const {
    std::string file;
    Append(file, uint32_t{0xFFEEDDBB});
    Append(file, uint32_t{0});
    Append(file, static_cast<uint16_t>(indices_.size()));
    Append(file, records_.length);
    Append(file, static_cast<uint32_t>(records_.bytes.size() / std::max(1u, records_.length)));
    file += std::string(32, 'f') + '\0';
    for (const Area& index : indices_) {
      Append(file, uint32_t{0});
      Append(file, static_cast<uint32_t>(index.bytes.size()));
      Append(file, index.length);
    }
    for (const Area& index : indices_) file += index.bytes;
    return file + records_.bytes + variable_;
  }

 private:
  struct Area {
    uint32_t length = 0;
    std::string bytes;
  };
  template <class T>
  void Append(std::string& to, T value) const {
    auto bytes = std::bit_cast<std::array<char, sizeof(T)>>(value);
    if (order_ != std::endian::native) std::reverse(bytes.begin(), bytes.end());
    to.append(bytes.data(), bytes.size());
  }

  std::endian order_;
  std::deque<Area> indices_;
  Area records_;
  std::string variable_;
  std::string* area_ = &records_.bytes;
};

// The scrambled form of a description.
inline std::string Scramble(std::string document, uint32_t key) {
  std::string file;
  const auto append = [&](uint32_t word) {
    for (int i = 0; i < 4; ++i) file += static_cast<char>(word >> (8 * i));
  };
  append(0xC9B2F1BA);
  append(1);
  file += '\1' + std::string(16, '\0');
  append(static_cast<uint32_t>(document.size()));
  document.resize((document.size() + 3) / 4 * 4);
  for (size_t at = 0; at < document.size(); at += 4) {
    uint32_t word = 0;
    for (int i = 3; i >= 0; --i) word = word << 8 | static_cast<uint8_t>(document[at + i]);
    append(key ^= word);
  }
  return file;
}

class MemoryFiles final : public IExternalFileSystem {
 public:
  std::optional<scenix::Bytes> ReadAllBytes(const std::string& path) override {
    const auto found = files.find(path);
    if (found == files.end()) return std::nullopt;
    return scenix::Bytes(found->second.begin(), found->second.end());
  }
  bool IsFileExist(const std::string& path) override { return files.contains(path); }
  std::string GetLastError() override { return "no such file"; }

  std::map<std::string, std::string> files;
};

// What scripts do with a data set. Throws when the export leaves something on their stack.
inline bool Export(DataCenterLite::IDataCenterLite& center, int32_t file,
                   const scenix::LuaTable& table) {
  const scenix::LuaEntry entry(table.GetHeld()->Core());
  lua_rawgeti(entry.State(), LUA_REGISTRYINDEX, table.GetHeld()->Reference());
  const int top = lua_gettop(entry.State());
  Druv::Script::LuaInstance stack(entry.State());
  const bool isDone = center.ExportDataToLua(stack, -1, file);
  if (lua_gettop(entry.State()) != top) throw scenix::Error("the script stack is out of balance");
  return isDone;
}

}  // namespace basetools
