// Start-up: the update file, the file lists and the manifest. Run again until there is a manifest.

#include <algorithm>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/versions/bundle_lists.h"
#include "assets/versions/load_channel_cfg.h"
#include "assets/versions/split_server_res_ver_mgr.h"
#include "assets/versions/update_info.h"
#include "core/config/ab_path_key.h"
#include "core/config/config.h"
#include "core/config/game_config.h"
#include "core/crypto/algorithm_utils.h"
#include "core/logging/log_help_base.h"
#include "engine/asset/bundle_cache.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {

using global::LogHelpBase;
using scenix::Log;
using scenix::Routine;
namespace fs = std::filesystem;

namespace {

constexpr uint64_t kEngineCacheLimit = 629145600;
constexpr int32_t kRounds = 6;  // over all hosts, before a run of the start-up gives up

void Step(const std::string& title) {
  LogHelpBase::Instance()->Log(title);
}

std::shared_ptr<scenix::WebRequest> Get(const std::string& url, int32_t timeout) {
  return scenix::WebRequest::Send({.url = url, .timeoutSeconds = timeout});
}

bool IsGood(const scenix::WebRequest& request) {
  return request.GetResult() == scenix::WebResult::Success;
}

std::string ErrorOf(const scenix::WebRequest& request) {
  return request.GetError().value_or("");
}

void TrackFetch(const std::string& event, const std::string& url, int32_t times,
                const scenix::WebRequest* failed = nullptr) {
  scenix::ValueMap values{{"url", url}, {"times", times}};
  if (failed != nullptr) values.Set("error", ErrorOf(*failed));
  AssetBundleManager::TrackEvent(event, std::move(values));
}

std::string WithoutScheme(const std::string& url) {
  return scenix::Replace(url, "file://", "");
}

}  // namespace

void AssetBundleManager::SetBaseDownloadingURL(const std::string& url) {
  m_BaseDownloadingURL = url;
  m_BaseDownloadingPath = WithoutScheme(url);
}

std::string AssetBundleManager::GetHttpDownloadingPath() {
  return scenix::Device::PersistentDataPath() + "/NewCaching/";
}

std::string AssetBundleManager::GetPersistentCachingPath() {
  return scenix::Device::PersistentDataPath() + "/Caching/";
}

void AssetBundleManager::OnEvent(const std::string& mark, const scenix::Value& args) {
  if (on_event) on_event(mark, args);
}

std::string AssetBundleManager::GetRemoteUpdateJson() {
  const std::string configured = GameConfig::TryGetString("UPDATE_JSON").value_or("");
  if (!configured.empty()) return configured;
  const std::string name = GameConfig::TryGetString("UPDATE_JSON_NAME").value_or("");
  const fs::path base = DATA_CDN.empty() ? scenix::Device::PersistentDataPath() : DATA_CDN;
  return base / (name.empty() ? UPDATE_CONFIG : name);
}

std::string AssetBundleManager::UpdateConfigEncryptKey() {
  return Common::AlgorithmUtils::HashUtf8MD5(
      GameConfig::TryGetString("UPDATE_CONFIG_PASS_PHRASE").value_or(""));
}

void AssetBundleManager::InitThreadCheckSumResDownloaded() {
  std::string key = "threadCheckSumRes";
  if (scenix::Device::Profile().isEditor) key = scenix::Device::PersistentDataPath() + "/" + key;
  BgDownloadFileMgr::PreABCheckSum(scenix::Preferences::GetText(key));
}

scenix::OrderedMap<std::string, AssetBundleManager::Names> AssetBundleManager::Dependencies() {
  scenix::OrderedMap<std::string, Names> all;
  for (const auto& [name, dependencies] : m_Dependencies) all.Set(name, dependencies);
  return all;
}

void AssetBundleManager::ShowConfirm(bool show) {
  if (!mConfirmUI) mConfirmUI = scenix::SceneObject::Find("ConfirmRoot");
  if (mConfirmUI && mConfirmUI->GetTransform()->GetChildCount() > 0) {
    mConfirmUI->GetTransform()->GetChild(0)->GetSceneObject()->SetActive(show);
  }
}

void AssetBundleManager::EnsureComponent() {
  auto object = scenix::SceneObject::Find("/AssetBundleManager");
  if (!object) object = scenix::SceneObject::Create("AssetBundleManager");
  if (!object->GetComponent<AssetBundleManager>()) object->AddComponent<AssetBundleManager>();
  object->KeepAcrossScenes();
}

// One copy of the client's own update file, as plain JSON. Nothing when there is none; throws when
// it can't be read or decrypted.
std::optional<std::string> AssetBundleManager::ReadLocalUpdate(const std::string& path,
                                                               std::string& trail) {
  scenix::Bytes content;
  if (path.starts_with(m_BaseInternalPath)) {
    const auto request = Get(path, 5);
    request->Wait();
    if (!IsGood(*request)) {
      trail += ">>3";
      throw scenix::Error("local UpdateJsonUrl error:" + path + ErrorOf(*request));
    }
    content = request->GetBody();
    Step("ABM:www_LocalFile_update_json");
    trail += ">>4";
  } else if (SplitServerResVerMgr::LocalUpdateJson) {
    return SplitServerResVerMgr::LocalUpdateJson;
  } else if (const auto text = ReadLocalFile(path)) {
    content.assign(text->begin(), text->end());
    Step("ABM:ReadLocalFile_update_json");
    trail += ">>2";
  }
  if (content.empty()) return std::nullopt;
  if (UPDATE_CONFIG == "update.json") return std::string(content.begin(), content.end());
  std::string json = DecryptUpdateFile(content, UPDATE_CONFIG);
  Log::Info("AssetBundleManager Initialize update.json decryptor done. length:{0}", json.size());
  return json;
}

// Takes what the client's own update file says: the saved copy, or the shipped one when that is
// missing or damaged. Null when neither can be had.
std::shared_ptr<UpdateInfo> AssetBundleManager::TakeLocalUpdate(std::string& trail) {
  for (const std::string& folder : {m_BaseDownloadingPath, m_BaseInternalPath}) {
    const std::string path = folder + UPDATE_CONFIG;
    try {
      const auto json = ReadLocalUpdate(path, trail);
      if (!json || json->empty()) continue;
      const auto info = UpdateInfo::FromJson(*json);
      if (!info->UpdateUrl && !info->Update_Urls) throw scenix::Error("it names no server");
      Log::Info("local UpdateJsonUrl:" + path);
      res_key = info->Res_Key.value_or("");
      ch_res_key = info->Ch_Res_Key.value_or("");
      file_url = info->FilesUrl;
      return info;
    } catch (const std::exception& error) {
      Step("ABM:local_update_json");
      Log::Error("the local update file {0}: {1}", path, error.what());
    }
  }
  return nullptr;
}

Routine AssetBundleManager::FetchServerUpdate(std::shared_ptr<UpdateInfo> local,
                                              std::shared_ptr<std::string> trail) {
  const Names hosts = local->Update_Urls.value_or(Names());
  const bool isHost = DNS_IND >= 0 && static_cast<size_t>(DNS_IND) < hosts.size();
  std::string url = isHost ? hosts[static_cast<size_t>(DNS_IND)] : local->UpdateUrl.value_or("");
  Log::Info(url);
  if (url.empty()) co_return;
  const int32_t attempts = URL_LENGTH * kRounds;
  for (int32_t i = 0; i < attempts; ++i) {
    TrackFetch("update_config_start", url, i);
    const auto request = Get(url, GetTimeout(i));
    co_await request;
    if (IsGood(*request)) {
      serverUpdateJson = request->GetText();
      TrackFetch("update_config_finish", url, i);
      co_return;
    }
    Log::Error("Remote UpdateJson times-{0}: {1}{2}", i, url, ErrorOf(*request));
    TrackFetch("update_config_error", url, i, request.get());
    if (i == attempts - 1 && !s_IsLocalReviewing) co_return;
    Step("ABM:remote_update_jsonFail-" + scenix::ToText(i));
    *trail += ">>5";
    if (!hosts.empty()) {
      DNS_IND = (DNS_IND + 1) % static_cast<int32_t>(hosts.size());
      url = hosts[static_cast<size_t>(DNS_IND)];
    }
  }
}

// Takes what the server's update file says, or the client's own when that can't be understood.
void AssetBundleManager::TakeServerUpdate(const std::string& platform,
                                          const std::shared_ptr<UpdateInfo>& local) {
  const auto take = [&](const UpdateInfo& info) {
    file_url = info.FilesUrl;
    if (s_IsReviewing && info.ReviewFilesUrl) file_url = info.ReviewFilesUrl;
    std::optional<std::string> bundles = info.ResourceUrl;
    if (bundles) bundles = scenix::Replace(*bundles, "$platform", platform);
    InitResUrls(bundles, info.Update_Urls.value_or(Names()));
  };
  try {
    take(*UpdateInfo::FromJson(*serverUpdateJson));
  } catch (const std::exception& error) {
    Log::Error("Deserialize serverUpdateJson failed! content:{0}, error:{1}", *serverUpdateJson,
               error.what());
    if (local) take(*local);
  }
}

void AssetBundleManager::ReadBuildParameters() {
  m_workparam = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("worker");
  m_abBaseOffset = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("abBaseOffset");
  m_abNameMod = AssetLoadCfg::LoadChannelCfg::TryGetResKeyInt("abNameMod");
  Log::Info("worker:{0}, baseoffset:{1}, namemod:{2}", m_workparam, m_abBaseOffset, m_abNameMod);
  Common::ABPathKey::Instance();  // looked for here, on the main thread; the worker uses it
  if (m_EncryptResourceWorker) m_EncryptResourceWorker->Close();
  m_EncryptResourceWorker = EncryptResourceWorker::Start(m_workparam);
}

Routine AssetBundleManager::LoadManifest(std::string name) {
  isManifestDone = false;
  TrackEvent("manifest_load", {{"log_begin", 1}});
  const LoadConfig::Callback take = [name](const scenix::Value& asset) {
    const auto* object = asset.As<scenix::Ref<scenix::Object>>();
    Log::Info("LoadAssetAsync:{0}{1}", name, object != nullptr);
    isManifestDone = true;
    m_AssetBundleManifest =
        object == nullptr ? nullptr : dynamic_cast<scenix::BundleManifest*>(object->Get());
    TrackEvent("manifest_load", {{"log_begin", 0}});
  };
  const double start = scenix::Time::SinceStartup();
  LoadAssetAsync(name, "", &scenix::ClassOf<scenix::BundleManifest>(), take, true,
                 LoadConfig::SINGLE);
  while (!isManifestDone && scenix::Time::SinceStartup() - start <= 10) {
    co_await scenix::NextFrame();
  }
  if (!isManifestDone) {
    Log::Info("TimeOut:" + name);
    UnloadAssetBundle(name, false);
  }
}

Routine AssetBundleManager::Initialize(std::string manifestAssetBundleName) {
  const float start = scenix::Time::Now();
  const auto trail = std::make_shared<std::string>();
  EnsureComponent();
  BundleLists::Install();
  InitThreadCheckSumResDownloaded();
  if (s_IsLocalReviewing) LogHelpBase::bPrintT = false;
  MEM_UNLOAD_SIZE = std::max(scenix::Device::Profile().memoryMegabytes / 4, 300);

  Step("Initialize2");
  *trail += ">>1";
  ClearMGRCollection();
  scenix::AssetBundle::UnloadAll(false);

  std::shared_ptr<UpdateInfo> local;
  if (!serverUpdateJson) {
    local = TakeLocalUpdate(*trail);
    if (local) co_await FetchServerUpdate(local, trail);
  }
  if (!serverUpdateJson || serverUpdateJson->empty()) {
    Step("ABM:serverUpdateJson == null");
    co_return;
  }
  TakeServerUpdate(manifestAssetBundleName, local);
  Step("ABM:remote_update_json");
  *trail += ">>6";

  Step("Initialize6");
  *trail += ">>7";
  scenix::BundleCache::SetUp(GetPersistentCachingPath(), kEngineCacheLimit);
  SetEncryptSets();
  ReadBuildParameters();
  co_await PrepareHashCheck(file_url.value_or(""));
  CopyStreamingassetToNewCaching();
  if (!s_IsLocalReviewing && !GetHashRemote()) {
    if (local) serverUpdateJson = std::nullopt;  // it may be what is wrong: the next run asks again
    co_return;
  }

  RegisterDownLoadFunc();
  basePersistentPath = m_BaseDownloadingPath;
  co_await PreABCheck();
  co_await LoadManifest(manifestAssetBundleName);
  Step("ABM:AssetBundleManifest");
  *trail += ">>8";
  ShowConfirm(!m_AssetBundleManifest);
  TrackEvent("abm_each_initialize",
             {{"consume", scenix::Time::Now() - start}, {"log_step", *trail}});
  if (m_AssetBundleManifest) {
    scenix::Dispatcher::StartRoutine(SetNewCachingPath());
  } else {
    Log::Error("no manifest {0} by the list {1}: the server is asked again",
               manifestAssetBundleName, file_url.value_or(""));
    SetHashRemote(nullptr);
    if (local) serverUpdateJson = std::nullopt;
  }
  LogHelpBase::Instance()->PrintAll();
}

Routine AssetBundleManager::FetchRemoteList(std::string url) {
  const int32_t attempts = URL_LENGTH * kRounds;
  for (int32_t i = 0; i < attempts; ++i) {
    const auto request = Get(url, GetTimeout(i));
    TrackFetch("update_file_start", url, i);
    co_await request;
    if (!IsGood(*request)) {
      TrackFetch("update_file_error", url, i, request.get());
      Log::Error("Download fileUrl list {0} failed!", url);
      continue;
    }
    TrackFetch("update_file_finish", url, i);
    const List present = GetHashRemote();
    Log::Info("is use cdn hashRemote, is null: {0}, name:{1}", present == nullptr,
              present ? present->name : "");
    if (!present || present->name.find("hashRemoteVirtual") == std::string::npos) {
      SetHashRemote(hashCheck::Parse(request->GetText(), res_key, ch_res_key));
    }
    co_return;
  }
}

Routine AssetBundleManager::PrepareHashCheck(std::string fileUrl) {
  Log::Info("hashRemote:{0},hashPersistent:{1},hashStreamingAssets:{2}", GetHashRemote() != nullptr,
            hashPersistent != nullptr, hashStreamingAssets != nullptr);
  Log::Info("remote file.txt url:" + fileUrl);
  if (!fileUrl.empty() && !s_IsLocalReviewing && !GetHashRemote()) {
    co_await FetchRemoteList(scenix::Replace(fileUrl, "files.txt", "files2.txt"));
    if (!GetHashRemote()) co_return;
  }
  Step("ABM:hashRemote");

  const std::string saved = m_BaseDownloadingPath + "files.txt";
  Log::Info("basePersistentPath:" + saved);
  if (!hashPersistent) hashPersistent = ReadSavedList(saved);
  if (!hashPersistent) {
    Log::Info("Download basePersistentPath filetxt {0} failed!", saved);
    hashPersistent = std::make_shared<hashCheck>();
  }
  hashPersistent->SetDirty(false);
  Step("ABM:hashPersistent");
  hashLocal = hashPersistent;

  // Worked out anew on every run: an earlier one may have had no remote list.
  isLocal = !GetHashRemote() || GetHashRemote() == hashStreamingAssets;
  co_await InitHashStreamingCheck();
  if (IsNeedCopyStreamingasset && Config::IsTrue("p_copy_streamingasset_out")) {
    co_await InitHashStreamingCheckFiles2(nullptr);
  }
  InitHashCachingCheck();
  InitHashCheck();
}

// A saved list, from its backup when the file itself is damaged; null when there is none.
AssetBundleManager::List AssetBundleManager::ReadSavedList(const std::string& path) {
  std::error_code ignored;
  if (!fs::exists(path, ignored)) return nullptr;  // deleted on purpose
  for (const std::string& file : {path, path + "backup"}) {
    const auto text = ReadLocalFile(file);
    if (!text || text->empty()) continue;
    if (const List list = hashCheck::Parse(*text, "", "")) return list;
  }
  return nullptr;
}

Routine AssetBundleManager::InitHashStreamingCheck() {
  const std::string url = m_BaseInternalPath + "files.txt";
  Log::Info("GetStreamingAssetsPath:" + url);
  if (!hashStreamingAssets) {
    const auto request = Get(url, 5);
    co_await request;
    if (IsGood(*request))
      hashStreamingAssets = hashCheck::Parse(request->GetText(), "", "");
    else
      Log::Error("Download fileUrl list {0} failed!", url);
  }
  Step("ABM:hashStreamingAssets");
  if (!hashStreamingAssets) co_return;
  hashStreamingAssets->name = "hashStreamingAssets";
  hashStreamingAssets->loadFunc = &AssetBundleManager::LoadShipped;
  hashStreamingAssets->pathFunc = [](const std::string& name) {
    return GetEncryPath(m_BaseInternalPath + name, false, name);
  };
}

Routine AssetBundleManager::InitHashStreamingCheckFiles2(
    scenix::Delegate<void(const std::string& text)> File2Callback) {
  if (!hashStreamingAssetsFiles2) {
    const std::string url = m_BaseInternalPath + "files2.txt";
    const auto request = Get(url, 5);
    co_await request;
    if (IsGood(*request)) {
      hashStreamingAssetsFiles2 = hashCheck::Parse(request->GetText(), "", "");
      if (File2Callback) File2Callback(request->GetText());
    } else {
      Log::Error("Download fileUrl list {0} failed!", url);
    }
  }
  Step("ABM:hashStreamingAssetsFiles2");
}

AssetBundleManager::List AssetBundleManager::InitHashCachingCheck() {
  List caching = GetHashCaching();
  if (!caching) caching = ReadSavedList(GetHttpDownloadingPath() + "ncfiles.txt");
  if (!caching) {
    Log::Info("hashCaching is null, cachingPath is not exist");
    caching = std::make_shared<hashCheck>();
  }
  caching->SetDirty(false);
  Step("ABM:hashCaching");
  caching->name = "hashCaching";
  caching->loadFunc = &AssetBundleManager::LoadLocal;
  caching->pathFunc = [](const std::string& name) {
    return BgDownloadFileMgr::GetNewCachingDataPath(GetEncryAssetBundleName(name));
  };
  SetHashCaching(caching);
  return caching;
}

Routine AssetBundleManager::PreABCheck() {
  const double start = scenix::Time::SinceStartup();
  while (!BgDownloadFileMgr::GetPreABChecked() && scenix::Time::SinceStartup() - start < 3) {
    co_await scenix::NextFrame();
  }
  co_await scenix::NextFrame();
}

Routine AssetBundleManager::SetNewCachingPath() {
  const List remote = GetHashRemote();
  if (!remote) co_return;
  Step("SetNewCachingPath");
  BgDownloadFileMgr::SetNewCachingPaths(remote);
  Step("SetNewCachingPath End");
  co_await scenix::NextFrame();
  BgDownloadFileMgr::CheckSum();
}

}  // namespace Druv::Base
