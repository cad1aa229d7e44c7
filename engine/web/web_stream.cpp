/*
 * Turns an exchange that the web thread runs into blocking calls for a worker thread. The
 * constructor starts the exchange and returns once the head is there; Read then fetches pieces of
 * the body and hands them out in portions of the caller's size. Failures go through Fail, which
 * first ends the exchange, so no transfer goes on for a stream that has thrown. SendAndForget is
 * the short way for requests whose answer doesn't matter.
 */
#include "engine/web/web_stream.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/web/web_exchange.h"
#include "engine/web/web_thread.h"

namespace scenix {

WebStream::WebStream(WebRequestOptions options, std::chrono::milliseconds patience,
                     std::stop_token stop)
    : exchange_(std::make_shared<WebExchange>(std::move(options), WebExchange::Delivery::Pieces)),
      patience_(patience),
      stop_(std::move(stop)) {
  WebThread::Get().Start(exchange_);
  // Patience doesn't count yet: a request may have to queue for its connection first.
  exchange_->Wait(WebExchange::Until::Begun, WebExchange::kForever, stop_);
  WaitFor(WebExchange::Until::Head);
  // The wait is also over when the exchange ends without a head, so its success alone proves
  // nothing.
  if (!exchange_->HasHead()) Fail(*exchange_->GetError());
}

WebStream::~WebStream() {
  GiveUp();
}

void WebStream::GiveUp() {
  // A finished exchange keeps its result. A running one is ended here, and the web thread is woken
  // to drop its transfer.
  if (exchange_->GetResult() != WebResult::Running) return;
  exchange_->End(WebResult::ConnectionError, "the request was given up");
  WebThread::Get().Wake();
}

template <class E>
void WebStream::Fail(std::string_view reason) {
  GiveUp();
  const WebRequestOptions& options = exchange_->GetOptions();
  throw E(fmt::format("{} {} failed: {}", options.method, options.url, reason));
}

void WebStream::WaitFor(WebExchange::Until what) {
  if (exchange_->Wait(what, patience_, stop_)) return;
  // Wait fails in the same way for a stop and for lost patience, so the token tells which it was.
  if (stop_.stop_requested()) Fail("it was cancelled");
  Fail<WebSilence>(fmt::format("no answer for {} ms", patience_.count()));
}

int64_t WebStream::GetStatus() const {
  return exchange_->GetStatus();
}

std::optional<std::string> WebStream::GetHeader(std::string_view name) const {
  const std::string* value = FindHeader(exchange_->GetHeaders(), name);
  return value == nullptr ? std::nullopt : std::optional(*value);
}

int64_t WebStream::GetLength() const {
  return exchange_->GetAnnouncedLength();
}

size_t WebStream::Read(std::span<uint8_t> buffer) {
  // With 25,000 bytes in pieces_ and a buffer of 10,000, three calls return 10,000, 10,000 and
  // 5,000. Only the fourth waits again.
  if (read_ == pieces_.size()) {
    WaitFor(WebExchange::Until::Pieces);
    if (exchange_->TakePieces(pieces_)) WebThread::Get().Wake();
    read_ = 0;
  }
  // Still empty after the wait means that the body is over, either broken off or complete.
  if (pieces_.empty()) {
    if (exchange_->GetResult() == WebResult::ConnectionError) Fail(*exchange_->GetError());
    return 0;
  }
  const size_t size = std::min(buffer.size(), pieces_.size() - read_);
  std::copy_n(pieces_.begin() + static_cast<std::ptrdiff_t>(read_), size, buffer.begin());
  read_ += size;
  return size;
}

void SendAndForget(WebRequestOptions options) {
  options.waitSeconds = options.timeoutSeconds;
  options.isUrgent = true;
  const auto exchange =
      std::make_shared<WebExchange>(std::move(options), WebExchange::Delivery::Whole);
  WebThread::Get().Start(exchange);
  exchange->Wait(WebExchange::Until::Sent);
  // Judged by the upload and not by the result: once the body has left, a later failure of the
  // exchange is of no interest.
  if (exchange->GetUploadProgress() >= 1) return;
  throw Error(fmt::format("can't send to {}: {}", exchange->GetOptions().url,
                          exchange->GetError().value_or("it takes too long")));
}

}  // namespace scenix
