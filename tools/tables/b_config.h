#pragma once

#include <memory>
#include <string>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"

namespace global {

// Fixed switches. One that it doesn't know is off.
class BConfig {
 public:
  static const scenix::SharedRef<BConfig>& Instance();

  bool GetConfig(const std::string& name) const;  // to scripts also Item(name)

 private:
  const scenix::OrderedMap<std::string, bool> cDic{{"IsSMCombineOn", true}, {"IsOfflineOn", true}};
};

}  // namespace global
