// Deletes what earlier versions and other servers left on the device.

#include <cstdint>
#include <exception>
#include <filesystem>
#include <optional>
#include <string>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/saved_versions.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace Druv::Base {

using scenix::Log;
namespace fs = std::filesystem;

void AssetBundleManager::CleanCachedLocalVirtualFiles() try {
  BgDownloadFileMgr::InitCachingFileMgr();
  const int32_t count = SavedVersions::Delete([](std::optional<int32_t>) { return true; });
  Analytics::TrackEvent("clean_cached_virtual_files", {{"deleteCount", scenix::ToText(count)}});
} catch (const std::exception& error) {
  Analytics::TrackEvent("CleanCachedLocalVirtualFiles_Error", {{"reason", error.what()}});
}

void AssetBundleManager::CleanCachedSplitServerInfos(const std::string& reason,
                                                     const std::string& updatejsonNames) try {
  if (reason.find("Error") != std::string::npos && !p_enable_error_clean_cached_infos()) {
    Log::Info("Error CleanCachedSplitServerInfos not enabled!");
    return;
  }
  int32_t count = 0;
  const fs::path folder = fs::path(BundlePaths::GetHttpDownloadingPath()) / "split_server";
  if (fs::exists(folder)) {
    if (updatejsonNames.empty()) {
      fs::remove_all(folder);
      count = INT32_MAX;
    } else {
      for (const std::string& name : scenix::Split(updatejsonNames, ',')) {
        if (!name.empty() && fs::remove(scenix::JoinInside(folder, name))) ++count;
      }
    }
  }
  CleanCachedLocalUpdateConfig();
  Analytics::TrackEvent("clean_cached_split_server_infos", {{"updatejsonNames", updatejsonNames},
                                                            {"deleteCount", scenix::ToText(count)},
                                                            {"reason", reason}});
} catch (const std::exception& error) {
  Analytics::TrackEvent("CleanCachedSplitServerInfos_Error",
                        {{"updatejsonNames", updatejsonNames}, {"reason", error.what()}});
}

void AssetBundleManager::CleanCachedLocalUpdateConfig() try {
  // Also called before the start-up, which sets m_BaseDownloadingPath.
  const std::string folder = scenix::Replace(BaseLoader::GetBasePersistentUrl(), "file://", "");
  const bool removed = fs::remove(folder + BundleAddresses::UPDATE_CONFIG);
  Analytics::TrackEvent("clean_cached_local_updatejson", {{"deleteCount", removed ? "1" : "0"}});
} catch (const std::exception& error) {
  Analytics::TrackEvent("CleanCachedLocalUpdateConfig_Error", {{"reason", error.what()}});
}

void AssetBundleManager::CleanCachedLocalUpdateJsonAndVirtualFiles() {
  CleanCachedLocalVirtualFiles();
  CleanCachedSplitServerInfos("CleanCachedLocalUpdateJsonAndVirtualFiles", "");
  CleanCachedLocalUpdateConfig();
}

}  // namespace Druv::Base
