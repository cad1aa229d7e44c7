/*
 * Finds tags in a text by looking for an opening bracket, an optional minus, digits and an
 * ampersand, then splits the rest into name and value. The name and value are views into the given
 * text, which must outlive them.
 */
#include "ui/richtext/bracket_tag.h"

#include "engine/base/text.h"

namespace Druv::UI {

std::optional<BracketTag> BracketTag::Find(std::string_view text, size_t from, Values values) {
  for (size_t begin = text.find('[', from); begin != text.npos; begin = text.find('[', begin + 1)) {
    const size_t digits = begin + (text.substr(begin).starts_with("[-") ? 2 : 1);
    const size_t keyEnd = text.find_first_not_of("0123456789", digits);
    if (keyEnd == text.npos || text[keyEnd] != '&') continue;

    // Name and value have at least one character each, which may be a bracket.
    const size_t name = keyEnd + 1;
    size_t close = text.find(']', name + 1);
    // Without a closing bracket from here on, no later tag can be complete either, so the search
    // ends.
    if (close == text.npos) break;
    size_t nameEnd = values == Values::Allowed ? text.substr(0, close).find(':', name + 1) : close;
    // The value would be a lone colon. In "[3&a:]]" the next bracket closes the tag and the value
    // is ":]"; in "[3&a:]" there is none, so the name is "a:" and the value is empty.
    if (nameEnd + 1 == close) {
      if (const size_t next = text.find(']', close + 1); next != text.npos)
        close = next;
      else
        nameEnd = close;
    }
    nameEnd = std::min(nameEnd, close);
    return BracketTag{
        begin, close + 1,
        keyEnd == digits ? 0 : scenix::ParseInt32(text.substr(begin + 1, keyEnd - begin - 1)),
        text.substr(name, nameEnd - name), text.substr(nameEnd, close - nameEnd)};
  }
  return std::nullopt;
}

std::string BracketTag::Modernized(std::string_view text) {
  // The longer form goes first; otherwise "[3 EAB&x]" would keep its blank, and Find wants the
  // ampersand right after the digits.
  return scenix::Replace(scenix::Replace(text, " EAB&", "&"), "EAB&", "&");
}

}  // namespace Druv::UI
