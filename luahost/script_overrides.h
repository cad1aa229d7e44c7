#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "engine/base/bytes.h"
#include "engine/frame/routine.h"

namespace Druv::Script {

// Lets a tester replace single scripts of an installed client with those of a web server. Works
// only when the shipped configuration allows it (IsAllowed), and over https: what it fetches runs
// with all the rights of the game. Main thread.
class LuaUpdateTest {
 public:
  // Fetches the modules that the stored address lists; they go before all others.
  static scenix::Routine Download();
  static std::optional<scenix::Bytes> LoadHotFixTest(const std::string& moduleName);

  // Whether the shipped configuration has "ALLOW_DEVELOPER_SCRIPTS".
  static bool IsAllowed();

 private:
  static inline std::unordered_map<std::string, scenix::Bytes> luaBytes;
  static constexpr char hotfixModuleFileName[] = "lua_modules.txt";
};

}  // namespace Druv::Script
