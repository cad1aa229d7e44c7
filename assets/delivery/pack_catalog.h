#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "assets/delivery/asset_delivery_manager.h"
#include "engine/base/ordered_map.h"
#include "engine/frame/routine.h"

namespace scenix {
class WebRequest;
}
namespace Druv::Base {
class hashCheck;
}

namespace com::assetdelivery {

using PackTable = scenix::OrderedMap<std::string, std::vector<std::string>>;  // the bundles of each
using FileList = scenix::SharedRef<Druv::Base::hashCheck>;

// Of a file in the folder of shipped bundles, which may lie inside the package.
std::string ShippedPath(std::string_view name);
scenix::SharedRef<scenix::WebRequest> RequestShipped(const std::string& path);

// Whether an "s" and a digit stand anywhere in a pack's name.
bool NamesASeason(std::string_view pack);

// What the package says about one store's packs: which bundles they hold, the version of each
// season's pack, and the file lists that their bundles are checked against. Each file is read until
// that has succeeded once. Failures are logged and reported in the store's words. Main thread.
class PackCatalog {
 public:
  struct Words {
    std::string versionsLog;     // before a log line about the versions
    std::string versionsSender;  // "GooglePAD"
    std::string versionsEvent;   // before "_Success" and "_Failed"
    std::string listsLog;
    std::string listsSender;
    std::string baseLoadedEvent;  // may be empty
    std::string baseFailedEvent;
    std::string seasonFailedEvent;
  };
  explicit PackCatalog(Words words) : words_(std::move(words)) {}

  static std::string GetPackMateDataPath();
  static std::string GetBaseFiles2Path();
  static std::string GetSeasonFiles2Path(int32_t version);

  // The packs whose names, in any letter case, name no season; and those with the season's own.
  PackTable GetBaseResDic() const;
  PackTable GetSeasonResDic(const std::string& seasonID) const;

  // Always answers: 0 for a season without a version, and when the versions can't be read.
  scenix::Routine GetSeasonPackVersion(std::string seasonId, VersionCallback onComplete);
  scenix::Routine LoadBaseHashCheck();
  scenix::Routine LoadSeasonHashCheck(std::string seasonId);
  void Forget();

  PackTable packs;
  std::optional<scenix::OrderedMap<std::string, int32_t>> SeasonPackVersionDic;
  FileList baseHashCheck;
  std::map<std::string, FileList> seasonHashCheckDic;

 private:
  int32_t VersionOf(const std::string& seasonId) const;
  bool TakeVersions(const scenix::WebRequest& request);
  FileList TakeList(const scenix::WebRequest& request, const std::string& kind,
                    const std::string& failedEvent, const std::string& failure) const;

  const Words words_;
};

}  // namespace com::assetdelivery
