#pragma once

#include <filesystem>
#include <string>

namespace client {

// A line for whoever has packed a game and sees an older one: the version that plays differs from
// what was packed last, and its number isn't lower, so that nothing will ever replace it. Empty
// when all is well. `list` is the file list of what was packed. Once the scripts run.
std::string DescribeHiddenChanges(const std::filesystem::path& list);

}  // namespace client
