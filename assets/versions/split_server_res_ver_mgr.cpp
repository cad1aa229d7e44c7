/*
 * Chooses which saved resource version may run for the current game server. LocalUpdateInfo reads
 * the server's update file once, from the path kept in the preferences. GetCurServerCanUseResVer
 * takes the address and mark from it, adds the server's limits and hands them to
 * GetServerCanUseResVer, which walks the saved lists through CheckDepStreamVerIsOK. The state is
 * static and shared, so order counts: SetIsOpenSplitServerRes, then LocalUpdateInfo, then the
 * choice, with Dispose to start over.
 */
#include "assets/versions/split_server_res_ver_mgr.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <string_view>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/versions/old_res_version_manager.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Preferences;
using Old = OldResVersionManager;
namespace fs = std::filesystem;

namespace {

// For logs and events only: 12, 9 and 7 become "12,9,7".
std::string JoinNumbers(const std::vector<int32_t>& numbers) {
  std::vector<std::string> texts;
  for (const int32_t number : numbers) texts.push_back(scenix::ToText(number));
  return scenix::Join(texts, ",");
}

}  // namespace

// Null when the feature is off or the file couldn't be used. The loaded mark is set before
// loading, so a failed load isn't tried again until Dispose.
SplitServerResVerMgr::Map SplitServerResVerMgr::LocalUpdateInfo() {
  if (!_localUpdateInfo && !_isLoaded) {
    _isLoaded = true;
    LoadLocalUpdateJson();
  }
  return _localUpdateInfo;
}

// The two resets come first, so that each early return leaves the server's configuration unused
// and the base mark in place. The conditions run from the switch, through the launch preference,
// to the stored path, and each one that stops the load logs why.
void SplitServerResVerMgr::LoadLocalUpdateJson() {
  IsUseSplitServerConfig = false;
  UseSeMark = BaseSeMark;
  if (!IsOpenSplitServerRes) {
    Log::Info("sw_split_ser_res_log, IsOpenSplitServerRes is false");
    return;
  }
  const int32_t launch = Preferences::GetInt("is_open_split_ser_launch");
  _isOpenSplitSerLaunch = launch == 1;
  if (!_isOpenSplitSerLaunch) {
    Log::Info("sw_split_ser_res_log, isOpenSplitSerLaunch: {0}", launch);
    return;
  }
  const int32_t world = Preferences::GetInt("worldid");
  const std::string key = ServerLocalUpdatePath + scenix::ToText(world);
  LocalUpdatePath = Preferences::GetText(key);
  // World 0 counts as no server chosen, even if a path is stored under its key.
  if (world == 0 || LocalUpdatePath.empty()) {
    Log::Info("sw_split_ser_res_log,{0} is not in the preferences", key);
    return;
  }
  std::string path = LocalUpdatePath;
  try {
    // The data folder may have moved since the path was stored.
    constexpr std::string_view kCache = "/NewCaching/";
    // A stored "/old/NewCaching/a/server.json" that no longer exists gives the tail
    // "a/server.json", which is joined to today's download folder. A path without the cache folder
    // in it is tried as it stands.
    const size_t cache = path.find(kCache);
    if (!fs::exists(path) && cache != std::string::npos) {
      const std::string tail = path.substr(cache + kCache.size());
      path = scenix::JoinInside(AssetBundleManager::GetHttpDownloadingPath(), tail);
      Log::Info("sw_split_ser_res_log, path: {0}， new path: {1}, result: {2}", LocalUpdatePath,
                path, tail);
    }
    const auto text = scenix::TryReadText(path);
    if (!text) {
      Log::Info("sw_split_ser_res_log, [{0}] is not exist", path);
      return;
    }
    // Parsing and converting come before anything is published. If either throws, the shared texts
    // keep their values and IsUseSplitServerConfig stays false.
    const scenix::Value document = scenix::ParseJson(*text);
    _localUpdateInfo = scenix::FromValue<Map>(document);
    LocalUpdateJson = text;
    AssetBundleManager::serverUpdateJson = text;
    IsUseSplitServerConfig = true;
    Log::Info("sw_split_ser_res_log, local [{0}] json: {1}", path, *text);
  } catch (const std::exception& error) {
    Log::Error("sw_split_ser_res_log, local [{0}] failed! error:{1}", path, error.what());
  }
}

void SplitServerResVerMgr::SetUpdateConfig(const Map& updateConfig, const Map& apkUpdateConfig) {
  UpdateConfig = updateConfig;
  ApkUpdateConfig = apkUpdateConfig;
}

// Call it before the first LocalUpdateInfo: a load with the switch off counts as done, and turning
// the switch on later doesn't repeat it.
void SplitServerResVerMgr::SetIsOpenSplitServerRes(bool isOpenSplitServerRes,
                                                   bool isMustAboveStreamVer,
                                                   bool isFindBaseWithoutMarkVer,
                                                   bool isStreamVerBelowRemote) {
  IsOpenSplitServerRes = isOpenSplitServerRes;
  IsMustAboveStreamVer = isMustAboveStreamVer;
  IsFindBaseWithoutMarkVer = isFindBaseWithoutMarkVer;
  IsStreamVerBelowRemote = isStreamVerBelowRemote;
}

// True only for a file that carries a mark other than the base one. A null map or a missing mark
// means an ordinary update file.
bool SplitServerResVerMgr::IsSplitServerUpdateJson(const Map& updateDic) {
  const scenix::Value* const mark = updateDic ? updateDic->Find("se_mark") : nullptr;
  return mark != nullptr && scenix::ToText(*mark) != BaseSeMark;
}

// The name must fit the prefix that GetHashRemoteVirtualVerList searches for. If one changes
// without the other, lists are found that can't be deleted, or saved and not found.
std::string SplitServerResVerMgr::GetHashRemoteVirtualFilePath(int32_t version,
                                                               const std::string& seMark) {
  const std::string name = IsSpecial(seMark)
                               ? scenix::Format(Old::seMarkHashRemoteVirFileName, seMark, version)
                               : scenix::Format(Old::hashRemoteVirtualFileName, version);
  return scenix::JoinInside(AssetBundleManager::GetHttpDownloadingPath(), name);
}

// A special mark has its own prefix, so mark "s2" looks for names that begin with
// hashRemoteVirtualFile_s2_.
std::vector<int32_t> SplitServerResVerMgr::GetHashRemoteVirtualVerList(const std::string& seMark) {
  return Old::FindSavedVersions(IsSpecial(seMark) ? "hashRemoteVirtualFile_" + seMark + "_"
                                                  : "hashRemoteVirtualFile");
}

// A saved list builds on the bundles of one shipped version, its dependency. Those bundles are
// there if they were copied to the cache completely or if that version is the one that ships now.
// With dependency 3 and 8 shipping, the copy flag of 3 decides; with dependency 8 no copy is
// needed. This is more than a query: a list that fails can be deleted.
bool SplitServerResVerMgr::CheckDepStreamVerIsOK(int32_t version, const std::string& seMark) {
  const int32_t dependency =
      Preferences::GetInt("dep_stream_ver_of_ver_" + scenix::ToText(version));
  const int32_t copied = Preferences::GetInt("p_copy_all_streamingasset_to_caching_complete" +
                                             scenix::ToText(dependency));
  const bool isShipped = dependency == Old::streamingLocalFilesVer;
  bool isOk = dependency >= 1 && (copied == 1 || isShipped);
  std::string path;
  std::string fault;
  bool isDeleted = false;
  // A base list without a recorded dependency fails the check but keeps its file. A list with a
  // special mark is deleted in either case.
  if (!isOk && (IsSpecial(seMark) || dependency >= 1)) {
    try {
      path = GetHashRemoteVirtualFilePath(version, seMark);
      // Gives false when there was no such file and throws when the file can't be removed. The
      // catch turns that into a text for the event, so one stubborn file doesn't end the search.
      isDeleted = fs::remove(path);
    } catch (const std::exception& error) {
      isOk = false;
      fault = error.what();
    }
  }
  // Sent for each check, passed or not. The path stays empty unless a deletion was tried.
  AssetBundleManager::TrackEvent("split_ser_res_ver_check",
                                 {{"seMark", seMark},
                                  {"depStreamVerIsOK", isOk},
                                  {"version", version},
                                  {"remoteVer", Old::remoteFilesUrlVer},
                                  {"streamingVer", Old::streamingLocalFilesVer},
                                  {"depStreamVer", dependency},
                                  {"isCopyFinish", copied},
                                  {"IsMustAboveStreamVer", IsMustAboveStreamVer},
                                  {"IsUseSplitServerConfig", IsUseSplitServerConfig},
                                  {"isOpenSplitSerLaunch", _isOpenSplitSerLaunch},
                                  {"hashVirFilePath", path},
                                  {"isDeleteHashVir", isDeleted},
                                  {"errorMsg", fault}});
  return isOk;
}

// Gives the version to run, or -1 if there is none. It first searches the lists of the given mark
// up to the limit, then, in some cases, the base lists without a limit. `useSeMark` tells which
// lists the answer came from, and `strHashVirVerList` collects what was found for the event.
int32_t SplitServerResVerMgr::GetServerCanUseResVer(int32_t serverId, const std::string& seMark,
                                                    int32_t localUpdateVer, int32_t serverMinVer,
                                                    int32_t serverMaxVer,
                                                    std::string& strHashVirVerList,
                                                    std::string& useSeMark) {
  strHashVirVerList.clear();
  useSeMark = BaseSeMark;
  if (serverId < 1 || !_localUpdateInfo) return -1;
  const int32_t shipped = Old::streamingLocalFilesVer;
  // A server maximum can only lower the remote version: remote 10 with maximum 9 gives 9, and with
  // maximum 12 it stays 10.
  const int32_t cap =
      serverMaxVer > 0 ? std::min(Old::remoteFilesUrlVer, serverMaxVer) : Old::remoteFilesUrlVer;
  // Without a known remote version, the one in the local update file's address is the limit.
  const int32_t limit = cap >= 1 ? cap : localUpdateVer;
  // Every list is checked, also those below the minimum: what can't be used any more is deleted.
  const auto isUsable = [serverMinVer](int32_t version, const std::string& mark) {
    const bool isOk = CheckDepStreamVerIsOK(version, mark);
    return isOk && (serverMinVer <= 0 || version >= serverMinVer);
  };

  const std::vector<int32_t> versions = GetHashRemoteVirtualVerList(seMark);
  strHashVirVerList = JoinNumbers(versions);
  // The limit is tested first, so a list above it is neither checked nor deleted. The search stops
  // at the first usable version, which is the highest only if the list runs downwards: with 12, 9,
  // 7 and limit 10, it skips 12, takes 9 and doesn't reach 7.
  const auto found = std::find_if(versions.begin(), versions.end(), [&](int32_t version) {
    return version <= limit && isUsable(version, seMark);
  });
  const int32_t candidate = found == versions.end() ? -1 : *found;
  // Blocked means that a usable list was found, but it is older than what ships and such lists
  // aren't allowed now.
  const bool isBlocked = candidate >= 1 && candidate < shipped && !IsCanUseBelowStreamVer();
  if (candidate == 0) return 0;
  if (candidate >= 1 && !isBlocked) {
    useSeMark = seMark;
    // Only a base list older than what ships gets past this line.
    if (IsSpecial(seMark) || candidate >= shipped) return candidate;
    // Normally what ships replaces the older list: 7 found, 8 shipped and limit 10 give 8. If what
    // ships is itself above the limit, say 11, and IsStreamVerBelowRemote is on, the older list is
    // kept.
    return shipped > limit && IsStreamVerBelowRemote ? candidate : shipped;
  }
  // The base lists are tried after a blocked candidate, or when a special mark has no usable list.
  // A base mark that found nothing would only search the same lists again.
  if ((!isBlocked && !IsSpecial(seMark)) || IsFindBaseWithoutMarkVer) return -1;

  const std::vector<int32_t> base = GetHashRemoteVirtualVerList(BaseSeMark);
  // The bar parts the two searches in the event, as in "9,7|12,9,7".
  strHashVirVerList += "|" + JoinNumbers(base);
  Log::Info("sw_split_ser_res_log, baseHashRemoteVirVerList:" + JoinNumbers(base));
  // No upper limit here, so 12 can be chosen though the remote version is 10. The dependency check
  // and the server's minimum still hold.
  const auto fallback = std::find_if(
      base.begin(), base.end(), [&](int32_t version) { return isUsable(version, BaseSeMark); });
  if (fallback == base.end()) return -1;
  // The result is never below what ships: 7 found and 8 shipped give 8, while 12 found and 11
  // shipped give 12.
  return *fallback < 1 ? *fallback : std::max(*fallback, shipped);
}

// Works on the update file as already loaded and doesn't load it, so LocalUpdateInfo must have
// run; otherwise the result is -1. The outcome is reported as an event and the mark is published
// for other readers.
int32_t SplitServerResVerMgr::GetCurServerCanUseResVer(std::string& useSeMark) {
  useSeMark.clear();
  const int32_t serverId = Preferences::GetInt("worldid");
  const std::string id = scenix::ToText(serverId);
  const int32_t serverMinVer = Preferences::GetInt(ServerMinResVer + id);
  const int32_t serverMaxVer = Preferences::GetInt(ServerMaxResVer + id);
  const auto textOf = [](std::string_view key) {
    const scenix::Value* const value = _localUpdateInfo ? _localUpdateInfo->Find(key) : nullptr;
    return value == nullptr ? std::string() : scenix::ToText(*value);
  };
  const int32_t localUpdateVer = Old::GetResVerByRemoteFileUrl(textOf("files_url"));
  std::string mark = textOf("se_mark");
  // A file without a mark, or with an empty one, uses the base lists.
  if (mark.empty()) mark = BaseSeMark;

  int32_t result = -1;
  std::string versions;
  // A failure leaves the result at -1, and the event below is still sent.
  try {
    result = GetServerCanUseResVer(serverId, mark, localUpdateVer, serverMinVer, serverMaxVer,
                                   versions, useSeMark);
  } catch (const std::exception& error) {
    Log::Error(
        "sw_split_ser_res_log, GetCurServerCanUseResVer failed, "
        "curServerId:{0}, canUseResVer:{1},error: {2}",
        serverId, -1, error.what());
  }
  AssetBundleManager::TrackEvent("split_ser_res_use_ver",
                                 {{"curServerId", serverId},
                                  {"serverMinVer", serverMinVer},
                                  {"serverMaxVer", serverMaxVer},
                                  {"seMark", mark},
                                  {"useSeMark", useSeMark},
                                  {"canUseResVer", result},
                                  {"curUseVer", result},
                                  {"localUpdateVer", localUpdateVer},
                                  {"localUpdateInfoIsNull", _localUpdateInfo == nullptr},
                                  {"localUpdatePath", LocalUpdatePath},
                                  {"remoteVer", Old::remoteFilesUrlVer},
                                  {"streamingVer", Old::streamingLocalFilesVer},
                                  {"hashRemoteVirVerList", versions},
                                  {"isOpenSplitSerLaunch", _isOpenSplitSerLaunch},
                                  {"isCanUseBelowStreamVer", IsCanUseBelowStreamVer()},
                                  {"isStreamVerBelowRemote", IsStreamVerBelowRemote}});
  UseSeMark = useSeMark;
  return result;
}

// Makes the next LocalUpdateInfo read the file again. The switches go off too, so
// SetIsOpenSplitServerRes has to come before that call, or the load ends at once.
void SplitServerResVerMgr::Dispose() {
  _isLoaded = false;
  _localUpdateInfo = nullptr;
  SetIsOpenSplitServerRes(false, false, false, false);
  IsUseSplitServerConfig = false;
  LocalUpdatePath.clear();
  LocalUpdateJson = std::nullopt;
  UseSeMark.clear();
}

namespace {
using M = SplitServerResVerMgr;
// Runs during static initialisation. The three narrower switches and the two stored update
// configurations aren't registered, so a new member needs its own line here.
const auto kManager = scenix::Register<M>()
                          .Property<&M::LocalUpdateInfo>()
                          .Method<&M::LoadLocalUpdateJson>()
                          .Method<&M::SetUpdateConfig>()
                          .Method<&M::SetIsOpenSplitServerRes>()
                          .Method<&M::CloseSplitServerResSwitchInReviewing>()
                          .Method<&M::IsSplitServerUpdateJson>()
                          .Method<&M::IsCanUseBelowStreamVer>()
                          .Method<&M::CheckDepStreamVerIsOK>()
                          .Method<&M::GetHashRemoteVirtualFilePath>()
                          .Method<&M::GetHashRemoteVirtualVerList>()
                          .Method<&M::GetServerCanUseResVer>()
                          .Method<&M::GetCurServerCanUseResVer>()
                          .Method<&M::Dispose>()
                          .Field<&M::IsOpenSplitServerRes>()
                          .Field<&M::IsUseSplitServerConfig>()
                          .Field<&M::BaseSeMark>()
                          .Field<&M::LocalUpdatePath>()
                          .Field<&M::UseSeMark>();
}  // namespace

}  // namespace Druv::Base
