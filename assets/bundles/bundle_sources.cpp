// Where each bundle comes from, and how each place loads it.

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/shipped_bundles.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "core/config/config.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"

namespace Druv::Base {

using scenix::Log;

namespace {

constexpr char kOlderVersion[] = "hashRemoteVirtual";

bool IsOlderVersion(const AssetBundleManager::List& list) {
  return list && list->name.find(kOlderVersion) != std::string::npos;
}

std::string NameOf(const AssetBundleManager::List& list) {
  return list ? list->name : "";
}

}  // namespace

AssetBundleManager::List AssetBundleManager::GetHashRemote() {
  return _hashRemote.Get();
}

void AssetBundleManager::SetHashRemote(const List& list) {
  const List old = GetHashRemote();
  bool take = true;
  if (IsOlderVersion(list)) {
    Log::Info("允许赋值为hashRemoteVirtual,  new name: {0}，old name:{1}", NameOf(list),
              NameOf(old));
  } else if (IsOlderVersion(old)) {
    take = false;
    Log::Info("防止hashRemoteVirtual被hashRemote覆盖, , new name: {0}，old name:{1}", NameOf(list),
              NameOf(old));
  } else {
    Log::Info("set hashRemote, isnull:{0}, new name: {1}，old name:{2}", old == nullptr,
              NameOf(list), NameOf(old));
  }
  if (take) _hashRemote.Set(list);
  Analytics::TrackEvent("set_hash_remote", {{"stack_trace_str", scenix::CallStack()},
                                            {"new_hash_name", NameOf(list)},
                                            {"old_hash_name", NameOf(old)},
                                            {"is_set_val", take}});
}

AssetBundleManager::List AssetBundleManager::GetHashCaching() {
  return _hashCaching.Get();
}

void AssetBundleManager::SetHashCaching(const List& list) {
  _hashCaching.Set(list);
}

void AssetBundleManager::ForgetLists() {
  lists.Reset();
}

void AssetBundleManager::InitHashCheck() {
  const List remote = GetHashRemote();
  mCacheList = {GetHashCaching(), hashStreamingAssets, hashPersistent, remote};
  remoteLoadFunc = &AssetBundleManager::LoadRemote;
  needCopyStreamingasset.insert(BundlePaths::GetHttpDownloadingPath() + "casualgame");
  Log::Info("isLocal: {0}, hashRemote is null: {1}, hashRemoteName:{2}", isLocal, remote == nullptr,
            NameOf(remote));
  if (remote && !isLocal && !IsOlderVersion(remote)) {
    remote->name = "hashRemote";
    remote->loadFunc = remoteLoadFunc;
    remote->pathFunc = [](const std::string& name) {
      return GetResUrlOffset(BundlePaths::GetEncryAssetBundleName(name)).value_or("");
    };
  }
  if (hashPersistent) {
    hashPersistent->name = "hashPersistent";
    hashPersistent->loadFunc = loadFuncLocal;
    hashPersistent->pathFunc = [](const std::string& name) {
      return BundlePaths::GetEncryPath(BundlePaths::GetBaseDownloadingPath() + name, false, name);
    };
  }
}

AssetBundleManager::List AssetBundleManager::GetHashCheck(const std::string& name) {
  if (s_IsLocalReviewing) return hashStreamingAssets;
  const List remote = GetHashRemote();
  if (!remote) return nullptr;
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const int64_t checkSum = remote->GetCheckSum(stored);
  if (checkSum == 0) return nullptr;
  for (const List& list : scenix::Walk(mCacheList)) {
    if (list && list->GetCheckSum(stored) == checkSum) return list;
  }
  return nullptr;
}

void AssetBundleManager::LoadFile(const List& hc, const std::string& name, const Record& record,
                                  uint64_t offset) {
  std::string path = hc->pathFunc ? hc->pathFunc(name) : "";
  const auto crc = static_cast<uint32_t>(hc->GetScenixCrc(name));
  if (crc == 0) Log::Warning("crc==0 " + name);
  BundlePaths::GetMixedRealABPath(path, path);
  auto creation = LoadFromFileAsync(record, path, crc, offset);
  record->m_AssetBundleRequest = std::move(creation);
  BundleToLoadingAdd(record);
}

void AssetBundleManager::LoadLocal(const List& hc, const std::string& name, const Record& record,
                                   bool, bool) {
  LoadFile(hc, name, record, 0);
}

void AssetBundleManager::LoadBehindFiller(const List& hc, const std::string& name,
                                          const Record& record, bool, bool) {
  LoadFile(hc, name, record,
           static_cast<uint64_t>(BundlePaths::GetABOffset(BundlePaths::m_abBaseOffset,
                                                          BundlePaths::m_abNameMod, name)));
}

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
    BundleToLoadingAdd(record);
    worker.RequestLoad(record->m_WWW);
  }
}

void AssetBundleManager::LoadRemote(const List& hc, const std::string& name, const Record& record,
                                    bool, bool isEnc) {
  BundleToLoadingAdd(record);
  const std::string url = hc->pathFunc ? hc->pathFunc(name) : "";
  if (s_IsReviewing) {
    Analytics::TrackEvent("download_file_start",
                          {{"assetBundleName", name}, {"assetBundlePath", url}});
  }
  if (isEnc) {
    Fetch(record, url);
  } else {
    Download(record, url, false);
  }
  // The request is yet to be entered: a listener that fails must not leave it unanswered.
  if (OnTryLoad && !IsInCaching(name)) scenix::Notify(OnTryLoad, name);
}

bool AssetBundleManager::IsLocalFile(const std::string& name) {
  if (name.empty()) {
    Log::Warning("IsLocalFile assetbundleName is Null");
    return false;
  }
  const List remote = GetHashRemote();
  if (remote && remote == hashStreamingAssets) return true;
  const List list = GetHashCheck(name);
  return list && list != remote;
}

bool AssetBundleManager::IsRemote(const std::string& name) {
  const List remote = GetHashRemote();
  return !isLocal && !s_IsLocalReviewing && remote && GetHashCheck(name) == remote;
}

bool AssetBundleManager::IsInRemote(const std::string& name) {
  const List remote = GetHashRemote();
  return remote && remote->Contains(BundlePaths::GetEncryPath(name, false, name));
}

bool AssetBundleManager::IsInCaching(const std::string& name) {
  if (const auto known = checkCachPathExistDic.find(name); known != checkCachPathExistDic.end()) {
    return known->second;
  }
  const List remote = GetHashRemote();
  const std::string hash = remote ? remote->GetHash(name) : "";
  if (hash.empty()) return false;
  const std::string path = BundlePaths::GetPersistentCachingPath() +
                           name.substr(0, name.find('.')) + "/" + hash + "/__data";
  std::error_code ignored;
  return checkCachPathExistDic[name] = std::filesystem::exists(path, ignored);
}

bool AssetBundleManager::IsNewCaching(const std::string& name) {
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const List remote = GetHashRemote();
  const List caching = GetHashCaching();
  const int64_t checkSum = remote ? remote->GetCheckSum(stored) : 0;
  return checkSum != 0 && caching && caching->GetCheckSum(stored) == checkSum;
}

std::optional<AssetBundleManager::Names> AssetBundleManager::GetDiffList(bool addLangRes) {
  const List remote = GetHashRemote();
  if (!remote) return std::nullopt;
  std::unordered_set<std::string> left;
  if (!addLangRes && remote->langkey2mark && remote->langmark2list) {
    for (const auto& [mark, bundles] : *remote->langmark2list) {
      left.insert(bundles.begin(), bundles.end());
    }
  }
  Names missing;
  for (std::string& name : remote->GetListKeys()) {
    if (!IsLocalFile(name) && !left.contains(name)) missing.push_back(std::move(name));
  }
  std::reverse(missing.begin(), missing.end());
  if (scenix::Device::Profile().isEditor) Log::Info("difCount:{0}", missing.size());
  return missing;
}

int32_t AssetBundleManager::GetResSize(const std::string& name) {
  if (const auto known = m_AssetBundleName2Size.find(name); known != m_AssetBundleName2Size.end()) {
    return known->second;
  }
  const List remote = GetHashRemote();
  if (!remote) return 0;
  int32_t size = remote->GetSize(name);
  if (m_AssetBundleManifest) {
    for (const std::string& dependency : m_AssetBundleManifest->GetAllDependencies(name)) {
      size += remote->GetSize(dependency);
    }
  }
  return m_AssetBundleName2Size[name] = size;
}

std::string AssetBundleManager::LocalPath(const std::string& name, bool) {
  const List list = GetHashCheck(name);
  if (list && list->pathFunc) return list->pathFunc(name);
  Log::Warning("LocalPath pathFunc not found");
  return {};
}

bool AssetBundleManager::AddNeedCopyStreamingassetSets(const std::string& path) {
  const std::string folder = BundlePaths::GetHttpDownloadingPath() + path;
  Log::Info("need copy Streamingasset dir:" + folder);
  return needCopyStreamingasset.insert(folder).second;
}

int32_t AssetBundleManager::p_copy_streamingasset_out() {
  return scenix::Preferences::GetInt("p_copy_streamingasset_out");
}
bool AssetBundleManager::p_enable_error_clean_cached_infos() {
  return scenix::Preferences::GetInt("p_enable_error_clean_cached_infos") == 1;
}

std::optional<std::string> AssetBundleManager::SetNeedCopyStreamingasset(const std::string& path) {
  const bool allowed = IsNeedCopyStreamingasset && p_copy_streamingasset_out() == 0 &&
                       !s_IsReviewing && Config::IsTrue("p_copy_streamingasset_out");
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
  if (!hashStreamingAssets || !hashStreamingAssetsFiles2) return;
  for (const std::string& name : hashStreamingAssets->GetListKeys()) {
    if (hashStreamingAssets->pathFunc(name).empty()) {
      Log::Warning(name + " assetBundlePath in hashStreamingAssets is null");
    }
  }
  scenix::Preferences::SetInt("p_copy_streamingasset_out", 1);
  Log::Info("CopyStreamingassetToNewCaching has done!!!");
}

void AssetBundleManager::SetLoadABType(int32_t type) {
  if (type >= 0 && type <= 2) loadAbType = type;
}
bool AssetBundleManager::IsInLoadAbSynSet(const std::string& abName) {
  return loadAbSynSet.contains(abName);
}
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
