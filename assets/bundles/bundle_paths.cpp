/*
 * Works out in which folder a bundle lies and under which file name. The setters store the folders
 * at start-up, and the lookups put names behind them. Until SetEncryptSets is called no bundle
 * counts as protected, so stored names asked for earlier lack their ".zip". For shipped bundles, a
 * path can also be turned into its mixed name.
 */
#include "assets/bundles/bundle_paths.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_state.h"
#include "assets/bundles/shipped_bundles.h"
#include "engine/base/text.h"
#include "engine/device/device.h"

namespace Druv::Base {

std::string BundlePaths::basePersistentPath = BundleState::perStart.Add(basePersistentPath);
std::string BundlePaths::m_BaseDownloadingURL = BundleState::perStart.Add(m_BaseDownloadingURL);
std::string BundlePaths::m_BaseDownloadingPath = BundleState::perStart.Add(m_BaseDownloadingPath);
std::string BundlePaths::m_BaseInternalPath = BundleState::perStart.Add(m_BaseInternalPath);
std::atomic<bool> BundlePaths::sAssetEncrptSets =
    BundleState::perStart.Add(sAssetEncrptSets, false);
int32_t BundlePaths::m_workparam = BundleState::perProcess.Add(m_workparam, 0);
int32_t BundlePaths::m_abBaseOffset = BundleState::perProcess.Add(m_abBaseOffset, 0);
int32_t BundlePaths::m_abNameMod = BundleState::perProcess.Add(m_abNameMod, 0);

void BundlePaths::SetEncryptSets() {
  sAssetEncrptSets = true;
}

bool BundlePaths::IsEncryptType(const std::string& fileName) {
  // Both are needed: the same luascript bundle has its plain name before SetEncryptSets and its
  // ".zip" name afterwards.
  return sAssetEncrptSets && fileName.ends_with("luascript");
}

std::string BundlePaths::GetEncryPath(const std::string& path, bool isManifest,
                                      const std::string& fileName) {
  // The kind is judged by fileName, but the ending is checked on the path, so ".zip" is added at
  // most once. A manifest keeps its path.
  return isManifest || !IsEncryptType(fileName) || path.ends_with(".zip") ? path : path + ".zip";
}

std::string BundlePaths::GetEncryAssetBundleName(const std::string& fileName) {
  return IsEncryptType(fileName) ? fileName + ".zip" : fileName;
}

std::string BundlePaths::LocalPathNoVer(const std::string& name, bool isManifest) {
  // The name is appended without a separator, so the folders must end with a slash.
  const std::string saved = GetEncryPath(m_BaseDownloadingPath + name, isManifest, name);
  std::error_code ignored;
  // The error code keeps a folder that can't be read from throwing; it counts as no saved file.
  // The package's path is returned without a check that it exists.
  if (std::filesystem::exists(saved, ignored)) return saved;
  return GetEncryPath(m_BaseInternalPath + name, isManifest, name);
}

std::string BundlePaths::GetStreamingBundleRoot() {
  return BaseLoader::GetStreamingAssetsPath();
}

bool BundlePaths::GetMixedRealABPath(const std::string& assetBundlePath, std::string& mixedABPath) {
  const ShippedBundles shipped(m_workparam, m_abBaseOffset, m_abNameMod);
  // Only paths inside the package are looked up.
  const auto stored = assetBundlePath.starts_with(scenix::Device::StreamingAssetsPath())
                          ? shipped.FindStored(assetBundlePath, m_BaseInternalPath)
                          : std::nullopt;
  // The output is set in either case; the return value tells whether it is a mixed name or the
  // path as it came.
  mixedABPath = stored.value_or(assetBundlePath);
  return stored.has_value();
}

int32_t BundlePaths::GetABOffset(int32_t baseOffset, int32_t nameMod, const std::string& abName) {
  // Counted in UTF-16 units, not bytes. For "ui/main.ab", 10 units, base 16 and modulus 8 give 16
  // + 2 = 18, while modulus 0 gives 16 + 10 = 26.
  const auto length = static_cast<int32_t>(scenix::Utf16Length(abName));
  return baseOffset + (nameMod == 0 ? length : length % nameMod);
}

const std::string& BundlePaths::GetBaseDownloadingURL() {
  return m_BaseDownloadingURL;
}

const std::string& BundlePaths::GetBaseDownloadingPath() {
  return m_BaseDownloadingPath;
}

const std::string& BundlePaths::GetBaseInternalPath() {
  return m_BaseInternalPath;
}

void BundlePaths::SetBaseInternalPath(const std::string& path) {
  m_BaseInternalPath = path;
}

void BundlePaths::SetBaseDownloadingURL(const std::string& url) {
  m_BaseDownloadingURL = url;
  m_BaseDownloadingPath = scenix::Replace(url, "file://", "");
}

std::string BundlePaths::GetHttpDownloadingPath() {
  return scenix::Device::PersistentDataPath() + "/NewCaching/";
}

std::string BundlePaths::GetPersistentCachingPath() {
  return scenix::Device::PersistentDataPath() + "/Caching/";
}

}  // namespace Druv::Base
