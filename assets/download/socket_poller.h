#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <mutex>
#include <vector>

#include "core/runtime/worker_thread.h"
#include "engine/web/socket_wait.h"

namespace Druv::Base {

using scenix::SocketWait;

// Waits for sockets on behalf of the transfers of one download queue. Any thread.
class SocketPoller {
 public:
  using Continuation = std::function<void(bool inTime)>;

  // Blocks until `wait` is over. False when that took longer than `seconds`. Throws Error once the
  // poller is stopped.
  bool Wait(SocketWait wait, int seconds);

  // Calls `next` on the poller's own thread once `wait` is over, the time is up or the poller is
  // stopped; at once for a wait that is over already. Never inside the call.
  void When(SocketWait wait, int seconds, Continuation next);

  // Ends every wait, present and future.
  void Stop() noexcept;
  bool IsStopped() const noexcept { return isStopped_; }

 private:
  using Clock = std::chrono::steady_clock;
  struct Pending {
    SocketWait wait;
    Clock::time_point end;
    Continuation next;
  };

  void Run(const std::stop_token& stop);
  void PollOnce(std::vector<Pending>& pending);

  std::atomic<bool> isStopped_ = false;
  scenix::WakeUp stopped_;  // raised for good by Stop
  scenix::WakeUp added_;
  std::mutex mutex_;
  std::vector<Pending> arrived_;  // guarded by mutex_
  bool isPolling_ = false;        // guarded by mutex_
  WorkerThread thread_;           // guarded by mutex_; last: it uses all of it
};

}  // namespace Druv::Base
