#pragma once

#include <cstddef>
#include <thread>

namespace client {

// A game server on a port of this machine that sends each message back. It hangs up in the middle
// of the answer to one that ends in "bye", and in the middle of what a client sends beyond
// kMostBytes. It serves one client after the other, on a thread of its own.
class EchoServer {
 public:
  enum class Kind {
    Tcp,
    WebSocket,
    Udp  // loses every fourth datagram of a conversation
  };

  static constexpr size_t kMostBytes = 200'000;  // in a connection, but for Udp

  explicit EchoServer(Kind kind);
  ~EchoServer();

  int GetPort() const noexcept { return port_; }

 private:
  int socket_;
  int port_;
  std::jthread thread_;
};

}  // namespace client
