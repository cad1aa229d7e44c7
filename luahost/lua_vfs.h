#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace LuaVFS {

enum class PackMode { Raw = 0, Lz4 = 1 };

// Brings script packs of the pack folder into use. Main thread.
//
//   LuaVFS::InitAsync("luascript_vfs");
//   while (!LuaVFS::CheckLoadState("luascript_vfs")) co_await NextFrame();
class LuaVFS {
 public:
  // Where packs lie on the device; ends in "/".
  static std::string Root();

  // Asks for the pack; the first call of CheckLoadState notes it, the second maps it and answers
  // true. Throws Error, and forgets the request, when it can't be mapped.
  static void InitAsync(const std::string& packName);
  static bool CheckLoadState(const std::string& packName);

  // The content of a module, however its name is written. Throws Error for a damaged one.
  static bool TryGet(const std::string& moduleName, scenix::Bytes& content);
  static int32_t TryGetSize(const std::string& moduleName);  // 0: no pack has it
  // Also tells how long the module is unpacked and as stored. Gives 0, kNotFound, or another code
  // for a damaged one, with the reason in GetLastError.
  static int32_t TryGetDecompress(const std::string& moduleName, scenix::Bytes& destination,
                                  int32_t& written, int32_t& consumed);
  static constexpr int32_t kNotFound = -233;
  static std::string GetLastError();
  static void Shutdown();
  static void TryGetName();  // logs whether names and hashes agree

  // "UI\.\Main.lua" is "ui/main".
  static std::string NormalizeModule(std::string_view name);
  static uint64_t Fnv1a64(std::string_view text);

 private:
  struct FileEntry {
    std::string path;
    PackMode mode = PackMode::Raw;
  };
  static std::map<uint64_t, FileEntry> allPacks;
  static std::map<uint64_t, int> allWWW;  // how often each request was polled
  static std::string lastError;
};

}  // namespace LuaVFS
