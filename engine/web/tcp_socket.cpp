/*
 * Drives a connection in steps: a call that can't finish returns the descriptor and events to wait
 * for, and is then repeated. Connecting leads from the host lookup through the found addresses,
 * one after the other, until one accepts. The members keep the progress between calls, and Close
 * clears it for a new start.
 */
#include "engine/web/tcp_socket.h"

#include <cerrno>

#include <fmt/core.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace scenix {

TcpSocket::~TcpSocket() {
  Close();
}

SocketWait TcpSocket::Connect(const std::string& host, uint16_t port) {
  // The lookup survives between calls until its result is taken; after that found_ isn't empty and
  // later calls go straight to the addresses.
  if (found_.empty()) {
    if (!lookup_) lookup_.emplace(host);
    if (const SocketWait wait = lookup_->Wait()) return wait;
    found_ = lookup_->Take();
    lookup_.reset();
    if (family_ == Family::IPv4) std::erase_if(found_, [](auto& one) { return one.IsIPv6(); });
    if (found_.empty()) throw HostNotFound(host, "it has no IPv4 address");
  }
  return Connect(found_, port);
}

SocketWait TcpSocket::Connect(const std::vector<SocketAddress>& addresses, uint16_t port) {
  if (fd_ >= 0) {
    pollfd attempt = {fd_, POLLOUT, 0};
    // Polling without a timeout only asks whether the attempt is over. If it is, SO_ERROR holds
    // its outcome: 0 for connected, otherwise the reason, and the loop goes on to the next
    // address.
    if (poll(&attempt, 1, 0) <= 0) return {fd_, POLLOUT};
    socklen_t size = sizeof lastError_;
    getsockopt(fd_, SOL_SOCKET, SO_ERROR, &lastError_, &size);
    isConnected_ = lastError_ == 0;
  }
  while (!isConnected_) {
    if (tried_ == addresses.size()) {
      // Copied before Close, which empties found_, and `addresses` may refer to that.
      const std::string last = addresses.empty() ? "" : addresses.back().GetHost();
      Close();
      throw SocketError(fmt::format("connect to {}:{}", last, port), lastError_);
    }
    if (Start(addresses[tried_++].WithPort(port))) return {fd_, POLLOUT};
  }
  const int on = 1;
  setsockopt(fd_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  return {};
}

// False when connecting failed or succeeded at once.
bool TcpSocket::Start(const SocketAddress& address) {
  if (fd_ >= 0) close(fd_);
  fd_ = socket(address.Get()->sa_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  isConnected_ = fd_ >= 0 && connect(fd_, address.Get(), address.GetSize()) == 0;
  // errno comes from whichever call failed, socket or connect.
  lastError_ = isConnected_ ? 0 : errno;
  return lastError_ == EINPROGRESS;
}

SocketWait TcpSocket::Send(const uint8_t* data, int size, int& sent) {
  // MSG_NOSIGNAL turns a write to a closed connection into an error instead of a SIGPIPE.
  const ssize_t done = send(fd_, data, static_cast<size_t>(size), MSG_NOSIGNAL);
  if (done < 0 && (errno == EAGAIN || errno == EINTR)) return {fd_, POLLOUT};
  if (done < 0) throw SocketError("send the request", errno);
  sent = static_cast<int>(done);
  return {};
}

SocketWait TcpSocket::Receive(uint8_t* buffer, int size, int& received) {
  const ssize_t done = recv(fd_, buffer, static_cast<size_t>(size), 0);
  if (done < 0 && (errno == EAGAIN || errno == EINTR)) return {fd_, POLLIN};
  if (done < 0) throw SocketError("receive the answer", errno);
  received = static_cast<int>(done);
  return {};
}

bool TcpSocket::IsIdle() const noexcept {
  uint8_t next;
  // Peeking leaves the data in place. EAGAIN means open and nothing to read; 0 would mean that the
  // other side has ended.
  return isConnected_ && recv(fd_, &next, 1, MSG_PEEK) < 0 && errno == EAGAIN;
}

void TcpSocket::Shutdown() {
  if (shutdown(fd_, SHUT_RDWR) != 0 && errno != ENOTCONN) {
    throw SocketError("shut the connection down", errno);
  }
}

void TcpSocket::Close() noexcept {
  if (fd_ >= 0) close(fd_);
  fd_ = -1;
  isConnected_ = false;
  tried_ = 0;
  lookup_.reset();
  found_.clear();
}

}  // namespace scenix
