/*
 * Runs the client's side of TLS with OpenSSL over a socket that stays the caller's. Each stream is
 * made from one shared context and reads from the descriptor directly, while its writes pass
 * through a BIO defined here. The constructor fixes which name or address the certificate has to
 * carry; the handshake has to be complete before data is exchanged. Handshake, Send and Receive
 * hand OpenSSL's result to Judge, which turns it into an empty wait for done, a socket event to
 * wait for before the same call is repeated, or an Error.
 */
#include "engine/web/tls_stream.h"

#include <cstdint>
#include <cstring>

#include <fmt/core.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>
#include <sys/socket.h>

#include "engine/web/authorities.h"

namespace scenix {

namespace {

// OpenSSL's reason for the last failure on this thread, or the system's.
std::string TakeError() {
  // Saved first, since the OpenSSL calls below may change errno.
  const int reason = errno;
  const unsigned long code = ERR_get_error();
  // SSL_get_error also looks at this thread's queue, so an entry left behind would make a later
  // call look failed.
  ERR_clear_error();
  if (code == 0) return reason == 0 ? "the connection was closed" : std::strerror(reason);
  const char* text = ERR_reason_error_string(code);
  return text == nullptr ? fmt::format("TLS error {}", code) : text;
}

// Writes to the socket whose descriptor its data points to. With OpenSSL's own layer a write to a
// closed connection ends the process with a signal; here it fails.
BIO_METHOD* Writer() {
  static BIO_METHOD* const writer = [] {
    BIO_METHOD* method = BIO_meth_new(BIO_TYPE_SOURCE_SINK, "writer");
    // OpenSSL flushes after its handshake messages and takes 0 for a failure, so the flush has to
    // answer 1.
    BIO_meth_set_ctrl(method, [](BIO*, int command, long, void*) -> long {
      return command == BIO_CTRL_FLUSH;  // nothing is held back
    });
    BIO_meth_set_write(method, [](BIO* bio, const char* data, int size) {
      const int fd = *static_cast<const int*>(BIO_get_data(bio));
      const auto sent = static_cast<int>(send(fd, data, static_cast<size_t>(size), MSG_NOSIGNAL));
      BIO_clear_retry_flags(bio);
      // This flag is what makes SSL_get_error say SSL_ERROR_WANT_WRITE; without it a full socket
      // buffer would count as a broken connection.
      if (sent <= 0 && BIO_sock_should_retry(sent)) BIO_set_retry_write(bio);
      return sent;
    });
    return method;
  }();
  return writer;
}

SSL_CTX* Settings() {
  // Set up on first use and shared by the streams. When the setup throws, the next call tries
  // again.
  static SSL_CTX* const settings = [] {
    SSL_CTX* context = SSL_CTX_new(TLS_client_method());
    if (context == nullptr) throw Error("can't set up TLS: " + TakeError());
    SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
    // A peer that closes without TLS's own goodbye then counts as the end of the stream, which
    // Receive reports as 0 bytes.
    SSL_CTX_set_options(context, SSL_OP_IGNORE_UNEXPECTED_EOF);
    Authorities::ApplyTo(context);
    // Without this a client finishes the handshake even when the certificate doesn't pass.
    SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
    // A write may take just part of the data, and a repeated one may pass the same bytes from
    // another place in memory, which OpenSSL otherwise refuses.
    SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    return context;
  }();
  return settings;
}

}  // namespace

// Frees the BIOs with the stream, but leaves the descriptor open.
void TlsStream::Release::operator()(ssl_st* stream) const noexcept {
  SSL_free(stream);
}

TlsStream::TlsStream(const TcpSocket& socket, const std::string& host, Versions versions)
    : fd_(socket.GetDescriptor()), stream_(SSL_new(Settings())) {
  SSL* stream = stream_.get();
  // A failure in one of these steps leaves `writer` null, so a single check covers them.
  const bool canRead = stream != nullptr && SSL_set_rfd(stream, fd_) == 1;
  BIO* writer = canRead ? BIO_new(Writer()) : nullptr;
  if (writer == nullptr) throw Error("can't set up TLS: " + TakeError());
  // The BIO keeps a pointer to the member. `fd_` is declared before `stream_` and so is destroyed
  // after it.
  BIO_set_data(writer, const_cast<int*>(&fd_));
  SSL_set0_wbio(stream, writer);
  if (versions == Versions::Only12) SSL_set_max_proto_version(stream, TLS1_2_VERSION);

  const bool isAddress = SocketAddress::Parse(host).has_value();
  if (!isAddress) SSL_set_tlsext_host_name(stream, host.c_str());
  const int isSet = isAddress ? X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(stream), host.c_str())
                              : SSL_set1_host(stream, host.c_str());
  // OpenSSL takes an empty name for "check none".
  if (isSet != 1 || *host.c_str() == 0) throw Error("can't check the certificate of " + host);
}

TlsStream::~TlsStream() {
  // One call sends the goodbye and doesn't wait for the peer's. Before the end of the handshake it
  // would be an error.
  if (SSL_is_init_finished(stream_.get())) SSL_shutdown(stream_.get());
  ERR_clear_error();
}

SocketWait TlsStream::Handshake() {
  return Judge(SSL_connect(stream_.get()), "open a safe connection");
}

// `sent` is a count only when the returned wait is empty; else it is 0 or less, and the same bytes
// have to be offered again.
SocketWait TlsStream::Send(const uint8_t* data, int size, int& sent) {
  sent = SSL_write(stream_.get(), data, size);
  return Judge(sent, "send the request");
}

SocketWait TlsStream::Receive(uint8_t* buffer, int size, int& received) {
  received = SSL_read(stream_.get(), buffer, size);
  // The regular end of the stream is no failure, but Judge would throw for it. An empty wait with
  // 0 bytes tells the caller.
  if (received <= 0 && SSL_get_error(stream_.get(), received) == SSL_ERROR_ZERO_RETURN) {
    received = 0;
    return {};
  }
  return Judge(received, "receive the answer");
}

std::string TlsStream::GetProtocol() const {
  return SSL_get_version(stream_.get());
}

// Has to follow the OpenSSL call directly, on the same thread. The event needn't match the
// direction of the call: a Send may have to wait for POLLIN.
SocketWait TlsStream::Judge(int result, const char* tried) const {
  switch (SSL_get_error(stream_.get(), result)) {
    case SSL_ERROR_NONE:
      return {};
    case SSL_ERROR_WANT_READ:
      return {fd_, POLLIN};
    case SSL_ERROR_WANT_WRITE:
      return {fd_, POLLOUT};
    default:
      break;
  }
  std::string reason = TakeError();
  const long verdict = SSL_get_verify_result(stream_.get());
  // OpenSSL's reason says just that the verification failed; the verdict adds why, such as an
  // expired certificate.
  if (verdict != X509_V_OK) reason += fmt::format(" ({})", X509_verify_cert_error_string(verdict));
  throw Error(fmt::format("can't {}: {}", tried, reason));
}

}  // namespace scenix
