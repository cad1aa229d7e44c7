// Downloads, and new tries after failed ones.

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/bg_download_mgr.h"
#include "assets/download/proven_server.h"
#include "core/logging/log_help_base.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;

namespace {

// Starts downloads and sees failed ones through new tries. A failure reaches OnErrorEventHandler,
// which hands the record to ReWWW; that gives it up, makes it wait with others, or lets FetchAgain
// ask the next host. A finished download comes in through OnFinishDownLoadFunc, which loads the
// file with loadFuncLocal. The record carries the state between these steps, such as m_bgId and
// refusals, and RegisterDownLoadFunc has to run before the downloader's results can arrive here.
constexpr int kCanceledByDownloader = -121;

// Requests of a round that has been told aren't logged.
class Quiet {
 public:
  // Keeps the former value, so a nested scope gives back what the outer one had set.
  explicit Quiet(bool on) noexcept : before_(std::exchange(isOn, on)) {}
  ~Quiet() { isOn = before_; }
  Quiet(const Quiet&) = delete;

  static inline bool isOn = false;

 private:
  bool before_;
};

// At least 1, so ReWWW can divide by it even when the list of hosts is empty.
size_t HostCount() {
  return std::max<size_t>(BundleAddresses::resource_urls.size(), 1);
}

}  // namespace

scenix::SharedRef<scenix::WebRequest> AssetBundleManager::makeWWW(const std::string& url,
                                                                  int32_t timeout) {
  LogHelpBase::LogMessage("makeWWW:" + url);
  return scenix::WebRequest::Send({.url = url, .timeoutSeconds = timeout});
}

// Unlike makeWWW, passes its limit as silenceSeconds instead of timeoutSeconds, and logs nothing
// while a Quiet is on.
scenix::SharedRef<scenix::WebRequest> AssetBundleManager::makeWWWPure(const std::string& url,
                                                                      int32_t timeout) {
  if (!Quiet::isOn) LogHelpBase::LogMessage("makeWWWPure:" + url);
  return scenix::WebRequest::Send({.url = url, .silenceSeconds = timeout});
}

scenix::SharedRef<scenix::BundleDownload> AssetBundleManager::LoadFromCacheOrDownload(
    const Record&, const std::string& url, const LoadedAssetBundle::CachedAssetBundle& cachedBundle,
    uint32_t crc) {
  return scenix::BundleDownload::Send({.web = {.url = OnlyProven(url), .timeoutSeconds = 20},
                                       .name = cachedBundle.name,
                                       .hash = cachedBundle.hash,
                                       .crc = crc});
}

// What is longer than its list says can't be the file, and may be long enough to fill the memory.
void AssetBundleManager::Fetch(const Record& record, const std::string& url) {
  const List remote = HashLists::GetHashRemote();
  // Looked up by the stored name, not the plain one. Without a remote list, or with a size of 0,
  // the body gets no limit.
  const int32_t size =
      remote ? remote->GetSize(BundlePaths::GetEncryAssetBundleName(record->GetName())) : 0;
  const Quiet quiet(record->isRetry);
  record->m_cWWW = makeWWWPure(url, CONST_MAX_TIME_OUT);
  if (record->m_cWWW && size >= 1) record->m_cWWW->LimitBody(size);
}

// A host's own "no" is worth counting: when all of them say it, no new try will help.
void AssetBundleManager::NoteRefusal(LoadedAssetBundle& record, int64_t status) {
  const bool isOfThePart =
      status == Task::kRangeNotSatisfiable;  // only the stored part was no good
  // Counts refusals in a row: 404 and then 403 make 2, and a 503, a 416 or a status of 0 after
  // them sets it back to 0.
  record.refusals = status >= 400 && status < 500 && !isOfThePart ? record.refusals + 1 : 0;
}

// Decides what follows a failure. With 3 hosts, retry counts of 1 and 2 go straight to FetchAgain,
// while 3 and 6 end a round and make the record wait. Giving up is checked first, and takes as
// many refusals in a row as there are hosts and no good local copy. A null or paused record is
// left alone and its failure isn't counted.
void AssetBundleManager::ReWWW(const Record& la, const std::string& error, const std::string&) {
  if (!la || la->GetWait() == LoadedAssetBundle::Wait::Pause) return;
  const std::string stored = BundlePaths::GetEncryAssetBundleName(la->GetName());
  BundleAddresses::RetryTimes(stored);
  ++la->failures;
  if (la->refusals >= static_cast<int32_t>(HostCount()) && !HashLists::CheckLocalHash(stored)) {
    GiveUp(la->GetName(), "every host refused it");
  } else if (static_cast<size_t>(BundleAddresses::cacheRetryTimesDic[stored]) % HostCount() == 0) {
    la->WaitForNextTry({0, error, retries.Join(scenix::Time::SinceStartup())});
    BundleToLoadingAdd(la);
  } else {
    FetchAgain(la, error);
  }
}

// Clears what the last try left and starts the next. A file that passes CheckLocalHash is loaded
// again from the device; otherwise it is requested anew, in a way that depends on its type and on
// s_IsEnableHttpsocket2Rewww.
void AssetBundleManager::FetchAgain(const Record& la, const std::string& error) {
  const std::string name = la->GetName();
  const List source = HashLists::GetHashCheck(name);
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const bool isCached = HashLists::CheckLocalHash(stored);
  if (!isCached) abBundleDic.erase(name);
  // Read before CancleTask and ClearLoadState, so the warning below doesn't depend on what they do
  // to the id.
  const bool wasDownload = la->m_bgId != 0;
  BgDownloadMgr::Instance()->CancleTask(name);
  la->ClearLoadState();
  if (la->GetWait() == LoadedAssetBundle::Wait::Creation) return;  // it may still come
  if (isCached) return StartLoad(la, la->m_IsLoadingAssetBundleManifest);
  const List remote = HashLists::GetHashRemote();
  // ReportRetry reads the remote list without a check and relies on this return.
  if (!remote) {
    if (HashLists::s_IsLocalReviewing) GiveUp(name, "the package has no sound one");
    return;
  }

  // Makes Fetch send without a log line; the one record that gets the turn to tell reports
  // instead.
  la->isRetry = true;
  const bool isTold = retries.TakeTurnToTell();
  const std::string url =
      BundleAddresses::GetResUrlOffset(stored).value_or("");  // on the next host
  BundleToLoadingAdd(la);
  // A checksum of 0 counts as not being listed. The record is given up, but the report below still
  // goes out if it has the turn.
  if (url.empty() || remote->GetCheckSum(stored) == 0) {
    Log::Error("download url is null");
    GiveUp(name, "no list has it");
  } else if (BundlePaths::IsEncryptType(name)) {
    const std::string path = BundlePaths::GetBaseDownloadingPath() + stored;
    // An error kept under this path from the last try could be taken for one of the new try.
    m_DownloadingErrors.erase(path);
    Fetch(la, url);
    la->m_WWW = std::make_shared<EncryptResourceLoader>(name, path, true);
  } else if (BundleAddresses::s_IsEnableHttpsocket2Rewww) {
    if (wasDownload && isTold)
      Log::Warning("Https download failed, change to use ScenixWebRequest" + url);
    Fetch(la, url);
  } else {
    Download(la, url, true);
  }
  if (isTold) ReportRetry(*la, error, url, source);
}

// Writes one log entry and one event. A null source is allowed and leaves the list name and crc
// empty.
void AssetBundleManager::ReportRetry(const LoadedAssetBundle& la, const std::string& error,
                                     const std::string& url, const List& source) {
  const std::string& name = la.GetName();
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const List remote = HashLists::GetHashRemote();
  // Leaves out this record: a size of 4 gives " and 3 others", a size of 1 adds nothing.
  const int32_t others = retries.GetSize() - 1;
  Log::Error("{4} ReWWW:{2},{0},{1},{3}{5}", name, la.m_cachedAssetBundle.hash, error, la.m_bgId,
             scenix::Time::SinceStartup(),
             others > 0 ? scenix::Format(" and {0} others", others) : "");
  Analytics::TrackEvent(
      "repeat_load",
      {{"asset_name", name},
       {"hash_check_name", source ? source->name : ""},
       {"remote_name", remote->name},
       {"remote_ver", remote->GetVer(stored)},
       {"remote_crc", remote->GetCheckSumStr(stored)},
       {"crc", source ? scenix::Value(source->GetCheckSumStr(stored)) : scenix::Value()},
       {"hash", la.m_cachedAssetBundle.hash},
       {"url", url},
       {"m_bgId", la.m_bgId},
       {"isEncryptType", BundlePaths::IsEncryptType(name)},
       {"assetBundleEncryPath", stored},
       {"error", error},
       {"system_memory_size", scenix::Device::Profile().memoryMegabytes}});
}

// Takes the handlers out before putting them in, so a second call doesn't make results arrive
// twice. InitCachingFileMgr comes last, when the handlers are in place.
void AssetBundleManager::RegisterDownLoadFunc() {
  const auto downloader = BgDownloadMgr::Instance();
  downloader->UnRegisterDownloadFinishHandler(&AssetBundleManager::OnFinishDownLoadFunc);
  downloader->UnRegisterDownloadErrorHandler(&AssetBundleManager::OnErrorEventHandler);
  downloader->UnRegisterDownloadCancleHandler(&AssetBundleManager::OnCancelDownLoadFunc);
  downloader->RegisterDownloadFinishHandler(&AssetBundleManager::OnFinishDownLoadFunc);
  downloader->RegisterDownloadErrorHandler(&AssetBundleManager::OnErrorEventHandler);
  downloader->RegisterDownloadCancleHandler(&AssetBundleManager::OnCancelDownLoadFunc);
  BgDownloadFileMgr::InitCachingFileMgr();
}

// The id is set to 0 even when nobody holds the record any more or its resource is already valid,
// and only a record that had an id counts as an arrival. The load itself happens just for records
// still in need of it.
void AssetBundleManager::OnFinishDownLoadFunc(const std::string& assetBundleName) {
  const Record record = GetLoadState(assetBundleName);
  if (!record) return;
  if (std::exchange(record->m_bgId, 0) != 0) retries.NoteArrival(scenix::Time::SinceStartup());
  if (record->m_ReferencedCount == 0 || record->IsResValid()) return;
  const List list = HashLists::GetHashCheck(assetBundleName);
  if (list) {
    record->ClearLoadState();  // the file is there: whatever else was tried is over
    loadFuncLocal(list, assetBundleName, record, record->m_IsLoadingAssetBundleManifest, false);
  } else {
    Log::Error(assetBundleName + " can not load-OnFinishDownLoadFunc");
  }
}

void AssetBundleManager::OnErrorEventHandler(const std::string& abname, const std::string& url,
                                             int errcode, const std::string& errorDes) {
  if (errcode == kCanceledByDownloader) return;  // the check of idle records finds who still waits
  const Record record = GetLoadState(abname);
  if (!record || record->m_ReferencedCount < 1 || record->IsResValid()) return;
  // With the switch on, the next try goes another way, and its answer counts.
  if (!BundleAddresses::s_IsEnableHttpsocket2Rewww)
    NoteRefusal(*record, record->download ? record->download->Status.load() : 0);
  ReWWW(record, url + scenix::ToText(errcode) + errorDes, "");
}

// A cancelled task may still have its file in the caching list. A hash there lets it be treated as
// finished; otherwise nothing happens.
void AssetBundleManager::OnCancelDownLoadFunc(const std::string& assetBundleName) {
  const List caching = HashLists::GetHashCaching();
  if (caching && !caching->GetHash(assetBundleName).empty()) OnFinishDownLoadFunc(assetBundleName);
}

}  // namespace Druv::Base
