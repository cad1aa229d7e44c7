/*
 * Carries one WebExchange through a libcurl easy handle. The constructor turns the exchange's
 * options into libcurl settings and throws when they can't be sent; Begin then starts the clocks.
 * While libcurl runs, its callbacks gather header lines, publish the final head and hand the body
 * over piece by piece, pausing when the exchange has no room. They also keep lastSign_ fresh, from
 * which GetDeadline derives when the transfer is late. End or EndAsLate reports the outcome to the
 * exchange.
 */
#include "engine/web/http_transfer.h"

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/web/authorities.h"
#include "engine/web/http_head.h"

namespace scenix {

namespace {

struct FreeAddress {
  void operator()(CURLU* address) const noexcept { curl_url_cleanup(address); }
  void operator()(char* text) const noexcept { curl_free(text); }
};
// libcurl allocates the text, and `owned` frees it after the result has been copied. A part that
// is absent leaves the pointer null and gives an empty string.
std::string GetPart(CURLU* address, CURLUPart part, unsigned flags = 0) {
  char* text = nullptr;
  curl_url_get(address, part, &text, flags);
  const std::unique_ptr<char, FreeAddress> owned(text);
  return text == nullptr ? "" : text;
}

constexpr int kMostSilence = 60;  // seconds, for a request without any bound of its own

bool SameName(std::string_view a, std::string_view b) {
  return ToLower(a) == ToLower(b);
}

}  // namespace

HttpTransfer::HttpTransfer(SharedRef<WebExchange> exchange)
    : exchange_(std::move(exchange)),
      handle_(curl_easy_init()),
      start_(std::chrono::steady_clock::now()) {
  if (!handle_) throw Error("can't begin a web request: out of memory");
  CURL* handle = GetHandle();
  const WebRequestOptions& options = exchange_->GetOptions();
  // libcurl keeps this pointer and the one to reason_, so the object must stay at its address as
  // long as the handle lives.
  curl_easy_setopt(handle, CURLOPT_PRIVATE, this);
  curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, reason_);
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  // Whoever gives up doesn't wait for a slow name server: every other transfer would wait, too.
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  curl_easy_setopt(handle, CURLOPT_PROXY, "");
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 32L);
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  if (options.http10) curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_0);
  curl_easy_setopt(handle, CURLOPT_HEADERFUNCTION, &OnHeader);
  curl_easy_setopt(handle, CURLOPT_HEADERDATA, this);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &OnBody);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
  // libcurl calls the progress function only with this switched off, and OnProgress is what
  // notices uploaded bytes.
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, &OnProgress);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, this);
  SetAddress();
  SetHeaders();
  SetBody();
  Authorities::ApplyToTransfer(handle);
  // The default bound applies only when both options are unset. A timeout of 30 s with no silence
  // bound leaves silence_ at 0, so a server may then be silent for the whole 30 s.
  const bool isBounded = options.timeoutSeconds > 0 || options.silenceSeconds > 0;
  silence_ = std::chrono::seconds(isBounded ? options.silenceSeconds : kMostSilence);
}

void HttpTransfer::Begin(TimePoint now) {
  hasBegun_ = true;
  start_ = lastSign_ = now;
  exchange_->SetBegun();
}

void HttpTransfer::NoteSign() {
  lastSign_ = std::chrono::steady_clock::now();
}

HttpTransfer::TimePoint HttpTransfer::GetDeadline() const {
  const WebRequestOptions& options = exchange_->GetOptions();
  // Created at 100 s with a wait of 10 s, it is late at 110 s. Begun at 105 s with a timeout of 30
  // s and a silence of 20 s, it is late at 130 s if the last sign came at 110 s, and at 135 s at
  // the latest.
  if (!hasBegun_) return start_ + std::chrono::seconds(options.waitSeconds);
  TimePoint deadline = TimePoint::max();
  if (options.timeoutSeconds > 0) deadline = start_ + std::chrono::seconds(options.timeoutSeconds);
  // While the caller has no room, it isn't the server who keeps silent.
  if (silence_.count() > 0 && !paused_) deadline = std::min(deadline, lastSign_ + silence_);
  return deadline;
}

void HttpTransfer::EndAsLate() {
  const WebRequestOptions& options = exchange_->GetOptions();
  std::string reason = fmt::format("no whole answer within {} s", options.timeoutSeconds);
  if (!hasBegun_) {
    reason = fmt::format("no free connection within {} s", options.waitSeconds);
  } else if (GetDeadline() == lastSign_ + silence_) {
    reason = fmt::format("the server kept silent for {} s", silence_.count());
  }
  exchange_->End(WebResult::ConnectionError, reason);
}

void HttpTransfer::SetAddress() {
  const WebRequestOptions& options = exchange_->GetOptions();
  const std::unique_ptr<CURLU, FreeAddress> address(curl_url());
  const CURLUcode code = curl_url_set(address.get(), CURLUPART_URL, options.url.c_str(),
                                      CURLU_ALLOW_SPACE | CURLU_URLENCODE);
  if (code != CURLUE_OK) {
    throw Error(fmt::format("\"{}\" is no web address: {}", options.url, curl_url_strerror(code)));
  }
  const std::string host = GetPart(address.get(), CURLUPART_HOST);
  std::string connectTo = options.connectTo;
  // The host in lower case and the port filled in give one spelling per server: "Example" over
  // http becomes "example:80".
  server_ = (connectTo.empty() ? ToLower(host) : connectTo) + ':' +
            GetPart(address.get(), CURLUPART_PORT, CURLU_DEFAULT_PORT);
  if (!connectTo.empty()) {
    // An empty port stands for any: the address keeps the URL's.
    if (connectTo.find(':') != std::string::npos && !connectTo.starts_with('[')) {
      // Colons separate the fields of a CONNECT_TO entry, so an IPv6 address needs brackets: "::1"
      // becomes "[::1]".
      connectTo = '[' + connectTo + ']';
    }
    // libcurl doesn't copy the list. connectTo_ owns it and is declared before handle_, so the
    // handle is destroyed first; the same goes for headerList_.
    connectTo_.reset(curl_slist_append(nullptr, fmt::format("{}::{}:", host, connectTo).c_str()));
    curl_easy_setopt(GetHandle(), CURLOPT_CONNECT_TO, connectTo_.get());
  }
  // A request over https relies on a proven server, also after a redirect.
  const bool isSecure = GetPart(address.get(), CURLUPART_SCHEME) == "https";
  curl_easy_setopt(GetHandle(), CURLOPT_REDIR_PROTOCOLS_STR, isSecure ? "https" : "http,https");
  // Strings such as this one are copied by libcurl, so the temporary may end here.
  curl_easy_setopt(GetHandle(), CURLOPT_URL, GetPart(address.get(), CURLUPART_URL).c_str());
}

void HttpTransfer::SetHeaders() {
  const WebHeaders& headers = exchange_->GetOptions().headers;
  // Checked before the list exists: a throw further down would leak it, as headerList_ owns it
  // only at the end.
  for (const auto& [name, value] : headers) CheckHeader(name, value);
  curl_slist* list = curl_slist_append(nullptr, "Expect:");  // no pause before sending a body
  for (const auto& [name, value] : headers) {
    // How the body is framed is decided here and not by the caller.
    if (SameName(name, "Content-Length") || SameName(name, "Transfer-Encoding")) continue;
    // To libcurl, "Name:" means to leave the header out, while "Name;" sends it with an empty
    // value.
    list = curl_slist_append(list, (value.empty() ? name + ";" : name + ": " + value).c_str());
  }
  // Without a type from the caller, libcurl would add its form type to a POST; the bare name
  // prevents that.
  if (FindHeader(headers, "Content-Type") == nullptr)
    list = curl_slist_append(list, "Content-Type:");
  headerList_.reset(list);
  curl_easy_setopt(GetHandle(), CURLOPT_HTTPHEADER, list);
}

void HttpTransfer::SetBody() {
  const auto& [method, body] =
      std::tie(exchange_->GetOptions().method, exchange_->GetOptions().body);
  if (method == "GET" && body.empty()) return;
  if (method == "HEAD") {
    curl_easy_setopt(GetHandle(), CURLOPT_NOBODY, 1L);
    return;
  }
  // The method goes into the request line as it is, so only capital letters pass: "post" throws.
  for (const char c : method) {
    if (c < 'A' || c > 'Z') throw Error("\"" + method + "\" is no request method");
  }
  // The size is given because the body may contain zero bytes, at which libcurl would otherwise
  // stop. The bytes themselves are not copied, so the exchange's options must keep them unchanged
  // until the transfer ends.
  curl_easy_setopt(GetHandle(), CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
  curl_easy_setopt(GetHandle(), CURLOPT_POSTFIELDS,
                   body.empty() ? "" : reinterpret_cast<const char*>(body.data()));
  curl_easy_setopt(GetHandle(), CURLOPT_POST, 1L);
  // This changes only the word in the request line; a PUT, or a GET with a body, is otherwise sent
  // like a POST.
  if (method != "POST") curl_easy_setopt(GetHandle(), CURLOPT_CUSTOMREQUEST, method.c_str());
}

size_t HttpTransfer::OnHeader(char* data, size_t size, size_t count, HttpTransfer* self) {
  self->NoteSign();
  self->OnHeaderLine(Trim({data, size * count}));
  // Returning another count than was given would make libcurl fail the transfer.
  return size * count;
}

void HttpTransfer::OnHeaderLine(std::string_view line) {
  if (exchange_->HasHead()) return;  // what follows a chunked body
  if (line.empty()) return OnEndOfHead();
  if (line.starts_with("HTTP/")) {
    statusLine_ = line;
    // A new status line begins another head, so headers of an interim answer or a redirect don't
    // mix with those of the final one.
    headers_.clear();
    return;
  }
  const size_t colon = line.find(':');
  if (colon == std::string_view::npos) return;
  headers_.emplace_back(line.substr(0, colon), Trim(line.substr(colon + 1)));
}

// Heads of interim answers and of redirects are followed by another one.
void HttpTransfer::OnEndOfHead() {
  const int64_t status = GetStatus();
  const bool redirect =
      status >= 300 && status < 400 && FindHeader(headers_, "Location") != nullptr;
  // A 100 or a 302 with a Location is held back, while a 304 without one is published.
  if (status >= 200 && !redirect) PublishHead();
}

void HttpTransfer::PublishHead() {
  // OnEndOfHead, OnBody and End all come here; the first to arrive publishes and the others do
  // nothing.
  if (exchange_->HasHead()) return;
  const std::string* length = FindHeader(headers_, "Content-Length");
  // Read before the call below moves headers_ away, since `length` points into it. -1 stands for
  // no announced length.
  const int64_t announced = length == nullptr ? -1 : std::atoll(length->c_str());
  exchange_->SetHead(GetStatus(), std::move(headers_), announced);
}

int64_t HttpTransfer::GetStatus() const {
  long status = 0;
  curl_easy_getinfo(GetHandle(), CURLINFO_RESPONSE_CODE, &status);
  return status;
}

size_t HttpTransfer::OnBody(char* data, size_t size, size_t count, HttpTransfer* self) {
  self->paused_ = !self->exchange_->HasRoom();
  // libcurl keeps this piece and delivers it again after Resume, so it must not be added to the
  // exchange here.
  if (self->paused_) return CURL_WRITEFUNC_PAUSE;
  self->PublishHead();
  self->exchange_->AddBody({reinterpret_cast<const uint8_t*>(data), size * count});
  return size * count;
}

int HttpTransfer::OnProgress(HttpTransfer* self, curl_off_t, curl_off_t received, curl_off_t size,
                             curl_off_t sent) {
  // libcurl also calls this when nothing moves. Only a changed total counts as a sign: with moved_
  // at 500, 400 received and 100 sent change nothing. Otherwise the silence bound would never run
  // out.
  if (std::exchange(self->moved_, received + sent) != received + sent) self->NoteSign();
  if (size > 0) {
    self->exchange_->SetUploadProgress(static_cast<float>(sent) / static_cast<float>(size));
  }
  return 0;
}

void HttpTransfer::Resume() {
  if (!paused_ || !exchange_->HasRoom()) return;
  // Cleared before libcurl goes on, because curl_easy_pause may call OnBody at once, and that may
  // pause again. The new sign keeps the time spent waiting for room from counting as the server's
  // silence.
  paused_ = false;
  NoteSign();
  curl_easy_pause(GetHandle(), CURLPAUSE_CONT);
}

void HttpTransfer::End(CURLcode code) {
  if (code != CURLE_OK) {
    const char* reason = reason_[0] == 0 ? curl_easy_strerror(code) : reason_;
    return exchange_->End(WebResult::ConnectionError, reason);
  }
  PublishHead();
  if (GetStatus() < 400) return exchange_->End(WebResult::Success, {});
  // Without a space, find gives npos, which substr would throw on; the minimum makes it an empty
  // reason. "HTTP/1.1 404 Not Found" gives "404 Not Found".
  const size_t version = std::min(statusLine_.find(' '), statusLine_.size());
  exchange_->End(WebResult::ProtocolError, std::string(Trim(statusLine_.substr(version))));
}

}  // namespace scenix
