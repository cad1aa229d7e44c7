/*
 * Holds the shared state for Play packs: the catalog with the table of packs and the hash lists,
 * and the requests of arrived packs. InithashExpand fills the table from a shipped JSON file, the
 * watching adds requests, and the saver reads both. Both are emptied together when the frame loop
 * resets. Apart from that state, the name rules at the end turn a bundle's path into the name of
 * its pack.
 */
#include "assets/delivery/pad_tables.h"

#include <exception>
#include <utility>

#include "assets/bundles/track_events.h"
#include "core/logging/log_help_base.h"
#include "engine/base/text.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/web_request.h"

namespace com::googlepad {

using assetdelivery::PackTable;
using assetdelivery::ReportSetUp;
using global::LogHelpBase;
using scenix::ToLower;
using Data = GooglePADDownloaderData;
using Events = assetdelivery::DeliveryReportConst;

namespace {

Data::Requests playAssetPackRequestDic;

void ForgetTables() {
  Data::Catalog().Forget();
  playAssetPackRequestDic.clear();
}

// The comma expression registers the step and yields true, which lets a constant run it while
// statics are set up. Without it, requests and lists would outlive a reset.
const bool kTablesEndWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &ForgetTables), true);

}  // namespace

assetdelivery::PackCatalog& Data::Catalog() {
  // Built on the first call, so it doesn't depend on the order in which source files set up their
  // statics.
  static assetdelivery::PackCatalog catalog(
      {.versionsLog = "",
       .versionsSender = "GooglePAD",
       .versionsEvent = "Google_PAD_Pack_MateData",
       .listsLog = "[PADSaveFile] ",
       .listsSender = "GooglePADSaveFileHelper",
       .baseLoadedEvent = "",
       .baseFailedEvent = Events::GooglePadStartSaveFileFileFailed,
       .seasonFailedEvent = "Google_Get_SeasonFiles_Fail"});
  return catalog;
}

std::string Data::GetfilesPadResourcePath() {
  return assetdelivery::ShippedPath("filesPadResource.json");
}

scenix::Routine Data::InithashExpand() {
  const std::string path = GetfilesPadResourcePath();
  const auto request = assetdelivery::RequestShipped(path);
  co_await request;
  const std::string failure = "GooglePAD Download fileUrl list " + path + " failed!";
  if (request->GetError()) co_return ReportSetUp(Events::GooglePadHashExpandFailed, failure);
  try {
    // The table is assigned after the whole text has been parsed, so a parse error leaves the old
    // one in place.
    Catalog().packs = Druv::Base::Analytics::ToObj<PackTable>(request->GetText());
    ReportSetUp(Events::GooglePadHashExpandSuccess);
  } catch (const std::exception& error) {
    LogHelpBase::LogError(failure);
    ReportSetUp(Events::GooglePadHashExpandFailed, failure + "  Error:" + error.what());
  }
}

PackTable Data::GetBaseResDic() {
  return Catalog().GetBaseResDic();
}

PackTable Data::GetSeasonResDic(const std::string& seasonID) {
  return Catalog().GetSeasonResDic(seasonID);
}

scenix::Routine Data::GetSeasonPackVersion(std::string seasonId,
                                           assetdelivery::VersionCallback onComplete) {
  return Catalog().GetSeasonPackVersion(std::move(seasonId), std::move(onComplete));
}

const Data::Requests& Data::PlayAssetPackRequestDic() {
  return playAssetPackRequestDic;
}

void Data::AddPlayAssetPackRequestDic(const std::string& packName,
                                      const scenix::SharedRef<scenix::PackRequest>& request) {
  // emplace leaves an existing entry alone, so a second request for a pack is just logged.
  if (playAssetPackRequestDic.emplace(packName, request).second) return;
  LogHelpBase::LogMessage("GooglePADDownloaderData " + packName + " in AddPlayAssetPackRequestDic");
}

// Backslashes count as slashes and empty parts are dropped. "Art\UI\icon.ab" gives "Art_UI", and
// "base/x.ab" gives "on_demand_base". The sets are searched in lower case, but the result keeps
// the case of the path.
std::string PADAndODRConfig::GetAssetPackNameFromABName(const std::string& abName) {
  std::vector<std::string> parts = scenix::Split(scenix::Replace(abName, "\\", "/"), '/');
  std::erase(parts, "");
  if (parts.empty()) return {};
  std::string name = parts[0];
  if (parts.size() > 1 && useSubDirectoryRoots.contains(ToLower(name))) name += '_' + parts[1];
  // The prefix test sees the joined name: if base were added as a root, "base/ui/x.ab" would give
  // "base_ui" without a prefix.
  return NeedAddOnDemandPrefix.contains(ToLower(name)) ? "on_demand_" + name : name;
}

void PADAndODRConfig::AddSubDirectoryRoot(const std::string& root) {
  useSubDirectoryRoots.insert(ToLower(root));
}

}  // namespace com::googlepad
