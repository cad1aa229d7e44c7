#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "assets/delivery/pack_catalog.h"
#include "assets/delivery/pack_copy.h"

namespace com::odr {

using assetdelivery::CopyResult;

struct ODRCopyAsset {
  std::string tagName;
  std::string abName;
  std::string abPath;
  int64_t crc = 0;
  assetdelivery::FileList curHashCheck;  // without one, or a hash in it, the folder is all zeros
};

// Copies the bundles of a tag into the download cache, if they have their check sums. Main thread.
class ODRSaveFileHelper {
 public:
  static constexpr char TAG[] = "[ODR]";
  static inline int32_t odrCopyBatchSize = 3;  // bundles in one frame
  static inline float CopyFrameBudgetMs = 6;

  static scenix::Routine LoadBaseHashCheck();
  static scenix::Routine LoadSeasonHashCheck(std::string seasonId);
  static scenix::Routine CopyRoutine(std::vector<ODRCopyAsset> queue);
  static CopyResult AssetBundleCopyHandle(const ODRCopyAsset& asset);

  // The names under which a tag carries its files. Until they are loaded, each is its own.
  static scenix::Routine LoadODRRenameMap();
  static std::string GetRenamedFileName(const std::string& tagName,
                                        const std::string& originalFileName);
};

}  // namespace com::odr
