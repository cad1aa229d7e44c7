/*
 * Helpers for trying out a data set without real files: descriptions can be scrambled, files are
 * served from memory, and the export goes into a Lua table with a check of the stack. Scramble is
 * the inverse of CResScriptFileEncrypt::Decrypt and has to keep to the same head and chaining.
 */
#pragma once

#include <cstdint>
#include <lua.hpp>
#include <map>
#include <optional>
#include <string>

#include "engine/base/bytes.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "luahost/datacenter/data_center.h"
#include "luahost/datacenter/external_file_system.h"
#include "luahost/datacenter/lua_state_instance.h"
#include "pack/data_file.h"

namespace basetools {

using scenix::pack::DataFileWriter;

// The scrambled form of a description.
inline std::string Scramble(std::string document, uint32_t key) {
  std::string file;
  const auto append = [&](uint32_t word) {
    for (int i = 0; i < 4; ++i) file += static_cast<char>(word >> (8 * i));
  };
  append(0xC9B2F1BA);
  append(1);
  // The character size and four unused words, which bring the head to 29 bytes together with the
  // length.
  file += '\1' + std::string(16, '\0');
  // Must be written before the padding, so that the reader can cut it off: 5 bytes are padded to
  // 8, but 5 is recorded.
  append(static_cast<uint32_t>(document.size()));
  document.resize((document.size() + 3) / 4 * 4);
  for (size_t at = 0; at < document.size(); at += 4) {
    uint32_t word = 0;
    for (int i = 3; i >= 0; --i) word = word << 8 | static_cast<uint8_t>(document[at + i]);
    // `key` then holds the scrambled word, which masks the next one.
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
  // Counted with the table already pushed, so the export must leave the table in place and nothing
  // above it.
  const int top = lua_gettop(entry.State());
  Druv::Script::LuaInstance stack(entry.State());
  const bool isDone = center.ExportDataToLua(stack, -1, file);
  if (lua_gettop(entry.State()) != top) throw scenix::Error("the script stack is out of balance");
  return isDone;
}

}  // namespace basetools
