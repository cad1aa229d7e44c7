#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/base/bytes.h"
#include "engine/web/host_lookup.h"

namespace scenix {

// Datagrams to and from one peer. One thread receives; any may send and stop that.
class UdpSocket {
 public:
  explicit UdpSocket(const SocketAddress& peer);  // throws SocketError
  ~UdpSocket();
  UdpSocket(const UdpSocket&) = delete;
  UdpSocket& operator=(const UdpSocket&) = delete;

  // Never blocks. False when it didn't leave; that nobody listens over there is no failure.
  bool Send(std::span<const uint8_t> datagram) noexcept;
  // Blocks for the next datagram; nothing once receiving is stopped.
  std::optional<Bytes> Receive();
  void StopReceiving() noexcept { stopped_.Raise(); }

 private:
  WakeUp stopped_;
  Bytes buffer_;
  int fd_;
};

}  // namespace scenix
