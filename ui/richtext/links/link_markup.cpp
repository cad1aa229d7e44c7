/*
 * Finds link and quad tags by plain searches, reading the numbers of a quad piece by piece from a
 * view that shrinks as it goes. The tags returned hold views into the text given, so that text
 * must outlive them.
 */
#include "ui/richtext/links/link_markup.h"

#include "engine/base/numbers.h"

namespace Druv::UI {

namespace {

bool Take(std::string_view& text, std::string_view word) {
  if (!text.starts_with(word)) return false;
  text.remove_prefix(word.size());
  return true;
}

size_t TakeDigits(std::string_view& text) {
  const size_t count = std::min(text.find_first_not_of("0123456789"), text.size());
  text.remove_prefix(count);
  return count;
}

std::optional<float> TakeNumber(std::string_view& text) {
  const std::string_view start = text;
  size_t lastDigits = TakeDigits(text);
  // The digits after a point decide: "20", "20.5" and ".5" are numbers, "20." is not. On failure
  // the view has already moved, so callers must drop it.
  if (Take(text, ".")) lastDigits = TakeDigits(text);
  if (lastDigits == 0) return std::nullopt;
  const float number = scenix::ParseFloat(start.substr(0, start.size() - text.size())).value_or(0);
  Take(text, "%");
  return number;
}

}  // namespace

std::optional<LinkTag> LinkTag::Find(std::string_view text, size_t from) {
  constexpr std::string_view kOpen = "<a href=", kClose = "</a>";
  for (size_t begin = text.find(kOpen, from); begin != text.npos;
       begin = text.find(kOpen, begin + 1)) {
    const size_t href = begin + kOpen.size();
    const size_t hrefEnd = text.find_first_of("> \t\n\r\f\v", href);
    // In "<a href=a b>" the blank comes before the ">", so this is no link, and neither is one
    // with an empty value; the search goes on behind it.
    if (hrefEnd == text.npos || hrefEnd == href || text[hrefEnd] != '>') continue;
    const size_t close = text.find(kClose, hrefEnd + 1);
    // Without a "</a>" from here on no later opening can have one either.
    if (close == text.npos) break;
    return LinkTag{begin, close + kClose.size(), text.substr(href, hrefEnd - href),
                   text.substr(hrefEnd + 1, close - hrefEnd - 1)};
  }
  return std::nullopt;
}

std::optional<QuadTag> QuadTag::Find(std::string_view text, size_t from) {
  constexpr std::string_view kOpen = "<quad name=", kSize = " size=";
  const size_t begin = text.find(kOpen, from);
  if (begin == text.npos) return std::nullopt;
  const size_t name = begin + kOpen.size();
  // The name has at least one character and may hold blanks. It ends at the first " size=" with a
  // proper rest: "<quad name=a size=b size=20 width=1/>" is named "a size=b".
  for (size_t at = text.find(kSize, name + 1); at != text.npos; at = text.find(kSize, at + 1)) {
    std::string_view rest = text.substr(at + kSize.size());
    const std::optional<float> size = TakeNumber(rest);
    if (size && Take(rest, " width=") && TakeNumber(rest) && Take(rest, "/>")) {
      return QuadTag{begin, text.size() - rest.size(), text.substr(name, at - name), *size};
    }
  }
  return std::nullopt;
}

}  // namespace Druv::UI
