// Start-up: the lists of bundles on the server, in the package and on the device.

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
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

// Asks one address again and again until it answers, and never changes the host as
// FetchServerUpdate does. With a URL_LENGTH of 2 that is 2 * 6 = 12 attempts. It reports nothing
// to its caller: after an address that isn't proven, or after the last failure, the remote list is
// simply still missing, which PrepareHashCheck tests.
Routine AssetBundleManager::FetchRemoteList(std::string url) {
  if (!CheckProvenServer(url)) co_return;
  const int32_t attempts = BundleAddresses::URL_LENGTH * StartUp::kRounds;
  for (int32_t i = 0; i < attempts; ++i) {
    const auto request = StartUp::Get(url, BundleAddresses::GetTimeout(i));
    StartUp::TrackFetch("update_file_start", url, i);
    co_await request;
    if (!StartUp::IsGood(*request)) {
      StartUp::TrackFetch("update_file_error", url, i, request.get());
      Log::Error("Download fileUrl list {0} failed!", url);
      continue;
    }
    StartUp::TrackFetch("update_file_finish", url, i);
    // Read after the wait, since other code may have set a list in the meantime. When
    // IsOlderVersion holds for it, the downloaded text is dropped, and the fetch still counts as
    // done.
    const List present = HashLists::GetHashRemote();
    Log::Info("is use cdn hashRemote, is null: {0}, name:{1}", present == nullptr,
              present ? present->name : "");
    if (!HashLists::IsOlderVersion(present)) {
      // Both keys come from the client's own update file, so TakeLocalUpdate must have set them
      // before this.
      HashLists::SetHashRemote(
          hashCheck::Parse(request->GetText(), HashLists::res_key, HashLists::ch_res_key));
    }
    co_return;
  }
}

// Gets the lists ready in a fixed order: the server's, the saved one, the package's, the cache's.
// A list still held from an earlier run is kept. If a needed remote list can't be had, this ends
// before the others are touched, and Initialize gives the run up.
Routine AssetBundleManager::PrepareHashCheck(std::string fileUrl) {
  Log::Info("hashRemote:{0},hashPersistent:{1},hashStreamingAssets:{2}",
            HashLists::GetHashRemote() != nullptr, HashLists::hashPersistent != nullptr,
            HashLists::hashStreamingAssets != nullptr);
  Log::Info("remote file.txt url:" + fileUrl);
  if (!fileUrl.empty() && !HashLists::s_IsLocalReviewing && !HashLists::GetHashRemote()) {
    co_await FetchRemoteList(scenix::Replace(fileUrl, "files.txt", "files2.txt"));
    if (!HashLists::GetHashRemote()) co_return;
  }
  StartUp::Step("ABM:hashRemote");

  const std::string saved = BundlePaths::GetBaseDownloadingPath() + "files.txt";
  Log::Info("basePersistentPath:" + saved);
  if (!HashLists::hashPersistent) HashLists::hashPersistent = HashLists::ReadSavedList(saved);
  // On a first start there is no saved list. An empty one takes its place, so that hashPersistent
  // and hashLocal are not null from here on.
  if (!HashLists::hashPersistent) {
    Log::Info("Download basePersistentPath filetxt {0} failed!", saved);
    HashLists::hashPersistent = std::make_shared<hashCheck>();
  }
  StartUp::Step("ABM:hashPersistent");
  // The same object under two names, not a copy: a change through one shows in the other.
  HashLists::hashLocal = HashLists::hashPersistent;

  // Worked out anew on every run: an earlier one may have had no remote list.
  HashLists::isLocal =
      !HashLists::GetHashRemote() || HashLists::GetHashRemote() == HashLists::hashStreamingAssets;
  co_await InitHashStreamingCheck();
  // The package's second list is read only when files have to be copied out of the package and the
  // config asks for it. Nobody needs its text here, hence no callback.
  if (IsNeedCopyStreamingasset && Config::IsTrue("p_copy_streamingasset_out")) {
    co_await InitHashStreamingCheckFiles2(nullptr);
  }
  InitHashCachingCheck();
  // Comes last, when the lists above have been dealt with.
  InitHashCheck();
}

// The package's list is parsed once and then kept. When it can't be read, it stays null, the
// start-up goes on without it, and a later run tries again.
Routine AssetBundleManager::InitHashStreamingCheck() {
  const std::string url = BundlePaths::GetBaseInternalPath() + "files.txt";
  Log::Info("GetStreamingAssetsPath:" + url);
  if (!HashLists::hashStreamingAssets) {
    const auto request = StartUp::Get(url, 5);
    co_await request;
    if (StartUp::IsGood(*request))
      HashLists::hashStreamingAssets = hashCheck::Parse(request->GetText(), "", "");
    else
      Log::Error("Download fileUrl list {0} failed!", url);
  }
  StartUp::Step("ABM:hashStreamingAssets");
  if (!HashLists::hashStreamingAssets) co_return;
  // Set on each run, also for a list that was already there. The two functions are what sends a
  // load by this list to the package's folder.
  HashLists::hashStreamingAssets->name = "hashStreamingAssets";
  HashLists::hashStreamingAssets->loadFunc = loadFuncLocalSteaming;
  HashLists::hashStreamingAssets->pathFunc = [](const std::string& name) {
    return BundlePaths::GetEncryPath(BundlePaths::GetBaseInternalPath() + name, false, name);
  };
}

// The callback gets the text only when this call has read the file itself. If the list is already
// there, or the request fails, it is not called.
Routine AssetBundleManager::InitHashStreamingCheckFiles2(
    scenix::Delegate<void(const std::string& text)> File2Callback) {
  if (!HashLists::hashStreamingAssetsFiles2) {
    const std::string url = BundlePaths::GetBaseInternalPath() + "files2.txt";
    const auto request = StartUp::Get(url, 5);
    co_await request;
    if (StartUp::IsGood(*request)) {
      HashLists::hashStreamingAssetsFiles2 = hashCheck::Parse(request->GetText(), "", "");
      if (File2Callback) File2Callback(request->GetText());
    } else {
      Log::Error("Download fileUrl list {0} failed!", url);
    }
  }
  StartUp::Step("ABM:hashStreamingAssetsFiles2");
}

// Takes the list in memory, else the saved ncfiles.txt, else a new empty list, so the result is
// never null.
AssetBundleManager::List AssetBundleManager::InitHashCachingCheck() {
  List caching = HashLists::GetHashCaching();
  if (!caching)
    caching = HashLists::ReadSavedList(BundlePaths::GetHttpDownloadingPath() + "ncfiles.txt");
  if (!caching) {
    Log::Info("hashCaching is null, cachingPath is not exist");
    caching = std::make_shared<hashCheck>();
  }
  StartUp::Step("ABM:hashCaching");
  caching->name = "hashCaching";
  caching->loadFunc = loadFuncLocal;
  // The cached file goes by the name that GetEncryAssetBundleName gives, not by the one in the
  // list.
  caching->pathFunc = [](const std::string& name) {
    return BgDownloadFileMgr::GetNewCachingDataPath(BundlePaths::GetEncryAssetBundleName(name));
  };
  // A list that was just read or made becomes visible to others only here, with its name and
  // functions already set.
  HashLists::SetHashCaching(caching);
  return caching;
}
}  // namespace Druv::Base
