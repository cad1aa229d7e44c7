/*
 * Parses a comma-separated text into closed ranges, which are then tested or written out as single
 * numbers.
 */
#include "launch/updater/version_list.h"

#include <algorithm>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace global {

VersionList::VersionList(std::string_view text) {
  for (const std::string& part : scenix::Split(text, ',')) {
    const std::vector<std::string> ends = scenix::Split(part, '-');
    if (ends.empty() || ends.size() > 2) continue;
    // A lone "3" is both front and back, giving 3 to 3; "9-7" is stored as 7 to 9.
    const auto from = scenix::ParseInt32(ends.front());
    const auto to = scenix::ParseInt32(ends.back());
    if (from && to) ranges_.push_back({std::min(*from, *to), std::max(*from, *to)});
  }
}

bool VersionList::Contains(int32_t version) const noexcept {
  return std::ranges::any_of(
      ranges_, [&](const Range& range) { return range.first <= version && version <= range.last; });
}

std::vector<int32_t> VersionList::GetNumbers() const {
  constexpr size_t kMost = 1 << 20;
  std::vector<int32_t> numbers;
  for (const Range& range : ranges_) {
    // Counts in 64 bits, as a range ending at 2147483647 would overflow an int32_t. Overlapping
    // ranges repeat their numbers.
    for (int64_t number = range.first; number <= range.last; ++number) {
      if (numbers.size() == kMost) throw scenix::Error("a list names over a million versions");
      numbers.push_back(static_cast<int32_t>(number));
    }
  }
  return numbers;
}

}  // namespace global
