#pragma once

#include <atomic>
#include <chrono>
#include <list>

#include "engine/web/http_transfer.h"

namespace scenix {

// The requests to one server, in the order of asking. Five of them work at a time; one on which
// nothing has moved for a while gives up its place to the next, but keeps its connection until it
// ends. Web thread only.
class HostQueue {
 public:
  using Transfers = std::list<HttpTransfer>;  // libcurl knows them by their addresses
  using TimePoint = HttpTransfer::TimePoint;

  static constexpr size_t kWorking = 5;
  static constexpr size_t kMostConnections = 20;  // with those that gave up their places

  // How long nothing has to move for that. Tests set it, from any thread.
  static inline std::atomic<std::chrono::milliseconds> patience{std::chrono::seconds(2)};

  explicit HostQueue(CURLM* multi) : multi_(multi) {}

  // Takes the first transfer out of the list.
  void Add(Transfers& from);
  void Resume();  // those whose callers have made room
  // Ends what is late, drops what has ended and hands libcurl what may start.
  void Advance(TimePoint now);
  void End(const char* reason);  // all of them

  TimePoint GetNextChange(TimePoint now) const;  // when Advance has something to do by itself
  bool IsEmpty() const noexcept { return running_.empty() && waiting_.empty(); }

 private:
  bool HasPlace(TimePoint now) const;

  CURLM* const multi_;
  Transfers running_;
  Transfers waiting_;
};

}  // namespace scenix
