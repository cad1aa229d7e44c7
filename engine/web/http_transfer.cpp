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
std::string GetPart(CURLU* address, CURLUPart part) {
  char* text = nullptr;
  curl_url_get(address, part, &text, 0);
  const std::unique_ptr<char, FreeAddress> owned(text);
  return text == nullptr ? "" : text;
}

bool SameName(std::string_view a, std::string_view b) {
  return ToLower(a) == ToLower(b);
}

}  // namespace

HttpTransfer::HttpTransfer(SharedRef<WebExchange> exchange)
    : exchange_(std::move(exchange)), handle_(curl_easy_init()) {
  if (!handle_) throw Error("can't begin a web request: out of memory");
  CURL* handle = GetHandle();
  const WebRequestOptions& options = exchange_->GetOptions();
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
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, &OnProgress);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, this);
  SetAddress();
  SetHeaders();
  SetBody();
  Authorities::ApplyToTransfer(handle);
  Allow(options.waitSeconds);
}

void HttpTransfer::Allow(int seconds) {
  if (exchange_->GetOptions().timeoutSeconds <= 0) return;
  deadline_ = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
}

void HttpTransfer::EndAsLate() {
  const WebRequestOptions& options = exchange_->GetOptions();
  exchange_->End(WebResult::ConnectionError,
                 hasConnection_
                     ? fmt::format("no whole answer within {} s", options.timeoutSeconds)
                     : fmt::format("no free connection within {} s", options.waitSeconds));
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
  if (!connectTo.empty()) {
    // An empty port stands for any: the address keeps the URL's.
    if (connectTo.find(':') != std::string::npos && !connectTo.starts_with('[')) {
      connectTo = '[' + connectTo + ']';
    }
    connectTo_.reset(curl_slist_append(nullptr, fmt::format("{}::{}:", host, connectTo).c_str()));
    curl_easy_setopt(GetHandle(), CURLOPT_CONNECT_TO, connectTo_.get());
  }
  // A request over https relies on a proven server, also after a redirect.
  const bool isSecure = GetPart(address.get(), CURLUPART_SCHEME) == "https";
  curl_easy_setopt(GetHandle(), CURLOPT_REDIR_PROTOCOLS_STR, isSecure ? "https" : "http,https");
  curl_easy_setopt(GetHandle(), CURLOPT_URL, GetPart(address.get(), CURLUPART_URL).c_str());
}

void HttpTransfer::SetHeaders() {
  const WebHeaders& headers = exchange_->GetOptions().headers;
  for (const auto& [name, value] : headers) CheckHeader(name, value);
  curl_slist* list = curl_slist_append(nullptr, "Expect:");  // no pause before sending a body
  for (const auto& [name, value] : headers) {
    // How the body is framed is decided here and not by the caller.
    if (SameName(name, "Content-Length") || SameName(name, "Transfer-Encoding")) continue;
    list = curl_slist_append(list, (value.empty() ? name + ";" : name + ": " + value).c_str());
  }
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
  for (const char c : method) {
    if (c < 'A' || c > 'Z') throw Error("\"" + method + "\" is no request method");
  }
  curl_easy_setopt(GetHandle(), CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
  curl_easy_setopt(GetHandle(), CURLOPT_POSTFIELDS,
                   body.empty() ? "" : reinterpret_cast<const char*>(body.data()));
  curl_easy_setopt(GetHandle(), CURLOPT_POST, 1L);
  if (method != "POST") curl_easy_setopt(GetHandle(), CURLOPT_CUSTOMREQUEST, method.c_str());
}

size_t HttpTransfer::OnHeader(char* data, size_t size, size_t count, HttpTransfer* self) {
  self->OnHeaderLine(Trim({data, size * count}));
  return size * count;
}

void HttpTransfer::OnHeaderLine(std::string_view line) {
  if (exchange_->HasHead()) return;  // what follows a chunked body
  if (line.empty()) return OnEndOfHead();
  if (line.starts_with("HTTP/")) {
    statusLine_ = line;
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
  if (status >= 200 && !redirect) PublishHead();
}

void HttpTransfer::PublishHead() {
  if (exchange_->HasHead()) return;
  const std::string* length = FindHeader(headers_, "Content-Length");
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
  if (self->paused_) return CURL_WRITEFUNC_PAUSE;
  self->PublishHead();
  self->exchange_->AddBody({reinterpret_cast<const uint8_t*>(data), size * count});
  return size * count;
}

// Called from the look-up of the host on, but not while the transfer waits for its turn.
int HttpTransfer::OnProgress(HttpTransfer* self, curl_off_t, curl_off_t, curl_off_t size,
                             curl_off_t sent) {
  if (!std::exchange(self->hasConnection_, true))
    self->Allow(self->exchange_->GetOptions().timeoutSeconds);
  if (size > 0) {
    self->exchange_->SetUploadProgress(static_cast<float>(sent) / static_cast<float>(size));
  }
  return 0;
}

void HttpTransfer::Resume() {
  if (!paused_ || !exchange_->HasRoom()) return;
  curl_easy_pause(GetHandle(), CURLPAUSE_CONT);
}

void HttpTransfer::End(CURLcode code) {
  if (code != CURLE_OK) {
    const char* reason = reason_[0] == 0 ? curl_easy_strerror(code) : reason_;
    return exchange_->End(WebResult::ConnectionError, reason);
  }
  PublishHead();
  if (GetStatus() < 400) return exchange_->End(WebResult::Success, {});
  const size_t version = std::min(statusLine_.find(' '), statusLine_.size());
  exchange_->End(WebResult::ProtocolError, std::string(Trim(statusLine_.substr(version))));
}

}  // namespace scenix
