/*
 * Chooses the resource version for a player whose server has an update file of its own. The
 * switches are set first; the first call of LocalUpdateInfo then loads the file whose path the
 * preferences hold for the current server. GetCurServerCanUseResVer takes the mark and version
 * from it, and the limits from the preferences, and looks through the saved lists for the best
 * match, deleting outdated ones on the way. The mark it settles on is kept in UseSeMark, from
 * which SeasonManager learns the season. All state is static and lasts until Dispose.
 */
#include "assets/selection/split_server_res_ver_mgr.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <string_view>
#include <utility>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/track_events.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/saved_versions.h"
#include "core/config/season_manager.h"
#include "core/crypto/file_ed.h"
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

// A server's update file names the mark, and it becomes part of file names.
const std::string& Checked(const std::string& mark) {
  // The ranges are written out so that the result doesn't depend on the locale. Marks such as
  // "../s3" or "s.*" make the function throw. What it returns is the argument itself, so it lives
  // no longer than that.
  const auto isPlain = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  if (std::all_of(mark.begin(), mark.end(), isPlain)) return mark;
  throw scenix::Error("\"" + mark + "\" is no season mark: it has more than letters and digits");
}

std::string JoinNumbers(const std::vector<int32_t>& numbers) {
  std::vector<std::string> texts;
  for (const int32_t number : numbers) texts.push_back(scenix::ToText(number));
  return scenix::Join(texts, ",");
}

}  // namespace

// The flag is set before loading, so a load that fails or ends early isn't repeated at each call.
// Only Dispose allows another try.
SplitServerResVerMgr::Map SplitServerResVerMgr::LocalUpdateInfo() {
  if (!_localUpdateInfo && !_isLoaded) {
    _isLoaded = true;
    LoadLocalUpdateJson();
  }
  return _localUpdateInfo;
}

void SplitServerResVerMgr::LoadLocalUpdateJson() {
  // Reset before the first way out, so that each early return leaves the base mark and no server
  // configuration in use.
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
  if (world == 0 || LocalUpdatePath.empty()) {
    Log::Info("sw_split_ser_res_log,{0} is not in the preferences", key);
    return;
  }
  // A reference, so that a corrected path also ends up in LocalUpdatePath, which the tracking
  // event reports.
  std::string& path = LocalUpdatePath;
  try {
    // The data folder may have moved since the path was stored.
    constexpr std::string_view kCache = "/NewCaching/";
    const size_t cache = path.find(kCache);
    // Only a path that no longer exists is moved. "/old/NewCaching/split_server/5.json" keeps
    // "split_server/5.json", which is then looked up in the present cache folder.
    if (!fs::exists(path) && cache != std::string::npos) {
      const std::string old = path;
      const std::string tail = old.substr(cache + kCache.size());
      // The tail comes from the preferences and may contain "..". JoinInside throws if it leads
      // out of the cache, and the catch below then leaves the server without a configuration.
      path = scenix::JoinInside(BundlePaths::GetHttpDownloadingPath(), tail);
      Log::Info("sw_split_ser_res_log, path: {0}， new path: {1}, result: {2}", old, path, tail);
    }
    const auto text = Common::FileEd::ReadAllText(path);
    if (!text) {
      Log::Info("sw_split_ser_res_log, [{0}] is not exist", path);
      return;
    }
    const scenix::Value document = scenix::ParseJson(*text);
    if (document.AsMap() == nullptr) throw scenix::Error("it is no JSON object");
    // Everything that can throw on bad content lies before the assignments below, so the text, the
    // shared copy in BundleAddresses and the flag are only set for a document that was fully
    // converted.
    _localUpdateInfo = scenix::FromValue<Map>(document);
    LocalUpdateJson = text;
    BundleAddresses::serverUpdateJson = text;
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

// Has to be called before the first LocalUpdateInfo. With the switch still closed the load ends at
// once, and opening it later has no effect on that until Dispose.
void SplitServerResVerMgr::SetIsOpenSplitServerRes(bool isOpenSplitServerRes,
                                                   bool isMustAboveStreamVer,
                                                   bool isFindBaseWithoutMarkVer,
                                                   bool isStreamVerBelowRemote) {
  IsOpenSplitServerRes = isOpenSplitServerRes;
  IsMustAboveStreamVer = isMustAboveStreamVer;
  IsFindBaseWithoutMarkVer = isFindBaseWithoutMarkVer;
  IsStreamVerBelowRemote = isStreamVerBelowRemote;
}

// What was loaded stays, and so does UseSeMark, but SeasonManager no longer gets the mark and goes
// by the stored season again.
void SplitServerResVerMgr::CloseSplitServerResSwitchInReviewing() {
  IsOpenSplitServerRes = false;
}

// Also false as long as no update file has been loaded, so the answer can change with the first
// LocalUpdateInfo.
bool SplitServerResVerMgr::IsCanUseBelowStreamVer() {
  return !IsMustAboveStreamVer && IsUseSplitServerConfig;
}

// A null map or one without a mark counts as not belonging to a split server, just like one with
// the base mark.
bool SplitServerResVerMgr::IsSplitServerUpdateJson(const Map& updateDic) {
  const scenix::Value* const mark = updateDic ? updateDic->Find("se_mark") : nullptr;
  return mark != nullptr && scenix::ToText(*mark) != BaseSeMark;
}

// Version 9 gives "hashRemoteVirtualFile9.txt", and with the mark s3
// "hashRemoteVirtualFile_s3_9.txt". Throws for a mark that Checked refuses, so callers need a
// catch.
std::string SplitServerResVerMgr::GetHashRemoteVirtualFilePath(int32_t version,
                                                               const std::string& seMark) {
  const std::string name =
      IsSpecial(seMark) ? scenix::Format(Old::seMarkHashRemoteVirFileName, Checked(seMark), version)
                        : scenix::Format(Old::hashRemoteVirtualFileName, version);
  return scenix::JoinInside(BundlePaths::GetHttpDownloadingPath(), name);
}

std::vector<int32_t> SplitServerResVerMgr::GetHashRemoteVirtualVerList(const std::string& seMark) {
  // The underscore behind the mark matters: without it, a search for s3 could take the digits of a
  // mark such as s31 for a version.
  return SavedVersions::Find(IsSpecial(seMark) ? "hashRemoteVirtualFile_" + Checked(seMark) + "_"
                                               : "hashRemoteVirtualFile");
}

// A saved list can rely on bundles that came with some shipped version. It is good if that
// version's bundles were all copied to the cache, or if that version is the one shipping now. For
// example, version 9 with dependency 3 needs the copy flag of 3, or 3 as the present shipped
// version. Otherwise the list is usually deleted, so this check changes the disk.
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
  // For a list without a mark, a dependency of 0 means that nothing was recorded, and it is kept
  // though not used. A list with a mark is deleted in that case too.
  if (!isOk && (IsSpecial(seMark) || dependency >= 1)) {
    try {
      path = GetHashRemoteVirtualFilePath(version, seMark);
      // Gives false without a throw if there was no file, so the event tells a real deletion from
      // a missing list.
      isDeleted = fs::remove(path);
    } catch (const std::exception& error) {
      isOk = false;
      fault = error.what();
    }
  }
  // Sent for each version checked, good ones included. One search can therefore send several
  // events.
  Analytics::TrackEvent("split_ser_res_ver_check",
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

// The highest version up to `limit` that is complete and that the server takes; -1: none. Each one
// on the way is checked, also below the minimum: what can't be used any more is deleted.
int32_t SplitServerResVerMgr::FindUsable(const std::vector<int32_t>& versions,
                                         const std::string& mark, int32_t minimum, int32_t limit) {
  // Relies on the highest version coming first. With 12, 9 and 7 and a limit of 10, 12 is passed
  // over without a check, so it isn't deleted either, 9 is returned, and 7 is never looked at.
  for (const int32_t version : versions) {
    if (version > limit || !CheckDepStreamVerIsOK(version, mark)) continue;
    if (minimum <= 0 || version >= minimum) return version;
  }
  return -1;
}

// Looks among the lists of the server's mark first, then, if allowed, among those of the base
// mark. Gives -1 if nothing fits or something throws. The two output texts are set at the start,
// so they are valid on each way out.
int32_t SplitServerResVerMgr::GetServerCanUseResVer(int32_t serverId, const std::string& seMark,
                                                    int32_t localUpdateVer, int32_t serverMinVer,
                                                    int32_t serverMaxVer,
                                                    std::string& strHashVirVerList,
                                                    std::string& useSeMark) try {
  strHashVirVerList.clear();
  useSeMark = BaseSeMark;
  if (serverId < 1 || !_localUpdateInfo) return -1;
  const int32_t shipped = Old::streamingLocalFilesVer;
  // A server's maximum only lowers the remote version: 10 with a maximum of 8 gives 8. If no
  // remote version is known, the one from the update file becomes the limit.
  const int32_t cap =
      serverMaxVer > 0 ? std::min(Old::remoteFilesUrlVer, serverMaxVer) : Old::remoteFilesUrlVer;
  const int32_t limit = cap >= 1 ? cap : localUpdateVer;

  const std::vector<int32_t> versions = GetHashRemoteVirtualVerList(seMark);
  strHashVirVerList = JoinNumbers(versions);
  const int32_t found = FindUsable(versions, seMark, serverMinVer, limit);
  // A version older than the shipped one needs permission: a loaded server configuration, and no
  // switch that demands a version above the shipped one.
  const bool isBlocked = found >= 1 && found < shipped && !IsCanUseBelowStreamVer();
  if (found == 0) return 0;
  if (found >= 1 && !isBlocked) {
    useSeMark = seMark;
    // A version with a mark is taken even if a newer one ships, as the shipped resources aren't
    // those of that mark.
    if (IsSpecial(seMark) || found >= shipped) return found;
    // The shipped version normally wins over an older find. With 9 found, 11 shipped and a limit
    // of 10, the result is 11, but 9 if the switch says that the shipped version must not exceed
    // the limit.
    return shipped > limit && IsStreamVerBelowRemote ? found : shipped;
  }
  // If the base mark itself had nothing to offer, a second search is pointless. One whose find was
  // blocked goes on, because the search below has no upper limit and may reach a newer version.
  if ((!isBlocked && !IsSpecial(seMark)) || IsFindBaseWithoutMarkVer) return -1;

  const std::vector<int32_t> base = GetHashRemoteVirtualVerList(BaseSeMark);
  strHashVirVerList += "|" + JoinNumbers(base);
  Log::Info("sw_split_ser_res_log, baseHashRemoteVirVerList:" + JoinNumbers(base));
  // The minimum still holds, but the limit doesn't: with 12, 9 and 7 saved, 12 is found even if
  // the remote version is 10.
  const int32_t fallback = FindUsable(base, BaseSeMark, serverMinVer, INT32_MAX);
  // The shipped version is only a lower bound for a find: 12 with 13 shipped gives 13, but with no
  // find the result stays -1. useSeMark is still the base mark here.
  return fallback < 1 ? fallback : std::max(fallback, shipped);
} catch (const std::exception& error) {
  Log::Error("sw_split_ser_res_log, GetServerCanUseResVer failed，Exception:{0}", error.what());
  return -1;
}

// Uses the update file as already loaded and doesn't load it itself. LocalUpdateInfo must have
// been called before, or the result is -1.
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
  // Done before the search so that the event reports the mark that was really searched for.
  if (mark.empty()) mark = BaseSeMark;

  int32_t result = -1;
  std::string versions;
  try {
    result = GetServerCanUseResVer(serverId, mark, localUpdateVer, serverMinVer, serverMaxVer,
                                   versions, useSeMark);
  } catch (const std::exception& error) {
    Log::Error(
        "sw_split_ser_res_log, GetCurServerCanUseResVer failed, "
        "curServerId:{0}, canUseResVer:{1},error: {2}",
        serverId, -1, error.what());
  }
  Analytics::TrackEvent("split_ser_res_use_ver",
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
  // Set even if no version was found, and then it is the base mark. From here on the season path
  // follows it, and with that the name under which SavedVersions::CanStart looks for the scripts.
  UseSeMark = useSeMark;
  return result;
}

// Afterwards the switches are closed, so they must be set again before the next LocalUpdateInfo.
// The text handed to BundleAddresses and the two update configurations are left as they are.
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
using SplitMgr = SplitServerResVerMgr;
// The chain runs while statics are initialized. A new member has to be added by hand to be
// registered.
const auto kSplitServerResVerMgr = scenix::Register<SplitMgr>()
                                       .Property<&SplitMgr::LocalUpdateInfo>()
                                       .Method<&SplitMgr::LoadLocalUpdateJson>()
                                       .Method<&SplitMgr::SetUpdateConfig>()
                                       .Method<&SplitMgr::SetIsOpenSplitServerRes>()
                                       .Method<&SplitMgr::CloseSplitServerResSwitchInReviewing>()
                                       .Method<&SplitMgr::IsSplitServerUpdateJson>()
                                       .Method<&SplitMgr::IsCanUseBelowStreamVer>()
                                       .Method<&SplitMgr::CheckDepStreamVerIsOK>()
                                       .Method<&SplitMgr::GetHashRemoteVirtualFilePath>()
                                       .Method<&SplitMgr::GetHashRemoteVirtualVerList>()
                                       .Method<&SplitMgr::GetServerCanUseResVer>()
                                       .Method<&SplitMgr::GetCurServerCanUseResVer>()
                                       .Method<&SplitMgr::Dispose>()
                                       .Field<&SplitMgr::UpdateConfig>()
                                       .Field<&SplitMgr::ApkUpdateConfig>()
                                       .Field<&SplitMgr::IsOpenSplitServerRes>()
                                       .Field<&SplitMgr::IsMustAboveStreamVer>()
                                       .Field<&SplitMgr::IsFindBaseWithoutMarkVer>()
                                       .Field<&SplitMgr::IsStreamVerBelowRemote>()
                                       .Field<&SplitMgr::IsUseSplitServerConfig>()
                                       .Field<&SplitMgr::BaseSeMark>()
                                       .Field<&SplitMgr::ServerMinResVer>()
                                       .Field<&SplitMgr::ServerMaxResVer>()
                                       .Field<&SplitMgr::ServerLocalUpdatePath>()
                                       .Field<&SplitMgr::LocalUpdatePath>()
                                       .Field<&SplitMgr::LocalUpdateJson>()
                                       .Field<&SplitMgr::UseSeMark>();

// The season that is played is that of the server's resources.
const bool kTellsSeason = [] {
  // The function looks at the switch and the mark at each call, so it follows later changes of
  // both. No value means that the server has no say in the season.
  SeasonManager::ServerMark = []() -> std::optional<std::string> {
    if (!SplitMgr::IsOpenSplitServerRes) return std::nullopt;
    return SplitMgr::UseSeMark;
  };
  return true;
}();
}  // namespace

}  // namespace Druv::Base
