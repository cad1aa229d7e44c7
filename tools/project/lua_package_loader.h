#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/method_shape.h"

namespace global {

struct LuaPackage {
  LuaPackage() = default;
  LuaPackage(std::string packageName, std::string version);

  std::string packageName;
  std::string version;
};

// The project's file of script names.
struct LuaScriptList {
  std::optional<std::vector<std::string>> luascr;
  std::vector<std::string> list;
};

// Brings the scripts and templates of local packages into the project. The working folder is the
// project's, and the application's data folder is its "Assets". A package has
//
//   Packages/NAME/RunTime/common/{Lua/, Prefabs/, add_to_luaScript.txt}
//
// and perhaps the same for the edition, in "Tessor". A name that would lead out of "Packages" is
// left out of the list, and makes the other calls throw Error.
class LuaPackageLoader {
 public:
  using Text = const std::string&;
  using LuaConfig = scenix::OrderedMap<std::string, bool>;

  static std::string ManifestPath();
  static constexpr std::string_view Packages = "Packages";
  static constexpr std::string_view runTime = "RunTime";
  static constexpr std::string_view Lua = "Lua";
  static constexpr std::string_view Prefabs = "Prefabs";
  static constexpr std::string_view UI = "UI";
  static constexpr std::string_view add_to_luaScript = "add_to_luaScript.txt";
  static constexpr std::string_view commonPath = "common";
  static constexpr std::string_view highCmdPath = "high";
  static constexpr std::string_view diffPath = "Tessor";
  static constexpr std::string_view luaPackagePrefixs[] = {"com.vrask.", "com.zerk.l."};

  // The manifest's packages with one of the prefixes. Nothing, and logged, without a manifest or
  // its dependencies; throws Error when it is no JSON.
  static std::optional<std::vector<LuaPackage>> GetLuaPackagesList();

  static void InitLuaPackage();  // these four, for each package
  static void CopyLuaPackageLua(Text packageName);
  static void CopyLuaPackagePrefab(Text packageName);
  static void CopyLuaPackageDiffLua(Text packageName);
  static void CopyLuaPackageDiffPrefab(Text packageName);
  static void CopyAllFilesRecursive(Text sourceFolderPath, Text targetBasePath);
  static void UpdateLuaScriptList(Text packageName, Text subFolder);

  // For a build: `files` and the packages' scripts, of which the last of a file name counts. The
  // order is the project, each package's common and edition folder, and the project's "Lua/high".
  static std::vector<std::string> LuaFileReplace(const std::vector<std::string>& files);
  // Switches on the scripts that the packages list.
  static void LuaScriptReplace(scenix::InOut<LuaConfig> luaConfig);

 private:
  static const bool kSteps;

  using Files = std::set<std::string>;
  using Paths = scenix::OrderedMap<std::string, std::string>;

  static void LuaFileReplaceInternal(const LuaPackage& luaPackage, std::string_view subFolder,
                                     scenix::InOut<Files> fileSet,
                                     scenix::InOut<Paths> nameToPathDict);
  static void LuaFileReplaceInternal(Text srcFolder, scenix::InOut<Files> fileSet,
                                     scenix::InOut<Paths> nameToPathDict);
  static void LuaScriptReplaceInternal(const LuaPackage& luaPackage, std::string_view subFolder,
                                       scenix::InOut<LuaConfig> luaConfig);
};

}  // namespace global
