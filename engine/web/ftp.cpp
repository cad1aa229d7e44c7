/*
 * Speaks FTP through libcurl, with a new handle for each call. The public functions hand Exchange
 * a `setUp` that turns the common settings into an upload, a fetch, a measurement, a listing or a
 * run of commands. Exchange performs it, blocking, and turns a failure of libcurl into an
 * FtpError. The callbacks at the top move the data; the content they work on belongs to the
 * calling function and so outlives the handle.
 */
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
#include "engine/web/authorities.h"
#include "engine/web/download_limit.h"
#include "engine/web/web_address.h"

namespace scenix {

namespace {

constexpr long kConnectSeconds = 30;
// Goes with the low speed limit of 1 byte per second: a transfer fails after 60 seconds below
// that, while a slow one that moves may take as long as it needs.
constexpr long kStalledSeconds = 60;

// Gives libcurl the next piece and cuts it off the front of `rest`. With 100 bytes left and room
// for 64 it gives 64, then 36, then 0, which means the end.
size_t Supply(char* buffer, size_t size, size_t count, std::span<const uint8_t>* rest) {
  const size_t piece = std::min(size * count, rest->size());
  std::copy_n(rest->begin(), piece, buffer);
  *rest = rest->subspan(piece);
  return piece;
}

// Runs for each line of the server's replies. Blank lines are passed over, so `reply` ends up as
// the last line with text. The full size is returned even for those, as libcurl takes less for a
// failure.
size_t KeepLastLine(char* line, size_t size, size_t count, std::string* reply) {
  const std::string_view text = Trim({line, size * count});
  if (!text.empty()) *reply = text;
  return size * count;
}

size_t Append(const char* data, size_t size, size_t count, Bytes* content) {
  // The piece that crosses the limit is still taken. The next one is answered with 0, which
  // libcurl treats as a failed write.
  if (std::ssize(*content) > kLargestDownload) return 0;  // ends the transfer
  content->insert(content->end(), data, data + size * count);
  return size * count;
}

// One exchange with the server. `setUp` says what it is, `read` takes its facts; gives the last
// reply.
std::string Exchange(const FtpTarget& target, const char* tried,
                     const std::function<void(CURL*)>& setUp,
                     const std::function<void(CURL*)>& read = {}) {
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
  // An empty proxy also rules out one that libcurl would take from the environment.
  if (target.direct) set(CURLOPT_PROXY, "");
  set(CURLOPT_HEADERFUNCTION, &KeepLastLine);
  set(CURLOPT_HEADERDATA, &reply);
  set(CURLOPT_ERRORBUFFER, reason);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
  set(CURLOPT_LOW_SPEED_LIMIT, 1L);
  set(CURLOPT_LOW_SPEED_TIME, kStalledSeconds);
  Authorities::ApplyToTransfer(curl.get());
  // Comes after the common settings, so it can add to them or replace them.
  setUp(curl.get());
  const CURLcode code = curl_easy_perform(curl.get());
  if (code != CURLE_OK) {
    long replyCode = 0;
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &replyCode);
    throw FtpError(fmt::format("can't {} {}: {}", tried, WithoutAccount(target.url),
                               reason[0] != 0 ? reason : curl_easy_strerror(code)),
                   replyCode);
  }
  if (read) read(curl.get());
  return reply;
}

void Collect(CURL* curl, Bytes& content) {
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Append);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &content);
}

}  // namespace

std::string StoreByFtp(const FtpTarget& target, std::span<const uint8_t> content) {
  // Supply shrinks this view as it sends, while `content` keeps the full size to announce below.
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
  Exchange(source, "get the file", [&](CURL* curl) { Collect(curl, content); });
  return content;
}

int64_t MeasureByFtp(const FtpTarget& file) {
  Bytes unused;  // the library's summary
  curl_off_t size = -1;
  Exchange(
      file, "measure the file",
      [&](CURL* curl) {
        // Without a place to collect it, libcurl would write the summary to standard output.
        Collect(curl, unused);
        curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
      },
      [&](CURL* curl) { curl_easy_getinfo(curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size); });
  // libcurl gives -1 for an unknown size; 0 is the valid size of an empty file.
  if (size < 0) throw FtpError("the server tells no size of " + WithoutAccount(file.url), 0);
  return size;
}

std::string ListByFtp(const FtpTarget& folder, FtpListing listing) {
  Bytes text;
  Exchange(folder, "list the folder", [&](CURL* curl) {
    Collect(curl, text);
    // Names asks with NLST for bare names, Details with LIST for the server's full lines.
    curl_easy_setopt(curl, CURLOPT_DIRLISTONLY, listing == FtpListing::Names ? 1L : 0L);
  });
  return {text.begin(), text.end()};
}

void CommandByFtp(const FtpTarget& folder, const std::vector<std::string>& commands) {
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> list(nullptr, &curl_slist_free_all);
  for (const std::string& command : commands) {
    // A line break would make the rest a command of its own, and a zero byte would cut the text
    // short. The length of 3 keeps that zero in the set. Nothing has been sent yet, so one bad
    // command stops them all.
    if (command.find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos) {
      throw FtpError("can't send an FTP command that is not one line", 0);
    }
    // The list is released first because the call returns the same head once there is one; reset
    // would otherwise free the list it has just been given.
    list.reset(curl_slist_append(list.release(), command.c_str()));
  }
  Exchange(folder, "change the folder", [&](CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
    // These run after libcurl has entered the folder, so names in them are relative to it;
    // CURLOPT_QUOTE would send them before.
    curl_easy_setopt(curl, CURLOPT_POSTQUOTE, list.get());
  });
}

}  // namespace scenix
