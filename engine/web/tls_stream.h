#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/web/tcp_socket.h"

struct ssl_st;

namespace scenix {

// The client's side of TLS over a connected socket, which outlives it. The server's certificate has
// to be valid (authorities.h tells whose are) and made for `host`, a name or an address; anything
// else is a failure like a broken connection. One thread at a time.
class TlsStream final : public SocketStream {
 public:
  enum class Versions { From12, Only12 };

  TlsStream(const TcpSocket& socket, const std::string& host, Versions versions = Versions::From12);
  ~TlsStream() override;  // says goodbye, if that needs no waiting

  SocketWait Handshake();
  SocketWait Send(const uint8_t* data, int size, int& sent) override;
  // The end of the stream may be that of a cut connection: what is read has to know its own length.
  SocketWait Receive(uint8_t* buffer, int size, int& received) override;

  std::string GetProtocol() const;  // "TLSv1.3"

 private:
  struct Release {
    void operator()(ssl_st* stream) const noexcept;
  };
  // What the stream waits for after a call that answered `result`; throws when it failed.
  SocketWait Judge(int result, const char* tried) const;

  const int fd_;
  std::unique_ptr<ssl_st, Release> stream_;
};

}  // namespace scenix
