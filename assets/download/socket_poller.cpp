#include "assets/download/socket_poller.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include <poll.h>

#include "engine/base/error.h"

namespace Druv::Base {

bool SocketPoller::Wait(SocketWait wait, int seconds) {
  const scenix::Waited waited = scenix::WaitFor(wait, stopped_, std::chrono::seconds(seconds));
  if (waited == scenix::Waited::Stopped) throw scenix::Error("the download was stopped");
  return waited == scenix::Waited::Ready;
}

void SocketPoller::When(SocketWait wait, int seconds, Continuation next) {
  WorkerThread last;  // past its last step; joined outside of the lock
  {
    std::lock_guard lock(mutex_);
    arrived_.push_back({wait, Clock::now() + std::chrono::seconds(seconds), std::move(next)});
    if (!std::exchange(isPolling_, true)) {
      last =
          std::exchange(thread_, WorkerThread([this](const std::stop_token& stop) { Run(stop); }));
    }
  }
  added_.Raise();
}

void SocketPoller::Stop() noexcept {
  isStopped_ = true;
  stopped_.Raise();
  added_.Raise();
}

void SocketPoller::Run(const std::stop_token& stop) {
  const std::stop_callback end(stop, [this] { Stop(); });
  std::vector<Pending> pending;
  for (;;) {
    {
      std::lock_guard lock(mutex_);
      std::move(arrived_.begin(), arrived_.end(), std::back_inserter(pending));
      arrived_.clear();
      isPolling_ = !pending.empty() || !stop.stop_requested();
      if (!isPolling_) return;
    }
    PollOnce(pending);
  }
}

void SocketPoller::PollOnce(std::vector<Pending>& pending) {
  std::vector<pollfd> fds = {{added_.Wait().fd, POLLIN, 0}};
  auto end = Clock::time_point::max();
  for (const Pending& one : pending) {
    fds.push_back({one.wait.fd, one.wait.events, 0});  // poll() skips a descriptor below 0
    end = std::min(end, one.wait && !isStopped_ ? one.end : Clock::time_point::min());
  }
  int timeout = -1;
  if (end != Clock::time_point::max()) {
    const auto now = Clock::now();
    timeout =
        end <= now
            ? 0
            : static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(end - now).count());
  }
  poll(fds.data(), fds.size(), timeout);
  if (fds[0].revents != 0) added_.Lower();

  std::vector<std::pair<Continuation, bool>> over;
  std::vector<Pending> left;
  const auto now = Clock::now();
  for (size_t i = 0; i < pending.size(); ++i) {
    const bool isReady = !pending[i].wait || fds[i + 1].revents != 0;
    if (isReady || isStopped_ || pending[i].end <= now) {
      over.emplace_back(std::move(pending[i].next), isReady);
    } else {
      left.push_back(std::move(pending[i]));
    }
  }
  pending = std::move(left);
  for (const auto& [next, isReady] : over) next(isReady);
}

}  // namespace Druv::Base
