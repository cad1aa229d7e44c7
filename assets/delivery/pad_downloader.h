#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "assets/delivery/asset_delivery_manager.h"
#include "assets/delivery/pad_timeouts.h"
#include "engine/device/asset_packs.h"

namespace com::googlepad {

// Gets packs from the Play store, watches them until each has arrived or failed, and has them saved
// one after the other. Lateness is only reported; nothing is given up. Its routines belong to the
// dispatcher. Main thread.
class GooglePADDownLoaderMgr {
 public:
  using Names = std::vector<std::string>;
  using Timeouts = std::map<std::string, PackTimeouts>;

  // Packs that were asked for together. Runs may overlap; each counts only its own.
  struct Run {
    assetdelivery::RunCallback callback = {};
    std::optional<std::string> seasonId = {};
    int32_t _totalPackCount = 0;
    int32_t _completedPackCount = 0;
  };

  static constexpr char DOWNLOADING_PACKS_KEY[] = "GooglePAD_Downloading_Packs";

  // It counts as done also when the table of packs couldn't be read.
  static void StartInitGooglePADDownLoader(const assetdelivery::InitCallback& initResult);
  static scenix::Routine InitGooglePADDownLoader(assetdelivery::InitCallback initResult);
  static inline bool IsInit = false;

  static void TryDownloadAllPADRes(const assetdelivery::RunCallback& downloadCallback);
  static void TryDownloadSeasonRes(const std::string& seasonId,
                                   const assetdelivery::RunCallback& downloadCallback);
  static scenix::Routine StartRetrieveAssetPack(std::string packName);
  static void CheckDownloadEndPacksSave();
  // Calls the callback of the latest base or season run.
  static void ExecutionDownloadCallback(bool isSuccess, int32_t version);

  // None stands for the default.
  static void SetTimeoutConfig(const std::optional<GooglePADTimeoutConfig>& config);
  static const GooglePADTimeoutConfig& GetTimeoutConfig();

  // Watching (pad_watching.cpp). `run` may be null.
  static scenix::Routine RetrievePacksAndWait(Names packNames, Timeouts timeoutMap,
                                              scenix::SharedRef<Run> run);
  static void SetPlayAssetPackRequestDic(const std::string& packName,
                                         const scenix::SharedRef<scenix::PackRequest>& request);

  // Saving, and the stored list of packs that were asked for and aren't saved yet
  // (pad_save_queue.cpp).
  static void TriggerSinglePackSave(const std::string& packName, const scenix::SharedRef<Run>& run);
  static scenix::Routine ProcessSaveQueue();
  static Names GetDownloadingPacks();
  static void SaveDownloadingPacks(const Names& packs);
  static void RecordPackDownloading(const std::string& packName);
  static void RemovePackDownloadingRecord(const std::string& packName);

 private:
  // However a routine that holds one ends, also by a restart, the next run isn't refused.
  struct Downloading {
    Downloading() { assetdelivery::AssetDeliveryManager::SetIsDownloading(true); }
    ~Downloading() { assetdelivery::AssetDeliveryManager::SetIsDownloading(false); }
  };

  static scenix::Routine StartDownRes(scenix::SharedRef<Run> run);
};

}  // namespace com::googlepad
