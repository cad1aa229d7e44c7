// Start-up: the client's own update file, and the server's, which leads to everything else.

#include <cstdint>
#include <exception>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/start_up.h"
#include "assets/download/proven_server.h"
#include "assets/versions/server_resources.h"
#include "assets/versions/update_info.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/json.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Routine;
namespace fs = std::filesystem;

// One copy of the client's own update file, as plain JSON. Nothing when there is none; throws when
// it can't be read or decrypted.
std::optional<std::string> AssetBundleManager::ReadLocalUpdate(const std::string& path,
                                                               std::string& trail) {
  // Stays empty when there is no saved copy, which is how the check below tells "none" from a
  // failure.
  scenix::Bytes content;
  // Only the package's copy is read by a request, and a failure there throws. This is no
  // coroutine, so Wait() blocks until the answer is there. In the trail, ">>4" stands for the
  // package's copy, ">>3" for its failure and ">>2" for the saved copy.
  if (path.starts_with(BundlePaths::GetBaseInternalPath())) {
    const auto request = StartUp::Get(path, 5);
    request->Wait();
    if (!StartUp::IsGood(*request)) {
      trail += ">>3";
      throw scenix::Error("local UpdateJsonUrl error:" + path + request->GetError().value_or(""));
    }
    content = request->GetBody();
    StartUp::Step("ABM:www_LocalFile_update_json");
    trail += ">>4";
  } else if (ServerResources::LocalUpdateJson) {
    // Handed back as it is, without decryption, and only for a path outside the package.
    return ServerResources::LocalUpdateJson;
  } else if (const auto text = HashLists::ReadLocalFile(path)) {
    content.assign(text->begin(), text->end());
    StartUp::Step("ABM:ReadLocalFile_update_json");
    trail += ">>2";
  }
  if (content.empty()) return std::nullopt;
  // The file's name decides: update.json is plain text, while any other name, such as u.dat, means
  // an encrypted file, and that name goes into the decryption.
  if (BundleAddresses::UPDATE_CONFIG == "update.json")
    return std::string(content.begin(), content.end());
  std::string json = DecryptUpdateFile(content, BundleAddresses::UPDATE_CONFIG);
  Log::Info("AssetBundleManager Initialize update.json decryptor done. length:{0}", json.size());
  return json;
}

// Takes what the client's own update file says: the saved copy, or the shipped one when that is
// missing or damaged. Null when neither can be had.
scenix::SharedRef<UpdateInfo> AssetBundleManager::TakeLocalUpdate(std::string& trail) {
  // The saved copy comes first. A missing or empty file leads on to the next folder, and so does a
  // damaged one, by way of the catch below.
  for (const std::string& folder :
       {BundlePaths::GetBaseDownloadingPath(), BundlePaths::GetBaseInternalPath()}) {
    const std::string path = folder + BundleAddresses::UPDATE_CONFIG;
    try {
      const auto json = ReadLocalUpdate(path, trail);
      if (!json || json->empty()) continue;
      const auto info = UpdateInfo::FromJson(*json);
      // Such a file would leave FetchServerUpdate without an address, so it is treated like a
      // damaged one.
      if (!info->UpdateUrl && !info->Update_Urls) throw scenix::Error("it names no server");
      Log::Info("local UpdateJsonUrl:" + path);
      // Set only after the file has passed the checks, so a bad copy leaves no keys behind.
      // FetchRemoteList parses the server's list with them.
      HashLists::res_key = info->Res_Key.value_or("");
      HashLists::ch_res_key = info->Ch_Res_Key.value_or("");
      // Holds only until TakeServerUpdate chooses an address.
      BundleAddresses::file_url = info->FilesUrl;
      return info;
    } catch (const std::exception& error) {
      StartUp::Step("ABM:local_update_json");
      Log::Error("the local update file {0}: {1}", path, error.what());
    }
  }
  return nullptr;
}

// Asks the hosts in turn until one answers, and leaves the text in serverUpdateJson. When all
// attempts fail that stays unset, and Initialize ends the run. Both pointers are taken by value,
// so what they point to lives as long as the coroutine.
Routine AssetBundleManager::FetchServerUpdate(scenix::SharedRef<UpdateInfo> local,
                                              scenix::SharedRef<std::string> trail) {
  Names hosts = local->Update_Urls.value_or(Names());
  // Done before the index is used: DNS_IND counts in the list of proven hosts, not in the one of
  // the file.
  std::erase_if(hosts, [](const std::string& host) { return !CheckProvenServer(host); });
  // DNS_IND outlives a run, so the next one begins with the host that was reached last. The list
  // may be shorter by then, and with an index outside it update_url is asked first.
  const bool isHost =
      BundleAddresses::DNS_IND >= 0 && static_cast<size_t>(BundleAddresses::DNS_IND) < hosts.size();
  std::string url =
      isHost ? hosts[static_cast<size_t>(BundleAddresses::DNS_IND)] : local->UpdateUrl.value_or("");
  Log::Info(url);
  if (url.empty() || !CheckProvenServer(url)) co_return;
  const int32_t attempts = BundleAddresses::URL_LENGTH * StartUp::kRounds;
  for (int32_t i = 0; i < attempts; ++i) {
    StartUp::TrackFetch("update_config_start", url, i);
    const auto request = StartUp::Get(url, BundleAddresses::GetTimeout(i));
    co_await request;
    if (StartUp::IsGood(*request)) {
      BundleAddresses::serverUpdateJson = request->GetText();
      StartUp::TrackFetch("update_config_finish", url, i);
      co_return;
    }
    Log::Error("Remote UpdateJson times-{0}: {1}{2}", i, url, request->GetError().value_or(""));
    StartUp::TrackFetch("update_config_error", url, i, request.get());
    // After the last failure the index stays, so the next run begins with the same host. Under
    // local review the step is still marked and the index moves on before the loop ends.
    if (i == attempts - 1 && !HashLists::s_IsLocalReviewing) co_return;
    StartUp::Step("ABM:remote_update_jsonFail-" + scenix::ToText(i));
    *trail += ">>5";
    // From 0, three hosts are taken as 1, 2, 0 and so on. Without hosts the same address is asked
    // again.
    if (!hosts.empty()) {
      BundleAddresses::DNS_IND =
          (BundleAddresses::DNS_IND + 1) % static_cast<int32_t>(hosts.size());
      url = hosts[static_cast<size_t>(BundleAddresses::DNS_IND)];
    }
  }
}

// Takes what the server's update file says, or the client's own when that can't be understood.
void AssetBundleManager::TakeServerUpdate(const std::string& platform,
                                          const scenix::SharedRef<UpdateInfo>& local) {
  // Used for the server's file and for the client's own, so both are read by the same rules. The
  // review list is taken only in a reviewed build whose file names one.
  const auto take = [&](const UpdateInfo& info) {
    BundleAddresses::file_url = info.FilesUrl;
    if (BundleAddresses::s_IsReviewing && info.ReviewFilesUrl)
      BundleAddresses::file_url = info.ReviewFilesUrl;
    std::optional<std::string> bundles = info.ResourceUrl;
    // The platform is the manifest bundle's name: with "Android", a part "/$platform/" becomes
    // "/Android/".
    if (bundles) bundles = scenix::Replace(*bundles, "$platform", platform);
    BundleAddresses::InitResUrls(bundles, info.Update_Urls.value_or(Names()));
  };
  try {
    // Tested only for a text that this run has fetched. A host can answer with JSON that is no
    // update file, and the throw then leads to the client's own file. A text that was there before
    // the run is taken without this test.
    if (local && !IsUpdateFile(scenix::ParseJson(*BundleAddresses::serverUpdateJson))) {
      throw scenix::Error("it has no files_url");
    }
    take(*UpdateInfo::FromJson(*BundleAddresses::serverUpdateJson));
  } catch (const std::exception& error) {
    Log::Error("Deserialize serverUpdateJson failed! content:{0}, error:{1}",
               *BundleAddresses::serverUpdateJson, error.what());
    // The client's own addresses let PrepareHashCheck go on although the server's answer was of no
    // use.
    if (local) take(*local);
  }
}
}  // namespace Druv::Base
