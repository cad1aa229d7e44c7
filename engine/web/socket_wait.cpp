/*
 * Waits with poll() for a socket, a deadline or a stop signal, whichever comes first. WakeUp gives
 * the signal through an eventfd that stays readable from Raise until Lower, so a raise that
 * precedes the wait isn't lost.
 */
#include "engine/web/socket_wait.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>

#include <fmt/core.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace scenix {

SocketError::SocketError(const std::string& tried, int code)
    : SocketError(code, fmt::format("can't {}: {}", tried, std::strerror(code))) {}

std::string SocketError::GetName() const {
  const char* name = strerrorname_np(code_);
  return name == nullptr ? std::to_string(code_) : name;
}

WakeUp::WakeUp() : fd_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (fd_ < 0) throw SocketError("make an event", errno);
}

WakeUp::~WakeUp() {
  close(fd_);
}

void WakeUp::Raise() noexcept {
  eventfd_write(fd_, 1);
}

void WakeUp::Lower() noexcept {
  eventfd_t count;
  // One read resets the count to zero, however often it was raised.
  eventfd_read(fd_, &count);
}

SocketWait WakeUp::Wait() const noexcept {
  return {fd_, POLLIN};
}

Waited WaitFor(SocketWait wait, const WakeUp& stop, std::chrono::milliseconds patience) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + patience;
  pollfd fds[] = {{wait.fd, wait.events, 0}, {stop.Wait().fd, POLLIN, 0}};
  for (;;) {
    // Rounded up: 0.4 ms left becomes 1, where 0 would time out early.
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
    const int ready = poll(fds, 2, static_cast<int>(std::clamp<int64_t>(left, 0, INT_MAX)));
    // Looked at first, so a stop wins over a ready socket.
    if (fds[1].revents != 0) return Waited::Stopped;
    if (ready > 0) return Waited::Ready;
    // The default patience of 31,536,000,000 ms exceeds INT_MAX, so it takes several polls.
    if (ready == 0 && left <= INT_MAX) return Waited::TimedOut;
    if (ready < 0 && errno != EINTR) throw SocketError("wait for a socket", errno);
  }
}

}  // namespace scenix
