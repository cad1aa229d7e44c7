// How each place that a bundle comes from loads it.

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/shipped_bundles.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "core/config/config.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"

namespace Druv::Base {

using scenix::Log;

// Sets up the hash lists and supplies the functions that load a bundle from each place. A list
// carries a pathFunc, which turns a bundle name into a path or address, and a loadFunc, which uses
// it to start the load on the record. Local loads end in LoadFile, remote ones in Fetch or
// Download, and shipped bundles choose their way in LoadShipped. The rest answers questions about
// sizes and paths and keeps the sets for copying and for loadAbSynSet.
void AssetBundleManager::InitHashCheck() {
  const List remote = HashLists::GetHashRemote();
  // The remote list is put in even when it is null, so whoever walks this list has to expect that.
  HashLists::mCacheList = {HashLists::GetHashCaching(), HashLists::hashStreamingAssets,
                           HashLists::hashPersistent, remote};
  remoteLoadFunc = &AssetBundleManager::LoadRemote;
  needCopyStreamingasset.insert(BundlePaths::GetHttpDownloadingPath() + "casualgame");
  Log::Info("isLocal: {0}, hashRemote is null: {1}, hashRemoteName:{2}", HashLists::isLocal,
            remote == nullptr, remote ? remote->name : "");
  // A remote list gets its loader and address function only if the game isn't local and the list
  // isn't an older version. The log line above still shows the name it had before.
  if (remote && !HashLists::isLocal && !HashLists::IsOlderVersion(remote)) {
    remote->name = "hashRemote";
    remote->loadFunc = remoteLoadFunc;
    // Asks for the address at each call, not once here, so a later call can get another host. No
    // address gives an empty string.
    remote->pathFunc = [](const std::string& name) {
      return BundleAddresses::GetResUrlOffset(BundlePaths::GetEncryAssetBundleName(name))
          .value_or("");
    };
  }
  if (HashLists::hashPersistent) {
    HashLists::hashPersistent->name = "hashPersistent";
    HashLists::hashPersistent->loadFunc = loadFuncLocal;
    HashLists::hashPersistent->pathFunc = [](const std::string& name) {
      return BundlePaths::GetEncryPath(BundlePaths::GetBaseDownloadingPath() + name, false, name);
    };
  }
}

// Common end of the local loads: finds the path, starts the creation from the offset and enters
// the record as loading. A checksum of 0 only brings a warning, and the load goes on with it.
void AssetBundleManager::LoadFile(const List& hc, const std::string& name, const Record& record,
                                  uint64_t offset) {
  std::string path = hc->pathFunc ? hc->pathFunc(name) : "";
  const auto crc = static_cast<uint32_t>(hc->GetScenixCrc(name));
  if (crc == 0) Log::Warning("crc==0 " + name);
  // The path is both input and output, so the result replaces it.
  BundlePaths::GetMixedRealABPath(path, path);
  auto creation = LoadFromFileAsync(record, path, crc, offset);
  record->m_AssetBundleRequest = std::move(creation);
  BundleToLoadingAdd(record);
}

void AssetBundleManager::LoadLocal(const List& hc, const std::string& name, const Record& record,
                                   bool, bool) {
  LoadFile(hc, name, record, 0);
}

// Works like LoadLocal, but starts reading at an offset worked out from the bundle's name instead
// of at 0.
void AssetBundleManager::LoadBehindFiller(const List& hc, const std::string& name,
                                          const Record& record, bool, bool) {
  LoadFile(hc, name, record,
           static_cast<uint64_t>(BundlePaths::GetABOffset(BundlePaths::m_abBaseOffset,
                                                          BundlePaths::m_abNameMod, name)));
}

// Filler is checked first and wins whatever m_workparam is. Without it, a value below 1 means a
// plain local load, and from 1 on the worker does the job, so m_EncryptResourceWorker must exist
// by then. The first two go through function fields, so a function that replaces one of them is
// used here too.
void AssetBundleManager::LoadShipped(const List& hc, const std::string& name, const Record& record,
                                     bool isManifest, bool isEnc) {
  if (ShippedBundles(BundlePaths::m_workparam, BundlePaths::m_abBaseOffset,
                     BundlePaths::m_abNameMod)
          .HasFiller()) {
    loadFuncLocalSteamingOffset(hc, name, record, isManifest, isEnc);
  } else if (BundlePaths::m_workparam < 1) {
    loadFuncLocal(hc, name, record, isManifest, isEnc);
  } else {
    EncryptResourceWorker& worker = *m_EncryptResourceWorker;
    const std::string path = hc->pathFunc(name);
    record->m_WWW = std::make_shared<EncryptResourceLoader>(name, path, false);
    // The record is entered as loading before the worker gets the request.
    BundleToLoadingAdd(record);
    worker.RequestLoad(record->m_WWW);
  }
}

// Encrypted files go by web request, others through the downloader, with false marking a first try
// where FetchAgain passes true. Listeners hear of it only if the bundle isn't in the cache yet.
void AssetBundleManager::LoadRemote(const List& hc, const std::string& name, const Record& record,
                                    bool, bool isEnc) {
  BundleToLoadingAdd(record);
  const std::string url = hc->pathFunc ? hc->pathFunc(name) : "";
  if (BundleAddresses::s_IsReviewing) {
    Analytics::TrackEvent("download_file_start",
                          {{"assetBundleName", name}, {"assetBundlePath", url}});
  }
  if (isEnc) {
    Fetch(record, url);
  } else {
    Download(record, url, false);
  }
  // The request is yet to be entered: a listener that fails must not leave it unanswered.
  if (OnTryLoad && !HashLists::IsInCaching(name)) scenix::Notify(OnTryLoad, name);
}

// Adds the sizes of the dependencies to the bundle's own and keeps the sum: 100 with dependencies
// of 30 and 20 gives 150.
int32_t AssetBundleManager::GetResSize(const std::string& name) {
  if (const auto known = m_AssetBundleName2Size.find(name); known != m_AssetBundleName2Size.end()) {
    return known->second;
  }
  const List remote = HashLists::GetHashRemote();
  // This 0 isn't kept, so a later call can still find the size once there is a remote list.
  if (!remote) return 0;
  int32_t size = remote->GetSize(name);
  if (m_AssetBundleManifest) {
    for (const std::string& dependency : m_AssetBundleManifest->GetAllDependencies(name)) {
      size += remote->GetSize(dependency);
    }
  }
  return m_AssetBundleName2Size[name] = size;
}

// Gives an empty path and a warning when no list has the bundle or its list has no pathFunc. The
// flag has no effect.
std::string AssetBundleManager::LocalPath(const std::string& name, bool) {
  const List list = HashLists::GetHashCheck(name);
  if (list && list->pathFunc) return list->pathFunc(name);
  Log::Warning("LocalPath pathFunc not found");
  return {};
}

// Returns true only if the folder is new to the set. The path is relative to the download folder.
bool AssetBundleManager::AddNeedCopyStreamingassetSets(const std::string& path) {
  const std::string folder = BundlePaths::GetHttpDownloadingPath() + path;
  Log::Info("need copy Streamingasset dir:" + folder);
  return needCopyStreamingasset.insert(folder).second;
}

int32_t AssetBundleManager::p_copy_streamingasset_out() {
  return scenix::Preferences::GetInt("p_copy_streamingasset_out");
}
// Only a stored 1 turns this on.
bool AssetBundleManager::p_enable_error_clean_cached_infos() {
  return scenix::Preferences::GetInt("p_enable_error_clean_cached_infos") == 1;
}

// Stores nothing: it returns the path if that file is to be copied, and nullopt if not. The same
// key is read from two places: the preference must be 0, meaning the copy isn't settled yet, while
// the config must be true.
std::optional<std::string> AssetBundleManager::SetNeedCopyStreamingasset(const std::string& path) {
  const bool allowed = IsNeedCopyStreamingasset && p_copy_streamingasset_out() == 0 &&
                       !BundleAddresses::s_IsReviewing &&
                       Config::IsTrue("p_copy_streamingasset_out");
  if (!allowed) return std::nullopt;
  const bool isMeant =
      std::any_of(needCopyStreamingasset.begin(), needCopyStreamingasset.end(),
                  [&](const std::string& folder) { return path.starts_with(folder); });
  return isMeant ? std::optional(path) : std::nullopt;
}

// The copier of shipped bundles fills the cache; here it is only settled that it was asked for.
void AssetBundleManager::CopyStreamingassetToNewCaching() {
  Log::Info(
      "CopyStreamingassetToNewCaching:{0},p_copy_streamingasset_out:{1},"
      "p_copy_streamingasset_out:{2}",
      IsNeedCopyStreamingasset, p_copy_streamingasset_out(),
      Config::IsTrue("p_copy_streamingasset_out"));
  // Leaves before the preference is written, so a later call can try again when both lists are
  // there.
  if (!HashLists::hashStreamingAssets || !HashLists::hashStreamingAssetsFiles2) return;
  for (const std::string& name : HashLists::hashStreamingAssets->GetListKeys()) {
    if (HashLists::hashStreamingAssets->pathFunc(name).empty()) {
      Log::Warning(name + " assetBundlePath in hashStreamingAssets is null");
    }
  }
  // From here on SetNeedCopyStreamingasset returns nullopt, as it requires a 0. Empty paths found
  // above only bring warnings and don't prevent this.
  scenix::Preferences::SetInt("p_copy_streamingasset_out", 1);
  Log::Info("CopyStreamingassetToNewCaching has done!!!");
}

// Values outside 0 to 2 are ignored and the former type stays.
void AssetBundleManager::SetLoadABType(int32_t type) {
  if (type >= 0 && type <= 2) loadAbType = type;
}
bool AssetBundleManager::IsInLoadAbSynSet(const std::string& abName) {
  return loadAbSynSet.contains(abName);
}
// An empty name is never added.
void AssetBundleManager::AddLoadAbSynSet(const std::string& abName) {
  if (!abName.empty()) loadAbSynSet.insert(abName);
}
void AssetBundleManager::RemoveLoadAbSynSet(const std::string& abName) {
  loadAbSynSet.erase(abName);
}
void AssetBundleManager::ClearLoadAbSynSet() {
  loadAbSynSet.clear();
}

}  // namespace Druv::Base
