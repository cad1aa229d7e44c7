/*
 * Guards the store's downloads with two static flags and passes the work on to the downloaders.
 * The first flag is set when a downloader answers that it is ready; until then a download is
 * logged and dropped, and its callback is not called. A run over the base packs or a season must
 * also claim the second flag, which SetIsDownloading and Reset can give back, while a single pack
 * needs just the first. Reports about the packs leave from here as analytics events.
 */
#include "assets/delivery/asset_delivery_manager.h"

#include "assets/bundles/track_events.h"
#include "assets/delivery/odr_downloader.h"
#include "assets/delivery/pad_downloader.h"
#include "assets/delivery/pad_tables.h"
#include "engine/base/log.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace com::assetdelivery {

using googlepad::GooglePADDownLoaderMgr;
using scenix::Dispatcher;
using scenix::Log;

namespace {
// DownloadSingle and GetSeasonVersion share this text, so an empty season id is logged as a
// missing resourceId too.
constexpr std::string_view kNoResourceId =
    "AssetDeliveryManager: resourceId cannot be null or empty";
}

void AssetDeliveryManager::Initialize(const InitCallback& onComplete, bool forceReinit) {
  // When the downloader is ready, the callback runs inside this call; otherwise it waits for the
  // downloader's answer. A caller has to cope with both.
  if (_isInitialized && !forceReinit) {
    if (onComplete) onComplete(true);
    return;
  }
  // Clears the claim of an earlier run as well, so that BeginRun does not refuse the first run
  // after a forced start.
  Reset();
  InitializeGooglePAD(onComplete);
}

void AssetDeliveryManager::InitializeGooglePAD(const InitCallback& onComplete) {
  Log::Info("AssetDeliveryManager: Initializing GooglePAD...");
  // The callback is captured by value because the answer may come after this function has
  // returned, when a reference would dangle.
  GooglePADDownLoaderMgr::StartInitGooglePADDownLoader([onComplete](bool success) {
    // Set before onComplete is called, so that the callback can start a download at once.
    _isInitialized = success;
    if (success) {
      Log::Info("AssetDeliveryManager: GooglePAD initialized successfully");
      ReportStep(DeliveryReportConst::GoogleInitSuccess);
    } else {
      Log::Error("AssetDeliveryManager: GooglePAD initialization failed");
      ReportSetUp(DeliveryReportConst::GoogleInitFailed, "GooglePAD initialization failed");
    }
    Log::Info("AssetDeliveryManager: onComplete:{0}", bool(onComplete));
    if (onComplete) onComplete(success);
  });
}

void AssetDeliveryManager::InitializeiOSODR(const InitCallback& onComplete) {
  Log::Info("AssetDeliveryManager: Initializing iOS ODR...");
  odr::ODRDownloaderMgr::InitODRDownLoader([onComplete](bool success) {
    // Both stores write the same flag, so a failure here also takes back an earlier success.
    _isInitialized = success;
    if (success) {
      Log::Info("AssetDeliveryManager: iOS ODR initialized successfully");
      ReportStep(DeliveryReportConst::ODRInitSuccess, "iOS ODR initialized successfully");
    } else {
      Log::Error("AssetDeliveryManager: iOS ODR initialization failed");
      ReportStep(DeliveryReportConst::ODRInitFailed, "iOS ODR initialization failed");
    }
    if (onComplete) onComplete(success);
  });
}

void AssetDeliveryManager::Reset() {
  _isInitialized = false;
  _isDownloading = false;
}

bool AssetDeliveryManager::RequireInitialized() {
  if (!_isInitialized)
    Log::Error("AssetDeliveryManager: Not initialized! Please call Initialize() first.");
  return _isInitialized;
}

// True means that the caller now holds the downloading flag and has to start a run. The
// initialisation is checked first, so a call that comes too early leaves the flag alone.
bool AssetDeliveryManager::BeginRun() {
  if (!RequireInitialized()) return false;
  // Reads and sets the flag in one step, so of two callers at the same moment just one sees false
  // and wins. The loser has written true over true, which changes nothing for the run under way.
  if (!_isDownloading.exchange(true)) return true;
  Log::Warning("AssetDeliveryManager: Already downloading, please wait.");
  return false;
}

void AssetDeliveryManager::DownloadAll(const RunCallback& downloadCallback) {
  if (!BeginRun()) return;
  // Written after BeginRun, so that a refused call cannot change the type of the run under way.
  // The season's run keeps the same order for its type and id.
  currentDownloadType = CurrentDownloadType::Base;
  GooglePADDownLoaderMgr::TryDownloadAllPADRes(downloadCallback);
}

void AssetDeliveryManager::TryDownloadSeasonRes(const std::string& seasonId,
                                                const RunCallback& downloadCallback) {
  if (!BeginRun()) return;
  currentDownloadType = CurrentDownloadType::Season;
  curDownloadSeasonId = seasonId;
  GooglePADDownLoaderMgr::TryDownloadSeasonRes(seasonId, downloadCallback);
}

// Doesn't call BeginRun, so a single pack can be asked for while a run is under way, and
// currentDownloadType stays as it was.
void AssetDeliveryManager::DownloadSingle(const std::string& resourceId) {
  if (!RequireInitialized()) return;
  if (resourceId.empty()) return Log::Error(kNoResourceId);
  Dispatcher::StartRoutine(GooglePADDownLoaderMgr::StartRetrieveAssetPack(resourceId));
}

void AssetDeliveryManager::CheckDownloadEndPacksSave() {
  Log::Info("AssetDeliveryManager: Starting CheckDownloadEndPacksSave...");
  GooglePADDownLoaderMgr::CheckDownloadEndPacksSave();
}

void AssetDeliveryManager::GetSeasonVersion(const std::string& seasonId,
                                            const VersionCallback& onComplete) {
  // An empty id is answered with 0 inside this call; any other id is answered by the routine.
  if (!seasonId.empty()) {
    Dispatcher::StartRoutine(
        googlepad::GooglePADDownloaderData::GetSeasonPackVersion(seasonId, onComplete));
    return;
  }
  Log::Error(kNoResourceId);
  if (onComplete) onComplete(0);
}

// After true, BeginRun refuses new runs until this is called with false or Reset clears the flag.
void AssetDeliveryManager::SetIsDownloading(bool isDownloading) {
  _isDownloading = isDownloading;
}

void AssetDeliveryManager::ReportTrackEvent(const std::string& eventName,
                                            const DeliveryReport& report) {
  // The first key begins with a blank in the analytics too.
  Druv::Base::Analytics::TrackEvent(eventName,
                                    scenix::ValueMap{{" asset_pack_name", report.ResourceId},
                                                     {"isInit", report.IsInitSuccess},
                                                     {"downloadState", report.IsSuccess},
                                                     {"time_consuming", report.TimeConsuming},
                                                     {"message", report.Message}});
}

namespace {
// The flags are static and would outlast a frame loop, so its Reset phase clears them. The comma
// expression yields true just to let the registration run as the initialiser of a constant.
const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &AssetDeliveryManager::Reset),
     true);
const auto kHandle = scenix::Register<PADAndODRHandle, scenix::Component>().NoHotfix();
}  // namespace

}  // namespace com::assetdelivery
