#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace Druv::Base {

// An absolute http or https address, ready for a request. What may not stand in a request line is
// escaped, so no part of it can bring a line break into the request's head.
struct Uri {
  std::string scheme;        // lower case
  std::string host;          // without the port
  uint16_t port = 0;         // the scheme's own when the address names none
  std::string pathAndQuery;  // begins with "/"
  std::string absoluteUri;   // the whole address, without its fragment

  // Throws Error for what is no such address.
  static Uri Parse(std::string_view text);
};

}  // namespace Druv::Base
