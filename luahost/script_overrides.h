#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "assets/versions/hash_check.h"
#include "engine/base/bytes.h"
#include "engine/frame/routine.h"

namespace Druv::Script {

// Lets a tester replace scripts of an installed client: single modules from a web server, or the
// whole script bundle. Off unless the shipped configuration has "ALLOW_DEVELOPER_SCRIPTS": what it
// fetches runs with all the rights of the game. Main thread.
class LuaUpdateTest {
 public:
  // Fetches the modules that the stored address lists; they go before all others.
  static scenix::Routine Download();
  static std::optional<scenix::Bytes> LoadHotFixTest(const std::string& moduleName);

  // Follows the stored switches for the script bundle.
  static void ApplyServerMarks();
  // Has the saved copy of a bundle taken instead of the shipped or cached one.
  static void UsePersistentFiles(const std::string& abName);
  static void RemoveHastAssetByABName(const std::string& abName,
                                      const std::shared_ptr<Base::hashCheck>& list,
                                      const std::string& desc);

  static bool IsAllowed();

 private:
  static bool FetchScriptBundle(const std::string& bundle);

  static inline std::unordered_map<std::string, scenix::Bytes> luaBytes;
  static constexpr char hotfixModuleFileName[] = "lua_modules.txt";
};

}  // namespace Druv::Script
