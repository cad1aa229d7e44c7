// The downloader's start, and the runs: which packs they want, and how long each may take.

#include "assets/delivery/pad_downloader.h"

#include <algorithm>
#include <exception>

#include "assets/delivery/pad_tables.h"
#include "core/logging/log_help_base.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"

namespace com::googlepad {

using assetdelivery::ReportStep;
using assetdelivery::RunCallback;
using global::LogHelpBase;
using scenix::AssetPacks;
using scenix::Dispatcher;
using scenix::Format;
using scenix::PackSize;
using scenix::Routine;
using Events = assetdelivery::DeliveryReportConst;
using Mgr = GooglePADDownLoaderMgr;
using SizeQueries = std::map<std::string, scenix::SharedRef<PackSize>>;

namespace {

constexpr float kLongestSizeWait = 180;  // seconds of game time
// Total and no-progress limits for packs that CheckDownloadEndPacksSave picks up without asking
// for their size.
constexpr PackTimeouts kResumedTimeouts{600, 600};

// Read when a run works out its limits, so a change doesn't touch limits already computed.
GooglePADTimeoutConfig _timeoutConfig;
// Belongs to the latest run: each TryDownload call overwrites it, and ExecutionDownloadCallback
// answers through it.
RunCallback DownloadCallback;

void Forget() {
  Mgr::IsInit = false;
  _timeoutConfig = {};
  DownloadCallback = {};
}

// The initializer registers Forget during static initialization; the value itself is always true.
const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &Forget), true);

// Callers pass 0 for a size they couldn't learn, so the config's limits for 0 bytes apply then.
PackTimeouts TimeoutsOf(int64_t size) {
  return {_timeoutConfig.CalculateTotalTimeout(size),
          _timeoutConfig.CalculateNoProgressTimeout(size)};
}

// Those up to the first that can't be made.
SizeQueries QuerySizes(const Mgr::Names& packs) {
  SizeQueries queries;
  try {
    for (const std::string& pack : packs) queries.emplace(pack, AssetPacks::GetDownloadSize(pack));
  } catch (const std::exception&) {
    ReportStep(Events::GoogleQueryAllSizeFailed, "PlayAssetDelivery.GetDownloadSize Error!");
  }
  // After a throw the map lacks the remaining packs, yet the queries made so far are kept and
  // awaited.
  return queries;
}

// The map is copied but its entries are shared, so the caller sees the results in its own map.
// With no queries all_of is true and the wait ends at once. Time adds up by frame: at 0.5 s a
// frame, the wait gives up after 360 frames.
Routine WaitForSizes(SizeQueries queries) {
  const auto isDone = [](const auto& entry) { return entry.second->IsDone(); };
  for (float waited = 0; waited < kLongestSizeWait; waited += scenix::Time::Delta()) {
    if (std::ranges::all_of(queries, isDone)) co_return;
    co_await scenix::NextFrame();
  }
  // Reached only when time has run out. Nothing is cancelled; SizeOf counts a query that is still
  // open as 0 bytes.
  LogHelpBase::LogMessage(
      Format("GooglePADDownLoaderMgr GetDownloadSize timeout after {0}s, will use default size for "
             "unfinished queries",
             kLongestSizeWait));
}

// Gives 0 for a query that is missing, unfinished or failed, so that one pack without a size
// doesn't stop the run. The error is looked at only once the query is done.
int64_t SizeOf(const std::string& pack, const PackSize* query) {
  const std::string line = "GooglePADDownLoaderMgr [PAD] " + pack;
  if (query == nullptr || !query->IsDone()) {
    LogHelpBase::LogMessage(line + " size query timeout, using default 0 bytes");
    return 0;
  }
  if (query->error != scenix::kNoPackError) {
    LogHelpBase::LogMessage(line + " size query error: " + query->error +
                            ", using default 0 bytes");
    return 0;
  }
  LogHelpBase::LogMessage(line + Format(" size: {0} bytes", query->bytes));
  return query->bytes;
}

}  // namespace

// Starts the routine even when IsInit is set, because that is what answers the callback.
void Mgr::StartInitGooglePADDownLoader(const assetdelivery::InitCallback& initResult) {
  if (!IsInit)
    LogHelpBase::LogMessage("[GooglePAD] GooglePADDownLoaderMgr StartInitGooglePADDownLoader");
  Dispatcher::StartRoutine(InitGooglePADDownLoader(initResult));
}

// IsInit records that InithashExpand has ended, not what it found, and the answer is true in each
// case. The callback is taken by value to last through the await.
Routine Mgr::InitGooglePADDownLoader(assetdelivery::InitCallback initResult) {
  if (!IsInit) co_await GooglePADDownloaderData::InithashExpand();
  IsInit = true;
  if (initResult) initResult(true);
}

// The Run carries no season id, which makes StartDownRes take the base packs.
void Mgr::TryDownloadAllPADRes(const RunCallback& downloadCallback) {
  DownloadCallback = downloadCallback;
  Dispatcher::StartRoutine(StartDownRes(std::make_shared<Run>(Run{downloadCallback})));
  ReportStep("Google_PAD_Start_Download_All_Res");
}

// The season id in the Run turns StartDownRes to GetSeasonResDic.
void Mgr::TryDownloadSeasonRes(const std::string& seasonId, const RunCallback& downloadCallback) {
  DownloadCallback = downloadCallback;
  Dispatcher::StartRoutine(StartDownRes(std::make_shared<Run>(Run{downloadCallback, seasonId})));
  ReportStep("Google_PAD_Start_Download_Season_Res", "Start Download: " + seasonId);
}

Routine Mgr::StartDownRes(scenix::SharedRef<Run> run) {
  // No line reads this object; it lives until the routine ends, early returns included.
  const Downloading downloading;
  const std::string who = run->seasonId ? "[GooglePAD] GooglePADDownLoaderMgr StartDownSeasonRes "
                                        : "GooglePADDownLoaderMgr ";
  // InitGooglePADDownLoader must have finished before a run is started: otherwise the run ends
  // here with a log line and doesn't call its callback.
  if (!IsInit) co_return LogHelpBase::LogMessage(who + "not init");

  Names packs;
  const assetdelivery::PackTable wanted =
      run->seasonId ? GooglePADDownloaderData::GetSeasonResDic(*run->seasonId)
                    : GooglePADDownloaderData::GetBaseResDic();
  for (const auto& [pack, bundles] : wanted) packs.push_back(pack);
  if (packs.empty()) co_return LogHelpBase::LogMessage(who + "no on-demand packs to download.");

  SizeQueries queries = QuerySizes(packs);
  co_await WaitForSizes(queries);
  Timeouts timeouts;
  // queries[pack] adds a null entry for a pack whose query was never made, and SizeOf turns that
  // into 0, so each pack gets its limits.
  for (const std::string& pack : packs)
    timeouts[pack] = TimeoutsOf(SizeOf(pack, queries[pack].get()));
  ReportStep(Events::GoogleQueryAllSizeSuccess);

  run->_totalPackCount = static_cast<int32_t>(packs.size());
  co_await RetrievePacksAndWait(packs, timeouts, run);
  LogHelpBase::LogMessage(who + "all batches download completed");
}

// Fetches one pack outside a run. Unlike StartDownRes, which goes on with 0 bytes, it stops after
// logging if the size can't be learned.
Routine Mgr::StartRetrieveAssetPack(std::string packName) {
  const auto query = AssetPacks::GetDownloadSize(packName);
  co_await query;
  const bool isKnown = query->error == scenix::kNoPackError;
  const PackTimeouts limits = TimeoutsOf(isKnown ? query->bytes : 0);
  const std::string line = "[GooglePAD] GooglePADDownLoaderMgr [PAD] " + packName;
  LogHelpBase::LogMessage(line + (isKnown ? Format(" size: {0} bytes", query->bytes)
                                          : " size query error: " + query->error));
  LogHelpBase::LogMessage(line + Format(" timeouts => total:{0:F0}s, noProgress:{1:F0}s",
                                        limits.totalSec, limits.noProgressSec));
  if (!isKnown)
    co_return ReportStep(Events::GoogleQuerySingleSizeFailed, "No effective AssetPack found!");

  ReportStep(Events::GoogleQuerySingleSizeSuccess);
  const Names packs(1, packName);
  Timeouts timeouts;
  timeouts[packName] = limits;
  // No Run is passed, as this pack belongs to none.
  co_await RetrievePacksAndWait(packs, timeouts, nullptr);
}

// Takes up packs that are still listed as downloading although they have arrived. If A, B and C
// are listed and only B is downloaded, a run for B alone starts with a total of 1.
void Mgr::CheckDownloadEndPacksSave() {
  Names packs = GetDownloadingPacks();
  std::erase_if(packs, [](const std::string& pack) { return !AssetPacks::IsDownloaded(pack); });
  if (packs.empty()) return;
  Timeouts timeouts;
  for (const std::string& pack : packs) timeouts[pack] = kResumedTimeouts;

  // Only the total is set, so this run has neither a season id nor a callback of its own.
  const auto run =
      std::make_shared<Run>(Run{._totalPackCount = static_cast<int32_t>(packs.size())});
  ReportStep("Google_PAD_Check_Download_End", Format("Check Pad DownloadEnd :{0}", packs.size()));
  LogHelpBase::LogMessage("CheckDownloadEndPacksSave Start TriggerSinglePackSave");
  Dispatcher::StartRoutine(RetrievePacksAndWait(packs, timeouts, run));
}

// Does nothing before the first run and after the Reset step, when no callback is stored.
void Mgr::ExecutionDownloadCallback(bool isSuccess, int32_t version) {
  if (DownloadCallback) DownloadCallback(isSuccess, version);
}

// Passing no config restores Default() instead of keeping the current one.
void Mgr::SetTimeoutConfig(const std::optional<GooglePADTimeoutConfig>& config) {
  _timeoutConfig = config.value_or(GooglePADTimeoutConfig::Default());
}

const GooglePADTimeoutConfig& Mgr::GetTimeoutConfig() {
  return _timeoutConfig;
}

}  // namespace com::googlepad
