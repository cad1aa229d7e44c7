#pragma once

#include <memory>
#include <string>

#include "engine/base/ordered_map.h"

namespace global {

// Fixed switches. One that it doesn't know is off.
class BConfig {
 public:
  static const std::shared_ptr<BConfig>& Instance();

  bool GetConfig(const std::string& name) const;  // to scripts also Item(name)

 private:
  const scenix::OrderedMap<std::string, bool> cDic{{"IsSMCombineOn", true}, {"IsOfflineOn", true}};
};

}  // namespace global
