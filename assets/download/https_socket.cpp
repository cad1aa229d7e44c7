#include "assets/download/https_socket.h"

#include <cstdint>

#include "engine/object/register.h"

namespace Druv::Base {

HttpsSocket::HttpsSocket(SocketPoller& poller) : WebRequest(poller) {}

HttpsSocket::~HttpsSocket() = default;

SocketWait HttpsSocket::ConnectStep(const Uri& uri) {
  if (!m_sslStream) {
    if (const SocketWait wait = m_tcpClient.Connect(uri.host, uri.port)) return wait;
    m_sslStream.emplace(m_tcpClient, uri.host, scenix::TlsStream::Versions::Only12);
  }
  return m_sslStream->Handshake();
}

SocketWait HttpsSocket::SendStep(const uint8_t* data, int size, int& sent) {
  return m_sslStream->Send(data, size, sent);
}

// The stream's end needs no check of its own: an answer is complete when its length is.
SocketWait HttpsSocket::RecvStep(uint8_t* buffer, int size, int& received) {
  return m_sslStream->Receive(buffer, size, received);
}

void HttpsSocket::Close(bool) {
  m_sslStream.reset();
  m_tcpClient.Close();
  WebRequest::Close();
}

namespace {
const auto kSafeTransport = scenix::Register<HttpsSocket, WebRequest>();
}

}  // namespace Druv::Base
