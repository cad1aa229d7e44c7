#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <utility>

#include "engine/web/web_request.h"

namespace scenix {

// What the caller of a request and the web thread share of it. Any thread; what a getter returns by
// reference no longer changes.
class WebExchange {
 public:
  enum class Delivery {
    Whole,                // the body is kept until the end
    PiecesOfAGoodAnswer,  // the caller takes it piece by piece, but an error page is kept
    Pieces
  };

  WebExchange(WebRequestOptions options, Delivery delivery);

  const WebRequestOptions& GetOptions() const noexcept { return options_; }

  // Of the caller.
  void LimitBody(int64_t most);
  WebResult GetResult() const;
  bool HasBegun() const;  // it has a connection of its own, or is over
  bool HasHead() const;
  int64_t GetStatus() const;
  const WebHeaders& GetHeaders() const;
  const Bytes& GetBody() const;
  std::optional<std::string> GetError() const;
  int64_t GetAnnouncedLength() const;  // of the body; -1 when unknown
  uint64_t GetDownloadedBytes() const;
  float GetProgress() const;
  float GetUploadProgress() const;
  bool HasPieces() const;
  // Puts all that has arrived since the last call into `pieces`. True when the web thread may have
  // stopped for lack of room and has to be woken.
  bool TakePieces(Bytes& pieces);
  // Blocks until it has begun, its body has left, or there is a head, or pieces; in any case no
  // longer than to the end. False when `patience` passed or `stop` was requested before.
  enum class Until { Begun, Sent, Head, Pieces };
  static constexpr std::chrono::hours kForever{24 * 365};
  bool Wait(Until what, std::chrono::milliseconds patience = kForever, std::stop_token stop = {});

  // Of the web thread.
  void SetBegun();
  void SetHead(int64_t status, WebHeaders headers, int64_t announced);
  bool HasRoom() const;  // false: the caller has to take pieces first
  void AddBody(std::span<const uint8_t> content);
  void SetUploadProgress(float progress);

  // Of both; the first end holds, and what still arrives is dropped.
  void End(WebResult result, std::string error);

 private:
  bool IsPieces() const noexcept;
  bool EndIfOverLimit();
  bool Has(Until what) const;

  const WebRequestOptions options_;
  const Delivery delivery_;

  mutable std::mutex mutex_;  // guards what follows
  std::condition_variable_any changed_;
  WebResult result_ = WebResult::Running;
  std::string error_;
  bool hasBegun_ = false;
  bool hasHead_ = false;
  int64_t status_ = 0;
  WebHeaders headers_;
  int64_t announced_ = -1;
  uint64_t received_ = 0;
  int64_t limit_ = INT64_MAX;
  float uploadProgress_ = 0;
  Bytes body_;
  Bytes pieces_;
};

}  // namespace scenix
