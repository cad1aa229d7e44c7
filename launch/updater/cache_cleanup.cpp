// What the operators can have deleted from a device. Most of it happens once, when the number of
// its switch rises.
#include <filesystem>
#include <functional>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/saved_versions.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/version_list.h"

namespace global {

using Druv::Base::AssetBundleManager;
using Druv::Base::BundleAddresses;
using scenix::Format;
using scenix::Preferences;
using U = AssetsUpdator;
namespace fs = std::filesystem;

namespace {

constexpr int32_t kCopyMarkers = 190;

fs::path CacheRoot() {
  Druv::Base::BgDownloadFileMgr::InitCachingFileMgr();
  return Druv::Base::BgDownloadFileMgr::GetRootPath();
}

void DeleteSavedLists(const std::function<bool(std::optional<int32_t>)>& isUnwanted) {
  Druv::Base::SavedVersions::Delete(isUnwanted);
  Preferences::SetInt("MaxHashRemoteVirtualVersion", 0);
  Preferences::SetInt("PreloadVirtualVersion", 0);
}

}  // namespace

void U::DeleteUpdateCache() try {
  for (const char* name : {"update_range_1.json", "update_range_2.json"}) {
    const fs::path range = CacheRoot() / "split_server" / name;
    if (!fs::remove(range)) continue;
    scenix::Log::Warning("Delete split update:" + range.string());
    const std::string saved = PersistentFolder() + BundleAddresses::UPDATE_CONFIG;
    if (fs::remove(saved)) scenix::Log::Warning("Delete local update:" + saved);
  }
} catch (const std::exception& error) {
  scenix::Log::Warning("error: {0}", error.what());
}

void U::CheckToDeleteLocalUpdateJsons() {
  constexpr char kCleared[] = "clear_cached_updatejson_ver";
  constexpr char kCleansOnError[] = "p_enable_error_clean_cached_infos";
  const auto rise = FindRise("p_clear_cached_updatejson_ver", kCleared);
  const std::string names = GetConfigByDomainOrLocal("need_clear_cached_updatejson_names");
  Preferences::SetInt(kCleansOnError, GetConfigByDomainOrLocal(kCleansOnError) == "1" ? 1 : 0);
  Preferences::Save();
  if (!rise) return;
  AssetBundleManager::CleanCachedSplitServerInfos("DeleteLocalUpdateJsons", names);
  Preferences::SetInt(kCleared, *rise);
}

void U::DeleteCopyStreamingassetCacheTag() try {
  Log("DeleteCopyStreamingassetCacheTag");
  for (const char* veto : {"disable_clean_copy_tag", "is_cleaned_copy_tag"}) {
    if (Preferences::GetInt(veto) != 1) continue;
    return Log(Format("DeleteCopyStreamingassetCacheTag disabled {0}==1", veto));
  }
  std::vector<std::string> deleted;
  for (int32_t i = 0; i < kCopyMarkers; ++i) {
    const std::string key = Format("p_copy_all_streamingasset_to_caching_complete{0}", i);
    if (!Preferences::Has(key)) continue;
    Preferences::Delete(key);
    deleted.push_back(key);
  }
  if (!deleted.empty()) {
    Track("delete_copy_streamingasset_cache_tag",
          {{"streamingResVer", Druv::Base::OldResVersionManager::streamingLocalFilesVer},
           {"keys", scenix::Join(deleted, ",")}});
  }
  Preferences::SetInt("is_cleaned_copy_tag", 1);
  Preferences::Save();
  Log(Format("DeleteCopyStreamingassetCacheTag success deletecount :{0}", deleted.size()));
} catch (const std::exception& error) {
  LogError(Format("DeleteCopyStreamingassetCacheTag Error:{0}", error.what()));
}

void U::DeleteListedOldRes() {
  const VersionList listed(GetConfigByDomainOrLocal("delete_old_res_ver_list"));
  if (listed.IsEmpty()) return;
  DeleteSavedLists(
      [&](std::optional<int32_t> version) { return version && listed.Contains(*version); });
}

void U::DeleteAllOldRes() try {
  constexpr char kCleared[] = "clear_old_res_ver";
  const auto rise = FindRise("p_clear_old_res_ver", kCleared);
  if (!rise) return;
  DeleteSavedLists([](std::optional<int32_t>) { return true; });
  fs::remove_all(CacheRoot() / "split_server");
  Preferences::SetInt(kCleared, *rise);
} catch (const std::exception& error) {
  LogError(Format("DeleteAllOldRes Error:{0}", error.what()));
}

}  // namespace global
