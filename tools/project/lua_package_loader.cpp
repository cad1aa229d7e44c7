/*
 * Finds the script packages in the manifest and serves them in two ways. InitLuaPackage copies
 * their files into the project and merges their script names into the project's list.
 * LuaFileReplace and LuaScriptReplace copy nothing: they adjust the file set and the switches that
 * a caller hands in. Both ways take a package's common folder before its edition folder, so the
 * edition wins where names meet. The folders inside packages come from FolderOf, which refuses
 * unfit names.
 */
#include "tools/project/lua_package_loader.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/record_json.h"
#include "tools/project/text_files.h"

namespace global {

using namespace scenix;
namespace fs = std::filesystem;
using Loader = LuaPackageLoader;

namespace {

// WhyOutside gives a reason, or nothing when the name stays inside. Separators are refused as
// well, since "a/b" would stay inside but is not one folder's name.
bool IsPlainName(std::string_view name) {
  return WhyOutside(name).empty() && name.find_first_of("/\\") == std::string_view::npos;
}

fs::path Assets() {
  return Device::DataPath();
}

// `part` is common, or the edition.
fs::path FolderOf(const std::string& package, std::string_view part) {
  // The list is filtered already, but the public copying methods take a name straight from their
  // caller.
  if (!IsPlainName(package)) throw Error("no name of a package: " + package);
  return JoinInside(fs::path(Loader::Packages) / package / Loader::runTime, part);
}

std::vector<std::string> ReadScriptNames(const fs::path& file) {
  std::vector<std::string> names;
  for (const std::string& line : tools::ReadLines(file)) {
    // Folders and the last extension go: "Sub\Main.lua.txt" becomes "Main.lua". Backslashes are
    // turned first, because only "/" separates folders on every platform.
    names.push_back(fs::path(Replace(Trim(line), "\\", "/")).stem());
  }
  return names;
}

// Adds a general line to the log after the specific one from GetLuaPackagesList. An Error from a
// manifest that is no JSON passes through.
std::optional<std::vector<LuaPackage>> ListOrReport() {
  auto packages = Loader::GetLuaPackagesList();
  if (!packages) Log::Error("无法找到或解析 manifest.json。");
  return packages;
}

// The try covers the whole function and turns an Error into an empty answer, so the caller can
// treat a broken file like one without "luascr".
std::optional<LuaScriptList> ParseScriptList(std::string_view json) try {
  return scenix::ReadRecordJson<LuaScriptList>(json);
} catch (const Error&) {
  return std::nullopt;
}

}  // namespace

LuaPackage::LuaPackage(std::string packageName, std::string version)
    : packageName(std::move(packageName)), version(std::move(version)) {}

std::string Loader::ManifestPath() {
  // Found from the data folder, while FolderOf starts at the working folder. The two meet only
  // while the working folder is the project's.
  return Assets() / ".." / Packages / "manifest.json";
}

std::optional<std::vector<LuaPackage>> Loader::GetLuaPackagesList() {
  if (!fs::is_regular_file(ManifestPath())) {
    Log::Error("找不到 manifest.json。");
    return std::nullopt;
  }
  const Value manifest = ParseJson(tools::ReadText(ManifestPath()));
  const ValueMap* dependencies = manifest["dependencies"].AsMap();
  if (dependencies == nullptr) {
    Log::Error("manifest.json 内容无效。");
    return std::nullopt;
  }
  std::vector<LuaPackage> packages;
  for (const auto& entry : *dependencies) {
    const std::string& name = entry.first;
    if (std::ranges::none_of(luaPackagePrefixs,
                             [&](auto prefix) { return name.starts_with(prefix); }))
      continue;
    // One unfit name is logged and skipped here; passed on, it would make FolderOf throw and stop
    // the work on all the packages after it.
    if (IsPlainName(name))
      packages.emplace_back(name, ToText(entry.second));
    else
      Log::Error("no name of a package: " + name);
  }
  return packages;
}

void Loader::InitLuaPackage() {
  // Without a list, the loop has nothing to do. value_or returns a list by value, so the loop
  // doesn't depend on the temporary optional.
  for (const auto& [name, version] : ListOrReport().value_or(std::vector<LuaPackage>())) {
    CopyLuaPackageLua(name);
    CopyLuaPackagePrefab(name);
    // The edition comes after the common files, so that it overwrites those with the same relative
    // path.
    CopyLuaPackageDiffLua(name);
    CopyLuaPackageDiffPrefab(name);
    Log::Warning("初始化Lua包：packageName: {0}, version: {1}", name, version);
  }
}

void Loader::CopyLuaPackageLua(Text packageName) {
  CopyAllFilesRecursive(FolderOf(packageName, commonPath) / Lua, Assets() / Lua);
  UpdateLuaScriptList(packageName, std::string(commonPath));
}

void Loader::CopyLuaPackagePrefab(Text packageName) {
  CopyAllFilesRecursive(FolderOf(packageName, commonPath) / Prefabs, Assets() / UI / Prefabs);
}

void Loader::CopyLuaPackageDiffLua(Text packageName) {
  const fs::path source = FolderOf(packageName, diffPath) / Lua;
  // The edition is optional, so its absence is no warning, unlike a missing common folder. Its
  // list of names is then not read either.
  if (!is_directory(source)) return;
  CopyAllFilesRecursive(source, Assets() / Lua);
  UpdateLuaScriptList(packageName, std::string(diffPath));
}

void Loader::CopyLuaPackageDiffPrefab(Text packageName) {
  const fs::path source = FolderOf(packageName, diffPath) / Prefabs;
  if (is_directory(source)) CopyAllFilesRecursive(source, Assets() / UI / Prefabs);
}

void Loader::CopyAllFilesRecursive(Text sourceFolderPath, Text targetBasePath) {
  if (!fs::is_directory(sourceFolderPath))
    return Log::Warning("在包中找不到文件夹：" + sourceFolderPath);
  for (const fs::path& file : tools::FilesUnder(sourceFolderPath)) {
    // The try is inside the loop, so a file that can't be copied is logged and the rest still
    // follow.
    try {
      // The path below the source is kept: "ui/a.txt" there becomes "ui/a.txt" below the target.
      const fs::path target = targetBasePath / file.lexically_relative(sourceFolderPath);
      create_directories(target.parent_path());
      copy_file(file, target, fs::copy_options::overwrite_existing);
    } catch (const fs::filesystem_error& error) {
      Log::Error("复制文件时出错: {0}", error.what());
    }
  }
}

void Loader::UpdateLuaScriptList(Text packageName, Text subFolder) {
  const fs::path additions = FolderOf(packageName, subFolder) / add_to_luaScript;
  if (!is_regular_file(additions)) return Log::Warning("找不到文件: " + additions.string());
  const fs::path file = Assets() / "Scripts/GameUpdate/Plugins/_luascript.json";
  std::optional<LuaScriptList> scripts = ParseScriptList(tools::ReadText(file));
  // Returning here leaves the project's list as it was, as nothing has been written yet.
  if (!scripts || !scripts->luascr) return Log::Error("JSON 内容无效或未找到 'luascr'");
  std::vector<std::string>& names = *scripts->luascr;
  for (const std::string& name : ReadScriptNames(additions)) {
    // Names already listed are skipped and new ones go to the end: a, b with additions b, c
    // becomes a, b, c. Running the setup again therefore adds nothing twice.
    if (std::ranges::find(names, name) == names.end()) names.push_back(name);
  }
  // The file is written from these two entries alone, so another key to be kept needs a field in
  // LuaScriptList and an entry here.
  const ValueMap record{{"luascr", ToValue(names)}, {"list", ToValue(scripts->list)}};
  WriteFileAtomic(file, WriteJson(record, JsonStyle::Indented));
}

// Keeps two views in step: the set of paths to return, and the path that now stands for each file
// name. If `files` has "Assets/Lua/a.txt" and a package brings its own "a.txt", the package's path
// takes its place. The answer is sorted and without duplicates, but without a manifest `files`
// comes back untouched.
std::vector<std::string> Loader::LuaFileReplace(const std::vector<std::string>& files) {
  const auto packages = ListOrReport();
  if (!packages) return files;
  std::set<std::string> fileSet(files.begin(), files.end());
  Paths nameToPathDict;
  for (const std::string& file : files)
    nameToPathDict.Set(fs::path(file).filename().string(), file);
  for (const LuaPackage& package : *packages) {
    LuaFileReplaceInternal(package, commonPath, fileSet, nameToPathDict);
    LuaFileReplaceInternal(package, diffPath, fileSet, nameToPathDict);
  }
  // Comes last, so the project's own "high" scripts win over those of every package.
  LuaFileReplaceInternal(Assets() / Lua / highCmdPath, fileSet, nameToPathDict);
  return {fileSet.begin(), fileSet.end()};
}

void Loader::LuaFileReplaceInternal(const LuaPackage& luaPackage, std::string_view subFolder,
                                    scenix::InOut<Files> fileSet,
                                    scenix::InOut<Paths> nameToPathDict) {
  LuaFileReplaceInternal(FolderOf(luaPackage.packageName, subFolder) / Lua, fileSet,
                         nameToPathDict);
}

void Loader::LuaFileReplaceInternal(Text srcFolder, scenix::InOut<Files> fileSet,
                                    scenix::InOut<Paths> nameToPathDict) {
  if (!fs::is_directory(srcFolder)) return;
  for (const fs::path& file : tools::FilesUnder(srcFolder)) {
    // Leaves out other files, such as the metadata beside a script.
    if (file.extension() != ".txt") continue;
    // exchange records the new path and hands back the old one, which leaves the set. Erasing must
    // come before inserting: when `file` is already the recorded path, as with a "high" script
    // among the input, the other order would lose it.
    fileSet.value.erase(std::exchange(nameToPathDict.value[file.filename().string()], file));
    fileSet.value.insert(file);
  }
}

void Loader::LuaScriptReplace(scenix::InOut<LuaConfig> luaConfig) {
  for (const LuaPackage& package : ListOrReport().value_or(std::vector<LuaPackage>())) {
    LuaScriptReplaceInternal(package, commonPath, luaConfig);
    LuaScriptReplaceInternal(package, diffPath, luaConfig);
  }
}

// Needs both the scripts and their list, so names without a Lua folder are not switched on. Names
// are only set to true here; the other entries of the configuration stay as they are.
void Loader::LuaScriptReplaceInternal(const LuaPackage& luaPackage, std::string_view subFolder,
                                      scenix::InOut<LuaConfig> luaConfig) {
  const fs::path folder = FolderOf(luaPackage.packageName, subFolder);
  if (!is_directory(folder / Lua) || !is_regular_file(folder / add_to_luaScript)) return;
  for (const std::string& name : ReadScriptNames(folder / add_to_luaScript))
    luaConfig.value.Set(name, true);
}

namespace {
const auto kLuaPackage = Register<LuaPackage>()
                             .Constructor<std::string, std::string>()
                             .Field<&LuaPackage::packageName>()
                             .Field<&LuaPackage::version>();
const auto kLuaScriptList =
    Register<LuaScriptList>().Field<&LuaScriptList::luascr>().Field<&LuaScriptList::list>();
const auto kLoader = Register<Loader>()
                         .Property<&Loader::ManifestPath>("ManifestPath")
                         .Method<&Loader::GetLuaPackagesList>()
                         .Method<&Loader::InitLuaPackage>()
                         .Method<&Loader::CopyLuaPackageLua>()
                         .Method<&Loader::CopyLuaPackagePrefab>()
                         .Method<&Loader::CopyLuaPackageDiffLua>()
                         .Method<&Loader::CopyLuaPackageDiffPrefab>()
                         .Method<&Loader::CopyAllFilesRecursive>()
                         .Method<&Loader::UpdateLuaScriptList>()
                         .Method<&Loader::LuaFileReplace>()
                         .Method<&Loader::LuaScriptReplace>();
}  // namespace

// A static member, because its initialiser may name the private methods, which the variables above
// could not. The two Overload types choose between the methods that share the name
// LuaFileReplaceInternal, and must change along with their signatures.
const bool LuaPackageLoader::kSteps =
    scenix::Extend<Loader>()
        .Step<scenix::Overload<void(const LuaPackage&, std::string_view, scenix::InOut<Files>,
                                    scenix::InOut<Paths>)>(&Loader::LuaFileReplaceInternal)>()
        .Step<scenix::Overload<void(Text, scenix::InOut<Files>, scenix::InOut<Paths>)>(
            &Loader::LuaFileReplaceInternal)>()
        .Step<&Loader::LuaScriptReplaceInternal>();

}  // namespace global
