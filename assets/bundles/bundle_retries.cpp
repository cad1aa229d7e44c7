// The hosts that serve the bundles, and new tries after a failed download.

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/bg_download_mgr.h"
#include "assets/download/proven_server.h"
#include "assets/download/web_request_track.h"
#include "core/logging/log_help_base.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/value_cast.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;

namespace {

constexpr int kCanceledByDownloader = -121;

// What the version folder of a bundle fills in.
std::string InVersion(const std::string& base, const HashLists::List& remote,
                      const std::string& name) {
  return scenix::Replace(base, "$file_ver", remote ? remote->GetVer(name) : "current");
}

std::optional<std::string> IfProven(std::string url) {
  return CheckProvenServer(url) ? std::optional(std::move(url)) : std::nullopt;
}

// Requests of a round that has been told aren't logged.
class Quiet {
 public:
  explicit Quiet(bool on) noexcept : before_(std::exchange(isOn, on)) {}
  ~Quiet() { isOn = before_; }
  Quiet(const Quiet&) = delete;

  static inline bool isOn = false;

 private:
  bool before_;
};

size_t HostCount() {
  return std::max<size_t>(AssetBundleManager::resource_urls.size(), 1);
}

}  // namespace

std::optional<std::string> AssetBundleManager::GetDNS(const std::string& url) {
  const size_t end = url.find('/', 8);  // behind "https://"
  if (end == std::string::npos) return std::nullopt;
  return url.substr(0, end);
}

void AssetBundleManager::InitResUrls(const std::optional<std::string>& res_url, const Names& args) {
  resource_url = res_url;
  resource_urls = {res_url.value_or("")};
  if (args.size() <= 1) return;

  URL_LENGTH = static_cast<int32_t>(args.size());
  if (!res_url) return;
  const std::string path = res_url->substr(GetDNS(*res_url).value_or("").size());
  Names urls;
  for (const std::string& url : args) {
    if (const auto host = GetDNS(url)) urls.push_back(*host + path);
  }
  if (!urls.empty()) resource_urls = std::move(urls);
  resource_url = resource_urls[static_cast<size_t>(DNS_IND) % resource_urls.size()];
  Log::Info("resource_urls:" + Analytics::ToJson(scenix::ToValue(resource_urls)));
}

void AssetBundleManager::NEXT_DNS() {
  if (!DNS_LIST) return;
  ++DNS_IND;
  if (!DNS_LIST->empty()) DNS_IND %= static_cast<int32_t>(DNS_LIST->size());
  if (DNS_IND >= 0 && DNS_IND < static_cast<int32_t>(resource_urls.size())) {
    resource_url = resource_urls[static_cast<size_t>(DNS_IND)];
  }
  Log::Info("NEXT_DNS:{0},resource_url:{1}", DNS_IND, resource_url.value_or(""));
}

std::optional<std::string> AssetBundleManager::GetResUrl(const std::string& assetbundleName) {
  const List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  return IfProven(InVersion(resource_url.value_or(""), remote, assetbundleName) + assetbundleName);
}

std::string AssetBundleManager::GetHostUrl(const std::string& assetbundleName) {
  const int32_t* const retries = cacheRetryTimesDic.Find(assetbundleName);
  const int32_t turn = DNS_IND + (retries == nullptr ? 0 : *retries);
  return resource_urls[static_cast<size_t>(turn) % resource_urls.size()];
}

std::optional<std::string> AssetBundleManager::GetResUrlOffset(const std::string& assetbundleName) {
  const List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  if (resource_urls.empty()) return GetResUrl(assetbundleName);
  return IfProven(InVersion(GetHostUrl(assetbundleName), remote, assetbundleName) +
                  assetbundleName);
}

std::string AssetBundleManager::GetABNameWitchHash(const std::string& assetbundleName,
                                                   const std::string& strHash) {
  const size_t dot = assetbundleName.rfind('.');
  if (dot == std::string::npos) return assetbundleName + "_" + strHash;
  return assetbundleName.substr(0, dot) + "_" + strHash + assetbundleName.substr(dot);
}

std::optional<std::string> AssetBundleManager::GetWXResUrlOffset(
    const std::string& assetbundleName) {
  const List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  if (resource_urls.empty()) return GetResUrl(assetbundleName);
  std::string folder = "StreamingAssets";
  if (ENABLE_TEXTURE_DXT) folder = DXT_FOLDER.empty() ? "StreamingAssets_dxtab" : DXT_FOLDER;
  const std::string hash = remote ? remote->GetHash(assetbundleName) : "";
  std::string url =
      scenix::Replace(GetHostUrl(assetbundleName) + GetABNameWitchHash(assetbundleName, hash),
                      "/resource/$file_ver/", "/" + folder + "/AssetBundles/WebGL/");
  const int32_t* const retries = cacheRetryTimesDic.Find(assetbundleName);
  if (ENABLE_RETRY_ADD_TIMESTAMP && retries != nullptr &&
      *retries >= RETRY_ADD_TIMESTAMP_THRESHOLD) {
    url += "?timestamp=" + scenix::ToText(WebRequestTrack::GetTimestamp());
  }
  return IfProven(std::move(url));
}

std::optional<std::string> AssetBundleManager::GetWXResAudioPath(
    const std::string& assetbundleName) {
  const List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) {
    Log::Error("GetWXResAudioPath can not find hasRemote assetbundle: " + assetbundleName);
    return std::nullopt;
  }
  const std::string hash = remote ? remote->GetHash(assetbundleName) : "";
  return "/AssetBundles/WebGL/" + GetABNameWitchHash(assetbundleName, hash);
}

int32_t AssetBundleManager::GetTimeout(int32_t i) {
  if (time_list.empty()) throw scenix::Error("time_list has no time-outs");
  const int32_t timeout = time_list[static_cast<size_t>(i) % time_list.size()];
  Log::Warning("GetTimeout:{0} time_list.Length:{1} timeout:{2}", i, time_list.size(), timeout);
  return timeout;
}

void AssetBundleManager::RetryTimes(const std::string& assetbundleName) {
  ++cacheRetryTimesDic[assetbundleName];
}

scenix::SharedRef<scenix::WebRequest> AssetBundleManager::makeWWW(const std::string& url,
                                                                  int32_t timeout) {
  LogHelpBase::LogMessage("makeWWW:" + url);
  return scenix::WebRequest::Send({.url = url, .timeoutSeconds = timeout});
}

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
  record.refusals = status >= 400 && status < 500 && !isOfThePart ? record.refusals + 1 : 0;
}

void AssetBundleManager::ReWWW(const Record& la, const std::string& error, const std::string&) {
  if (!la || la->GetWait() == LoadedAssetBundle::Wait::Pause) return;
  const std::string stored = BundlePaths::GetEncryAssetBundleName(la->GetName());
  RetryTimes(stored);
  if (la->refusals >= static_cast<int32_t>(HostCount())) {
    GiveUp(la->GetName(), "every host refused it");
  } else if (static_cast<size_t>(cacheRetryTimesDic[stored]) % HostCount() == 0) {
    la->WaitForNextTry({0, error, retries.Join(scenix::Time::SinceStartup())});
    BundleToLoadingAdd(la);
  } else {
    FetchAgain(la, error);
  }
}

void AssetBundleManager::FetchAgain(const Record& la, const std::string& error) {
  const std::string name = la->GetName();
  const List source = HashLists::GetHashCheck(name);
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  if (!HashLists::CheckLocalHash(stored)) abBundleDic.erase(name);
  const bool wasDownload = la->m_bgId != 0;
  BgDownloadMgr::Instance()->CancleTask(name);
  la->ClearLoadState();
  if (la->GetWait() == LoadedAssetBundle::Wait::Creation) return;  // it may still come
  const List remote = HashLists::GetHashRemote();
  if (!remote) {
    if (HashLists::s_IsLocalReviewing) GiveUp(name, "the package has no sound one");
    return;
  }

  la->isRetry = true;
  const bool isTold = retries.TakeTurnToTell();
  const std::string url = GetResUrlOffset(stored).value_or("");  // on the next host
  BundleToLoadingAdd(la);
  if (url.empty() || remote->GetCheckSum(stored) == 0) {
    Log::Error("download url is null");
    GiveUp(name, "no list has it");
  } else if (BundlePaths::IsEncryptType(name)) {
    const std::string path = BundlePaths::GetBaseDownloadingPath() + stored;
    m_DownloadingErrors.erase(path);
    Fetch(la, url);
    la->m_WWW = std::make_shared<EncryptResourceLoader>(name, path, true);
  } else if (s_IsEnableHttpsocket2Rewww) {
    if (wasDownload && isTold)
      Log::Warning("Https download failed, change to use ScenixWebRequest" + url);
    Fetch(la, url);
  } else {
    Download(la, url, true);
  }
  if (isTold) ReportRetry(*la, error, url, source);
}

void AssetBundleManager::ReportRetry(const LoadedAssetBundle& la, const std::string& error,
                                     const std::string& url, const List& source) {
  const std::string& name = la.GetName();
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  const List remote = HashLists::GetHashRemote();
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
  if (!s_IsEnableHttpsocket2Rewww)
    NoteRefusal(*record, record->download ? record->download->Status.load() : 0);
  ReWWW(record, url + scenix::ToText(errcode) + errorDes, "");
}

void AssetBundleManager::OnCancelDownLoadFunc(const std::string& assetBundleName) {
  const List caching = HashLists::GetHashCaching();
  if (caching && !caching->GetHash(assetBundleName).empty()) OnFinishDownLoadFunc(assetBundleName);
}

}  // namespace Druv::Base
