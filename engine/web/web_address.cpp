/*
 * Takes web addresses apart with curl's URL parser and builds the pieces of text that requests and
 * messages need from them. Parse fills in the port that a known scheme implies and normalises the
 * host and path, so that later code needn't look at the original text.
 */
#include "engine/web/web_address.h"

#include <cctype>
#include <memory>

#include <curl/curl.h>
#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace scenix {

namespace {

constexpr uint16_t kPlainPort = 80;
constexpr uint16_t kSafePort = 443;

uint16_t OwnPort(const std::string& scheme) {
  if (scheme == "http" || scheme == "ws") return kPlainPort;
  return scheme == "https" || scheme == "wss" ? kSafePort : 0;
}

}  // namespace

WebAddress WebAddress::Parse(const std::string& text) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), &curl_url_cleanup);
  // Schemes that curl itself can't fetch are accepted too. Blanks inside are let in and escaped:
  // the path "/a b" becomes "/a%20b".
  const CURLUcode code =
      curl_url_set(url.get(), CURLUPART_URL, std::string(Trim(text)).c_str(),
                   CURLU_NON_SUPPORT_SCHEME | CURLU_ALLOW_SPACE | CURLU_URLENCODE);
  if (code != CURLUE_OK) {
    throw Error(
        fmt::format("\"{}\" is no web address: {}", WithoutAccount(text), curl_url_strerror(code)));
  }
  // A part that the address lacks leaves `value` null and becomes an empty string; curl's copy is
  // freed in either case.
  const auto get = [&](CURLUPart part) {
    char* value = nullptr;
    curl_url_get(url.get(), part, &value, 0);
    const std::unique_ptr<char, decltype(&curl_free)> owned(value, &curl_free);
    return std::string(value == nullptr ? "" : value);
  };
  WebAddress address;
  address.scheme = get(CURLUPART_SCHEME);
  address.host = get(CURLUPART_HOST);
  if (address.host.starts_with('[')) address.host = address.host.substr(1, address.host.size() - 2);
  address.port =
      static_cast<uint16_t>(ParseInt32(get(CURLUPART_PORT)).value_or(OwnPort(address.scheme)));
  address.pathAndQuery = get(CURLUPART_PATH);
  // curl gives the query without its "?". The fragment isn't asked for, so "#top" is dropped.
  if (const std::string query = get(CURLUPART_QUERY); !query.empty()) {
    address.pathAndQuery += '?' + query;
  }
  return address;
}

std::string WithoutAccount(const std::string& url) {
  const size_t schemeEnd = url.find("://");
  const size_t host = schemeEnd == std::string::npos ? 0 : schemeEnd + 3;
  const size_t at = url.substr(0, url.find('/', host)).rfind('@');
  return at == std::string::npos ? url : url.substr(0, host) + url.substr(at + 1);
}

std::string PercentEncode(std::string_view text, std::string_view kept) {
  constexpr std::string_view kMarks = "-._~";
  std::string encoded;
  // Unsigned, so that a byte from 0x80 on gives two hex digits: in UTF-8 "ü" becomes "%C3%BC".
  for (const unsigned char c : text) {
    const bool isPlain =
        (c < 0x80 && std::isalnum(c)) || kMarks.find(c) != kMarks.npos || kept.find(c) != kept.npos;
    encoded += isPlain ? std::string(1, c) : fmt::format("%{:02X}", c);
  }
  return encoded;
}

std::string HostLineValue(const std::string& host, uint16_t port) {
  // A colon marks an IPv6 address, which gets its brackets back to set its colons apart from the
  // port's: "::1" and 8080 give "[::1]:8080".
  const std::string name = host.find(':') == std::string::npos ? host : '[' + host + ']';
  return port == kPlainPort || port == kSafePort ? name : fmt::format("{}:{}", name, port);
}

}  // namespace scenix
