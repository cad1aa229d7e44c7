/*
 * Sends a listener's exception to the log, so the Event template needs no log header.
 */
#include "engine/base/event.h"

#include "engine/base/log.h"

namespace scenix::detail {

void LogFailedListener(const std::exception& error) noexcept {
  Log::Exception(error);
}

}  // namespace scenix::detail
