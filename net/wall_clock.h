/*
 * Converts the engine's UTC ticks to milliseconds since 1970.
 */
#pragma once

#include <cstdint>

#include "engine/frame/time.h"

namespace Druv {

// Since 1970, UTC.
inline int64_t UnixMilliseconds() noexcept {
  constexpr int64_t kTicksTo1970 = 621'355'968'000'000'000;
  constexpr int64_t kTicksInOne = 10'000;
  // Adding half a unit rounds to the nearest: 14,999 ticks past 1970 give 1, and 15,000 give 2.
  return (scenix::Time::UtcTicks() - kTicksTo1970 + kTicksInOne / 2) / kTicksInOne;
}

}  // namespace Druv
