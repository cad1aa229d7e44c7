// How OldResVersionManager saves the lists that a later start falls back to.

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/saved_versions.h"
#include "assets/versions/list_seal.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Preferences;
namespace fs = std::filesystem;

namespace {

using M = OldResVersionManager;
using Type = M::FILE_PATH_TYPE;

// Picks the preference under which NoteSaved stores the version; see PreferenceOf.
constexpr char kPreloadTag[] = "newVersion_res_load__preload";
// A save with this tag is logged and tracked, but its version goes into neither preference.
constexpr char kSplitServerTag[] = "split_server_res_download";

// A version's list, and the local ones at one moment, in the order in which bundles are looked for.
// Their entries can be read on any thread.
struct Lists {
  // Read when a Lists is made, so make it on the main thread; an initializer such as Lists{list}
  // replaces this member alone and still takes the current local lists.
  M::List remote = HashLists::GetHashRemote();
  // The first match wins: a bundle that is both in the cache and in the package counts as
  // NEW_CACHING.
  std::array<std::pair<M::List, Type>, 3> places{
      {{HashLists::GetHashCaching(), Type::NEW_CACHING},
       {HashLists::hashStreamingAssets, Type::STREAMING_ASSETS},
       {HashLists::hashPersistent, Type::PERSISTENT}}};
  std::string cache = BundlePaths::GetHttpDownloadingPath();

  // Finds the place by comparing checksums, not just names, so a local copy from another version
  // doesn't count. A checksum of "0" gives INVALID, and so does a missing remote list. The disk is
  // asked last, just for a bundle that none of the three lists has with this checksum.
  Type PlaceOf(const std::string& name) const {
    const std::string sum = remote ? remote->GetCheckSumStr(name) : "0";
    if (sum == "0") return Type::INVALID;
    for (const auto& [list, type] : places) {
      if (list && list->GetCheckSumStr(name) == sum) return type;
    }
    return IsDownloadedAhead(name) ? Type::NEW_CACHING : Type::REMOTE;
  }

  // What scripts fetch for a version lies in the cache, but isn't in the cache's list.
  bool IsDownloadedAhead(const std::string& name) const {
    // For a bundle "art" the path is the cache folder, then art/, the folder made from its hash,
    // and /__data.
    const std::string folder = BgDownloadFileMgr::GetHashFolder(remote->GetHash(name));
    std::error_code missing;
    const uintmax_t size = fs::file_size(cache + name + "/" + folder + "/__data", missing);
    // The file must exist with exactly the size in the list, so one that was cut short stays
    // REMOTE. std::cmp_equal compares by value even if one side is signed: a negative size can't
    // match a huge unsigned one.
    return !missing && std::cmp_equal(size, remote->GetSize(name));
  }
};

// The place is kept as a number in the sixth field. A shorter entry is padded with empty fields:
// 1, h, 1, 1 placed in STREAMING_ASSETS becomes 1, h, 1, 1, an empty field, 1. Fields after the
// sixth stay as they are.
void AddPlaced(hashCheck& list, const std::string& name, hashCheck::Entry entry, Type place) {
  entry.resize(std::max<size_t>(entry.size(), 6));
  entry[5] = scenix::ToText(static_cast<int32_t>(place));
  list.Update(name, std::move(entry));
}

// A list without bundles that has the marks of `remote`. On the main thread, which owns marks.
M::List TakeMarks(const M::List& remote) {
  auto built = std::make_shared<hashCheck>();
  // Without a remote list the result has no marks, and AddBundles then adds just the new entries.
  if (!remote) return built;
  built->key2mark = remote->key2mark;
  built->mark2list = remote->mark2list;
  built->langkey2mark = remote->langkey2mark;
  built->langmark2list = remote->langmark2list;
  return built;
}

// Adds the remote list's bundles with the place that PlaceOf finds, then the new entries. Those
// are marked NEW_CACHING unchecked, so the caller must pass bundles that are in the cache.
void AddBundles(hashCheck& built, const Lists& lists, const M::Entries& newReslist) {
  if (lists.remote) {
    for (const std::string& name : lists.remote->GetListKeys()) {
      if (auto entry = lists.remote->Get(name)) {
        AddPlaced(built, name, std::move(*entry), lists.PlaceOf(name));
      }
    }
  }
  for (const auto& [name, entry] : newReslist) AddPlaced(built, name, entry, Type::NEW_CACHING);
}

// Seals the list and writes it in one of two ways. FlushBundles comes before the writing, because
// the list refers to bundles in the cache. Errors are left to the callers, which log them and then
// don't note the version as saved.
void Write(const std::string& path, const hashCheck& list) {
  const std::string json = SealList(list.ToJson());
  SavedVersions::FlushBundles();
  scenix::MakeRoomForFile(path);
  // Read on the worker as well, while the main thread may set it; hence the switch is atomic.
  if (M::isEnableSafetySaveHash)
    M::SaveHashJsonFileSafely(path, json);
  else
    HashLists::SaveFile(path, scenix::Bytes(json.begin(), json.end()), "");
}

// Call it after the file is written: a later start relies on the stored number. With a null
// preference it just logs.
void NoteSaved(const char* preference, int32_t version) {
  if (preference != nullptr) {
    Preferences::SetInt(preference, version);
    Preferences::Save();
  }
  Log::Info("UseOldResVersion: SaveHashFile 模拟hash存储成功 resVersion：{0}", version);
}

// A version loaded ahead has its own key, so saving it leaves the number of the newest version in
// use alone.
const char* PreferenceOf(const std::string& tag) {
  return tag == kPreloadTag ? "PreloadVirtualVersion" : "MaxHashRemoteVirtualVersion";
}

}  // namespace

// Made on the main thread, then shared by the worker and the callback that marks the end. Until
// AddBundles runs, `built` holds nothing but marks.
struct M::SaveHashFileParam::Sources {
  Lists lists;
  List built;
  // At the manager's end its lists are emptied: then nothing is saved, and nobody is told.
  std::atomic<bool> isEnded = false;
};

// Settles the address, version and path, then hands over to SaveHashFileTxtByThread. With saving
// switched off it returns at once and the script's callback doesn't come.
void M::CreateHashRemoteVirtualOfCurrentDownLoad(const std::string& tag, bool isBgDownNewResVersion,
                                                 const std::string& resUrl,
                                                 const Entries& newReslist, bool useNewReslist,
                                                 const Callback& completeForLuaAction,
                                                 const std::string& hashFileSavePath,
                                                 const List& wholeList) {
  if (!isSaveHashRemoteVirtual) return;
  const std::string url = resUrl.empty() ? BundleAddresses::file_url.value_or("") : resUrl;
  // While the game runs on what ships, the list gets the package's version, whatever the address
  // says. A version downloaded ahead takes its number from the address in either case.
  int32_t version = streamingLocalFilesVer;
  if (isBgDownNewResVersion || !isUseStreamingAssets) {
    version = GetResVerByRemoteFileUrl(url);
    if (version == 0) {
      Log::Info(
          "UseOldResVersion: CreateHashRemoteVirtual 解析到无效的 ResVersion， remoteFileUrl：" +
          url);
    }
  }
  // By default version 7 goes to hashRemoteVirtualFile7.txt in the cache folder.
  const std::string path = hashFileSavePath.empty()
                               ? BundlePaths::GetHttpDownloadingPath() +
                                     scenix::Format(hashRemoteVirtualFileName, version)
                               : hashFileSavePath;
  SaveHashFileTxtByThread(path, newReslist, useNewReslist, version, tag, isBgDownNewResVersion, url,
                          &M::SaveHashFileTxtComplete, completeForLuaAction, wholeList);
}

// Gathers on the main thread what the worker needs, and starts it. Without a path or a
// completeAction nothing happens, and the script's callback doesn't come either.
void M::SaveHashFileTxtByThread(const std::string& hashFileSavePath, const Entries& newReslist,
                                bool useNewReslist, int32_t currentResVersion,
                                const std::string& tag, bool isBgDownNewResVersion,
                                const std::string& remoteFileUrl,
                                const SaveCallback& completeAction,
                                const Callback& completeForLuaAction, const List& wholeList) {
  if (!completeAction || hashFileSavePath.empty()) return;
  const auto sources = std::make_shared<SaveHashFileParam::Sources>();
  // Must precede TakeMarks, so that marks and bundles come from the same list.
  if (wholeList) sources->lists.remote = wholeList;
  sources->built = TakeMarks(sources->lists.remote);
  // With `useNewReslist` the entries collected by AddNewResList are used and the argument is
  // ignored.
  const auto param = std::make_shared<SaveHashFileParam>(
      SaveHashFileParam{currentResVersion, tag, isBgDownNewResVersion, remoteFileUrl,
                        useNewReslist ? newReslistTmp : newReslist, nullptr, hashFileSavePath,
                        completeAction, completeForLuaAction, sources});
  // Kept in a variable because the same delegate has to be given to Remove later.
  const Callback end = [sources] { sources->isEnded = true; };
  AssetBundleManager::OnDestroyAction.Add(end);
  const auto complete = [param, end] {
    // Comes before the checks, so the subscription also goes after a failed save.
    AssetBundleManager::OnDestroyAction.Remove(end);
    // CHashCheck is set as the last step of a save; if it is null, the save failed or was broken
    // off, and nobody is told.
    if (param->sources->isEnded || !param->CHashCheck) return;
    // The version is noted first, so a script that is called back already finds it stored.
    param->completeAction(param);
    if (param->completeForLuaAction) param->completeForLuaAction();
  };
  const auto save = [param](std::stop_token stop) {
    // Turns a stop request into isEnded; if the stop was requested earlier, the callback runs
    // right here.
    const std::stop_callback ended(stop, [&] { param->sources->isEnded = true; });
    try {
      SaveHashFileTxtOnThread(param);
    } catch (const std::exception& error) {
      // The error ends here: CHashCheck stays null, by which `complete` knows of the failure.
      Log::Error("can't save the list {0}: {1}", param->savePath, error.what());
    }
  };
  WorkerTasks::Run(save, complete);
}

// Runs on the worker and touches just what `param` holds. It throws when the save wasn't prepared
// by SaveHashFileTxtByThread, which fills `sources`.
void M::SaveHashFileTxtOnThread(const scenix::SharedRef<SaveHashFileParam>& param) {
  if (!param || !param->sources) throw scenix::Error("no list is being saved");
  const SaveHashFileParam::Sources& sources = *param->sources;
  AddBundles(*sources.built, sources.lists, param->newReslist);
  // Checked after the lists were read: if they were emptied meanwhile, `built` may lack bundles
  // and mustn't replace a good file.
  if (sources.isEnded) return;
  Write(param->savePath, *sources.built);
  param->CHashCheck = sources.built;
}

void M::SaveHashFileTxtComplete(const scenix::SharedRef<SaveHashFileParam>& param) {
  const bool isSplit = param->tag == kSplitServerTag;
  NoteSaved(isSplit ? nullptr : PreferenceOf(param->tag), param->currentResVersion);
  Analytics::TrackEvent("old_res_version__create_hash_remote_virtual",
                        {{"tag", param->tag},
                         {"isBgDownNewResVersion", param->isBgDownNewResVersion},
                         {"remoteFileUrl", param->remoteFileUrl},
                         {"resVersion", param->currentResVersion},
                         {"streamingLocalFilesVer", streamingLocalFilesVer},
                         {"isUsedOldResVersion", IS_OLD_RES_VERSION},
                         {"useOldResTag", openTag},
                         {"isUseStreamingAssets", isUseStreamingAssets},
                         {"isWholepackage", isWholepackage}});
}

// Builds the same list as a background save, but at once on the calling thread, and writes
// nothing.
M::List M::CreateHashRemoteFileVirtual(const Entries& newReslist) {
  const Lists lists;
  List built = TakeMarks(lists.remote);
  AddBundles(*built, lists, newReslist);
  return built;
}

// Saves a finished list on the calling thread, without looking up places again. An error is
// logged, not thrown, and the version is then not noted.
void M::SaveHashFileTxtBy(const std::string& savePath, const List& hashFile, int32_t resVersion,
                          const std::string& tag) {
  if (!hashFile) return;
  try {
    Write(savePath, *hashFile);
    NoteSaved(PreferenceOf(tag), resVersion);
  } catch (const std::exception& error) {
    Log::Error("can't save the list {0}: {1}", savePath, error.what());
  }
}

// Writes to a temporary file beside the target, reads it back, parses it and only then renames it
// over the target. A failure before the rename leaves the old list in place.
void M::SaveHashJsonFileSafely(const std::string& path, const std::string& content) {
  // One lock for every path: two saves of the same file would otherwise share its .tmp.
  static std::mutex oneAtATime;
  Log::Info("UseOldResVersion SaveHashJsonFileSafely :" + path);
  if (path.empty()) return;
  std::lock_guard lock(oneAtATime);
  fs::create_directories(fs::path(path).parent_path());
  const std::string temp = path + ".tmp";
  std::error_code ignored;
  try {
    scenix::WriteFileAtomic(temp, content);
    const auto written = scenix::TryReadText(temp);
    // An unreadable file gives no value, which also differs from `content`; so `written` can be
    // dereferenced below.
    if (written != content) {
      throw scenix::Error("SaveHashJsonFileSafely temp verify failed: " + path);
    }
    const List list = hashCheck::Parse(*written, "", "");
    // A list without bundles is refused too, even if it parses.
    if (!list || list->Count() == 0) {
      throw scenix::Error("SaveHashJsonFileSafely parse verify exception: " + path +
                          ": SaveHashJsonFileSafely parse verify failed: " + path);
    }
    fs::rename(temp, path);
  } catch (...) {
    // Uses the error code form, so that a failed removal can't hide the error being rethrown.
    fs::remove(temp, ignored);
    throw;
  }
  fs::remove(path + "backup", ignored);
  Log::Info("UseOldResVersion SaveHashJsonFileSafely comp! :" + path);
}

// Drops what a collection that was never ended may have left.
void M::BeginUseNewResList() {
  newReslistTmp.Clear();
}
// Call it after the save was started; a save with `useNewReslist` that starts later finds no
// entries.
void M::EndUseNewResList() {
  newReslistTmp.Clear();
}
// Several calls add up until the next Begin or End.
void M::AddNewResList(const Entries& newReslistAdd) {
  for (const auto& [name, entry] : newReslistAdd) newReslistTmp.Set(name, entry);
}

M::Entries M::DeepCopyDictionary(const Entries& entries) {
  return entries;
}

std::string M::DisplayDictionary(const Entries& entries) {
  std::string text;
  for (const auto& [name, entry] : entries) {
    text += "Key: " + name + "\n";
    for (const std::string& value : entry) text += "Value: " + value + "\n";
  }
  return text;
}

M::List M::GetNowHashRemote() {
  return HashLists::GetHashRemote();
}

M::FILE_PATH_TYPE M::GetPathTypeBy(const std::string& abName) {
  return FindPlace(HashLists::GetHashRemote(), abName);
}

// Reads the local lists anew on each call. A null list gives INVALID.
M::FILE_PATH_TYPE M::FindPlace(const List& list, const std::string& name) {
  return Lists{list}.PlaceOf(name);
}

}  // namespace Druv::Base
