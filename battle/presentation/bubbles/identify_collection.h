#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/sprite.h"

namespace Druv::Battle {

// The pictures that floating texts show for a name. Of two entries of a name the later counts.
class BattleAssetIdentifyCollection : public scenix::DataAsset {
 public:
  struct IdentifyingInfo {
    std::string name;
    scenix::Ref<scenix::Sprite> sprite;
    scenix::Ref<scenix::Sprite> bgsprite;
  };

  void OnLoaded() override;
  scenix::SharedRef<IdentifyingInfo> GetAssetByName(const std::string& name) const;  // or null

  std::vector<scenix::SharedRef<IdentifyingInfo>> identifyingSet;
  scenix::OrderedMap<std::string, scenix::SharedRef<IdentifyingInfo>> identifyingMap;
};

}  // namespace Druv::Battle
