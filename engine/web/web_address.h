#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace scenix {

// The parts of an absolute address of any scheme. None of them holds a blank or a line break.
struct WebAddress {
  std::string scheme;        // lower case
  std::string host;          // an IPv6 address without its brackets; empty for a local file
  uint16_t port = 0;         // that of http, https, ws or wss when the address names none, else 0
  std::string pathAndQuery;  // begins with "/"

  // Throws Error for what is no such address.
  static WebAddress Parse(const std::string& text);
};

// Escapes everything but the unreserved characters of RFC 3986 and those in `kept`.
std::string PercentEncode(std::string_view text, std::string_view kept = {});

// What a request's "Host" line says of a host and a port.
std::string HostLineValue(const std::string& host, uint16_t port);

// For logs and errors: without a "user:password@" that may stand before the host.
std::string WithoutAccount(const std::string& url);

}  // namespace scenix
