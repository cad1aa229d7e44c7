#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/delegate.h"

namespace Druv::Base {

// The season that is played, which has resources of its own. Main thread.
class SeasonManager {
 public:
  // 0 when there is none.
  static int32_t GetCurrentSeason();
  // What the names of the season's bundles begin with, "se/s3/"; empty without a season.
  static std::string GetSeasonPath();

  // Gives the mark of the server's resources, "s3", while servers have resources of their own; else
  // nothing. Set by whoever keeps those resources.
  static inline scenix::Delegate<std::optional<std::string>()> ServerMark;
};

}  // namespace Druv::Base
