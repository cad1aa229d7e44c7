// Start-up: the lists of bundles on the server, in the package and on the device.

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/start_up.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/proven_server.h"
#include "core/config/config.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Routine;
namespace fs = std::filesystem;

Routine AssetBundleManager::FetchRemoteList(std::string url) {
  if (!CheckProvenServer(url)) co_return;
  const int32_t attempts = URL_LENGTH * StartUp::kRounds;
  for (int32_t i = 0; i < attempts; ++i) {
    const auto request = StartUp::Get(url, GetTimeout(i));
    StartUp::TrackFetch("update_file_start", url, i);
    co_await request;
    if (!StartUp::IsGood(*request)) {
      StartUp::TrackFetch("update_file_error", url, i, request.get());
      Log::Error("Download fileUrl list {0} failed!", url);
      continue;
    }
    StartUp::TrackFetch("update_file_finish", url, i);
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
  StartUp::Step("ABM:hashRemote");

  const std::string saved = BundlePaths::GetBaseDownloadingPath() + "files.txt";
  Log::Info("basePersistentPath:" + saved);
  if (!hashPersistent) hashPersistent = ReadSavedList(saved);
  if (!hashPersistent) {
    Log::Info("Download basePersistentPath filetxt {0} failed!", saved);
    hashPersistent = std::make_shared<hashCheck>();
  }
  hashPersistent->SetDirty(false);
  StartUp::Step("ABM:hashPersistent");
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
  const std::string url = BundlePaths::GetBaseInternalPath() + "files.txt";
  Log::Info("GetStreamingAssetsPath:" + url);
  if (!hashStreamingAssets) {
    const auto request = StartUp::Get(url, 5);
    co_await request;
    if (StartUp::IsGood(*request))
      hashStreamingAssets = hashCheck::Parse(request->GetText(), "", "");
    else
      Log::Error("Download fileUrl list {0} failed!", url);
  }
  StartUp::Step("ABM:hashStreamingAssets");
  if (!hashStreamingAssets) co_return;
  hashStreamingAssets->name = "hashStreamingAssets";
  hashStreamingAssets->loadFunc = loadFuncLocalSteaming;
  hashStreamingAssets->pathFunc = [](const std::string& name) {
    return BundlePaths::GetEncryPath(BundlePaths::GetBaseInternalPath() + name, false, name);
  };
}

Routine AssetBundleManager::InitHashStreamingCheckFiles2(
    scenix::Delegate<void(const std::string& text)> File2Callback) {
  if (!hashStreamingAssetsFiles2) {
    const std::string url = BundlePaths::GetBaseInternalPath() + "files2.txt";
    const auto request = StartUp::Get(url, 5);
    co_await request;
    if (StartUp::IsGood(*request)) {
      hashStreamingAssetsFiles2 = hashCheck::Parse(request->GetText(), "", "");
      if (File2Callback) File2Callback(request->GetText());
    } else {
      Log::Error("Download fileUrl list {0} failed!", url);
    }
  }
  StartUp::Step("ABM:hashStreamingAssetsFiles2");
}

AssetBundleManager::List AssetBundleManager::InitHashCachingCheck() {
  List caching = GetHashCaching();
  if (!caching) caching = ReadSavedList(BundlePaths::GetHttpDownloadingPath() + "ncfiles.txt");
  if (!caching) {
    Log::Info("hashCaching is null, cachingPath is not exist");
    caching = std::make_shared<hashCheck>();
  }
  caching->SetDirty(false);
  StartUp::Step("ABM:hashCaching");
  caching->name = "hashCaching";
  caching->loadFunc = loadFuncLocal;
  caching->pathFunc = [](const std::string& name) {
    return BgDownloadFileMgr::GetNewCachingDataPath(BundlePaths::GetEncryAssetBundleName(name));
  };
  SetHashCaching(caching);
  return caching;
}
}  // namespace Druv::Base
