#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace Druv::Base {

// The folders in which bundles are kept, and the names under which they are stored there. Scripts
// know all of it as members of the bundle manager. Main thread, but for what says otherwise.
class BundlePaths {
 public:
  // --- Folders. The start-up sets the saved bundles' one, a URL and the same as a path, and the
  // package's, the internal one.
  static const std::string& GetBaseDownloadingURL();
  static void SetBaseDownloadingURL(const std::string& url);
  static const std::string& GetBaseDownloadingPath();
  static const std::string& GetBaseInternalPath();
  static void SetBaseInternalPath(const std::string& path);
  static std::string GetHttpDownloadingPath();    // root of the download cache; any thread
  static std::string GetPersistentCachingPath();  // root of the engine's own bundle cache
  static std::string GetStreamingBundleRoot();    // of shipped bundles; any thread
  static std::string LocalPathNoVer(const std::string& name, bool isManifest);
  static std::string basePersistentPath;

  // --- Stored names, any thread. Protected bundles have another than their own, once their kinds
  // are known.
  static void SetEncryptSets();
  static bool IsEncryptType(const std::string& fileName);
  static std::string GetEncryPath(const std::string& path, bool isManifest,
                                  const std::string& fileName);
  static std::string GetEncryAssetBundleName(const std::string& fileName);

  // --- How the package was built: shipped bundles may have mixed names and begin with filler.
  static bool GetMixedRealABPath(const std::string& assetBundlePath, std::string& mixedABPath);
  static int32_t GetABOffset(int32_t baseOffset, int32_t nameMod, const std::string& abName);
  static int32_t m_workparam;
  static int32_t m_abBaseOffset;
  static int32_t m_abNameMod;

 private:
  static std::string m_BaseDownloadingURL;
  static std::string m_BaseDownloadingPath;
  static std::string m_BaseInternalPath;
  static std::atomic<bool> sAssetEncrptSets;  // whether the protected kinds are known
};

}  // namespace Druv::Base
