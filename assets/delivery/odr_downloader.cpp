/*
 * Fills one shared pack catalog with the tag table from the package and keeps the start and run
 * state of this store. InitODRDownloaderHandle awaits InitODRTagData and then judges success by
 * whether the table has entries, so errors travel as an empty table, not as exceptions or results.
 * The pack queries forward to the catalog and give empty tables until that load is done.
 * CountSavedTag is called by the saver after a copied queue. A step in the loop's Reset phase
 * clears the catalog and the start state.
 */
#include "assets/delivery/odr_downloader.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "assets/bundles/track_events.h"
#include "core/logging/log_help_base.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/web_request.h"

namespace com::odr {

using assetdelivery::AssetDeliveryManager;
using assetdelivery::PackTable;
using global::LogHelpBase;
using scenix::Routine;
using Data = ODRDownloaderData;
using Events = assetdelivery::DeliveryReportConst;
using Mgr = ODRDownloaderMgr;

namespace {

// A lower-case "s" followed by digits up to the end: "s12" passes, while "S12", "s12a" and
// "base_s1" don't. The size test keeps out a bare "s", for which the search from index 1 finds
// nothing and would count as a match. NamesASeason is looser and accepts the pair anywhere in a
// name.
bool IsSeasonTag(const std::string& tag) {
  return tag.size() > 1 && tag[0] == 's' && tag.find_first_not_of("0123456789", 1) == tag.npos;
}

// With isStartDownloader false again, the next TryDownload call may store its callback; with
// IsInit false, the next InitODRDownloaderHandle reads the table anew.
void Forget() {
  Data::Catalog().Forget();
  Mgr::IsInit = Mgr::isStartDownloader = false;
  Mgr::InitResult = {};
  Mgr::DownloadCallback = {};
  Mgr::SetCompletedTagCount(0);
}

// The constant exists for its initializer, which registers Forget during static initialization;
// the comma expression drops the result of AddStep.
const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &Forget), true);

}  // namespace

// A function-local static is built at the first call, so code that runs during static
// initialization can use it too. Each caller gets the same object.
assetdelivery::PackCatalog& Data::Catalog() {
  static assetdelivery::PackCatalog catalog({.versionsLog = "[ODR] ",
                                             .versionsSender = "ODR",
                                             .versionsEvent = "ODR_Pack_MateData",
                                             .listsLog = "[ODR] ",
                                             .listsSender = "ODRSaveFileHelper",
                                             .baseLoadedEvent = "ODR_Load_Base_Hash_Check_Success",
                                             .baseFailedEvent = "ODR_Load_Base_Hash_Check_Failed",
                                             .seasonFailedEvent = "ODR_Get_SeasonFiles_Fail"});
  return catalog;
}

std::string Data::GetFilesODRJsonPath() {
  return assetdelivery::ShippedPath("fileODRResource.json");
}

std::string Data::GetRenameMap() {
  return assetdelivery::ShippedPath("odr_rename_map.json");
}

// Puts in the slash itself, whereas ShippedPath appends the bare name.
std::string Data::GetFilePath(const std::string& fileName) {
  return scenix::Device::StreamingAssetsPath() + '/' + fileName;
}

// On a failed request or unreadable text the table stays empty, as it was cleared first;
// InitODRDownloaderHandle relies on that.
Routine Data::InitODRTagData() {
  Catalog().packs.Clear();
  LogHelpBase::LogMessage("[ODR] ODRDownloaderData InitODRTagData start");
  const auto request = assetdelivery::RequestShipped(GetFilesODRJsonUrl());
  co_await request;
  if (const auto error = request->GetError()) {
    const std::string failure =
        "Load FilesODRJson failed: " + *error + " path=" + request->GetUrl();
    LogHelpBase::LogError("[ODR] " + failure);
    co_return assetdelivery::ReportSetUp(Events::ODRTagDataFailed, "ODRDownloaderData " + failure);
  }
  const std::string line = "[ODR] DeserializeObject odrTagResDic ";
  // The table is assigned only after ToObj has returned, so a throw can't leave it half filled.
  try {
    LogHelpBase::LogMessage(line + "Start");
    Catalog().packs = Druv::Base::Analytics::ToObj<PackTable>(request->GetText());
    assetdelivery::ReportSetUp(Events::ODRTagDataSuccess, "ODRDownloaderData ODRTagDataSuccess");
    LogHelpBase::LogMessage(line + "end");
  } catch (const std::exception& error) {
    LogHelpBase::LogMessage(line + "Error: " + error.what());
  }
}

PackTable Data::GetBaseResDic() {
  return Catalog().GetBaseResDic();
}

PackTable Data::GetSeasonResDic(const std::string& seasonID) {
  return Catalog().GetSeasonResDic(seasonID);
}

Routine Data::GetSeasonPackVersion(std::string seasonId,
                                   assetdelivery::VersionCallback onComplete) {
  return Catalog().GetSeasonPackVersion(std::move(seasonId), std::move(onComplete));
}

// Clearing IsInit makes the next InitODRDownloaderHandle load the table again, even after an
// earlier success.
void Mgr::InitODRDownLoader(const assetdelivery::InitCallback& initResult) {
  InitResult = initResult;
  IsInit = false;
  if (initResult) initResult(false);
}

// The callback is taken by value because the routine may outlive the caller's argument. After a
// success later calls answer true without a request; after a failure the next call tries again.
Routine Mgr::InitODRDownloaderHandle(assetdelivery::InitCallback initResult) {
  if (!IsInit) {
    co_await Data::InitODRTagData();
    IsInit = !Data::ODRTagResDic().Empty();
  }
  if (initResult) initResult(IsInit);
}

// exchange returns the old flag: the first call sees false and stores its callback, later ones see
// true and theirs are dropped until Forget.
void Mgr::TryDownloadAllODRRes(const assetdelivery::RunCallback& downloadCallback) {
  if (!std::exchange(isStartDownloader, true)) DownloadCallback = downloadCallback;
}

// The season id plays no part, and the flag is shared with TryDownloadAllODRRes, so whichever of
// the two is called first keeps its callback.
void Mgr::TryDownloadSeasonRes(const std::string&,
                               const assetdelivery::RunCallback& downloadCallback) {
  TryDownloadAllODRRes(downloadCallback);
}

void Mgr::ExecutionDownloadCallback(bool isSuccess, int32_t version) {
  if (DownloadCallback) DownloadCallback(isSuccess, version);
}

void Mgr::CountSavedTag() {
  if (++_completedTagCount > _totalTagCount) return;
  _completedTagCount = 0;
  const auto tell = [](int32_t version) { ExecutionDownloadCallback(true, version); };
  // With a season tag such as "s12" in the list, the version of curDownloadSeasonId is asked for
  // and tell is handed on as the callback; otherwise the version is 0.
  if (std::ranges::any_of(downloadedTags, &IsSeasonTag))
    AssetDeliveryManager::GetSeasonVersion(AssetDeliveryManager::curDownloadSeasonId, tell);
  else
    tell(0);
}

}  // namespace com::odr
