/*
 * Finds the name closest to one that is missing, by edit distance. Names are compared first
 * without endings and with one kind of separator, then as written, and at last by alphabet, which
 * makes the result independent of the order of the names.
 */
#include "engine/base/nearest.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <tuple>
#include <vector>

#include "engine/base/text.h"

namespace scenix {

namespace {

// "ui:coin.big.png" becomes "ui/coin". The search starts after the last slash, so dots in folders
// stay; without a slash, npos + 1 wraps to 0.
std::string PlainNameOf(std::string_view name) {
  std::string plain = Replace(name, ":", "/");
  plain.resize(std::min(plain.find('.', plain.rfind('/') + 1), plain.size()));
  return plain;
}

// How many letters have to be added, removed or changed.
size_t Distance(std::string_view from, std::string_view to) {
  // One row of the table is enough, with `diagonal` keeping the value that was just overwritten.
  // From "ab" to "b" the row goes 0 1, then 1 1, then 2 1: one change.
  std::vector<size_t> row(to.size() + 1);  // for the part of `from` so far, to each part of `to`
  std::iota(row.begin(), row.end(), size_t{0});
  for (const char letter : from) {
    size_t diagonal = row[0]++;
    for (size_t i = 0; i < to.size(); ++i) {
      const size_t changed = diagonal + (letter == to[i] ? 0 : 1);
      diagonal = row[i + 1];
      row[i + 1] = std::min({changed, diagonal + 1, row[i] + 1});
    }
  }
  return row.back();
}

}  // namespace

std::string FindNearest(std::string_view name, std::span<const std::string> names) {
  const std::string plain = PlainNameOf(name);
  // The empty name wins a tie at the limit, so a match may differ in a third of the letters at
  // most: 3 for a name of 10, none for a name of 2.
  std::tuple<size_t, size_t, std::string> best = {plain.size() / 3 + 1, 0, ""};
  for (const std::string& other : names) {
    const std::string otherPlain = PlainNameOf(other);
    const size_t most = std::get<0>(best);
    // The distance is at least the difference in length, so these can't win and the costly part is
    // skipped.
    if (std::max(plain.size(), otherPlain.size()) >
        std::min(plain.size(), otherPlain.size()) + most)
      continue;
    const size_t distance = Distance(plain, otherPlain);
    if (distance <= most) best = std::min(best, {distance, Distance(name, other), other});
  }
  return std::get<2>(best);
}

}  // namespace scenix
