// Which launch version is to be loaded, and whether its files are there.
#include "launch/launcher/launch_update.h"

#include <algorithm>

#include "assets/download/proven_server.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/preferences.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "launch/launcher/asset_mgr.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/launch_ui.h"
#include "launch/launcher/log.h"
#include "launch/launcher/provenance.h"
#include "launch/launcher/scene_mgr.h"
#include "launch/launcher/utils.h"
#include "luahost/bridge/aot_object_container.h"

namespace Launch {

using Druv::Base::RequireProvenServer;
using scenix::Format;

namespace {

const std::string kListName(Utils::FILES_NAME);

AssetMgrBase& Assets() {
  return *LaunchMgr::Ins->AssetMgr;
}

void ReportFailedTry(const char* launchType, int32_t count, const std::string& message) {
  Log::LogError(message);
  LaunchMgr::Ins->TrackLaunch(launchType,
                              {{"launch_retry_count", count}, {"launch_error_msg", message}});
}

scenix::Routine Pause(float seconds) {
  co_await scenix::Seconds(seconds);
}

// A list always has this member, also when it names no files. The error that some servers send with
// status 200 doesn't, and would pass for a version without code.
void RequireFileDatas(const std::string& answer) {
  const scenix::Value list = scenix::ParseJson(answer);
  if (list.AsMap() == nullptr || !list.AsMap()->Contains("fileDatas")) {
    throw scenix::Error("the server gave no " + kListName);
  }
}

std::string ChooseVersionUrl(const LaunchUpdateInfo& shipped) {
  std::string url = scenix::Preferences::GetText("launch_update_url");
  if (!url.empty()) {
    Log::LogWarning("remoteLaunchUpdatePath, launch_update_url: " + url);
    return url;
  }
  url = Format("{0}/{1}", shipped.launch_resource_url, Utils::LAUNCH_UPDATE_NAME);
  Log::LogWarning("remoteLaunchUpdatePath:" + url);
  return url;
}

}  // namespace

Task<> LaunchUpdateBase::Init() {
  const std::string path = Format("{0}/{1}", Assets().streamingRoot, Utils::LAUNCH_UPDATE_NAME);
  const std::string text = co_await Assets().LoadStringRequestAsync(path, "", 0);
  if (text.empty()) {
    Log::LogError("can not load stream launch_update:" + path);
    co_return;
  }
  const auto shipped = Utils::ToObj<LaunchUpdateInfo>(text);
  SettleInstalledVersion(shipped);
  co_await DropUnfitVersion();

  const std::string url = ChooseVersionUrl(shipped);
  const std::optional<LaunchUpdateInfo> remote = co_await AskServer(url);
  co_await Assets().WaitForFilterList();
  if (remote) {
    FollowServer(*remote);
    co_return;
  }
  Log::LogError("launch_update remoteContent is NullOrEmpty!!!");
  Detach(isLoadAssemblyAtStartup ? LoadLaunchData(persistentLaunchVersion, false)
                                 : LaunchMgr::Ins->SceneMgr->LoadScene(SceneType::Update, true));
}

// An answer that makes no sense, such as the login page of a public network, counts as none.
Task<std::optional<LaunchUpdateInfo>> LaunchUpdateBase::AskServer(std::string url) {
  try {
    RequireProvenServer(url);
    const std::string text = co_await Assets().LoadStringRequestAsync(url, "", time_list[0]);
    if (!text.empty()) {
      const auto remote = Utils::ToObj<LaunchUpdateInfo>(text);
      if (remote.launch_version < 1) throw scenix::Error(url + " names no launch version");
      if (remote.isload_assembly_atstartup) RequireProvenServer(remote.launch_resource_url);
      co_return remote;
    }
  } catch (const scenix::Error& error) {
    Log::LogError(error.what());
  }
  ReportFailedTry("remote_launch_update_error", 0,
                  Format("load remoteLaunchUpdatePath fail, retry request:{0}", 0));
  co_await WaitTimeAsync(retryDelayTime);
  co_return std::nullopt;
}

void LaunchUpdateBase::FollowServer(const LaunchUpdateInfo& remote) {
  remoteLaunchVersion = remote.launch_version;
  remoteResourceUrl = remote.launch_resource_url;
  isLoadAssemblyAtStartup = remote.isload_assembly_atstartup;
  Log::LogWarning(
      Format("remoteLaunchVersion:{0}, remoteResourceUrl:{1}, isLoadAssemblyAtStartup:{2}",
             remoteLaunchVersion, remoteResourceUrl, isLoadAssemblyAtStartup));
  LaunchMgr::Ins->TrackLaunch("version", {{"remote_launch_version", remoteLaunchVersion},
                                          {"local_launch_version", persistentLaunchVersion}});
  Wexel::AotObjectContainer::SetPackageStreamingVersion(streamingLaunchVersion);
  if (isLoadAssemblyAtStartup) return Detach(CheckVersion());

  Detach(LaunchMgr::Ins->SceneMgr->LoadScene(SceneType::Update, true));
  if (Assets().saveConfig->isload_assembly_atstartup) {
    Assets().ChangePersistentLaunchVersion(persistentLaunchVersion, false);
  }
}

Task<> LaunchUpdateBase::CheckVersion() {
  if (remoteLaunchVersion == persistentLaunchVersion) {
    co_await DoCheckCRC32(persistentLaunchVersion, true);
  } else {
    co_await CheckLaunchFiles();
  }
}

Task<> LaunchUpdateBase::CheckLaunchFiles() {
  Log::LogWarning("check update data");
  remoteLaunchFiles_ = co_await FetchRemoteList();
  if (!remoteLaunchFiles_) {
    Log::LogError("filesjson remoteContent is NullOrEmpty!!!");
    Detach(LoadLaunchData(persistentLaunchVersion, false));
    co_return;
  }
  if (IsBroken(remoteLaunchFiles_)) {
    Log::LogError(
        Format("launchVersion:{0} didn't load before, and is passed over", remoteLaunchVersion));
    Detach(LoadLaunchData(persistentLaunchVersion, false));
    co_return;
  }
  LaunchMgr::Ins->LaunchUI->ShowLoading();
  streamLaunchFiles_ = co_await LoadList(streamingLaunchVersion);
  if (!streamLaunchFiles_) throw scenix::Error("the shipped " + kListName + " can't be read");

  const FileDatas needed = FindMissingFiles();
  hadDownloadSize = totalDownlaodSize = 0;
  for (const auto& [name, data] : needed) totalDownlaodSize += data.size;
  if (needed.Empty())
    UpdateComplete();
  else
    StartDownload(needed);
  Log::LogWarning(Format("needDownloadFiles:size:{0}", totalDownlaodSize));
  const scenix::ValueMap size{{"launch_download_size", static_cast<int64_t>(totalDownlaodSize)}};
  LaunchMgr::Ins->TrackLaunch("download_start", size);
}

// The list is saved only once it is known to be one, and the publisher's.
Task<scenix::SharedRef<LaunchFiles>> LaunchUpdateBase::FetchRemoteList() {
  const std::string relativePath = Format("{0}/{1}", remoteLaunchVersion, kListName);
  const std::string url = remoteResourceUrl + "/" + relativePath;
  for (size_t i = 0; i < time_list.size(); ++i) {
    const std::string text = co_await Assets().LoadStringRequestAsync(url, "", time_list[i]);
    try {
      if (!text.empty()) {
        std::string signature;
        if (AreListsSigned()) {
          const std::string signatureUrl = url + kSignatureSuffix;
          signature = co_await Assets().LoadStringRequestAsync(signatureUrl, "", time_list[i]);
          RequireSignature(text, signature);
        }
        RequireFileDatas(text);
        const auto list = std::make_shared<LaunchFiles>(LaunchFiles::Parse(text));
        Assets().SaveFile(scenix::Bytes(text.begin(), text.end()), relativePath);
        if (!signature.empty()) {
          Assets().SaveFile(scenix::Bytes(signature.begin(), signature.end()),
                            relativePath + kSignatureSuffix);
        }
        co_return list;
      }
    } catch (const scenix::Error& error) {
      Log::LogError(error.what());
    }
    ReportFailedTry("remote_files_error", static_cast<int32_t>(i),
                    "load remote files fail, retry request:" + url);
    co_await WaitTimeAsync(retryDelayTime);
  }
  co_return nullptr;
}

// Null when there is none. A copy that is damaged makes way for the shipped file.
Task<scenix::SharedRef<LaunchFiles>> LaunchUpdateBase::LoadList(int32_t launchVersion) {
  const std::string relativePath = AssetMgrBase::RelativePath(kListName, launchVersion);
  const bool hasCopy = Assets().IsFileExists(Assets().persistentRoot + "/" + relativePath);
  for (int tries = hasCopy ? 2 : 1; tries > 0; --tries) {
    const std::string text = co_await Assets().LoadStringAsync(kListName, launchVersion);
    try {
      if (!text.empty()) co_return std::make_shared<LaunchFiles>(LaunchFiles::Parse(text));
    } catch (const scenix::Error& error) {
      Log::LogError(relativePath + ": " + error.what());
    }
    Assets().DeleteFile(relativePath);
  }
  co_return nullptr;
}

FileDatas LaunchUpdateBase::FindMissingFiles() {
  const std::vector<std::string>& saved = Assets().saveConfig->saveFiles;
  FileDatas missing;
  for (const auto& [name, data] : scenix::Walk(remoteLaunchFiles_->fileDatas)) {
    if (Assets().IsSkipped(name)) {
      scenix::Log::Warning("assemblyFilterList contains, skip download, fileName:" + name);
      continue;
    }
    if (std::ranges::count(saved, AssetMgrBase::RelativePath(name, data.version)) > 0) continue;
    const FileData* shipped = streamLaunchFiles_->fileDatas.Find(name);
    if (shipped == nullptr || shipped->version != data.version) missing.Set(name, data);
  }
  return missing;
}

Task<bool> LaunchUpdateBase::DoCheckCRC32(int32_t launchVersion, bool needDownload) {
  Log::LogWarning(Format("CheckCRC32 launchVersion:{0},remoteLaunchVersion:{1}", launchVersion,
                         remoteLaunchVersion));
  const bool isShipped = launchVersion == streamingLaunchVersion;
  const scenix::SharedRef<LaunchFiles> list = co_await LoadList(launchVersion);
  if (!list) {
    Log::LogError(Format("can not load loadLaunchFiles launchVersion:{0}", launchVersion));
    if (isShipped) co_return false;
    ForgetInstalledVersion();
    Detach(LoadLaunchData(streamingLaunchVersion, false));
    co_return false;
  }
  Assets().SetLaunchFiles(list);

  FileDatas bad;
  try {
    if (isShipped)
      DropDamagedCopies();
    else
      bad = co_await FindBadFiles(launchVersion, needDownload);
  } catch (const std::exception& error) {
    Log::LogError(error.what());
    LaunchMgr::Ins->TrackLaunch("crc32_fail", {{"launch_error_msg", error.what()}});
    Detach(LoadLaunchData(streamingLaunchVersion, false));
    co_return false;
  }
  if (!bad.Empty()) {
    StartDownload(bad);
    co_return false;
  }
  if (needDownload) {
    Log::LogWarning("hasCheckCRC32 success!!!");
    Detach(LoadLaunchData(launchVersion, true));
  }
  co_return true;
}

// Without `needDownload` the first bad file is an Error.
Task<FileDatas> LaunchUpdateBase::FindBadFiles(int32_t launchVersion, bool needDownload) {
  const scenix::SharedRef<LaunchFiles> list = Assets().currentLaunchFiles;
  FileDatas bad;
  for (const auto& [name, data] : scenix::Walk(list->fileDatas)) {
    if (Assets().IsSkipped(name)) {
      scenix::Log::Warning("assemblyFilterList contains, DoCheckCRC32 skip download, dataName:" +
                           name);
      continue;
    }
    const AssetMgrBase::Content content = co_await Assets().LoadBytesAsync(name);
    const int64_t crc = Utils::Bytes2CRC32(content);
    const bool isForeign = content && !HasSignedDigest(*content, data);
    if (crc == data.GetStoredCrc() && !isForeign) continue;
    if (!needDownload) {
      throw scenix::Error(Format("crc32 check fail:launchVersion:{0} {1} crc32:{2} checkCrc32:{3}",
                                 launchVersion, name, crc, data.GetStoredCrc()));
    }
    bad.Set(name, data);
    Assets().DeleteFile(AssetMgrBase::RelativePath(name, data.version));
    Log::LogError("needDownloadFiles:" + name);
  }
  co_return bad;
}

// The shipped version is the last resort. Its files are trusted, but their copies can be damaged.
void LaunchUpdateBase::DropDamagedCopies() {
  const scenix::SharedRef<LaunchFiles> list = Assets().currentLaunchFiles;
  for (const auto& [name, data] : scenix::Walk(list->fileDatas)) {
    const std::string relativePath = AssetMgrBase::RelativePath(name, data.version);
    const std::string path = Assets().persistentRoot + "/" + relativePath;
    if (!Assets().IsFileExists(path)) continue;
    const AssetMgrBase::Content content = Assets().LoadBytes(path);
    const bool isForeign = content && !HasSignedDigest(*content, data);
    if (isForeign || Utils::Bytes2CRC32(content) != data.GetStoredCrc()) {
      Assets().DeleteFile(relativePath);
    }
  }
}

Task<> LaunchUpdateBase::WaitTimeAsync(float time) {
  return LaunchMgr::Ins->Run(Pause(time));
}

void LaunchUpdateBase::DeleteFiles(const std::vector<std::string>& fileDatas) {
  for (const std::string& relativePath : fileDatas) Assets().DeleteFile(relativePath);
}

void LaunchUpdateBase::LoadDataByStreamingVersion() {
  Log::LogWarning("LoadDataOnDownloadError");
  ClearDownLoad();
  Detach(LoadLaunchData(streamingLaunchVersion, false));
}

namespace {

using U = LaunchUpdateBase;

const auto kUpdate = scenix::Register<U>()
                         .NoHotfix()
                         .Field<&U::useNewVision>()
                         .Field<&U::persistentLaunchVersion>()
                         .Field<&U::streamingLaunchVersion>()
                         .Field<&U::remoteLaunchVersion>()
                         .Field<&U::remoteResourceUrl>()
                         .Field<&U::isLoadAssemblyAtStartup>()
                         .Field<&U::maxDownloadCount>()
                         .Field<&U::totalDownlaodSize>()
                         .Field<&U::hadDownloadSize>()
                         .Field<&U::retryDelayTime>()
                         .Method<&U::Init>()
                         .Method<&U::CheckVersion>()
                         .Method<&U::CheckLaunchFiles>()
                         .Method<&U::DoCheckCRC32>()
                         .Method<&U::WaitTimeAsync>()
                         .Method<&U::DeleteFiles>()
                         .Method<&U::LoadDataByStreamingVersion>()
                         .Method<&U::StartDownload>()
                         .Method<&U::Update>()
                         .Method<&U::IsDownloadComplete>()
                         .Method<&U::UpdateComplete>()
                         .Method<&U::ClearDownLoad>()
                         .Method<&U::LoadLaunchData>()
                         .Method<&U::LoadMetadataAsync>()
                         .Method<&U::LoadAssemblyAsync>()
                         .Method<&U::LoadBytesAsync>();

}  // namespace

}  // namespace Launch
