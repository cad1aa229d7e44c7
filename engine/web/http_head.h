#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/web/web_request.h"

namespace scenix {

// For those who speak HTTP over a socket of their own.

constexpr std::string_view kEndOfHttpHead = "\r\n\r\n";

// A header comes from scripts and servers too; a line break in it would begin another one. Throws
// Error for such a one.
void CheckHeader(const std::string& name, const std::string& value);

// What an answer says before its body.
struct HttpHead {
  int32_t status = 0;  // 0 when the first line names none
  WebHeaders headers;

  // Takes any text; lines that are no headers are left out.
  static HttpHead Parse(std::string_view text);
};

// The reason phrase that HTTP/1.1 gives a status from 200 on; empty when it knows none.
std::string_view ReasonPhrase(int64_t status) noexcept;

}  // namespace scenix
