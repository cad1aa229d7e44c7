#include "assets/download/uri.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace Druv::Base {

namespace {

bool IsHexDigit(char c) {
  return std::isxdigit(static_cast<unsigned char>(c)) != 0;
}

// Escapes everything but what an address may hold as it stands. Escapes already made stay.
std::string Escape(std::string_view text) {
  constexpr std::string_view kPlain = "-._~:/?[]@!$&'()*+,;=";
  std::string escaped;
  escaped.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // "%20" stays as it is, while "100%" becomes "100%25" and "%zz" becomes "%25zz".
    const bool isEscape =
        c == '%' && i + 2 < text.size() && IsHexDigit(text[i + 1]) && IsHexDigit(text[i + 2]);
    // Where char is signed, bytes from 0x80 are negative and isalnum must not get them. They are
    // escaped one by one: "é" in UTF-8 becomes "%C3%A9".
    if (isEscape || (c > 0 && std::isalnum(c)) || kPlain.find(c) != std::string_view::npos) {
      escaped += c;
    } else {
      escaped += fmt::format("%{:02X}", static_cast<unsigned char>(c));
    }
  }
  return escaped;
}

[[noreturn]] void ThrowNoAddress(std::string_view text, const char* reason) {
  throw scenix::Error(fmt::format("\"{}\" is no address to download from: {}", text, reason));
}

// The host isn't escaped, so this check keeps spaces and line breaks out of it. It also refuses
// "user@host".
bool IsHostName(std::string_view host) {
  return !host.empty() && std::all_of(host.begin(), host.end(), [](char c) {
    return c > 0 && (std::isalnum(c) || c == '.' || c == '-' || c == '_');
  });
}

}  // namespace

Uri Uri::Parse(std::string_view text) {
  Uri uri;
  const std::string_view trimmed = scenix::Trim(text);
  const size_t schemeEnd = trimmed.find("://");
  if (schemeEnd == std::string_view::npos) ThrowNoAddress(text, "it has no scheme");
  uri.scheme = scenix::ToLower(trimmed.substr(0, schemeEnd));
  if (uri.scheme != "http" && uri.scheme != "https") ThrowNoAddress(text, "unknown scheme");
  const uint16_t ownPort = uri.scheme == "https" ? 443 : 80;
  uri.port = ownPort;

  std::string_view rest = trimmed.substr(schemeEnd + 3);
  rest = rest.substr(0, rest.find('#'));
  const size_t authorityEnd = std::min(rest.find_first_of("/?"), rest.size());
  std::string_view host = rest.substr(0, authorityEnd);
  if (const size_t colon = host.find(':'); colon != std::string_view::npos) {
    const std::string_view port = host.substr(colon + 1);
    const auto [end, error] = std::from_chars(port.data(), port.data() + port.size(), uri.port);
    // Refuses "host:", "host:80a", "host:0" and "host:65536", which doesn't fit 16 bits.
    if (error != std::errc() || end != port.data() + port.size() || uri.port == 0) {
      ThrowNoAddress(text, "bad port");
    }
    host = host.substr(0, colon);
  }
  if (!IsHostName(host)) ThrowNoAddress(text, "bad host name");
  uri.host = host;

  uri.pathAndQuery = Escape(rest.substr(authorityEnd));
  if (!uri.pathAndQuery.starts_with('/')) uri.pathAndQuery.insert(0, "/");
  const std::string port = uri.port == ownPort ? "" : fmt::format(":{}", uri.port);
  uri.absoluteUri = uri.scheme + "://" + uri.host + port + uri.pathAndQuery;
  return uri;
}

}  // namespace Druv::Base
