/*
 * Checks, against a TLS server on this machine, that writing to a connection that was shut down
 * throws an Error and raises no SIGPIPE.
 */
#include "engine/web/tls_stream.h"

#include <csignal>

#include <gtest/gtest.h>

#include "engine/base/error.h"
#include "engine/web/authorities.h"
#include "engine/web/test_server.h"

namespace scenix {
namespace {

// Repeats a step until it returns an empty wait. `never` isn't raised, so it can't end a wait
// early.
template <class Step>
void Finish(const Step& step) {
  const WakeUp never;
  while (const SocketWait wait = step()) WaitFor(wait, never);
}

TEST(TlsStream, SendingOnAClosedConnectionFailsWithoutASignal) {
  sigset_t pipe, before, pending;
  sigemptyset(&pipe);
  sigaddset(&pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &pipe, &before);  // so that it can be seen

  const std::string host = "127.0.0.1";
  Authorities::Trust(TestAuthority::Get().GetCertificate());
  const TestServer server([](const auto&) { return TestServer::Answer(); }, host);
  TcpSocket socket;
  Finish([&] { return socket.Connect(host, static_cast<uint16_t>(server.GetPort())); });
  TlsStream stream(socket, host);
  Finish([&] { return stream.Handshake(); });
  socket.Shutdown();
  const uint8_t data[] = {1};
  int sent = 0;
  EXPECT_THROW(stream.Send(data, 1, sent), Error);
  sigpending(&pending);
  EXPECT_FALSE(sigismember(&pending, SIGPIPE));

  // A pending signal would be delivered as soon as the old mask is back, so this comes after the
  // check.
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace
}  // namespace scenix
