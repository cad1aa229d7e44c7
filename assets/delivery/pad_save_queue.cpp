// Packs that have arrived are saved one after the other. A stored list remembers those that aren't
// yet, for the next start of the game.

#include <algorithm>
#include <deque>
#include <exception>
#include <utility>

#include "assets/bundles/track_events.h"
#include "assets/delivery/pad_downloader.h"
#include "assets/delivery/pad_saver.h"
#include "core/logging/log_help_base.h"
#include "engine/base/guard.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"

namespace com::googlepad {

using global::LogHelpBase;
using scenix::Format;
using scenix::Preferences;
using Mgr = GooglePADDownLoaderMgr;

namespace {

const std::string kSaver = "[GooglePAD] GooglePADDownLoaderMgr ";

// The run, which may be null, travels with the pack: the queue mixes packs of overlapping runs,
// and each save must be counted for its own.
struct PendingPack {
  std::string name;
  scenix::SharedRef<Mgr::Run> run;
};

std::deque<PendingPack> _pendingSavePacks;
bool _isSaving = false;

// A restart ends the routine midway. What waited then is still in the stored list.
struct Saving {
  Saving() { _isSaving = true; }
  // After a normal end the queue is empty already, and the clearing does nothing. If the flag
  // stayed set after a restart, TriggerSinglePackSave would not start a routine again.
  ~Saving() {
    _isSaving = false;
    _pendingSavePacks.clear();
  }
};

// A pack counts once its save routine has ended, also when bundles in it failed. The run is
// complete on the exact match: of 3 packs, the third save makes the count 3 and tells the caller.
// A pack that fails to arrive isn't queued, so it isn't counted.
void CountSaved(const std::string& pack, Mgr::Run& run) {
  const int32_t total = run._totalPackCount;
  LogHelpBase::LogMessage(Format("GooglePADDownLoaderMgr [Progress] Pack saved: {0} ({1}/{2})",
                                 pack, ++run._completedPackCount, total));
  if (run._completedPackCount != total) return;

  LogHelpBase::LogMessage(Format(
      "GooglePADDownLoaderMgr [Complete] All packs downloaded and saved! Total: {0}", total));
  assetdelivery::ReportStep("Google_PAD_All_Complete", Format("All {0} packs completed", total));
  // The callback is copied into the lambda, which therefore doesn't need the run when the version
  // is told.
  const assetdelivery::VersionCallback tell = [callback = run.callback](int32_t version) {
    if (callback) scenix::Guard([&] { callback(true, version); });
  };
  if (run.seasonId)
    assetdelivery::AssetDeliveryManager::GetSeasonVersion(*run.seasonId, tell);
  else
    tell(0);
}

}  // namespace

void Mgr::TriggerSinglePackSave(const std::string& packName, const scenix::SharedRef<Run>& run) {
  _pendingSavePacks.push_back({packName, run});
  LogHelpBase::LogMessage(kSaver + Format("[PAD] {0} added to save queue. Queue size: {1}",
                                          packName, _pendingSavePacks.size()));
  // A running routine tests the queue again after each save, so it takes this pack too.
  if (!_isSaving) scenix::Dispatcher::StartRoutine(ProcessSaveQueue());
}

scenix::Routine Mgr::ProcessSaveQueue() {
  if (_isSaving)
    co_return LogHelpBase::LogMessage(kSaver + "Save process already running, skipping...");
  const Saving saving;
  while (!_pendingSavePacks.empty()) {
    // Taken out before the wait: packs can be queued while the save runs, and the entry must
    // outlive its place in the queue.
    const PendingPack pack = std::move(_pendingSavePacks.front());
    _pendingSavePacks.pop_front();
    co_await GooglePADSaveFileHelper::TrySavePADRes(pack.name);
    if (pack.run) CountSaved(pack.name, *pack.run);
  }
  LogHelpBase::LogMessage("GooglePADDownLoaderMgr Save process finished.");
}

// No stored text reads as an empty list, and so does text that can't be parsed, after an error in
// the log.
Mgr::Names Mgr::GetDownloadingPacks() {
  try {
    return Druv::Base::Analytics::ToObj<Names>(Preferences::GetText(DOWNLOADING_PACKS_KEY, "[]"));
  } catch (const std::exception& error) {
    LogHelpBase::LogError(kSaver + "Failed to parse downloading packs: " + error.what());
    return {};
  }
}

void Mgr::SaveDownloadingPacks(const Names& packs) {
  try {
    Preferences::SetText(DOWNLOADING_PACKS_KEY, scenix::WriteJson(scenix::ToValue(packs)));
    Preferences::Save();
    LogHelpBase::LogMessage(kSaver + Format("[Record] Saved downloading packs: {0}", packs.size()));
  } catch (const std::exception& error) {
    LogHelpBase::LogError(kSaver + "Failed to save downloading packs: " + error.what());
  }
}

void Mgr::RecordPackDownloading(const std::string& packName) {
  Names packs = GetDownloadingPacks();
  // A name is kept once, so a pack that is asked for again on a later start adds nothing.
  if (std::ranges::count(packs, packName) > 0) return;
  packs.push_back(packName);
  SaveDownloadingPacks(packs);
  LogHelpBase::LogMessage(kSaver + "[Record] Pack downloading: " + packName);
}

void Mgr::RemovePackDownloadingRecord(const std::string& packName) {
  Names packs = GetDownloadingPacks();
  // std::erase gives the number of names removed; at 0 nothing is written.
  if (std::erase(packs, packName) == 0) return;
  SaveDownloadingPacks(packs);
  LogHelpBase::LogMessage(kSaver + "[Record] Pack completed, removed: " + packName);
}

}  // namespace com::googlepad
