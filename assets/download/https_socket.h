#pragma once

#include <cstdint>
#include <optional>

#include "assets/download/web_request.h"
#include "engine/web/tls_stream.h"

namespace Druv::Base {

// HTTPS: TLS 1.2 over TCP. The server's certificate has to be valid (authorities.h) and made for
// the host that was asked for; anything else is a failure like a broken connection.
class HttpsSocket : public WebRequest {
 public:
  explicit HttpsSocket(SocketPoller& poller);
  ~HttpsSocket() override;

  void Close(bool isReusable = false) override;

 protected:
  SocketWait ConnectStep(const Uri& uri) override;
  SocketWait SendStep(const uint8_t* data, int size, int& sent) override;
  SocketWait RecvStep(uint8_t* buffer, int size, int& received) override;

 private:
  scenix::TcpSocket m_tcpClient{scenix::TcpSocket::Family::IPv4};
  std::optional<scenix::TlsStream> m_sslStream;
};

}  // namespace Druv::Base
