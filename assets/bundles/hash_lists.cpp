#include "assets/bundles/hash_lists.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/bundle_state.h"
#include "assets/bundles/track_events.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"

namespace Druv::Base {

using scenix::Log;

namespace {

std::string NameOf(const HashLists::List& list) {
  return list ? list->name : "";
}

}  // namespace

StaticGroup HashLists::lists;  // for the time of a start
HashLists::List HashLists::hashPersistent = lists.Add(hashPersistent);
HashLists::List HashLists::hashLocal = lists.Add(hashLocal);
HashLists::List HashLists::hashStreamingAssets = lists.Add(hashStreamingAssets);
HashLists::List HashLists::hashStreamingAssetsFiles2 = lists.Add(hashStreamingAssetsFiles2);
std::vector<HashLists::List> HashLists::mCacheList = lists.Add(mCacheList);
scenix::SharedSlot<hashCheck> HashLists::_hashRemote =
    lists.AddWith(_hashRemote, [] { _hashRemote.Set(nullptr); });
scenix::SharedSlot<hashCheck> HashLists::_hashCaching =
    lists.AddWith(_hashCaching, [] { _hashCaching.Set(nullptr); });
bool HashLists::isLocal = BundleState::perStart.Add(isLocal, false);
bool HashLists::s_IsLocalReviewing = BundleState::perStart.Add(s_IsLocalReviewing, false);
std::unordered_map<std::string, bool> HashLists::checkCachPathExistDic =
    BundleState::perStart.Add(checkCachPathExistDic);
std::string HashLists::res_key = BundleState::perProcess.Add(res_key);
std::string HashLists::ch_res_key = BundleState::perProcess.Add(ch_res_key);
std::atomic<uint32_t> HashLists::cachingListSaves =
    BundleState::perProcess.Add(cachingListSaves, 0);

HashLists::List HashLists::GetHashRemote() {
  return _hashRemote.Get();
}

bool HashLists::IsOlderVersion(const List& list) {
  return list && list->name.find("hashRemoteVirtual") != std::string::npos;
}

void HashLists::SetHashRemote(const List& list) {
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

HashLists::List HashLists::GetHashCaching() {
  return _hashCaching.Get();
}

void HashLists::SetHashCaching(const List& list) {
  _hashCaching.Set(list);
}

void HashLists::ForgetLists() {
  lists.Reset();
}

HashLists::List HashLists::GetHashCheck(const std::string& name) {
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

bool HashLists::IsLocalFile(const std::string& name) {
  if (name.empty()) {
    Log::Warning("IsLocalFile assetbundleName is Null");
    return false;
  }
  const List remote = GetHashRemote();
  if (remote && remote == hashStreamingAssets) return true;
  const List list = GetHashCheck(name);
  return list && list != remote;
}

bool HashLists::IsRemote(const std::string& name) {
  const List remote = GetHashRemote();
  return !isLocal && !s_IsLocalReviewing && remote && GetHashCheck(name) == remote;
}

bool HashLists::IsInRemote(const std::string& name) {
  const List remote = GetHashRemote();
  return remote && remote->Contains(BundlePaths::GetEncryPath(name, false, name));
}

bool HashLists::IsInCaching(const std::string& name) {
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

bool HashLists::IsNewCaching(const std::string& name) {
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const List remote = GetHashRemote();
  const List caching = GetHashCaching();
  const int64_t checkSum = remote ? remote->GetCheckSum(stored) : 0;
  return checkSum != 0 && caching && caching->GetCheckSum(stored) == checkSum;
}

std::optional<HashLists::Names> HashLists::GetDiffList(bool addLangRes) {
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

}  // namespace Druv::Base
