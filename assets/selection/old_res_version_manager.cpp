/*
 * Lets the game run on a resource list saved earlier, or on the shipped one, instead of a freshly
 * fetched list. SetRemoteFilesUrl, SetWholepackage and SetIsOpenOldResVersion supply the inputs
 * and must come before UseOldResVersion, which starts a coroutine. That coroutine picks a version,
 * loads its list into hashRemoteVirtual and ends in OnOldResVersionComplete, which either refuses
 * because an update is due or installs the list as the remote one. From then on the list calls
 * back into PathOf and Load, which find a bundle's place from the sixth field of its entry. All
 * state is static and is reset by CleanupStaticVariables.
 */
#include "assets/selection/old_res_version_manager.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/saved_versions.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Preferences;
using scenix::Routine;
namespace fs = std::filesystem;

namespace {

// The whole text has to be a number that fits: "12" gives 12, while "", "12a", " 12" and
// 9999999999 give nothing.
std::optional<int32_t> ToVersionNumber(std::string_view text) {
  int32_t number = 0;
  const char* end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  if (read.ec != std::errc() || read.ptr != end) return std::nullopt;
  return number;
}

constexpr char kBaseLists[] = "hashRemoteVirtualFile";  // how their files' names begin

void StoreVersion(const char* key, int32_t version) {
  Preferences::SetInt(key, version);
  Preferences::Save();
}

}  // namespace

HashCheckLoadFunc OldResVersionManager::loadFunc = &OldResVersionManager::Load;

int32_t OldResVersionManager::GetResVerByRemoteFileUrl(const std::string& url) {
  if (url.empty()) return 0;
  constexpr std::string_view kStart = "resource/";
  // An occurrence without digits and a slash behind it is passed over, so
  // "resource/x/resource/7/f" still gives 7. Digits that run to the end of the URL don't count
  // either.
  for (size_t at = url.find(kStart); at != std::string::npos; at = url.find(kStart, at + 1)) {
    const size_t first = at + kStart.size();
    const size_t end = url.find_first_not_of("0123456789", first);
    if (end == first || end == std::string::npos || url[end] != '/') continue;
    const std::string digits = url.substr(first, end - first);
    Log::Info("UseOldResVersion: GetResVer " + digits + " By RemoteFileUrl");
    // Digits too large for int32_t give 0, and the search ends here all the same.
    return ToVersionNumber(digits).value_or(0);
  }
  Log::Info("UseOldResVersion: GetResVer error By RemoteFileUrl");
  return 0;
}

void OldResVersionManager::UseOldResVersion(const std::string& tag, const Callback& callback) {
  // With the switch off the callback is neither stored nor run, so a caller must not wait for it.
  if (!isOpenOldResVersion) return;
  openedCallback = callback;
  scenix::Dispatcher::StartRoutine(UseOldResVersionByCoroutine(tag));
}

// The tag is taken by value because the coroutine outlives the call that starts it; a reference
// could dangle after the first await.
Routine OldResVersionManager::UseOldResVersionByCoroutine(std::string tag) {
  if (!isOpenOldResVersion) co_return;
  // Kept in a static because OnOldResVersionComplete takes no arguments and needs the tag for its
  // event.
  openTag = tag;
  Log::Info("UseOldResVersion start:" + tag);
  const Callback complete = &OldResVersionManager::OnOldResVersionComplete;
  co_await InitLocalNewestHashRemoteVirtual(complete);
}

Routine OldResVersionManager::InitLocalNewestHashRemoteVirtual(Callback callback) {
  std::string mark;
  // Lives in the coroutine's frame, so it is held across the awaits and until the callback at the
  // end has returned.
  const SavedVersions::Choice choice;
  // Each round chooses anew and ends the loop once TakeSavedList settles the matter. After a false
  // the failed version must no longer be on offer, or the same choice would come again.
  for (bool isSettled = false; !isSettled;) {
    mark.clear();
    bool below = false;
    // -1 means that nobody has chosen yet. A split server may answer 0 or more, which skips the
    // normal choice below; 0 then leads to the shipped list.
    currentOldResVersion = -1;
    if (SplitServerResVerMgr::IsOpenSplitServerRes) {
      currentOldResVersion = SplitServerResVerMgr::GetCurServerCanUseResVer(mark);
      below = currentOldResVersion >= 1 && SplitServerResVerMgr::IsCanUseBelowStreamVer();
    }
    if (currentOldResVersion < 0) {
      // Must run before ChooseVersion, which reads the limit stored here.
      CheckMaxHashRemoteVirtualVersion();
      co_await scenix::NextFrame();
      ChooseVersion();
    }
    Log::Info(
        "UseOldResVersion currentOldResVersion  streamingLocalFilesVer isCanUseBelowStreamVer "
        "isCanUseBelowStreamVer: {0}  {1}  {2}",
        currentOldResVersion, streamingLocalFilesVer, below);
    isSettled = TakeSavedList(mark, below);
  }
  isUseStreamingAssets = false;
  // No saved list was taken, so the shipped one is fetched. isUseStreamingAssets becomes true only
  // if there is a list to use, whereas currentOldResVersion takes the shipped version in either
  // case.
  if (!hashRemoteVirtual) {
    co_await GetHashRemoteVirtualOfStreamingAssets();
    currentOldResVersion = streamingLocalFilesVer;
    Log::Info("UseOldResVersion from straming: {0}, useSeMark: {1}", currentOldResVersion, mark);
    hashRemoteVirtual = hashStreamingAssets;
    isUseStreamingAssets = hashRemoteVirtual != nullptr;
  }
  if (const List chosen = hashRemoteVirtual) {
    Log::Info("UseOldResVersion: {0}, useSeMark: {1}", currentOldResVersion, mark);
    chosen->name = "hashRemoteVirtual";
    chosen->loadFunc = loadFunc;
    // The list owns this function, so capturing a shared pointer would form a cycle and keep the
    // list alive for good. If the list is gone, lock gives null, GetFilePathType answers 0 and the
    // path is empty.
    chosen->pathFunc = [list = std::weak_ptr(chosen)](const std::string& name) {
      return PathOf(list.lock(), name);
    };
  }
  if (callback) callback();
}

// The newest saved version that the stored limit allows; 0: none.
void OldResVersionManager::ChooseVersion() {
  currentOldResVersion = FindNewest(Preferences::GetInt("MaxHashRemoteVirtualVersion"));
  if (isLocalUpdateJson) {
    Log::Info("UseOldResVersion isLocalUpdateJson true currentOldResVersion: {0}",
              currentOldResVersion);
    return;
  }
  // A preloaded version waits for its release. With 13 preloaded and the server at 12, the mark
  // stays, which keeps WithdrawVersions from removing list 13, while the limit of 12 keeps it from
  // being chosen. Once the server reaches 13, the mark goes back to 0 and 13 is treated like other
  // versions.
  const int32_t preload = Preferences::GetInt("PreloadVirtualVersion");
  const bool isReleased = preload >= 1 && remoteFilesUrlVer >= preload;
  if (isReleased) StoreVersion("PreloadVirtualVersion", 0);
  Log::Info(
      "UseOldResVersion preloadVirtualVersion > 0 && remoteFilesUrlVer >= "
      "preloadVirtualVersion {0} currentOldResVersion: {1}",
      isReleased ? "true" : "false", currentOldResVersion);
}

// Returns the first hit, so it relies on Find listing the newest version first: 13, 12, 9 with a
// limit of 12 gives 12.
int32_t OldResVersionManager::FindNewest(int32_t limit) {
  for (const int32_t version : SavedVersions::Find(kBaseLists)) {
    if (version <= limit) return version;
  }
  return 0;
}

// False when the version's list can't be taken: the next one's turn has come. Without a list that
// may be used, what ships is next.
bool OldResVersionManager::TakeSavedList(const std::string& mark, bool below) {
  // Clears what an earlier round or run left; otherwise a return of true without a list would pass
  // the old one off as the new choice.
  hashRemoteVirtual = nullptr;
  savedList.clear();
  if (currentOldResVersion < 1) return true;
  // A saved list that isn't newer than the shipped one is passed over: with 12 shipped, a saved 12
  // leads to the shipped list and 13 is taken. `below` lifts this for a split server.
  if (!below && currentOldResVersion <= streamingLocalFilesVer) return true;
  const std::string path =
      SplitServerResVerMgr::GetHashRemoteVirtualFilePath(currentOldResVersion, mark);
  // A missing file settles the choice in favour of the shipped list; older saved versions aren't
  // tried.
  if (!SavedVersions::Has(path)) {
    Log::Info("UseOldResVersion {0} is null, cachingPath is not exist",
              fs::path(path).filename().string());
    return true;
  }
  hashRemoteVirtual = SavedVersions::Take(path, !isLocalUpdateJson);
  // Taking it failed. The message about a damaged, deleted file is logged only if the file is
  // really gone; in both cases the caller chooses again.
  if (!hashRemoteVirtual) {
    std::error_code ignored;
    if (!fs::exists(path, ignored)) {
      Log::Info("UseOldResVersion Parse失败，文件损坏，删除 cachingPath:{0} useSeMark:{1} ver:{2}",
                path, mark, currentOldResVersion);
    }
    return false;
  }
  Log::Info("UseOldResVersion  启用本地模拟hashRemote的路径 " + path);
  // Remembered so that RejectVersion knows which file the running version came from.
  savedList = path;
  return true;
}

bool OldResVersionManager::RejectVersion(const std::string& reason) {
  // savedList is empty while the shipped list is in use, so that one can't be rejected. Nor can a
  // list that was loaded but not installed.
  if (savedList.empty() || !IS_OLD_RES_VERSION) return false;
  // The exchange empties savedList before Reject runs, so a second call for the same list returns
  // false.
  SavedVersions::Reject(std::exchange(savedList, {}), reason);
  return true;
}

Routine OldResVersionManager::GetHashRemoteVirtualOfStreamingAssets() {
  const std::string url = BaseLoader::GetStreamingAssetsFullPath("files2.txt");
  const auto request = scenix::WebRequest::Send({.url = url, .timeoutSeconds = 5});
  co_await request;
  // A failed request leaves hashStreamingAssets as it was; the coroutine that awaits this one
  // checks for null itself.
  if (request->GetResult() != scenix::WebResult::Success) {
    Log::Info("UseOldResVersion hashStreaming2Assets error:" + request->GetError().value_or(""));
    co_return;
  }
  const List list = hashCheck::Parse(request->GetText(), HashLists::res_key, HashLists::ch_res_key);
  Log::Info("UseOldResVersion hashStreaming2Assets GetStreamingAssetsPath:" + url);
  if (!list) co_return;
  // This is the list in HashLists, not the member of the same name that is set below. Names found
  // in it are marked as shipped, the others as remote.
  const List shipped = HashLists::hashStreamingAssets;
  for (const std::string& name : list->GetListKeys()) {
    const bool isShipped = shipped && shipped->Contains(name);
    const auto type = isShipped ? FILE_PATH_TYPE::STREAMING_ASSETS : FILE_PATH_TYPE::REMOTE;
    const auto entry = list->GetListKeyContent(name);
    // The place goes into the sixth field, and GetFilePathType reads a shorter entry as 0. The max
    // keeps entries that are already longer from being cut.
    entry->resize(std::max<size_t>(entry->size(), 6));
    (*entry)[5] = scenix::ToText(static_cast<int32_t>(type));
  }
  SavedVersions::CanStart(*list, true);  // damaged copies of what it names would come first
  hashStreamingAssets = list;
}

// Decides between three outcomes: no list, an update that must come first, or the list being
// installed. The event is sent and the callback run in all three, so a callback has to look at
// IS_OLD_RES_VERSION or needForceUpdate to tell them apart.
void OldResVersionManager::OnOldResVersionComplete() {
  scenix::ValueMap values{{"tag", openTag}};
  std::string needed;
  int32_t limit = 0;
  bool failed = true;
  if (!hashRemoteVirtual) {
    Log::Info("UseOldResVersion 无法开启使用老版本：本地无完整老版本hash，或者 apk不是整包");
  } else if (OldResVersionNeedUpdate(needed, limit)) {
    needForceUpdate = true;
    // Bytes rounded up to whole MB: 1 byte gives 1, 5242880 gives 5 and 5242881 gives 6. The sum
    // is made in 64 bits because the added 1048575 could overflow an int32_t.
    const auto pending = static_cast<int32_t>((int64_t{diffListTotalSize} + (1 << 20) - 1) >> 20);
    Log::Info(
        "UseOldResVersion 开启使用老版本失败:需要强制更新的版本信息:{0},当前的版本:{1},"
        "需要强制更新的大小阈值(小于该值):{2}MB,当前差异文件大小:{3}MB",
        needed, currentOldResVersion, limit, pending);
    values.Set("tag", "OldResVersionNeedUpdate");
    values.Set("needUpdateDiffSize", pending);
    values.Set("nowDiffSize", limit);
  } else {
    failed = false;
    hashRemoteVirtual->name = "hashRemoteVirtual_" + scenix::ToText(currentOldResVersion);
    IS_OLD_RES_VERSION = true;
    // From here on the bundle lookups that go through the remote list reach PathOf and Load by the
    // functions set in InitLocalNewestHashRemoteVirtual.
    HashLists::SetHashRemote(hashRemoteVirtual);
    Log::Info(
        "UseOldResVersion 开启使用老版本：资源加载时使用老版本的hashCheck: IS_OLD_RES_VERSION:{0}",
        IS_OLD_RES_VERSION);
  }
  values.Set("open_failed", failed);
  values.Set("isUseStreamingAssets", isUseStreamingAssets);
  values.Set("OldResVersion", isUseStreamingAssets ? streamingLocalFilesVer : currentOldResVersion);
  values.Set("isWholepackage", isWholepackage);
  Analytics::TrackEvent("use_old_res_version", std::move(values));
  // Runs a copy, because the callback may itself replace or clear openedCallback, which would
  // destroy the function while it runs.
  const Callback opened = openedCallback;
  if (opened) opened();
}

// The stored text has the form "12:5,13:8", a version and a size in MB. An update is forced when
// the pending difference is no larger than the size given for the current version. Both parameters
// are outputs: the first gets the whole text, the second the size that applied or 0.
bool OldResVersionManager::OldResVersionNeedUpdate(std::string& resVerUpdate,
                                                   int32_t& resVerUpdateSize) {
  resVerUpdate = Preferences::GetText("oldVerRes_need_update");
  resVerUpdateSize = 0;
  if (currentOldResVersion <= 0 || diffListTotalSize <= 0) return false;
  for (const std::string& part : scenix::Split(resVerUpdate, ',')) {
    const auto pieces = scenix::Split(part, ':');
    // An unreadable version compares unequal to the current one and is skipped like a foreign one.
    if (pieces.size() < 2 || ToVersionNumber(pieces[0]) != currentOldResVersion) continue;
    const auto size = ToVersionNumber(pieces[1]);
    if (!size) continue;
    resVerUpdateSize = *size;
    // The shift binds tighter than the comparison. For "12:5" the limit is 5242880 bytes: a
    // difference of exactly that forces the update, one byte more doesn't. The 64-bit shift keeps
    // sizes from 2048 MB up from overflowing.
    return int64_t{*size} << 20 >= diffListTotalSize;
  }
  return false;
}

int32_t OldResVersionManager::GetOldResVersion() {
  return currentOldResVersion;
}

void OldResVersionManager::CheckMaxHashRemoteVirtualVersion() {
  // Without a known server version nothing is withdrawn, and the limit stored by an earlier run
  // stays in force.
  if (remoteFilesUrlVer < 1) {
    Log::Info("UseOldResVersion CheckMaxHashRemoteVirtualVersion remoteFilesUrlVer <= 0!!!!!!");
    return;
  }
  // Goes first so that the search below no longer meets withdrawn versions.
  WithdrawVersions();
  // A local update file lifts the limit, so the newest saved version wins. Otherwise, with the
  // server at 12 and 13 and 11 saved, the stored limit is 11, or 0 if nothing fits.
  const int32_t newest = FindNewest(isLocalUpdateJson ? INT32_MAX : remoteFilesUrlVer);
  StoreVersion("MaxHashRemoteVirtualVersion", newest);
  Log::Info(
      "UseOldResVersion CheckMaxHashRemoteVirtualVersion {0}MaxHashRemoteVirtualVersion = "
      "{1}!!!!!!",
      isLocalUpdateJson ? "isLocalUpdateJson " : "", newest);
}

// What the server has taken back must not run again, neither without a server nor on the way to the
// next release. A game server's own update file says nothing of the versions of others.
void OldResVersionManager::WithdrawVersions() {
  if (isLocalUpdateJson || SplitServerResVerMgr::IsUseSplitServerConfig) return;
  const int32_t preloaded = Preferences::GetInt("PreloadVirtualVersion");
  for (const int32_t version : SavedVersions::Find(kBaseLists)) {
    // With the server at 12, 13 preloaded and 14, 13 and 11 saved, only 14 is rejected.
    if (version <= remoteFilesUrlVer || version == preloaded) continue;
    SavedVersions::Reject(SplitServerResVerMgr::GetHashRemoteVirtualFilePath(version, ""),
                          "the server has taken it back");
  }
}

// A URL without a version sets remoteFilesUrlVer to 0, so an earlier server version doesn't
// linger.
void OldResVersionManager::SetRemoteFilesUrl(const std::string& filesUrl,
                                             bool isUseLocalUpdateJson) {
  remoteFilesUrlVer = GetResVerByRemoteFileUrl(filesUrl);
  isLocalUpdateJson = isUseLocalUpdateJson;
}

OldResVersionManager::FILE_PATH_TYPE OldResVersionManager::GetFilePathType(
    const List& hc, const std::string& assetBundleName) {
  const std::string stored = BundlePaths::GetEncryAssetBundleName(assetBundleName);
  const auto entry = hc ? hc->Get(stored) : std::nullopt;
  // A missing list, an unknown name, an entry with fewer than six fields and a sixth field that
  // isn't a number all give 0.
  const int32_t type = entry && entry->size() >= 6 ? ToVersionNumber((*entry)[5]).value_or(0) : 0;
  return static_cast<FILE_PATH_TYPE>(type);
}

std::string OldResVersionManager::PathOf(const List& list, const std::string& name) {
  const std::string stored = BundlePaths::GetEncryAssetBundleName(name);
  // GetFilePathType is given the plain name because it converts the name itself; `stored` would be
  // converted twice.
  switch (GetFilePathType(list, name)) {
    case FILE_PATH_TYPE::STREAMING_ASSETS:
      return BaseLoader::GetStreamingAssetsExtern() + stored;
    case FILE_PATH_TYPE::PERSISTENT:
      return BundlePaths::GetBaseDownloadingPath() + stored;
    case FILE_PATH_TYPE::NEW_CACHING:
      return BgDownloadFileMgr::GetNewCachingDataPath(stored);
    case FILE_PATH_TYPE::REMOTE:
      return BundleAddresses::GetResUrlOffset(stored).value_or("");
    case FILE_PATH_TYPE::INVALID:
      Log::Info("UseOldResVersion: {0} filePathType is 0", name);
      return {};
  }
  // Reached for a number outside the enumeration, which the cast in GetFilePathType lets through.
  // The path is empty as for INVALID, but nothing is logged.
  return {};
}

// Hands the request to the loader for the bundle's place, with all arguments unchanged. Both
// places on the device's writable side share the local loader.
void OldResVersionManager::Load(const List& list, const std::string& name,
                                const scenix::SharedRef<LoadedAssetBundle>& record, bool isManifest,
                                bool isEnc) {
  switch (GetFilePathType(list, name)) {
    case FILE_PATH_TYPE::STREAMING_ASSETS:
      return AssetBundleManager::loadFuncLocalSteaming(list, name, record, isManifest, isEnc);
    case FILE_PATH_TYPE::PERSISTENT:
    case FILE_PATH_TYPE::NEW_CACHING:
      return AssetBundleManager::loadFuncLocal(list, name, record, isManifest, isEnc);
    case FILE_PATH_TYPE::REMOTE:
      return AssetBundleManager::remoteLoadFunc(list, name, record, isManifest, isEnc);
    case FILE_PATH_TYPE::INVALID:
      // No loader is started and the record isn't touched, so this message is the sole trace of
      // the failed load.
      Log::Info("UseOldResVersion: {0} filePathType is 0", name);
  }
}

// Both values are needed before UseOldResVersion: TakeSavedList compares saved versions with
// streamingLocalFilesVer, and the shipped list is reported under that number.
void OldResVersionManager::SetWholepackage(bool value, int32_t localFilesVer) {
  isWholepackage = value;
  streamingLocalFilesVer = localFilesVer;
  Log::Info("UseOldResVersion SetWholepackage：{0}", value);
}
void OldResVersionManager::SetIsOpenOldResVersion(bool value) {
  isOpenOldResVersion = value;
  Log::Info("UseOldResVersion SetIsOpenOldResVersion：{0}", value);
}
void OldResVersionManager::SetIsSaveHashRemoteVirtual(bool value) {
  isSaveHashRemoteVirtual = value;
  Log::Info("UseOldResVersion SetIsSaveHashRemoteVirtual：{0}", value);
}
void OldResVersionManager::SetIsEnableSafetySaveHash(bool value) {
  isEnableSafetySaveHash = value;
  Log::Info("OldResVersionManger isEnableSafetySaveHash：{0}", value);
}

int OldResVersionManager::GetCleanupPriority() {
  return 200;
}

std::string OldResVersionManager::GetCleanupTargetName() {
  return "OldResVersionManager";
}

// Puts the choice and its inputs back, so the setters have to be called again before the next
// UseOldResVersion. isSaveHashRemoteVirtual, isEnableSafetySaveHash and loadFunc aren't among them
// and keep their values.
void OldResVersionManager::CleanupStaticVariables() {
  IS_OLD_RES_VERSION = isWholepackage = isOpenOldResVersion = isUseStreamingAssets = false;
  isLocalUpdateJson = needForceUpdate = false;
  OPEN_CONDITIONS__UPDATE_RES_SIZE = 5242880;
  currentOldResVersion = streamingLocalFilesVer = remoteFilesUrlVer = diffListTotalSize = 0;
  hashStreamingAssets = hashRemoteVirtual = nullptr;
  hashPersistent_backup = hashCaching_backup = hashRemote_backup = nullptr;
  hashRemoteVirtualFileName = "hashRemoteVirtualFile{0}.txt";
  newReslistTmp.Clear();
  // Dropping the callback also releases whatever it has captured.
  openedCallback = nullptr;
  openTag.clear();
  savedList.clear();
}

namespace {
using M = OldResVersionManager;
using enum M::FILE_PATH_TYPE;
const bool kTypes = scenix::RegisterEnum<M::FILE_PATH_TYPE, INVALID, STREAMING_ASSETS, PERSISTENT,
                                         NEW_CACHING, REMOTE>();
// The comma expression gives the constant a value, so that the registration runs during static
// initialization. The object merely carries the cleanup methods; the state they reset is static.
const bool kIsCleanedUp =
    (StaticVariableCleanupManager::RegisterCleanupTarget(std::make_shared<M>()), true);
// A new static that scripts or reflection should reach has to be added here.
// isEnableSafetySaveHash is a property rather than a field because it is read through load and
// written through its setter, which also logs the change.
const auto kOldResVersionManager =
    scenix::Register<M, IStaticCleanup>()
        .Method<&M::UseOldResVersion>()
        .Method<&M::UseOldResVersionByCoroutine>()
        .Method<&M::InitLocalNewestHashRemoteVirtual>()
        .Method<&M::GetHashRemoteVirtualOfStreamingAssets>()
        .Method<&M::OnOldResVersionComplete>()
        .Method<&M::OldResVersionNeedUpdate>()
        .Method<&M::GetOldResVersion>()
        .Method<&M::CheckMaxHashRemoteVirtualVersion>()
        .Method<&M::SetRemoteFilesUrl>()
        .Method<&M::GetResVerByRemoteFileUrl>()
        .Method<&M::GetFilePathType>()
        .Method<&M::SetWholepackage>()
        .Method<&M::SetIsOpenOldResVersion>()
        .Method<&M::SetIsSaveHashRemoteVirtual>()
        .Method<&M::SetIsEnableSafetySaveHash>()
        .Method<&M::CreateHashRemoteVirtualOfCurrentDownLoad>(scenix::Value())
        .Method<&M::CreateHashRemoteFileVirtual>()
        .Method<&M::SaveHashFileTxtBy>()
        .Method<&M::SaveHashJsonFileSafely>()
        .Method<&M::BeginUseNewResList>()
        .Method<&M::AddNewResList>()
        .Method<&M::EndUseNewResList>()
        .Method<&M::DeepCopyDictionary>()
        .Method<&M::DisplayDictionary>()
        .Method<&M::GetNowHashRemote>()
        .Method<&M::GetPathTypeBy>()
        .Method<&M::SaveHashFileTxtByThread>(scenix::Value())
        .Step<&M::SaveHashFileTxtOnThread>()
        .Method<&M::SaveHashFileTxtComplete>()
        .Property<+[] { return M::isEnableSafetySaveHash.load(); }, &M::SetIsEnableSafetySaveHash>(
            "isEnableSafetySaveHash")
        .Field<&M::IS_OLD_RES_VERSION>()
        .Field<&M::OPEN_CONDITIONS__UPDATE_RES_SIZE>()
        .Field<&M::currentOldResVersion>()
        .Field<&M::hashPersistent_backup>()
        .Field<&M::hashCaching_backup>()
        .Field<&M::hashRemote_backup>()
        .Field<&M::hashRemoteVirtualFileName>()
        .Field<&M::seMarkHashRemoteVirFileName>()
        .Field<&M::isWholepackage>()
        .Field<&M::streamingLocalFilesVer>()
        .Field<&M::isOpenOldResVersion>()
        .Field<&M::isSaveHashRemoteVirtual>()
        .Field<&M::isUseStreamingAssets>()
        .Field<&M::hashStreamingAssets>()
        .Field<&M::hashRemoteVirtual>()
        .Field<&M::openedCallback>()
        .Field<&M::openTag>()
        .Field<&M::remoteFilesUrlVer>()
        .Field<&M::isLocalUpdateJson>()
        .Field<&M::diffListTotalSize>()
        .Field<&M::needForceUpdate>()
        .Field<&M::FixAddLuaScriptABName>()
        .Field<&M::OptimalResPreload>()
        .Field<&M::OptimalSaveHashFile>()
        .Field<&M::OptimalNeedForceUpdate>()
        .Field<&M::newReslistTmp>()
        .Field<&M::loadFunc>();

using Param = M::SaveHashFileParam;
const auto kParam = scenix::Register<Param>()
                        .AnyThread()
                        .Field<&Param::currentResVersion>()
                        .Field<&Param::tag>()
                        .Field<&Param::isBgDownNewResVersion>()
                        .Field<&Param::remoteFileUrl>()
                        .Field<&Param::newReslist>()
                        .Field<&Param::CHashCheck>()
                        .Field<&Param::savePath>()
                        .Field<&Param::completeAction>()
                        .Field<&Param::completeForLuaAction>();
}  // namespace

}  // namespace Druv::Base
