// Fetching the launcher's files, a few at a time.
#include "core/crypto/crc32.h"
#include "engine/frame/time.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/launch_update.h"
#include "launch/launcher/log.h"
#include "launch/launcher/provenance.h"

namespace Launch {

using scenix::Format;

namespace {

template <class T>
T TakeAt(std::vector<T>& items, size_t place) {
  T item = std::move(items[place]);
  items.erase(items.begin() + static_cast<std::ptrdiff_t>(place));
  return item;
}

}  // namespace

void LaunchUpdateBase::StartDownload(const FileDatas& needDownloads) {
  downloads_.emplace();
  for (const auto& [name, data] : needDownloads) {
    downloads_->waitDownloadDatas.push_back(
        {.fileName = name,
         .data = data,
         .requestPath = Format("{0}/{1}/{2}", remoteResourceUrl, data.version, name),
         .request = nullptr,
         .relativePath = AssetMgrBase::RelativePath(name, data.version)});
  }
}

void LaunchUpdateBase::Update() {
  if (!downloads_) return;
  TryStartNewRequest();
  CheckDownloadState();
}

// The last one that waits goes first, so a file that is tried again doesn't wait for all others.
void LaunchUpdateBase::TryStartNewRequest() {
  auto& [pausing, waiting, running] = *downloads_;
  for (size_t i = pausing.size(); i-- > 0;) {
    pausing[i].retryDelayTime -= scenix::Time::Delta();
    if (pausing[i].retryDelayTime <= 0) waiting.push_back(TakeAt(pausing, i));
  }
  while (std::ssize(running) < maxDownloadCount && !waiting.empty()) {
    DownLoadData& next = running.emplace_back(TakeAt(waiting, waiting.size() - 1));
    next.request = scenix::WebRequest::Send(
        {.url = next.requestPath, .timeoutSeconds = time_list[next.retryCount]});
    if (next.data.size > 0) next.request->LimitBody(static_cast<int64_t>(next.data.size));
  }
}

void LaunchUpdateBase::CheckDownloadState() {
  std::vector<DownLoadData>& running = downloads_->downloadingDatas;
  uint64_t underWay = 0;
  std::string failure;
  for (size_t i = running.size(); failure.empty() && i-- > 0;) {
    if (!running[i].request->IsDone()) {
      underWay += running[i].request->GetDownloadedBytes();
    } else if (running[i].request->GetError()) {
      failure = RetryDownload(TakeAt(running, i));
    } else {
      failure = TakeDownload(TakeAt(running, i));
    }
  }
  LaunchMgr::Ins->LaunchUI->SetProgress(underWay + hadDownloadSize, totalDownlaodSize);
  if (!failure.empty()) {
    GiveUpDownloads(failure);
  } else if (IsDownloadComplete()) {
    LaunchMgr::Ins->TrackLaunch("download_end");
    UpdateComplete();
  }
}

void LaunchUpdateBase::GiveUpDownloads(const std::string& failure) {
  Log::LogError(failure);
  ClearDownLoad();
  LaunchMgr::Ins->TrackLaunch("download_fail", {{"launch_error_msg", failure}});
  Log::LogWarning(
      Format("start loadLaunchData, persistentLaunchVersion: {0}", persistentLaunchVersion));
  // Its list may be what is damaged: the next start fetches that anew.
  if (persistentLaunchVersion == remoteLaunchVersion) ForgetInstalledVersion();
  Detach(LoadLaunchData(persistentLaunchVersion, false));
}

std::string LaunchUpdateBase::TakeDownload(const DownLoadData& downLoad) {
  const scenix::Bytes& content = downLoad.request->GetBody();
  hadDownloadSize += content.size();
  Log::LogWarning("download success:" + downLoad.requestPath);
  if (Druv::Common::Crc32(content) != downLoad.data.GetStoredCrc()) {
    return "crc32 check fail:" + downLoad.requestPath;
  }
  if (!HasSignedDigest(content, downLoad.data)) return "sha256 check fail:" + downLoad.requestPath;
  LaunchMgr::Ins->AssetMgr->SaveFile(content, downLoad.relativePath);
  return {};
}

std::string LaunchUpdateBase::RetryDownload(DownLoadData downLoad) {
  const std::string error = *downLoad.request->GetError();
  if (++downLoad.retryCount >= time_list.size()) {
    return "download file error:" + downLoad.requestPath + "," + error;
  }
  Log::LogError(
      Format("download fail:{0},{1},{2}", downLoad.requestPath, error, downLoad.retryCount));
  downLoad.request = nullptr;
  downLoad.retryDelayTime = retryDelayTime;
  downloads_->retryDownloadDatas.push_back(std::move(downLoad));
  return {};
}

bool LaunchUpdateBase::IsDownloadComplete() const {
  return !downloads_ ||
         (downloads_->retryDownloadDatas.empty() && downloads_->waitDownloadDatas.empty() &&
          downloads_->downloadingDatas.empty());
}

void LaunchUpdateBase::UpdateComplete() {
  ClearDownLoad();
  persistentLaunchVersion = remoteLaunchVersion;
  LaunchMgr::Ins->AssetMgr->ChangePersistentLaunchVersion(persistentLaunchVersion,
                                                          isLoadAssemblyAtStartup);
  Log::LogWarning(Format("UpdateComplete, persistentLaunchVersion: {0}", persistentLaunchVersion));
  Detach(LoadLaunchData(persistentLaunchVersion, false));
}

void LaunchUpdateBase::ClearDownLoad() {
  downloads_.reset();
}

}  // namespace Launch
