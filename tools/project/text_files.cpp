/*
 * Reads text files as lines, and lists the files under a folder in an order that doesn't depend on
 * the file system.
 */
#include "tools/project/text_files.h"

#include <algorithm>

#include "engine/base/file.h"
#include "engine/base/text.h"

namespace tools {

namespace fs = std::filesystem;

std::vector<std::string> SplitLines(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    // Without a further line end the search gives npos, which min cuts down to the rest.
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(end);
    // "\r\n" goes as one end, so "a\r\n\nb" gives "a", "" and "b".
    if (text.starts_with('\r')) text.remove_prefix(1);
    if (text.starts_with('\n')) text.remove_prefix(1);
  }
  return lines;
}

std::string ReadText(const fs::path& file) {
  return scenix::DecodeText(scenix::ReadFile(file));
}

std::vector<std::string> ReadLines(const fs::path& file) {
  return SplitLines(ReadText(file));
}

std::vector<fs::path> FilesUnder(const fs::path& folder) {
  std::vector<fs::path> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  // Whole paths would put a/c.txt before b.txt; comparing the folders first puts b.txt ahead.
  std::ranges::sort(files, {}, [](const fs::path& file) {
    return std::pair(file.parent_path(), file.filename());
  });
  return files;
}

}  // namespace tools
