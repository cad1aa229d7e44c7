#pragma once

#include <optional>
#include <string>

namespace Druv::Base {

// Deletes the log files that were not used for the longest time, once there are too many
// (LogDebug::MAX_FILE_COUNT), but never the one that is being written. False when there are few
// enough. What can't be deleted is logged. Any thread.
bool PruneLogFiles(const std::optional<std::string>& written);

}  // namespace Druv::Base
