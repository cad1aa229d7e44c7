#include "assets/download/https_socket.h"

#include <cstdint>
#include <cstring>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>
#include <sys/socket.h>

#include "engine/web/authorities.h"

namespace Druv::Base {

namespace {

// OpenSSL's reason for the last failure on this thread, or the system's.
std::string TakeError() {
  const int reason = errno;
  const unsigned long code = ERR_get_error();
  ERR_clear_error();
  if (code == 0) return reason == 0 ? "the connection was closed" : std::strerror(reason);
  const char* text = ERR_reason_error_string(code);
  return text == nullptr ? fmt::format("TLS error {}", code) : text;
}

// OpenSSL's own socket layer, but a write to a closed connection fails instead of ending the
// process with a signal.
BIO_METHOD* SocketLayer() {
  static BIO_METHOD* const layer = [] {
    const BIO_METHOD* own = BIO_s_socket();
    BIO_METHOD* method = BIO_meth_new(BIO_TYPE_SOCKET, "socket");
    BIO_meth_set_create(method, BIO_meth_get_create(own));
    BIO_meth_set_destroy(method, BIO_meth_get_destroy(own));
    BIO_meth_set_ctrl(method, BIO_meth_get_ctrl(own));
    BIO_meth_set_read(method, BIO_meth_get_read(own));
    BIO_meth_set_write(method, [](BIO* bio, const char* data, int size) {
      const int fd = static_cast<int>(BIO_get_fd(bio, nullptr));
      const auto sent = static_cast<int>(send(fd, data, static_cast<size_t>(size), MSG_NOSIGNAL));
      BIO_clear_retry_flags(bio);
      if (sent <= 0 && BIO_sock_should_retry(sent)) BIO_set_retry_write(bio);
      return sent;
    });
    return method;
  }();
  return layer;
}

SSL_CTX* Settings() {
  static SSL_CTX* const settings = [] {
    SSL_CTX* context = SSL_CTX_new(TLS_client_method());
    if (context == nullptr) throw scenix::Error("can't set up TLS: " + TakeError());
    SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
    SSL_CTX_set_max_proto_version(context, TLS1_2_VERSION);
    scenix::Authorities::ApplyTo(context);
    SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    return context;
  }();
  return settings;
}

}  // namespace

void HttpsSocket::Release::operator()(ssl_st* stream) const noexcept {
  SSL_free(stream);
}

HttpsSocket::HttpsSocket(SocketPoller& poller) : WebRequest(poller) {}

HttpsSocket::~HttpsSocket() = default;

SocketWait HttpsSocket::ConnectStep(const Uri& uri) {
  if (!m_sslStream) {
    if (const SocketWait wait = m_tcpClient.Connect(uri.host, uri.port)) return wait;
    StartTls(uri.host);
  }
  return Judge(SSL_connect(m_sslStream.get()), "open a safe connection");
}

void HttpsSocket::StartTls(const std::string& host) {
  m_sslStream.reset(SSL_new(Settings()));
  SSL* stream = m_sslStream.get();
  BIO* layer = BIO_new(SocketLayer());
  if (stream == nullptr || layer == nullptr)
    throw scenix::Error("can't set up TLS: " + TakeError());
  BIO_set_fd(layer, m_tcpClient.GetDescriptor(), BIO_NOCLOSE);
  SSL_set_bio(stream, layer, layer);

  in_addr address;
  const bool isAddress = inet_pton(AF_INET, host.c_str(), &address) == 1;
  if (!isAddress) SSL_set_tlsext_host_name(stream, host.c_str());
  const int isSet = isAddress ? X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(stream), host.c_str())
                              : SSL_set1_host(stream, host.c_str());
  if (isSet != 1) throw scenix::Error("can't check the certificate of " + host);
}

SocketWait HttpsSocket::SendStep(const uint8_t* data, int size, int& sent) {
  sent = SSL_write(m_sslStream.get(), data, size);
  return Judge(sent, "send the request");
}

// The stream's end needs no check of its own: an answer is complete when its length is.
SocketWait HttpsSocket::RecvStep(uint8_t* buffer, int size, int& received) {
  received = SSL_read(m_sslStream.get(), buffer, size);
  if (received <= 0 && SSL_get_error(m_sslStream.get(), received) == SSL_ERROR_ZERO_RETURN) {
    received = 0;
    return {};
  }
  return Judge(received, "receive the answer");
}

SocketWait HttpsSocket::Judge(int result, const char* tried) const {
  const int fd = m_tcpClient.GetDescriptor();
  switch (SSL_get_error(m_sslStream.get(), result)) {
    case SSL_ERROR_NONE:
      return {};
    case SSL_ERROR_WANT_READ:
      return {fd, POLLIN};
    case SSL_ERROR_WANT_WRITE:
      return {fd, POLLOUT};
    default:
      break;
  }
  std::string reason = TakeError();
  const long verdict = SSL_get_verify_result(m_sslStream.get());
  if (verdict != X509_V_OK) reason += fmt::format(" ({})", X509_verify_cert_error_string(verdict));
  throw scenix::Error(fmt::format("can't {}: {}", tried, reason));
}

void HttpsSocket::Close(bool) {
  if (m_sslStream && SSL_is_init_finished(m_sslStream.get())) SSL_shutdown(m_sslStream.get());
  ERR_clear_error();
  m_sslStream.reset();
  m_tcpClient.Close();
  WebRequest::Close();
}

}  // namespace Druv::Base
