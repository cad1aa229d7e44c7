/*
 * Gives the main thread a handle on an exchange that the web thread works on. Send creates the
 * exchange, shares it with that thread and returns the handle; the getters read its state, while
 * Abort and LimitBody change it and then wake the thread. With a sink, either a step in the frame
 * loop's input phase or Wait takes the pieces that have arrived and passes them on. Until they are
 * taken the request still counts as running, so its end is not reported ahead of its data.
 */
#include "engine/web/web_request.h"

#include <string>
#include <utility>
#include <vector>

#include <arpa/inet.h>

#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/web/web_exchange.h"
#include "engine/web/web_thread.h"

namespace scenix {

namespace {

// Main thread: the requests whose bodies go to sinks.
std::vector<std::weak_ptr<WebRequest>> streaming;

const auto kHeader = Register<WebHeaders::value_type>("scenix.WebHeader")
                         .Field<&WebHeaders::value_type::first>("name")
                         .Field<&WebHeaders::value_type::second>("value");
const auto kOptions = Register<WebRequestOptions>()
                          .Field<&WebRequestOptions::method>()
                          .Field<&WebRequestOptions::url>()
                          .Field<&WebRequestOptions::body>()
                          .Field<&WebRequestOptions::timeoutSeconds>();
const auto kWebRequest = Register<WebRequest, AsyncOperation>()
                             .Method<&WebRequest::Send>()
                             .Method<&WebRequest::Abort>()
                             .Method<&WebRequest::IsDone>()
                             .Method<&WebRequest::GetResult>()
                             .Method<&WebRequest::GetUrl>()
                             .Method<&WebRequest::GetProgress>()
                             .Method<&WebRequest::GetUploadProgress>()
                             .Method<&WebRequest::GetDownloadedBytes>()
                             .Method<&WebRequest::GetStatus>()
                             .Method<&WebRequest::GetError>()
                             .Method<&WebRequest::GetHeader>()
                             .Method<&WebRequest::GetBody>()
                             .Method<&WebRequest::GetText>();
const bool kWebResult =
    RegisterEnum<WebResult, WebResult::Running, WebResult::Success, WebResult::ConnectionError,
                 WebResult::ProtocolError, WebResult::DataError>();

}  // namespace

void NameTheServer(WebRequestOptions& options, const std::string& name) {
  if (name.empty()) return;
  options.headers.emplace(options.headers.begin(), "Host", name);  // the first one counts
  std::string& url = options.url;
  const size_t schemeEnd = url.find("://");
  if (schemeEnd == std::string::npos) return;
  size_t start = schemeEnd + 3;
  // The host part ends at the first of these characters, so an @ in the query is not taken for the
  // end of an account. Without any of them, it reaches to the end of the URL.
  std::string host = url.substr(start, url.find_first_of("/?#", start) - start);
  const size_t account = host.rfind('@') + 1;  // 0 when there is none
  start += account;
  host.erase(0, account);
  const bool isVersion6 = host.starts_with('[');
  // A version 6 address has colons of its own, so it ends at its bracket and keeps both brackets;
  // any other host ends before the port.
  host = host.substr(0, isVersion6 ? host.find(']') + 1 : host.find(':'));
  // A host that is a name, such as cdn.test, stays in the URL; only the Host line has changed by
  // then.
  if (in_addr address; !isVersion6 && inet_pton(AF_INET, host.c_str(), &address) != 1) return;
  // The URL keeps its own port, so one in the name is left out here, though the Host line has it.
  url.replace(start, host.size(), name.substr(0, name.find(':')));
  options.connectTo = std::move(host);
}

// The first match counts, which is why NameTheServer inserts at the front. The pointer leads into
// `headers` and holds only until they change.
const std::string* FindHeader(const WebHeaders& headers, std::string_view name) {
  for (const auto& [key, value] : headers) {
    if (ToLower(key) == ToLower(name)) return &value;
  }
  return nullptr;
}

SharedRef<WebRequest> WebRequest::Send(WebRequestOptions options) {
  const SharedRef<WebRequest> request(new WebRequest(std::move(options)));
  // The options have been moved into the exchange, so the sink is looked up there.
  if (request->exchange_->GetOptions().sink) {
    // Initialising the static adds the step once, with the first request that has a sink.
    [[maybe_unused]] static const bool entered = [] {
      FrameLoop::AddStep(FrameLoop::Phase::Input, &DeliverToSinks);
      return true;
    }();
    streaming.push_back(request);
  }
  WebThread::Get().Start(request->exchange_);
  return request;
}

WebRequest::WebRequest(WebRequestOptions options) {
  // Even with a sink, the body of an error answer is kept for GetBody.
  const auto delivery =
      options.sink ? WebExchange::Delivery::PiecesOfAGoodAnswer : WebExchange::Delivery::Whole;
  exchange_ = std::make_shared<WebExchange>(std::move(options), delivery);
}

WebRequest::~WebRequest() {
  // Asks the exchange itself, since GetResult also says Running when an ended exchange still has
  // pieces.
  if (exchange_->GetResult() == WebResult::Running) Abort();
}

void WebRequest::Abort() {
  exchange_->End(WebResult::ConnectionError, "the request was aborted");
  Bytes dropped;
  // Pieces left behind would keep GetResult at Running.
  exchange_->TakePieces(dropped);
  WebThread::Get().Wake();
}

void WebRequest::LimitBody(int64_t most) {
  exchange_->LimitBody(most);
  WebThread::Get().Wake();  // it may have ended
}

void WebRequest::DeliverToSink() {
  if (!exchange_->HasPieces()) return;
  Bytes pieces;
  if (exchange_->TakePieces(pieces)) WebThread::Get().Wake();
  // Stays false when the sink throws inside Guard, so an exception counts as a refusal.
  bool wanted = false;
  Guard([&] { wanted = exchange_->GetOptions().sink(pieces.data(), pieces.size()); });
  if (wanted) return;
  // GetResult and GetError look at this first, so the refusal shows as DataError and not as the
  // ConnectionError that Abort sets.
  refused_ = true;
  Abort();
}

void WebRequest::DeliverToSinks() {
  const auto requests = streaming;  // a sink may send further requests
  for (const auto& weak : requests) {
    // The lock keeps the request alive during the call, even if its sink lets go of the last other
    // reference. One that an earlier sink has dropped is skipped.
    if (const auto request = weak.lock()) request->DeliverToSink();
  }
  // Comes after the delivery, so a request whose last pieces were just taken leaves the list in
  // the same frame.
  std::erase_if(streaming, [](const auto& weak) {
    const auto request = weak.lock();
    return !request || request->IsDone();
  });
}

// Hands over the pieces itself: with a sink, the request could not become done while they lie
// untaken, and no frame runs meanwhile.
void WebRequest::Wait() {
  while (!IsDone()) {
    exchange_->Wait(WebExchange::Until::Pieces);
    DeliverToSink();
  }
}

bool WebRequest::IsDone() const {
  return GetResult() != WebResult::Running;
}

bool WebRequest::HasBegun() const {
  return exchange_->HasBegun();
}

WebResult WebRequest::GetResult() const {
  if (refused_) return WebResult::DataError;
  // Must be read before HasPieces. The other way round, the last piece and the end could both
  // arrive between the two calls, and the request would seem done with data still untaken.
  const WebResult result = exchange_->GetResult();
  return exchange_->HasPieces() ? WebResult::Running : result;  // what came goes to the sink first
}

const std::string& WebRequest::GetUrl() const noexcept {
  return exchange_->GetOptions().url;
}

float WebRequest::GetProgress() const {
  return exchange_->GetProgress();
}

float WebRequest::GetUploadProgress() const {
  return exchange_->GetUploadProgress();
}

uint64_t WebRequest::GetDownloadedBytes() const {
  return exchange_->GetDownloadedBytes();
}

int64_t WebRequest::GetStatus() const {
  return exchange_->GetStatus();
}

std::optional<std::string> WebRequest::GetError() const {
  if (refused_) return "the receiver refused the body";
  if (!IsDone()) return std::nullopt;
  return exchange_->GetError();
}

std::optional<std::string> WebRequest::GetHeader(std::string_view name) const {
  const std::string* value = FindHeader(exchange_->GetHeaders(), name);
  return value == nullptr ? std::nullopt : std::optional(*value);
}

const WebHeaders& WebRequest::GetHeaders() const {
  return exchange_->GetHeaders();
}

const Bytes& WebRequest::GetBody() const {
  return exchange_->GetBody();
}

std::string WebRequest::GetText() const {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  const Bytes& body = GetBody();
  std::string_view text(reinterpret_cast<const char*>(body.data()), body.size());
  // Only the copy loses the mark: of the eight bytes EF BB BF "hello" this returns five, while
  // GetBody still has all eight.
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  return std::string(text);
}

}  // namespace scenix
