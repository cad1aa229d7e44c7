#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

// A line ends at "\n", "\r\n" or "\r". Nothing after the last end is no line.
std::vector<std::string> SplitLines(std::string_view text);

// By their byte-order mark, else as UTF-8. Throw Error when the file can't be read.
std::string ReadText(const std::filesystem::path& file);
std::vector<std::string> ReadLines(const std::filesystem::path& file);

// Those of a folder in the order of their names, then those of its sub-folders. Throws for a folder
// that isn't there.
std::vector<std::filesystem::path> FilesUnder(const std::filesystem::path& folder);

}  // namespace tools
