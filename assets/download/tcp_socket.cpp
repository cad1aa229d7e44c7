/*
 * Connects and moves bytes over a non-blocking socket, step by step. A caller repeats the same
 * call while it gets a wait back, and an empty wait means that the step is done. Connect keeps its
 * progress in the members between calls: first the look-up, then the addresses left to try, then
 * the descriptor. Close resets these, so that the next Connect starts over.
 */
#include "assets/download/tcp_socket.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <thread>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace Druv::Base {

SocketError::SocketError(const std::string& tried, int code)
    : Error(fmt::format("can't {}: {}", tried, std::strerror(code))), code_(code) {}

// The system's look-up of a name can't be broken off, so it runs on a thread of its own that
// nobody waits for. The thread touches only what it shares with this object.
class TcpSocket::Lookup {
 public:
  explicit Lookup(const std::string& host) : answer_(std::make_shared<Answer>()) {
    // The thread holds its own reference to the answer, so Close may drop the Lookup while
    // getaddrinfo still runs.
    std::thread([host, answer = answer_] {
      addrinfo wanted{};
      wanted.ai_family = AF_INET;
      wanted.ai_socktype = SOCK_STREAM;
      addrinfo* found = nullptr;
      answer->error = getaddrinfo(host.c_str(), nullptr, &wanted, &found);
      for (const addrinfo* one = found; one != nullptr; one = one->ai_next) {
        answer->addresses.push_back(reinterpret_cast<const sockaddr_in*>(one->ai_addr)->sin_addr);
      }
      if (found != nullptr) freeaddrinfo(found);
      // Publishes the error and the addresses written above. It comes before Raise, so that a
      // caller woken by it finds the answer there.
      answer->isThere = true;
      answer->done.Raise();
    }).detach();
  }

  SocketWait Wait() const { return answer_->isThere ? SocketWait() : answer_->done.Wait(); }

  // Moves the addresses out, so it works once; Connect drops the Lookup right after.
  std::vector<in_addr> Take(const std::string& host) {
    if (answer_->error != 0) {
      throw scenix::Error(
          fmt::format("can't find the host {}: {}", host, gai_strerror(answer_->error)));
    }
    return std::move(answer_->addresses);
  }

 private:
  struct Answer {
    WakeUp done;
    std::atomic<bool> isThere = false;  // set last
    int error = 0;
    std::vector<in_addr> addresses;
  };
  std::shared_ptr<Answer> answer_;
};

TcpSocket::TcpSocket() = default;

TcpSocket::~TcpSocket() {
  Close();
}

SocketWait TcpSocket::Connect(const std::string& host, uint16_t port) {
  if (!lookup_ && addresses_.empty() && fd_ < 0) {
    in_addr address;
    if (inet_pton(AF_INET, host.c_str(), &address) == 1) {
      addresses_ = {address};
    } else {
      lookup_ = std::make_unique<Lookup>(host);
    }
  }
  if (lookup_) {
    if (const SocketWait wait = lookup_->Wait()) return wait;
    addresses_ = lookup_->Take(host);
    // StartNext takes from the back, so this keeps the system's order: A, B, C is stored as C, B,
    // A and A is tried first.
    std::reverse(addresses_.begin(), addresses_.end());
    lookup_.reset();
  }
  // A descriptor here means that an earlier call began connecting and the socket became writable.
  // That happens on failure as well, so SO_ERROR tells which it was.
  if (fd_ >= 0) {
    socklen_t size = sizeof lastError_;
    getsockopt(fd_, SOL_SOCKET, SO_ERROR, &lastError_, &size);
    isConnected_ = lastError_ == 0;
  }
  while (!isConnected_) {
    if (addresses_.empty()) {
      // Clears the state before throwing, while lastError_ keeps the reason of the last address
      // tried.
      Close();
      throw SocketError(fmt::format("connect to {}:{}", host, port), lastError_);
    }
    if (StartNext(port)) return {fd_, POLLOUT};
  }
  addresses_.clear();
  const int on = 1;
  // Sends small pieces at once instead of holding them back until earlier ones are acknowledged.
  setsockopt(fd_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  return {};
}

// Starts connecting to the next address. False when that failed or succeeded at once.
bool TcpSocket::StartNext(uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr = addresses_.back();
  addresses_.pop_back();
  if (fd_ >= 0) close(fd_);
  fd_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (fd_ < 0) throw SocketError("make a socket", errno);
  isConnected_ = connect(fd_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
  // EINPROGRESS is the normal start of a non-blocking connect. Any other error makes Connect's
  // loop go on to the next address.
  lastError_ = isConnected_ ? 0 : errno;
  return lastError_ == EINPROGRESS;
}

SocketWait TcpSocket::Send(const uint8_t* data, int size, int& sent) {
  // May take fewer than `size` bytes; the caller sends the rest. MSG_NOSIGNAL turns a broken
  // connection into an error instead of a SIGPIPE that would end the process.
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
  // Peeking leaves the byte in place. An ended connection gives 0 and unread data gives 1, so both
  // count as not idle.
  return isConnected_ && recv(fd_, &next, 1, MSG_PEEK) < 0 && errno == EAGAIN;
}

void TcpSocket::Close() noexcept {
  if (fd_ >= 0) close(fd_);
  fd_ = -1;
  isConnected_ = false;
  lookup_.reset();
  addresses_.clear();
}

}  // namespace Druv::Base
