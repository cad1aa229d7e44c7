/*
 * Turns the raw text of FTP listings into lines, filters them and cuts names out of detailed ones.
 */
#include "core/util/ftp_listings.h"

#include <algorithm>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace Druv::Base::FtpListings {

using scenix::Error;
using scenix::Trim;

namespace {

// Skips eight fields and the blanks after each. With fewer fields the result is npos, which the
// further searches carry along.
size_t FindName(std::string_view line) {
  constexpr int kFieldsBeforeName = 8;
  size_t name = line.find_first_not_of(' ');
  for (int field = 0; field < kFieldsBeforeName; ++field) {
    name = line.find_first_not_of(' ', line.find(' ', name));
  }
  return name;
}

}  // namespace

Lines SplitListing(const std::string& listing) {
  Lines lines = scenix::Split(scenix::Replace(listing, "\r\n", "\n"), '\n');
  // The line break at the end leaves an empty last piece: "a\r\nb\r\n" is two lines, not three.
  if (!lines.empty() && lines.back().empty()) lines.pop_back();
  return lines;
}

bool IsNoEntry(const std::string& line) {
  const std::string_view text = Trim(line);
  // FindName may give npos, on which substr would throw; the smaller value gives an empty name
  // instead.
  const std::string_view name = text.substr(std::min(FindName(text), text.size()));
  return text.starts_with("total ") || name == "." || name == "..";
}

Lines NotEmpty(Lines lines) {
  if (lines.empty()) throw Error("the listing is empty");
  return lines;
}

void KeepMatching(Lines& names, const std::string& mask) {
  if (Trim(mask).empty() || Trim(mask) == "*.*") return;
  const size_t star = mask.find('*');
  if (star == std::string::npos) throw Error("the mask \"" + mask + "\" has no \"*\"");
  // What follows the star plays no part: "abc*.txt" keeps "abc.jpg" too.
  std::erase_if(names,
                [&](const std::string& name) { return !name.starts_with(mask.substr(0, star)); });
}

// Needs a line of at least kNameColumn characters when FindName finds nothing, or substr throws.
// GetDirectoryList checks the length first.
std::string NameIn(const std::string& line) {
  const size_t name = FindName(line);
  return std::string(
      Trim(line.substr(name == line.npos ? kNameColumn : std::max(name, kNameColumn))));
}

bool Holds(const Lines& names, const std::string& wanted) {
  return std::ranges::any_of(names, [&](const auto& name) { return Trim(name) == Trim(wanted); });
}

}  // namespace Druv::Base::FtpListings
