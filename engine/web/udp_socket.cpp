/*
 * Exchanges datagrams with one peer over a connected, non-blocking socket; a WakeUp lets another
 * thread end a blocked Receive.
 */
#include "engine/web/udp_socket.h"

#include <cerrno>

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace scenix {

namespace {
// UDP's 16-bit length field stays below this, so no datagram is cut.
constexpr size_t kLargestDatagram = 65536;
}

UdpSocket::UdpSocket(const SocketAddress& peer)
    : buffer_(kLargestDatagram),
      fd_(socket(peer.Get()->sa_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
  // Sends nothing: it fixes the peer, so that datagrams from others are not delivered.
  if (fd_ >= 0 && connect(fd_, peer.Get(), peer.GetSize()) == 0) return;
  // Saved before close can change it.
  const int error = errno;
  if (fd_ >= 0) close(fd_);
  throw SocketError("make a socket for " + peer.GetHost(), error);
}

UdpSocket::~UdpSocket() {
  close(fd_);
}

bool UdpSocket::Send(std::span<const uint8_t> datagram) noexcept {
  return send(fd_, datagram.data(), datagram.size(), 0) == std::ssize(datagram) ||
         errno == ECONNREFUSED;
}

// What fails here is the network's word about an earlier datagram of ours; the next one may do.
std::optional<Bytes> UdpSocket::Receive() {
  while (WaitFor({fd_, POLLIN}, stopped_) != Waited::Stopped) {
    const ssize_t size = recv(fd_, buffer_.data(), buffer_.size(), 0);
    // An empty datagram gives empty Bytes, not nullopt.
    if (size >= 0) return Bytes(buffer_.begin(), buffer_.begin() + size);
  }
  return std::nullopt;
}

}  // namespace scenix
