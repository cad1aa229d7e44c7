#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "assets/delivery/pack_catalog.h"
#include "assets/delivery/pack_copy.h"

namespace com::googlepad {

using assetdelivery::CopyResult;

struct PADCopyAsset {
  std::string assetPackName;
  std::string abName;
  std::string abPath;  // in the store's own storage
  int64_t crc = 0;
  assetdelivery::FileList curHashCheck;
  bool IsSeasonRes = false;
};

// Copies the bundles of a pack that has arrived to where the download cache keeps them, if they are
// what the shipped file lists say. It changes no list: the cache's own check finds the files. A
// bundle that fails is reported and the others go on. Main thread.
class GooglePADSaveFileHelper {
 public:
  static constexpr char TAG[] = "[PADSaveFile]";
  static inline int32_t PadCopyBatchSize = 6;  // bundles in one frame
  static inline float CopyFrameBudgetMs = 6;

  static scenix::Routine TrySavePADRes(std::string assetPackName);
  static scenix::Routine LoadBaseHashCheck();
  static scenix::Routine LoadSeasonHashCheck(std::string seasonId);
  static scenix::Routine CopyRoutine(std::vector<PADCopyAsset> queue, int32_t batchSize,
                                     std::string assetPackName);
  // What is in the cache already is skipped unread.
  static CopyResult AssetBundleCopyHandle(const PADCopyAsset& asset);
};

}  // namespace com::googlepad
