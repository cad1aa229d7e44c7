/*
 * Answers whether an asset pack came with the installation, where its package file lies and which
 * pack a given path belongs to. The answers rest on the split names and paths from
 * AndroidAutoSplitTools; the store's manager acts as a gate, and what it says of pack states is
 * only logged. A path question runs from IsInstallTimeAssetPath through GetInstallTimePackName to
 * IsInstallTimePackAvailable, so it fills the same status cache as a direct question. OpenManager
 * has to succeed first, since without a manager the lookups answer none or false before they look
 * at a cache.
 */
#include "assets/copier/install_time_packs.h"

#include <algorithm>
#include <exception>

#include "assets/copier/copier_log.h"
#include "engine/base/text.h"
#include "engine/device/scripted_java.h"
#include "engine/object/register.h"

namespace Druv::Caching {

using scenix::Format;
using scenix::ToLower;

namespace {

// The same name is a key in the library description below, so both have to change together.
constexpr std::string_view kFactoryClass =
    "com.google.android.play.core.assetpacks.AssetPackManagerFactory";

// The store's library, for a machine without it.
const bool kKnown = scenix::ScriptedJava::AddLibrary(R"json({
  "com.google.android.play.core.assetpacks.AssetPackManagerFactory": {
    "methods": {
      "getInstance": {"returns": {"new": "com.google.android.play.core.assetpacks.AssetPackManager"}}
    }
  },
  "com.google.android.play.core.assetpacks.AssetPackManager": {"methods": {"getPackStates": {}}}
})json");

// None for a scheme with no path after it.
std::optional<std::string> WithoutScheme(const std::string& path) {
  // The cut is made after the first slash behind the first colon: "a:b/pack/x" gives "pack/x" and
  // "a:b" gives none. A path with no colon, or with one at its very start, comes back unchanged.
  const size_t colon = path.find(':');
  if (colon == 0 || colon == path.npos) return path;
  const size_t slash = path.find('/', colon);
  if (slash == path.npos) return std::nullopt;
  return path.substr(slash + 1);
}

}  // namespace

// An exception ends here as a warning, and m_AssetPackManager then keeps the value it had.
void InstallTimePacks::OpenManager(const AndroidAutoSplitTools::JavaRef& activity) {
  try {
    const scenix::Value manager =
        scenix::JavaWorld::Get().FindClass(kFactoryClass)->Call("getInstance", activity);
    m_AssetPackManager = scenix::FromValue<AndroidAutoSplitTools::JavaRef>(manager);
    CLogger::Log("[StreamingAssetCopyWorker] Install-time 资源包管理器初始化成功");
  } catch (const std::exception& error) {
    CLogger::LogWarningFormat("[StreamingAssetCopyWorker] Install-time 资源包管理器初始化失败: {0}",
                              {error.what()});
  }
}

void InstallTimePacks::CloseManager() {
  // The caches go with the manager, so that one opened later starts without old answers.
  m_AssetPackManager = nullptr;
  m_InstallTimePackPaths.clear();
  m_InstallTimePackStatus.clear();
}

std::optional<std::string> InstallTimePacks::GetInstallTimePackPath(const std::string& packName) {
  CLogger::Log("GetInstallTimePackPath packName =" + packName);
  if (m_AssetPackManager == nullptr || packName.empty()) return std::nullopt;
  // The key is the name as the caller spelled it, so two spellings that differ in letter case get
  // an entry each.
  if (const auto known = m_InstallTimePackPaths.find(packName);
      known != m_InstallTimePackPaths.end())
    return known->second;
  try {
    const std::optional<std::string> path = AndroidAutoSplitTools::GetSplitApkPath(packName);
    CLogger::Log("GetInstallTimePackPath packLocation =" + path.value_or(""));
    // Only a path that was found is kept; a miss is looked up again at the next call.
    if (path) m_InstallTimePackPaths[packName] = *path;
    return path;
  } catch (const std::exception& error) {
    CLogger::LogWarningFormat("[StreamingAssetCopyWorker] 获取Install-time资源包路径失败: {0}, {1}",
                              {packName, error.what()});
    return std::nullopt;
  }
}

bool InstallTimePacks::IsInstallTimePackAvailable(const std::string& packName) {
  CLogger::Log("IsInstallTimePackAvailable packName =" + packName);
  if (m_AssetPackManager == nullptr || packName.empty()) return false;
  // Unlike the paths, a "no" is cached here too, even one that came from an exception. It stands
  // until RefreshInstallTimePackStatus or CloseManager.
  if (const auto known = m_InstallTimePackStatus.find(packName);
      known != m_InstallTimePackStatus.end()) {
    CLogger::Log(
        Format("IsInstallTimePackAvailable m_InstallTimePackStatus[packName] ={0}", known->second));
    return known->second;
  }
  bool isAvailable = false;
  try {
    isAvailable = FindAmongSplits(packName);
  } catch (const std::exception& error) {
    CLogger::LogWarningFormat("[StreamingAssetCopyWorker] 检查Install-time资源包状态失败: {0}, {1}",
                              {packName, error.what()});
  }
  return m_InstallTimePackStatus[packName] = isAvailable;
}

bool InstallTimePacks::FindAmongSplits(const std::string& packName) {
  // A failed query and an application without splits both arrive as none and become an empty list,
  // which means not found.
  const auto names = AndroidAutoSplitTools::GetAllSplitNames().value_or(std::vector<std::string>());
  CLogger::Log("IsInstallTimePackAvailable packNames =" + scenix::Join(names, ","));
  // Both sides are lowered, so "Pack" matches a split named "pack".
  const bool found = std::ranges::count(names, ToLower(packName), &ToLower) > 0;
  CLogger::Log(Format("IsInstallTimePackAvailable found ={0}", found));
  if (!found) return false;
  try {
    // By now the answer is settled. The states of all the splits are fetched for the log alone,
    // and an exception here still leaves the result true.
    const scenix::Value states = m_AssetPackManager->CallWith(
        "getPackStates", scenix::ValueList(names.begin(), names.end()));
    CLogger::Log("IsInstallTimePackAvailable packStates =" + ToText(states));
  } catch (const std::exception& error) {
    CLogger::LogWarningFormat("[StreamingAssetCopyWorker] 获取资源包状态失败: {0}, {1}",
                              {packName, error.what()});
  }
  return true;
}

std::optional<std::string> InstallTimePacks::GetInstallTimePackName(const std::string& path) {
  CLogger::Log("GetInstallTimePackName path =" + path);
  const std::optional<std::string> normalized = WithoutScheme(path);
  if (path.empty() || !normalized) return std::nullopt;
  CLogger::Log("GetInstallTimePackName normalizedPath =" + *normalized);
  std::vector<std::string> folders = scenix::Split(*normalized, '/');
  // Leading and doubled slashes leave empty pieces: "/pack//a" splits into "", "pack", "", "a".
  // Without this the first folder could be the empty one.
  std::erase(folders, "");
  if (folders.empty()) return std::nullopt;

  const std::string& name = folders.front();
  CLogger::Log("GetInstallTimePackName packName =" + name);
  const bool exists = IsInstallTimePackAvailable(name);
  CLogger::Log(Format("GetInstallTimePackName isPackExist ={0} packName ={1}", exists, name));
  if (!exists) return std::nullopt;
  // The name keeps the spelling it has in the path, not that of the installed split.
  return name;
}

bool InstallTimePacks::IsInstallTimeAssetPath(const std::string& path) {
  CLogger::Log("IsInstallTimeAssetPath path =" + path);
  if (path.empty()) return false;
  const std::optional<std::string> name = GetInstallTimePackName(path);
  if (!name) {
    CLogger::Log("IsInstallTimeAssetPath packName is null");
    return false;
  }
  CLogger::Log("IsInstallTimeAssetPath packName =" + *name);
  // A name was found, so WithoutScheme has already succeeded for this path and the fallback isn't
  // reached.
  const std::string normalized = WithoutScheme(path).value_or(path);
  CLogger::Log("IsInstallTimeAssetPath normalizedPath =" + normalized);
  // The slash on both sides makes whole folders match: "pack" alone becomes "pack/" and counts,
  // while "packs/a" doesn't begin with "pack/".
  return ToLower(normalized + '/').starts_with(ToLower(*name + '/'));
}

// The manager stays open. AndroidAutoSplitTools has its own cache of paths, which this doesn't
// touch, so a path found before can come back from there.
void InstallTimePacks::RefreshInstallTimePackStatus() {
  m_InstallTimePackPaths.clear();
  m_InstallTimePackStatus.clear();
  CLogger::Log("[StreamingAssetCopyWorker] Install-time 资源包状态缓存已刷新");
}

namespace {
const auto kPacks = scenix::Register<InstallTimePacks>()
                        .Method<&InstallTimePacks::GetInstallTimePackPath>()
                        .Method<&InstallTimePacks::IsInstallTimePackAvailable>()
                        .Method<&InstallTimePacks::GetInstallTimePackName>()
                        .Method<&InstallTimePacks::IsInstallTimeAssetPath>()
                        .Method<&InstallTimePacks::RefreshInstallTimePackStatus>();
}  // namespace

}  // namespace Druv::Caching
