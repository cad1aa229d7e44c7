/*
 * Guards header lines that go out and reads the head of an answer that comes in, both as plain
 * text. Parse takes the status from the first line and the headers from the lines after it, and
 * skips what doesn't look like one instead of failing. CheckHeader is the strict side and throws.
 * No state is shared, so the functions can be called in any order.
 */
#include "engine/web/http_head.h"

#include <span>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace scenix {

void CheckHeader(const std::string& name, const std::string& value) {
  // The length is given because the set contains a zero byte; built from the literal alone, the
  // view would end before it.
  constexpr std::string_view kBreaks("\r\n\0", 3);
  if (name.empty() || name.find_first_of(": \t") != std::string::npos ||
      name.find_first_of(kBreaks) != std::string::npos ||
      value.find_first_of(kBreaks) != std::string::npos) {
    throw Error("can't send the header \"" + name + "\": it is not one line");
  }
}

HttpHead HttpHead::Parse(std::string_view text) {
  HttpHead head;
  const std::vector<std::string> lines = Split(text, '\n');
  if (lines.empty()) return head;
  const std::vector<std::string> words = Split(lines.front(), ' ');
  // "HTTP/1.1 404 Not Found" gives "404" as the second word. The status stays 0 without a second
  // word or when it is no number.
  if (words.size() > 1) head.status = ParseInt32(Trim(words[1])).value_or(0);
  for (const std::string_view line : std::span(lines).subspan(1)) {
    const size_t colon = line.find(':');
    // The first colon divides, so "Host: a:80" keeps "a:80" as its value. A colon in front would
    // leave the name empty.
    if (colon == 0 || colon == std::string_view::npos) continue;
    head.headers.emplace_back(Trim(line.substr(0, colon)), Trim(line.substr(colon + 1)));
  }
  return head;
}

std::string_view ReasonPhrase(int64_t status) noexcept {
  static constexpr std::pair<int, std::string_view> kPhrases[] = {
      {200, "OK"},
      {201, "Created"},
      {202, "Accepted"},
      {203, "Non-Authoritative Information"},
      {204, "No Content"},
      {205, "Reset Content"},
      {206, "Partial Content"},
      {300, "Multiple Choices"},
      {301, "Moved Permanently"},
      {302, "Found"},
      {303, "See Other"},
      {304, "Not Modified"},
      {305, "Use Proxy"},
      {307, "Temporary Redirect"},
      {400, "Bad Request"},
      {401, "Unauthorized"},
      {402, "Payment Required"},
      {403, "Forbidden"},
      {404, "Not Found"},
      {405, "Method Not Allowed"},
      {406, "Not Acceptable"},
      {407, "Proxy Authentication Required"},
      {408, "Request Timeout"},
      {409, "Conflict"},
      {410, "Gone"},
      {411, "Length Required"},
      {412, "Precondition Failed"},
      {413, "Request Entity Too Large"},
      {414, "Request-URI Too Long"},
      {415, "Unsupported Media Type"},
      {416, "Requested Range Not Satisfiable"},
      {417, "Expectation Failed"},
      {500, "Internal Server Error"},
      {501, "Not Implemented"},
      {502, "Bad Gateway"},
      {503, "Service Unavailable"},
      {504, "Gateway Timeout"},
      {505, "HTTP Version Not Supported"}};
  // A status outside the table, such as 306, falls through to the empty view.
  for (const auto& [code, phrase] : kPhrases) {
    if (code == status) return phrase;
  }
  return {};
}

}  // namespace scenix
