// The four lists that the bundle manager works with: shipped, persistent, download cache and
// remote.
#include <filesystem>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/versions/list_seal.h"
#include "core/config/config.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "launch/fetch/file_list.h"
#include "launch/updater/assets_sync.h"
#include "launch/updater/assets_updator.h"
#include "platform/utility/utility.h"
#include "platform/utility/zip_streams.h"

namespace global {

using Druv::Base::BaseLoader;
using Druv::Base::hashCheck;
using Druv::Base::SplitServerResVerMgr;
using Launch::ResourceKeys;
using Manager = Druv::Base::AssetBundleManager;
using Druv::Base::BundlePaths;
using Druv::Base::HashLists;
using Old = Druv::Base::OldResVersionManager;
using scenix::Format;
using scenix::Preferences;
using scenix::Routine;
using scenix::Time;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

// Preference key for the address of the saved list. WaitForRemoteList reads the saved copy only
// when this equals the address it is asked for.
constexpr char kSavedListUrl[] = "filesVer_new";
// In seconds of Time::SinceStartup. PrepareHashCheck passes it as the default only when old
// versions are off and no review is on, and passes 0 otherwise.
constexpr float kDefaultListTimeout = 6;

// A mini-game's key was chosen for a package without a collection.
void DropMiniGameKey() {
  // The preference holds the name of a second preference, which is the flag. Only a flag of
  // exactly 1 is set back to 0, and only then is the key cleared.
  const std::string preference = Preferences::GetText("mgame_reskey");
  if (preference.empty() || Preferences::GetInt(preference) != 1) return;
  Preferences::SetInt(preference, 0);
  Druv::Base::Config::HookResKey.clear();
}

}  // namespace

// Settles hashRemote, the list the game will run on, in three stages: the shipped list is read,
// the server's list is awaited if that is wanted, and then one of three branches confirms or
// replaces it. It is a coroutine, so it takes fileUrl by value: a reference could dangle after the
// first co_await.
Routine U::PrepareHashCheck(std::string fileUrl) {
  // The steps below take a null hashRemote to mean that no list has been found, so one left from
  // an earlier run would skip both the wait and the local fallback.
  hashRemote = hashStreamingAssets = hashPersistent = nullptr;
  AssetsSync::Instance()->m_BaseDownloadingPath = PersistentFolder();
  iReportFilesFinish = ListSource::kNone;
  const bool hasOldVersions = IsOnByDefault("is_open_old_res_version");
  const float skipFilesTimeout = GetTimeOutConfigByDomain(
      hasOldVersions || s_IsReviewing ? 0 : kDefaultListTimeout, "filesSkipTimeout");
  Druv::Script::Utility::SetZipwellDefaultCodePage(Druv::Script::kUtf8CodePage);
  if (ResourceKeys(ApkUpdateConfig).HasCollection()) DropMiniGameKey();

  co_await ReadShippedList();
  SetOldResVersion();
  Track("update_file_init",
        {{"usedLocalUpdateJson", usedLocalUpdateJson},
         {"skipFilesTimeout", skipFilesTimeout},
         {"isOpenOldResVersion", hasOldVersions},
         {"isSkipDownloadFiles", SplitServerResVerMgr::IsOpenSplitServerRes && hasOldVersions}});
  // With an empty address, a review or old versions switched on, nothing here waits for the
  // server, and a hashRemote that is still null leads to RunOnLocalVersion.
  if (!fileUrl.empty() && !s_IsReviewing && !hasOldVersions) {
    Log("PreFileTxt");
    if (!usedLocalUpdateJson) co_await WaitForRemoteList(fileUrl, skipFilesTimeout);
  }
  // Has to come before the branches: WeighRemoteList puts hashPersistent into the cache list, and
  // it is read only here.
  PublishLocalLists();

  if (!hashRemote) {
    co_await RunOnLocalVersion();
  } else if (SplitServerResVerMgr::IsOpenSplitServerRes) {
    Log("UseOldResVersionByCoroutine for SplitServerRes");
    co_await TryOldVersion("is_open_spilt_ser_res");
    Log(Format("UseOldResVersionByCoroutine for SplitServerRes, isOldRes: {0}, {1}",
               Old::IS_OLD_RES_VERSION, Old::currentOldResVersion));
  } else {
    co_await WeighRemoteList();
  }

  // TryOldVersion may have exchanged hashRemote since WeighRemoteList published it, and the
  // split-server branch hasn't published it at all, so the final choice is set here for every
  // branch.
  HashLists::SetHashRemote(hashRemote);
  SetHookResKey();
  // No event goes out without a list, and the one for a list fresh from the server doesn't come
  // from here.
  if (HashLists::GetHashRemote() && iReportFilesFinish != ListSource::kServer) {
    Track("update_file_finish", {{"finish_id", iReportFilesFinish}});
  }
  CheckIsCloseSplitSerRes();
}

// A failed read is logged and leaves hashStreamingAssets null. The update goes on, and
// CombineHashCheck later does nothing without that list.
Routine U::ReadShippedList() {
  const std::string path = BaseLoader::GetStreamingAssetsPath() + "files.txt";
  Log("GetStreamingAssetsPath:" + path);
  const Request request = scenix::WebRequest::Send({.url = path});
  co_await request;
  if (request->GetError()) {
    LogError(Format("Download fileUrl list {0} failed!", path));
  } else {
    hashStreamingAssets = hashCheck::Parse(request->GetText(), "", "");
    Log("GetStreamingAssetsPath finish:" + path);
  }
  Log("Updator:hashStreamingAssets");
}

// Tries the saved copy first and then a download. It returns with hashRemote set, or with it null
// once the time is up and the configuration allows giving up.
Routine U::WaitForRemoteList(std::string fileUrl, float skipFilesTimeout) {
  if (Preferences::GetText(kSavedListUrl) == fileUrl) {
    Log("Updator:hashRemoteCache0");
    std::string text = ReadLocalFile(PersistentFolder() + kSavedListName).value_or("");
    // A broken seal empties the text, which then yields no list, so the download below replaces
    // the damaged copy.
    if (Druv::Base::CheckSeal(text) == Druv::Base::ListSeal::Broken) text.clear();
    const ResourceKeys keys(ApkUpdateConfig);
    KeepWholeList(keys, text, "hashRemoteParseJson_1");
    hashRemote = keys.Parse(text);
    if (hashRemote) iReportFilesFinish = ListSource::kSaved;
    Log("Updator:hashRemoteCache1");
  }
  if (hashRemote) co_return;

  Log("Updator:DownloadFiles2Txt");
  // Not awaited: the loop below looks once a frame whether hashRemote has been filled in.
  DownloadFiles2Txt(fileUrl, kSavedListUrl);
  const double start = Time::SinceStartup();
  while (!hashRemote) {
    // Read anew in each pass, so a change to local_config counts during the wait. Unless the value
    // is "true" there is no time limit, and the loop runs until a list arrives.
    const bool mayGiveUp = ToText(Value(local_config)["use_inner_files"]) == "true";
    if (mayGiveUp && Time::SinceStartup() - start > skipFilesTimeout) {
      Track("download_files2_timeout");
      Log("download_files2_timeout");
      co_return;
    }
    co_await scenix::NextFrame();
  }
}

void U::ReadPersistentList() {
  const std::string path = PersistentFolder() + "files.txt";
  Log("basePersistentPath:" + path);
  hashPersistent = HashLists::ReadSavedList(path);
  Log(hashPersistent ? "hashPersistent:finish"
                     : Format("Download basePersistentPath filetxt {0} failed!", path));
  // Later code can rely on a list being there: CombineHashCheck throws on a null one. A missing or
  // unreadable file therefore counts as an empty list.
  if (!hashPersistent) hashPersistent = std::make_shared<hashCheck>();
  // What was just read matches the disk. Left dirty, it would be written again by the next
  // UpdateFileTxt without any change.
  hashPersistent->SetDirty(false);
  Log("Updator:hashPersistent");
}

void U::PublishLocalLists() {
  Log(Format("Updator:hashRemote == hashStreamingAssets:{0}", hashRemote == hashStreamingAssets));
  ReadPersistentList();
  Old::SetRemoteFilesUrl(ToText(Value(UpdateConfig)["files_url"]), usedLocalUpdateJson);
  HashLists::hashStreamingAssets = hashStreamingAssets;
  HashLists::hashPersistent = hashPersistent;
  Manager::InitHashCachingCheck();
  const ResourceKeys keys(ApkUpdateConfig);
  // A collection's key goes before the plain one: with res_key "a" and collection_res_key "all"
  // this publishes "all".
  HashLists::res_key = keys.Chosen();
  HashLists::ch_res_key = ToText(keys.channel);
}

// Without a list of the server: that of the newest complete version, or else the shipped one.
Routine U::RunOnLocalVersion() {
  const ResourceKeys keys(ApkUpdateConfig);
  co_await Old::UseOldResVersionByCoroutine("download_files2_timeout");
  iReportFilesFinish = usedLocalUpdateJson ? ListSource::kOldByLocalFile : ListSource::kOld;
  // The older version leaves its list in HashLists, not in hashRemote, so that is where success
  // shows.
  if (!HashLists::GetHashRemote()) {
    Log("Updator:GetStreamingAssetsFiles2");
    // The asset loader, which tells the manager where the package is, comes with the next scene.
    BundlePaths::SetBaseInternalPath(BaseLoader::GetStreamingAssetsPath());
    // The keys are captured by copy, so the delegate doesn't depend on the local variable.
    const scenix::Delegate<void(const std::string&)> install = [keys](const std::string& text) {
      HashLists::SetHashRemote(keys.Parse(text));
    };
    co_await Manager::InitHashStreamingCheckFiles2(install);
    iReportFilesFinish = ListSource::kShipped;
  }
  // Both ways end in HashLists, and the member follows only now. If neither gave a list,
  // hashRemote stays null and PrepareHashCheck sends no finish event.
  if (const List list = HashLists::GetHashRemote()) {
    if (keys.HasCollection()) KeepWholeList(keys, list->ToJson(), "hashRemoteParseJson_4");
    Log("防止覆盖hashremotevirtual, name:" + list->name);
    hashRemote = list;
  }
  Track("SkipRemoteHash");
  Log("Updator:SkipRemoteHash");
}

// An update above a threshold isn't made now, if an older version can run.
Routine U::WeighRemoteList() {
  // GetDiffList is handed no lists, so they have to be in HashLists before it is called.
  HashLists::SetHashRemote(hashRemote);
  HashLists::mCacheList = {HashLists::GetHashCaching(), hashPersistent, hashStreamingAssets,
                           hashRemote};
  // No result is treated like an empty one: nothing is missing, and the server's list stays.
  const auto missing = HashLists::GetDiffList(false).value_or(HashLists::Names());
  if (missing.empty()) co_return;
  // Summed in 64 bits. A total of 3000000000 is stored in diffListTotalSize as 2147483647, while
  // the comparison with the threshold uses the full number.
  int64_t size = 0;
  for (const std::string& name : missing) size += hashRemote->GetSize(name);
  Old::diffListTotalSize = static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX));
  Log(Format("UseOldResVersion downLoad-res-size:{0}   OPEN_CONDITIONS__UPDATE_RES_SIZE:{1}", size,
             Old::OPEN_CONDITIONS__UPDATE_RES_SIZE));
  const std::string configured = GetConfigByDomainOrLocal("oldres_version_update_size");
  const auto threshold = scenix::ParseInt32(configured);
  Log(threshold ? Format("use configThreshold{0}", *threshold)
                : Format("use configThreshold:{0}:{1}", configured, 0));
  // Equal isn't above: with a threshold of 1000, a size of 1000 keeps the server's list and 1001
  // tries an older version. A setting that is no number counts as 0, so any size above 0 tries it.
  if (size > threshold.value_or(0)) co_await TryOldVersion("exceed_update_res_size");
}

// hashRemote changes only if an older version was really taken. Otherwise the server's list stays
// in force.
Routine U::TryOldVersion(std::string reason) {
  co_await Old::UseOldResVersionByCoroutine(reason);
  if (Old::IS_OLD_RES_VERSION) hashRemote = HashLists::GetHashRemote();
}

// Keeps the text as it came, before a key is applied to it. Without a collection the member is
// left untouched, not cleared.
void U::KeepWholeList(const ResourceKeys& keys, const std::string& text, const char* logged) {
  if (!keys.HasCollection()) return;
  hashRemoteParseJson = text;
  Log(logged);
}

// Parses at each call, so callers don't share a list. Null when no text was kept.
U::List U::GetHashRemoteParseJson() {
  return hashRemoteParseJson.empty() ? nullptr : hashCheck::Parse(hashRemoteParseJson, "", "");
}

// Brings the persistent list in line with the remote one, name by name. A file that the package
// has in the wanted version takes the shipped entry, and its downloaded double is deleted. Another
// name loses its entry if its file is gone from disk, so that it no longer counts as present.
void U::CombineHashCheck(const List& remote, const List& persistent, const List& stream) {
  if (!remote || !stream) return;
  if (!persistent) throw scenix::NullReference("there is no persistent list to combine");
  const std::string root = AssetsSync::Instance()->m_BaseDownloadingPath = PersistentFolder();
  std::vector<std::filesystem::path> shippedToo;
  for (const std::string& name : remote->GetListKeys()) {
    const auto path = scenix::JoinInside(root, name);
    if (stream->CheckSame(name, remote->Get(name))) {
      // Must be asked before Update, which makes both entries equal. Afterwards every shipped name
      // would look like a downloaded double.
      if (persistent->CheckSame(name, stream->Get(name))) shippedToo.push_back(path);
      persistent->Update(name, stream->Get(name));
    } else if (persistent->Contains(name) && !std::filesystem::exists(path)) {
      persistent->Remove(name);
    }
  }
  // Deleting waits until the loop is through, so an exception in the loop leaves the files in
  // place. A path that doesn't exist is no error for remove.
  for (const auto& path : shippedToo) std::filesystem::remove(path);
  AssetsSync::Instance()->UpdateFileTxt(persistent);
}

// Never ends by itself. Running each frame is cheap because UpdateFileTxt writes only a list that
// is dirty, and changes made within a frame share one write.
Routine U::CheckUpdateFileTxt() {
  for (;;) {
    AssetsSync::Instance()->UpdateFileTxt(hashPersistent);
    co_await scenix::NextFrame();
  }
}

}  // namespace global
