#include "engine/web/ftp.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

#include <curl/curl.h>
#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"

namespace scenix {

namespace {

constexpr long kConnectSeconds = 30;
constexpr long kStalledSeconds = 60;

size_t Supply(char* buffer, size_t size, size_t count, std::span<const uint8_t>* rest) {
  const size_t piece = std::min(size * count, rest->size());
  std::copy_n(rest->begin(), piece, buffer);
  *rest = rest->subspan(piece);
  return piece;
}

size_t KeepLastLine(char* line, size_t size, size_t count, std::string* reply) {
  const std::string_view text = Trim({line, size * count});
  if (!text.empty()) *reply = text;
  return size * count;
}

// The address without an account that may stand in it.
std::string WithoutAccount(const std::string& url) {
  const size_t host = url.find("://") + 3;
  const size_t at = url.substr(0, url.find('/', host)).rfind('@');
  return at == std::string::npos ? url : url.substr(0, host) + url.substr(at + 1);
}

size_t Append(const char* data, size_t size, size_t count, Bytes* content) {
  content->insert(content->end(), data, data + size * count);
  return size * count;
}

// One exchange with the server. `setUp` says what it is; gives the last reply.
std::string Exchange(const FtpTarget& target, const char* tried,
                     const std::function<void(CURL*)>& setUp) {
  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(),
                                                                 &curl_easy_cleanup);
  std::string reply;
  char reason[CURL_ERROR_SIZE] = {};
  const auto set = [&](CURLoption option, auto value) {
    curl_easy_setopt(curl.get(), option, value);
  };
  set(CURLOPT_URL, target.url.c_str());
  set(CURLOPT_PROTOCOLS_STR, "ftp,ftps");
  set(CURLOPT_USERNAME, target.user.c_str());
  set(CURLOPT_PASSWORD, target.password.c_str());
  if (target.direct) set(CURLOPT_PROXY, "");
  set(CURLOPT_HEADERFUNCTION, &KeepLastLine);
  set(CURLOPT_HEADERDATA, &reply);
  set(CURLOPT_ERRORBUFFER, reason);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
  set(CURLOPT_LOW_SPEED_LIMIT, 1L);
  set(CURLOPT_LOW_SPEED_TIME, kStalledSeconds);
  setUp(curl.get());
  const CURLcode code = curl_easy_perform(curl.get());
  if (code != CURLE_OK) {
    throw Error(fmt::format("can't {} {}: {}", tried, WithoutAccount(target.url),
                            reason[0] != 0 ? reason : curl_easy_strerror(code)));
  }
  return reply;
}

}  // namespace

std::string StoreByFtp(const FtpTarget& target, std::span<const uint8_t> content) {
  std::span<const uint8_t> rest = content;
  return Exchange(target, "send a file to", [&](CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, &Supply);
    curl_easy_setopt(curl, CURLOPT_READDATA, &rest);
    curl_easy_setopt(curl, CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(content.size()));
  });
}

Bytes FetchByFtp(const FtpTarget& source) {
  Bytes content;
  Exchange(source, "get the file", [&](CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Append);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &content);
  });
  return content;
}

}  // namespace scenix
