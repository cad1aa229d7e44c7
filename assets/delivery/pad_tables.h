#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "assets/delivery/pack_catalog.h"
#include "engine/device/asset_packs.h"

namespace com::googlepad {

// What is known of the Play store's packs. Main thread.
class GooglePADDownloaderData {
 public:
  using Requests = std::map<std::string, scenix::SharedRef<scenix::PackRequest>>;

  static assetdelivery::PackCatalog& Catalog();
  static const assetdelivery::PackTable& DownloadPackDic() { return Catalog().packs; }
  static std::string GetfilesPadResourcePath();

  // Loads the table of packs. After a failure it holds what it did.
  static scenix::Routine InithashExpand();
  static assetdelivery::PackTable GetBaseResDic();
  static assetdelivery::PackTable GetSeasonResDic(const std::string& seasonID);
  static scenix::Routine GetSeasonPackVersion(std::string seasonId,
                                              assetdelivery::VersionCallback onComplete);

  // The requests of packs that have arrived; the first one of each.
  static const Requests& PlayAssetPackRequestDic();
  static void AddPlayAssetPackRequestDic(const std::string& packName,
                                         const scenix::SharedRef<scenix::PackRequest>& request);
};

// The rules by which the build sorts bundles into packs. The names in the sets are in lower case,
// and count in any.
class PADAndODRConfig {
 public:
  static std::string GetAssetPackNameFromABName(const std::string& abName);
  static void AddSubDirectoryRoot(const std::string& root);

  // These have a pack for each folder in them.
  static inline std::set<std::string> useSubDirectoryRoots = {"art"};
  static inline std::map<std::string, std::string> CustomDeliveryModeMapping;
  static inline const std::set<std::string> ExcludedExtensions = {".bytes", ".byte", ".txt",
                                                                  ".json", ".manifest"};
  static inline const std::set<std::string> ExcludedFiles = {"defaultmocks"};
  static inline const std::set<std::string> NeedAddOnDemandPrefix = {"base", "assets"};
};

}  // namespace com::googlepad
