// The wait for packs that the store is fetching.

#include <algorithm>
#include <cmath>
#include <exception>

#include "assets/delivery/pad_downloader.h"
#include "assets/delivery/pad_tables.h"
#include "core/logging/log_help_base.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"

namespace com::googlepad {

using assetdelivery::AssetDeliveryManager;
using assetdelivery::DeliveryReport;
using global::LogHelpBase;
using scenix::AssetPacks;
using scenix::Format;
using scenix::PackStatus;
using scenix::Time;
using Mgr = GooglePADDownLoaderMgr;

namespace {

const std::string kWho = "[GooglePAD] GooglePADDownLoaderMgr ";
// For packs that have no entry in the time-out map.
constexpr PackTimeouts kUsualTimeouts{600, 120};
// A tenth of a percent; changes up to this size count as standing still.
constexpr float kLeastProgress = 0.001f;
constexpr double kTicksPerSecond = 1e7;

// One pack, from its request until it has settled.
class PackReqState {
 public:
  // The request goes out as the state is built, so building the list asks for the packs without
  // waiting for one another.
  PackReqState(const std::string& pack, const PackTimeouts& timeouts)
      : pack_(pack), req(AssetPacks::Retrieve(pack)), timeouts_(timeouts) {}

  bool HasSettled() const { return req->IsDone(); }
  bool WaitsForPlayer() const {
    const PackStatus status = req->GetStatus();
    return status == PackStatus::WaitingForWifi || status == PackStatus::RequiresUserConfirmation;
  }

  // Once a frame.
  void Look(const scenix::SharedRef<Mgr::Run>& run) {
    SaveIfAvailable(" download completed, triggering save...", run);
    if (savedTriggered) return;  // it can't be late any more
    FollowProgress();
    // The stall is tested first and both kinds share one flag, so a pack is reported late once.
    // With the usual limits, 120 s without movement is reported and the 600 s limit then stays
    // silent.
    if (noProgressTime >= timeouts_.noProgressSec)
      ReportLate("Goolge_PAD_Download_Progress_TimeOut", "Progress_TimeOut", "no-progress",
                 timeouts_.noProgressSec);
    else if (Elapsed() >= timeouts_.totalSec)
      ReportLate("Goolge_PAD_Download_TimeOut", "Timeout", "total", timeouts_.totalSec);
  }

  // Catches a pack that became available after its last Look, or before the loop ever ran. Any
  // other pack has failed and stays in the stored list, since the removal comes with a save.
  void Finish(const scenix::SharedRef<Mgr::Run>& run) {
    SaveIfAvailable(" available but not saved yet, triggering save...", run);
    if (savedTriggered) return;
    Report("Goolge_PAD_Download_Fail", false, scenix::EnumName(req->GetStatus()));
    LogHelpBase::LogMessage(kWho + "[Record] " + pack_ +
                            " download failed, keeping in record for retry");
  }

 private:
  // By the UTC clock, so it also grows while no frames run; noProgressTime adds up frame times
  // instead.
  double Elapsed() const {
    return static_cast<double>(Time::UtcTicks() - startTimeUtc) / kTicksPerSecond;
  }
  void Log(const std::string& text) const {
    LogHelpBase::LogMessage(kWho + "[PAD] " + pack_ + text);
  }
  void Report(const std::string& event, bool isDone, const std::string& message) const {
    AssetDeliveryManager::ReportTrackEvent(
        event, DeliveryReport::FromGoogleReport(pack_, isDone, scenix::ToText(Elapsed()), message));
  }

  void SaveIfAvailable(const std::string& line, const scenix::SharedRef<Mgr::Run>& run) {
    if (savedTriggered || req->GetStatus() != PackStatus::Available) return;
    savedTriggered = true;
    Log(line);
    // Before the save is queued, as TrySavePADRes finds the request in this table and skips the
    // bundles without it.
    Mgr::SetPlayAssetPackRequestDic(pack_, req);
    Report("Goolge_PAD_Download_Success", true, "");
    Mgr::TriggerSinglePackSave(pack_, run);
  }

  // Movement is noted at most once a second; until then it is neither progress nor a stall.
  void FollowProgress() {
    const float progress = req->GetProgress();
    const double now = Time::SinceStartup();
    // Measured against the last noted value, not the last frame, so slow movement adds up: from
    // 0.2, 0.2005 is a stall, but 0.2012 is movement. Noting it resets the stall time.
    if (std::abs(progress - lastProgress) <= kLeastProgress) {
      noProgressTime += Time::UnscaledDelta();
    } else if (now - lastLogTime >= 1) {
      noProgressTime = 0;
      lastProgress = progress;
      lastLogTime = now;
      Log(Format(" progress: {0:P}", progress));
    }
  }

  void ReportLate(const std::string& event, const std::string& message, std::string_view kind,
                  float limit) {
    if (reportedTerminal) return;
    reportedTerminal = true;
    Report(event, false, message);
    Log(Format(" {0} timeout ({1:F0}s)", kind, limit));
  }

  std::string pack_;
  scenix::SharedRef<scenix::PackRequest> req;
  PackTimeouts timeouts_;
  float lastProgress = 0;
  float noProgressTime = 0;
  int64_t startTimeUtc = Time::UtcTicks();
  double lastLogTime = Time::SinceStartup();
  bool reportedTerminal = false;
  bool savedTriggered = false;
};

// None when one of them can't be asked for.
std::vector<PackReqState> Request(const Mgr::Names& packs, const Mgr::Timeouts& timeouts) try {
  std::vector<PackReqState> states;
  for (const std::string& pack : packs) {
    // Recorded before the request, so the name is in the list even if asking fails or the game
    // stops.
    Mgr::RecordPackDownloading(pack);
    states.emplace_back(pack, timeouts.contains(pack) ? timeouts.at(pack) : kUsualTimeouts);
  }
  return states;
} catch (const std::exception& error) {
  LogHelpBase::LogMessage(
      kWho + "[PAD] Error while retrieve packs or not StoreDownload aab: " + error.what());
  assetdelivery::ReportStep(
      assetdelivery::DeliveryReportConst::GooglePadRetrieveAssetPackFailed,
      std::string("PlayAssetDelivery.RetrieveAssetPackAsync Error from Pack ") + error.what());
  // The waiting loop ends at once on an empty list, because all_of holds for no elements, and
  // there is nothing to finish.
  return {};
}

}  // namespace

scenix::Routine Mgr::RetrievePacksAndWait(Names packNames, Timeouts timeoutMap,
                                          scenix::SharedRef<Run> run) {
  const Downloading downloading;
  std::vector<PackReqState> states = Request(packNames, timeoutMap);
  while (!std::ranges::all_of(states, &PackReqState::HasSettled)) {
    for (PackReqState& state : states) {
      if (state.WaitsForPlayer()) {
        // The dialog holds the whole loop. No pack is looked at meanwhile, so stall times stand
        // still while the elapsed time goes on.
        const auto dialog = AssetPacks::ShowCellularConfirmation();
        co_await dialog;
      }
      // A pack is queued for saving as soon as it is seen to be available, while others may still
      // be loading.
      state.Look(run);
    }
    co_await scenix::NextFrame();
  }
  for (PackReqState& state : states) state.Finish(run);
}

void Mgr::SetPlayAssetPackRequestDic(const std::string& packName,
                                     const scenix::SharedRef<scenix::PackRequest>& request) {
  // A later request for the same pack isn't stored, so the saver goes on with the first.
  if (GooglePADDownloaderData::PlayAssetPackRequestDic().contains(packName))
    LogHelpBase::LogMessage(kWho +
                            "GooglePADDownloaderData packName is in playAssetPackRequestDic");
  else
    GooglePADDownloaderData::AddPlayAssetPackRequestDic(packName, request);
}

}  // namespace com::googlepad
