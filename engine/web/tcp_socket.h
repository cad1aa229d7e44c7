#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/web/host_lookup.h"
#include "engine/web/socket_wait.h"

namespace scenix {

// A stream socket that never blocks and sends at once what it is given. Failures throw SocketError.
// Once it is connected, one thread may send while another receives and a third shuts it down.
class TcpSocket final : public SocketStream {
 public:
  enum class Family { Any, IPv4 };

  explicit TcpSocket(Family family = Family::Any) noexcept : family_(family) {}
  ~TcpSocket() override;
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  // Connects to the first of the host's addresses that answers. Called again with the same
  // arguments, until it has nothing to wait for.
  SocketWait Connect(const std::string& host, uint16_t port);
  SocketWait Connect(const std::vector<SocketAddress>& addresses, uint16_t port);

  SocketWait Send(const uint8_t* data, int size, int& sent) override;
  SocketWait Receive(uint8_t* buffer, int size, int& received) override;

  bool IsConnected() const noexcept { return isConnected_; }
  // Whether an idle connection can carry another exchange: still open, with nothing left to read.
  bool IsIdle() const noexcept;
  int GetDescriptor() const noexcept { return fd_; }

  void Shutdown();  // ends both directions: who waits to receive sees the end
  void Close() noexcept;

 private:
  bool Start(const SocketAddress& address);

  const Family family_;
  int fd_ = -1;
  bool isConnected_ = false;
  int lastError_ = 0;
  size_t tried_ = 0;  // how many of the addresses
  std::optional<HostLookup> lookup_;
  std::vector<SocketAddress> found_;
};

}  // namespace scenix
