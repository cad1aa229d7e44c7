#pragma once

#include <thread>

namespace client {

// A game server on a port of this machine that sends each message back. It serves one client after
// the other, on a thread of its own.
class EchoServer {
 public:
  enum class Kind {
    Tcp,        // hangs up at a message that ends in "bye"
    WebSocket,  // likewise
    Udp         // loses every fourth datagram of a conversation
  };

  explicit EchoServer(Kind kind);
  ~EchoServer();

  int GetPort() const noexcept { return port_; }

 private:
  int socket_;
  int port_;
  std::jthread thread_;
};

}  // namespace client
