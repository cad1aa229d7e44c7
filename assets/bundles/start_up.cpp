// Start-up: the update file (start_up_update.cpp), the file lists (start_up_lists.cpp) and the
// manifest. Run again until there is a manifest.

#include "assets/bundles/start_up.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_lists.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/load_channel_cfg.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "core/logging/log_help_base.h"
#include "engine/asset/bundle_cache.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;
using scenix::Routine;

namespace {
// 600 * 1024 * 1024, handed to the engine's bundle cache in Initialize.
constexpr uint64_t kEngineCacheLimit = 629145600;
}

void StartUp::Step(const std::string& title) {
  LogHelpBase::Instance()->Log(title);
}

// The caller does the waiting: the coroutines co_await the request, while ReadLocalUpdate, which
// is none, blocks in Wait().
scenix::SharedRef<scenix::WebRequest> StartUp::Get(const std::string& url, int32_t timeout) {
  return scenix::WebRequest::Send({.url = url, .timeoutSeconds = timeout});
}

bool StartUp::IsGood(const scenix::WebRequest& request) {
  return request.GetResult() == scenix::WebResult::Success;
}

// The "error" value is there only when a failed request is passed, so start and finish events go
// without it.
void StartUp::TrackFetch(const std::string& event, const std::string& url, int32_t times,
                         const scenix::WebRequest* failed) {
  scenix::ValueMap values{{"url", url}, {"times", times}};
  if (failed != nullptr) values.Set("error", failed->GetError().value_or(""));
  Analytics::TrackEvent(event, std::move(values));
}

bool AssetBundleManager::IsHashLocalFileEmpty() {
  return false;
}
bool AssetBundleManager::UseAotObjectContainerInEditor() {
  return false;
}
void AssetBundleManager::SetUseAotObjectContainerInEditor(bool) {}

void AssetBundleManager::OnEvent(const std::string& mark, const scenix::Value& args) {
  scenix::Notify(on_event, mark, args);
}

// In the editor the key is prefixed with the data folder, so two folders don't share one saved
// value. PreABCheck later polls the downloader's GetPreABChecked.
void AssetBundleManager::InitThreadCheckSumResDownloaded() {
  std::string key = "threadCheckSumRes";
  if (scenix::Device::Profile().isEditor) key = scenix::Device::PersistentDataPath() + "/" + key;
  BgDownloadFileMgr::PreABCheckSum(scenix::Preferences::GetText(key));
}

// Switches the root's first child and leaves the root itself alone. The root is looked up again as
// long as mConfirmUI is empty; without a root, or with a childless one, nothing happens.
void AssetBundleManager::ShowConfirm(bool show) {
  if (!mConfirmUI) mConfirmUI = scenix::SceneObject::Find("ConfirmRoot");
  if (mConfirmUI && mConfirmUI->GetTransform()->GetChildCount() > 0) {
    mConfirmUI->GetTransform()->GetChild(0)->GetSceneObject()->SetActive(show);
  }
}

// Initialize may run several times, so the object and its component are looked for first and made
// only when missing.
void AssetBundleManager::EnsureComponent() {
  auto object = scenix::SceneObject::Find("/AssetBundleManager");
  if (!object) object = scenix::SceneObject::Create("AssetBundleManager");
  if (!object->GetComponent<AssetBundleManager>()) object->AddComponent<AssetBundleManager>();
  object->KeepAcrossScenes();
}

void AssetBundleManager::ReadBuildParameters() {
  BundlePaths::m_workparam = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("worker");
  BundlePaths::m_abBaseOffset = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("abBaseOffset");
  BundlePaths::m_abNameMod = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("abNameMod");
  Log::Info("worker:{0}, baseoffset:{1}, namemod:{2}", BundlePaths::m_workparam,
            BundlePaths::m_abBaseOffset, BundlePaths::m_abNameMod);
  // A repeated run starts a new worker with the parameters just read, so the one of the run before
  // is closed first.
  if (m_EncryptResourceWorker) m_EncryptResourceWorker->Close();
  m_EncryptResourceWorker = EncryptResourceWorker::Start(
      {BundlePaths::m_workparam, BundlePaths::m_abBaseOffset, BundlePaths::m_abNameMod});
}

// Polls isManifestDone, which the callback sets, for at most 10 seconds. The outcome is left in
// m_AssetBundleManifest: null when the answer holds no object or one of another type. On a
// time-out isManifestLate tells Initialize whether the bundle is on the device.
Routine AssetBundleManager::LoadManifest(std::string name) {
  isManifestDone = false;
  Analytics::TrackEvent("manifest_load", {{"log_begin", 1}});
  const LoadConfig::Callback take = [name](const scenix::Value& asset) {
    const auto* object = asset.As<scenix::Ref<scenix::Object>>();
    Log::Info("LoadAssetAsync:{0}{1}", name, object != nullptr);
    isManifestDone = true;
    m_AssetBundleManifest =
        object == nullptr ? nullptr : dynamic_cast<scenix::BundleManifest*>(object->Get());
    Analytics::TrackEvent("manifest_load", {{"log_begin", 0}});
  };
  const double start = scenix::Time::SinceStartup();
  LoadAssetAsync(name, "", &scenix::ClassOf<scenix::BundleManifest>(), take, true,
                 LoadConfig::SINGLE);
  while (!isManifestDone && scenix::Time::SinceStartup() - start <= 10) {
    co_await scenix::NextFrame();
  }
  if (!isManifestDone) {
    Log::Info("TimeOut:" + name);
    // Asked before the unload, so that the record still tells about this load.
    const Record record = GetLoadState(name);
    isManifestLate = record && record->IsOnThePhone();
    UnloadAssetBundle(name, false);
  }
}

// One run of the start-up. It ends early without a server update file, or without a remote list
// unless the build is under local review. What is held in statics, such as serverUpdateJson, can
// be used by the next run. The trail is shared, because the coroutine that fetches the update file
// adds to it as well.
Routine AssetBundleManager::Initialize(std::string manifestAssetBundleName) {
  const double start = scenix::Time::Now();
  const auto trail = std::make_shared<std::string>();
  EnsureComponent();
  BundleLists::Install();
  InitThreadCheckSumResDownloaded();
  if (HashLists::s_IsLocalReviewing) LogHelpBase::bPrintT = false;
  // A quarter of the memory, but at least 300: a device with 4096 gives 1024, one with 1000 gives
  // 300 and not 250.
  MEM_UNLOAD_SIZE = std::max(scenix::Device::Profile().memoryMegabytes / 4, 300);

  StartUp::Step("Initialize2");
  *trail += ">>1";
  DropEarlierRun();

  // Set only when this run had to look for the server's update file itself. The tests of it
  // further down therefore mean "serverUpdateJson was fetched by this run", and a text that was
  // there before is kept.
  scenix::SharedRef<UpdateInfo> local;
  if (!BundleAddresses::serverUpdateJson) {
    local = TakeLocalUpdate(*trail);
    if (local) co_await FetchServerUpdate(local, trail);
  }
  if (!BundleAddresses::serverUpdateJson || BundleAddresses::serverUpdateJson->empty()) {
    StartUp::Step("ABM:serverUpdateJson == null");
    co_return;
  }
  // Has to come before PrepareHashCheck, which gets the file_url that is chosen here.
  TakeServerUpdate(manifestAssetBundleName, local);
  StartUp::Step("ABM:remote_update_json");
  *trail += ">>6";

  StartUp::Step("Initialize6");
  *trail += ">>7";
  scenix::BundleCache::SetUp(BundlePaths::GetPersistentCachingPath(), kEngineCacheLimit);
  BundlePaths::SetEncryptSets();
  ReadBuildParameters();
  co_await PrepareHashCheck(BundleAddresses::file_url.value_or(""));
  CopyStreamingassetToNewCaching();
  // Under local review PrepareHashCheck doesn't fetch a remote list, so a missing one is no reason
  // to stop.
  if (!HashLists::s_IsLocalReviewing && !HashLists::GetHashRemote()) {
    if (local)
      BundleAddresses::serverUpdateJson =
          std::nullopt;  // it may be what is wrong: the next run asks again
    co_return;
  }

  RegisterDownLoadFunc();
  BundlePaths::basePersistentPath = BundlePaths::GetBaseDownloadingPath();
  co_await PreABCheck();
  co_await LoadManifest(manifestAssetBundleName);
  StartUp::Step("ABM:AssetBundleManifest");
  *trail += ">>8";
  ShowConfirm(!m_AssetBundleManifest);
  // The trail tells the path taken. With ">>1>>2>>5>>6>>7>>8" the saved update file was read, one
  // request to the server failed and the next one was answered.
  Analytics::TrackEvent("abm_each_initialize",
                        {{"consume", scenix::Time::Now() - start}, {"log_step", *trail}});
  if (m_AssetBundleManifest) {
    // Runs as a routine of its own, so Initialize ends without waiting for it.
    scenix::Dispatcher::StartRoutine(SetNewCachingPath());
  } else if (!isManifestLate) {
    // A late manifest is on the device and only took too long, so the lists are kept for the next
    // run. Otherwise the remote list is dropped, since PrepareHashCheck fetches one only when
    // there is none.
    Log::Error("no manifest {0} by the list {1}: the server is asked again",
               manifestAssetBundleName, BundleAddresses::file_url.value_or(""));
    HashLists::SetHashRemote(nullptr);
    if (local) BundleAddresses::serverUpdateJson = std::nullopt;
  }
  LogHelpBase::Instance()->PrintAll();
}

// Waits at most 3 seconds, then goes on whether or not the check has ended. One more frame passes
// in either case.
Routine AssetBundleManager::PreABCheck() {
  const double start = scenix::Time::SinceStartup();
  while (!BgDownloadFileMgr::GetPreABChecked() && scenix::Time::SinceStartup() - start < 3) {
    co_await scenix::NextFrame();
  }
  co_await scenix::NextFrame();
}

Routine AssetBundleManager::SetNewCachingPath() {
  const List remote = HashLists::GetHashRemote();
  if (!remote) co_return;
  StartUp::Step("SetNewCachingPath");
  // The paths are set from the remote list before CheckSum starts, with a frame between the two.
  BgDownloadFileMgr::SetNewCachingPaths(remote);
  StartUp::Step("SetNewCachingPath End");
  co_await scenix::NextFrame();
  BgDownloadFileMgr::CheckSum();
}

}  // namespace Druv::Base
