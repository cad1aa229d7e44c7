/*
 * Holds the state of one request between the thread that asked and the web thread, under one
 * mutex. The web thread reports the beginning, the head and the content; the caller polls the
 * getters or blocks in Wait, which the changes wake. Content goes either into a body that is shown
 * at the end or into pieces that the caller takes out meanwhile. Once the result is no longer
 * Running, later heads, content and ends are ignored.
 */
#include "engine/web/web_exchange.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "engine/web/download_limit.h"

namespace scenix {

namespace {

// A threshold, not a hard bound: AddBody still appends whole what it is given, so the pieces may
// grow past it.
constexpr size_t kMostWaitingPieces = 1 << 20;
constexpr int64_t kMostReserved = 64 << 20;  // an announced length is only a claim

const WebHeaders kNoHeaders;
const Bytes kNoBody;

}  // namespace

WebExchange::WebExchange(WebRequestOptions options, Delivery delivery)
    : options_(std::move(options)), delivery_(delivery) {}

// Needs the mutex, as it reads the status. With PiecesOfAGoodAnswer a 200 is handed out in pieces,
// while a 404 goes into the body.
bool WebExchange::IsPieces() const noexcept {
  return delivery_ == Delivery::Pieces ||
         (delivery_ == Delivery::PiecesOfAGoodAnswer && status_ < 400);
}

void WebExchange::LimitBody(int64_t most) {
  std::lock_guard lock(mutex_);
  limit_ = most;
  // The length may be known already, so the new limit is applied at once, even to a Success. An
  // earlier failure keeps its own error.
  if (result_ == WebResult::Running || result_ == WebResult::Success) EndIfOverLimit();
}

// Needs the mutex. The larger of the announced and the received length counts: with a limit of 10,
// an announced 20 ends the request at its head, while exactly 10 bytes pass.
bool WebExchange::EndIfOverLimit() {
  if (std::max<int64_t>(announced_, received_) <= limit_) return false;
  result_ = WebResult::DataError;
  error_ = "the answer has more than the " + std::to_string(limit_) + " bytes that are expected";
  if (status_ >= 400) error_ = std::to_string(status_) + ", and " + error_;
  body_ = Bytes();
  changed_.notify_all();
  return true;
}

WebResult WebExchange::GetResult() const {
  std::lock_guard lock(mutex_);
  return result_;
}

bool WebExchange::HasBegun() const {
  std::lock_guard lock(mutex_);
  return Has(Until::Begun);
}

bool WebExchange::HasHead() const {
  std::lock_guard lock(mutex_);
  return hasHead_;
}

int64_t WebExchange::GetStatus() const {
  std::lock_guard lock(mutex_);
  return status_;
}

const WebHeaders& WebExchange::GetHeaders() const {
  std::lock_guard lock(mutex_);
  // The empty set stands in until the head is there, so no caller holds a reference to `headers_`
  // while SetHead fills it.
  return hasHead_ ? headers_ : kNoHeaders;
}

const Bytes& WebExchange::GetBody() const {
  std::lock_guard lock(mutex_);
  // While the request runs, AddBody may move the content to new memory, so no reference to it is
  // given out yet.
  return result_ == WebResult::Running ? kNoBody : body_;
}

std::optional<std::string> WebExchange::GetError() const {
  std::lock_guard lock(mutex_);
  if (result_ == WebResult::Running || result_ == WebResult::Success) return std::nullopt;
  return error_;
}

int64_t WebExchange::GetAnnouncedLength() const {
  std::lock_guard lock(mutex_);
  return announced_;
}

uint64_t WebExchange::GetDownloadedBytes() const {
  std::lock_guard lock(mutex_);
  return received_;
}

float WebExchange::GetProgress() const {
  std::lock_guard lock(mutex_);
  if (result_ == WebResult::Success) return 1;
  // An unknown length (-1) or an empty body stays at 0 until the Success above makes it 1.
  if (announced_ <= 0) return 0;
  const auto part = static_cast<double>(received_) / static_cast<double>(announced_);
  return static_cast<float>(std::min(part, 1.0));
}

float WebExchange::GetUploadProgress() const {
  std::lock_guard lock(mutex_);
  // An answer ends the upload for the caller, even if the last reported progress was below 1.
  return hasHead_ ? 1 : uploadProgress_;
}

bool WebExchange::HasPieces() const {
  std::lock_guard lock(mutex_);
  return !pieces_.empty();
}

bool WebExchange::TakePieces(Bytes& pieces) {
  pieces.clear();
  std::lock_guard lock(mutex_);
  // Hands the content over without copying it. `pieces` was cleared before, so the exchange is
  // left with none.
  pieces.swap(pieces_);
  return pieces.size() >= kMostWaitingPieces;
}

bool WebExchange::Has(Until what) const {
  // The end fulfils each condition, so no waiter is left hanging. Needs the mutex.
  if (result_ != WebResult::Running) return true;
  switch (what) {
    case Until::Begun:
      return hasBegun_;
    case Until::Sent:
      return hasHead_ || uploadProgress_ >= 1;
    case Until::Head:
      return hasHead_;
    case Until::Pieces:
      return !pieces_.empty();
  }
  return true;
}

bool WebExchange::Wait(Until what, std::chrono::milliseconds patience, std::stop_token stop) {
  std::unique_lock lock(mutex_);
  // The condition is looked at even when `stop` was requested or `patience` is 0, so what is
  // already there still gives true.
  return changed_.wait_for(lock, stop, patience, [&] { return Has(what); });
}

void WebExchange::SetBegun() {
  std::lock_guard lock(mutex_);
  hasBegun_ = true;
  changed_.notify_all();
}

void WebExchange::SetHead(int64_t status, WebHeaders headers, int64_t announced) {
  std::lock_guard lock(mutex_);
  if (result_ != WebResult::Running) return;
  status_ = status;
  headers_ = std::move(headers);
  announced_ = announced;
  hasHead_ = true;
  // Comes after the status is stored, because the error text and IsPieces below read it.
  if (EndIfOverLimit()) return;
  if (!IsPieces())
    body_.reserve(static_cast<size_t>(std::clamp<int64_t>(announced, 0, kMostReserved)));
  changed_.notify_all();
}

bool WebExchange::HasRoom() const {
  std::lock_guard lock(mutex_);
  return pieces_.size() < kMostWaitingPieces;
}

void WebExchange::AddBody(std::span<const uint8_t> content) {
  std::lock_guard lock(mutex_);
  if (result_ != WebResult::Running) return;
  received_ += content.size();
  if (EndIfOverLimit()) return;
  // The memory limit is for a body that is kept. Pieces leave as the caller takes them, so their
  // total may be larger.
  if (IsPieces() || std::max<int64_t>(announced_, received_) <= kLargestDownload) {
    Bytes& target = IsPieces() ? pieces_ : body_;
    target.insert(target.end(), content.begin(), content.end());
  } else {
    result_ = WebResult::ConnectionError;
    error_ = kTooLargeForMemory;
    body_ = Bytes();
  }
  changed_.notify_all();
}

void WebExchange::SetUploadProgress(float progress) {
  std::lock_guard lock(mutex_);
  uploadProgress_ = progress;
  // Waiters care for a finished upload alone, so smaller steps wake nobody.
  if (progress >= 1) changed_.notify_all();
}

void WebExchange::End(WebResult result, std::string error) {
  std::lock_guard lock(mutex_);
  // The first end wins: a late failure can't replace a Success. What `body_` holds by then stays
  // and can be read, after a failure too.
  if (result_ != WebResult::Running) return;
  result_ = result;
  error_ = std::move(error);
  changed_.notify_all();
}

}  // namespace scenix
