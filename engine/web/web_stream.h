#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>

#include "engine/base/error.h"
#include "engine/web/web_exchange.h"

namespace scenix {

// What a WebStream throws when its patience has passed.
class WebSilence : public Error {
 public:
  using Error::Error;
};

// One exchange for a worker thread, which it blocks: the body is read like a file, as fast as the
// caller takes it. One thread at a time; any options but a sink. An error status is an answer like
// any other here.
class WebStream {
 public:
  // Returns when the answer's head is there. `patience` is the longest wait for it, once the
  // request has its connection, and later for each further piece of the body; `stop` ends every
  // wait. Throws Error when no answer comes.
  explicit WebStream(WebRequestOptions options, std::chrono::milliseconds patience,
                     std::stop_token stop = {});
  WebStream(const WebStream&) = delete;
  ~WebStream();

  int64_t GetStatus() const;
  std::optional<std::string> GetHeader(std::string_view name) const;
  int64_t GetLength() const;  // as announced; -1 when the server didn't tell

  void SetPatience(std::chrono::milliseconds patience) noexcept { patience_ = patience; }

  // Waits for at least one byte; 0 at the end of the body. Throws Error when the body breaks off.
  size_t Read(std::span<uint8_t> buffer);

 private:
  void WaitFor(WebExchange::Until what);
  void GiveUp();
  template <class E = Error>
  [[noreturn]] void Fail(std::string_view reason);

  SharedRef<WebExchange> exchange_;
  std::chrono::milliseconds patience_;
  std::stop_token stop_;
  Bytes pieces_;
  size_t read_ = 0;  // how much of them
};

// Blocks until the request's body has left; nobody looks at the answer. Throws Error when the
// exchange ends before, by its time-out for example.
void SendAndForget(WebRequestOptions options);

}  // namespace scenix
