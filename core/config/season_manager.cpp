/*
 * Takes the season from the server's mark or, without a usable one, from the stored preference,
 * and builds the prefix of bundle names from it.
 */
#include "core/config/season_manager.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/object/register.h"

namespace Druv::Base {

int32_t SeasonManager::GetCurrentSeason() {
  if (const auto mark = ServerMark ? ServerMark() : std::nullopt) {
    scenix::Log::Info("GetCurrentSeason: useSeMark:" + *mark);
    if (!mark->empty()) {
      // Without its small s the mark s3 reads as 3. What doesn't parse becomes 0, which the check
      // below treats as no season.
      const int32_t season = scenix::ParseInt32(scenix::Replace(*mark, "s", "")).value_or(0);
      scenix::Log::Info("GetCurrentSeason: curSeason:{0}", season);
      if (season > 0) return season;
    }
  }
  return scenix::Preferences::GetInt("CurrentSeason");
}

std::string SeasonManager::GetSeasonPath() {
  const int32_t season = GetCurrentSeason();
  return season < 1 ? "" : "se/s" + std::to_string(season) + "/";
}

static const auto kSeasonManager = scenix::Register<SeasonManager>()
                                       .Method<&SeasonManager::GetCurrentSeason>()
                                       .Method<&SeasonManager::GetSeasonPath>();

}  // namespace Druv::Base
