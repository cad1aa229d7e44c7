#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "assets/delivery/delivery_report.h"
#include "engine/base/delegate.h"
#include "engine/scene/component.h"

namespace com::assetdelivery {

enum class PlatformType { Editor = 0, GooglePAD = 1, iOSODR = 2 };
enum class CurrentDownloadType { Base = 0, Season = 1 };

using InitCallback = scenix::Delegate<void(bool success)>;
using RunCallback = scenix::Delegate<void(bool success, int32_t version)>;
using VersionCallback = scenix::Delegate<void(int32_t version)>;

// Packs of bundles that the store delivers beside the application. They are copied into the
// download cache, where the bundle manager finds them. For the game's compiled code; scripts
// neither see nor replace it. Main thread. Callbacks may be empty.
//
//   Initialize(...), then CheckDownloadEndPacksSave(), then DownloadAll or TryDownloadSeasonRes.
class AssetDeliveryManager {
 public:
  static bool IsInitialized() { return _isInitialized; }
  // Until the store is done with every pack; saving may go on.
  static bool IsDownloading() { return _isDownloading; }
  static PlatformType CurrentPlatform() { return PlatformType::GooglePAD; }

  static void Initialize(const InitCallback& onComplete, bool forceReinit = false);
  static void InitializeGooglePAD(const InitCallback& onComplete);
  static void InitializeiOSODR(const InitCallback& onComplete);
  static void Reset();

  // Both call back once every pack is saved, with 0 or the season's version. They never do when a
  // pack fails, or when they are refused: before initialisation, and while another run downloads.
  static void DownloadAll(const RunCallback& downloadCallback);
  static void TryDownloadSeasonRes(const std::string& seasonId,
                                   const RunCallback& downloadCallback);
  static void DownloadSingle(const std::string& resourceId);
  // Saves what the store finished while the game wasn't running.
  static void CheckDownloadEndPacksSave();
  static void GetSeasonVersion(const std::string& seasonId,
                               const VersionCallback& onComplete);  // 0: unknown

  static void SetIsDownloading(bool isDownloading);
  static void ReportTrackEvent(const std::string& eventName, const DeliveryReport& report);

  // Of the last run, and of the last season's.
  static inline CurrentDownloadType currentDownloadType = CurrentDownloadType::Base;
  static inline std::string curDownloadSeasonId;

 private:
  static bool RequireInitialized();
  static bool BeginRun();

  static inline bool _isInitialized = false;
  static inline std::atomic<bool> _isDownloading = false;
};

// Scenes carry it; it does nothing.
class PADAndODRHandle : public scenix::Component {};

}  // namespace com::assetdelivery
