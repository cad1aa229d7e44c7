#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "assets/download/web_request.h"
#include "engine/object/shared_ref.h"
#include "engine/web/tcp_socket.h"

namespace Druv::Base {

using scenix::TcpSocket;

// Plain HTTP over TCP. With `keepAlive` the connection comes out of a pool shared by all transfers
// and goes back there once an answer was read to its end. The pool's operations may come from any
// thread.
class HttpSocket : public WebRequest {
 public:
  HttpSocket(SocketPoller& poller, bool keepAlive);
  ~HttpSocket() override;

  void Close(bool isReusable = false) override;

  // An open connection to the host that nobody uses, or a new unconnected one. The caller has it
  // for itself until it releases or removes it.
  static scenix::SharedRef<TcpSocket> GetAvaliableSocket(const std::string& host, uint16_t port);
  static void ReleaseSocket(const scenix::SharedRef<TcpSocket>& socket);
  static void RemoveSocket(const scenix::SharedRef<TcpSocket>& socket);
  // Closes the free connections; those in use are closed by their transfers.
  static void ClearAllAvaliableSocket();

 protected:
  SocketWait ConnectStep(const Uri& uri) override;
  SocketWait SendStep(const uint8_t* data, int size, int& sent) override;
  SocketWait RecvStep(uint8_t* buffer, int size, int& received) override;

 private:
  struct PooledSocket {
    scenix::SharedRef<TcpSocket> socket;
    std::string socketRemoteHost;
    uint16_t port;
    bool isSocektFree;
  };
  static void Forget(const scenix::SharedRef<TcpSocket>& socket) noexcept;

  static std::vector<PooledSocket> internalPool;
  static std::mutex m_lockObj;

  const bool m_keepAlive;
  scenix::SharedRef<TcpSocket> m_HttpSocket;
};

}  // namespace Druv::Base
