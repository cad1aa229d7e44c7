#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "assets/download/tcp_socket.h"
#include "assets/download/web_request.h"

struct ssl_st;

namespace Druv::Base {

// HTTPS: TLS 1.2 over TCP. The server's certificate has to be valid (authorities.h tells whose are)
// and made for the host that was asked for; anything else is a failure like a broken connection.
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
  struct Release {
    void operator()(ssl_st* stream) const noexcept;
  };
  void StartTls(const std::string& host);
  // What the TLS stream waits for after a call that answered `result`; throws when it failed.
  SocketWait Judge(int result, const char* tried) const;

  TcpSocket m_tcpClient;
  std::unique_ptr<ssl_st, Release> m_sslStream;
};

}  // namespace Druv::Base
