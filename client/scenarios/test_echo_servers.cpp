/*
 * Runs small echo servers for stream frames, WebSocket frames and KCP datagrams, each on a
 * loopback port and a thread of its own. The two stream kinds share an accept loop and Stream,
 * whose Read throws to leave a connection from any depth; the loop then closes the socket and
 * takes the next client. Datagrams have one loop that keeps the current peer and its conversation.
 * Waits for input are short, so that a request to stop is soon noticed.
 */
#include "client/scenarios/test_echo_servers.h"

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/web/http_head.h"
#include "engine/web/kcp.h"
#include "engine/web/web_socket.h"

namespace client {

namespace {

// Waits 2 ms at most. It is also true when the peer has hung up, which recv then reports.
bool HasInput(int socket) {
  pollfd wanted = {socket, POLLIN, 0};
  return poll(&wanted, 1, 2) > 0;
}

// One client's connection. Reading throws Error when it has ended, or is to end.
struct Stream {
  std::string Read(size_t size) {
    std::string bytes(size, 0);
    for (size_t done = 0; done < size;) {
      if (stop.stop_requested()) throw scenix::Error("the server ends");
      if (!HasInput(socket)) continue;
      const ssize_t got = recv(socket, bytes.data() + done, size - done, 0);
      if (got <= 0) throw scenix::Error("the client has hung up");
      // The total counts over the whole connection: byte 200,000 is still taken, the next one ends
      // it.
      if ((total += got) > EchoServer::kMostBytes) throw scenix::Error("it has sent too much");
      done += got;
    }
    return bytes;
  }
  void Send(std::string_view bytes) const {
    // Without MSG_NOSIGNAL, a client that has gone would raise SIGPIPE in the test's process. A
    // failed send is left for the next Read to notice.
    send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  }

  int socket;
  std::stop_token stop;
  size_t total = 0;
};

void EchoFrames(Stream stream) {
  for (;;) {
    const std::string head = stream.Read(2);
    // The size is the low 15 bits, low byte first: 05 80 is 0x8005, so 5 bytes follow. The top bit
    // goes back unchanged with the head.
    const std::string payload = stream.Read((uint8_t(head[0]) | uint8_t(head[1]) << 8) & 0x7FFF);
    // The head still promises the full size: for "goodbye" it says 7, but only the 6 bytes
    // "oodbye" come before the socket is closed.
    if (payload.ends_with("bye")) return stream.Send(head + payload.substr(1));
    stream.Send(head + payload);
  }
}

void EchoWebFrames(Stream stream) {
  std::string greeting;
  while (!greeting.ends_with("\r\n\r\n")) greeting += stream.Read(1);
  const auto headers = scenix::HttpHead::Parse(greeting).headers;
  stream.Send("HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nSec-WebSocket-Accept: " +
              scenix::WebSocket::AcceptanceOf(*scenix::FindHeader(headers, "Sec-WebSocket-Key")) +
              "\r\n\r\n");
  for (;;) {
    std::string head = stream.Read(2);
    size_t size = head[1] &= 0x7F;  // the answer has no mask
    // 126 and 127 announce a longer size in the next 2 or 8 bytes, high byte first: 01 2C gives 1
    // * 256 + 44 = 300. These bytes join the head, as the answer has the same size.
    if (size >= 126) {
      head += stream.Read(size == 126 ? 2 : 8);
      size = 0;
      for (const char byte : head.substr(2)) size = size << 8 | uint8_t(byte);
    }
    const std::string mask = stream.Read(4);
    std::string payload = stream.Read(size);
    for (size_t i = 0; i < size; ++i) payload[i] ^= mask[i % 4];
    if (payload.ends_with("bye")) return stream.Send(head + payload.substr(1));
    stream.Send(head + payload);
  }
}

void ServeStreams(int listener, void (*serve)(Stream), std::stop_token stop) {
  while (!stop.stop_requested()) {
    if (!HasInput(listener)) continue;
    const int socket = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    try {
      serve({socket, stop});
    } catch (const scenix::Error&) {  // the connection's end
    }
    close(socket);
  }
}

void ServeDatagrams(int socket, std::stop_token stop) {
  sockaddr_in peer{};
  const auto send = [&](const void* data, size_t size) {
    sendto(socket, data, size, 0, reinterpret_cast<sockaddr*>(&peer), sizeof peer);
  };
  std::optional<scenix::Kcp> conversation;
  uint32_t id = 76;
  int sent = 0;
  while (!stop.stop_requested()) {
    uint8_t datagram[2000];
    sockaddr_in from{};
    socklen_t fromSize = sizeof from;
    const ssize_t size = HasInput(socket) ? recvfrom(socket, datagram, sizeof datagram, 0,
                                                     reinterpret_cast<sockaddr*>(&from), &fromSize)
                                          : 0;
    if (size == 4 && datagram[0] == 0) {  // a handshake, or the same again
      // A new port means a new client and a new conversation, the first with the id 77. A repeated
      // handshake from the same port leaves the conversation alone and only gets the id again.
      if (std::exchange(peer, from).sin_port != from.sin_port) {
        conversation.emplace(++id, [&](std::span<const uint8_t> bytes) {
          // Datagrams 4, 8, 12 and so on are dropped, so that KCP has to send them again. The
          // handshake's answers and the farewell don't pass here and aren't counted.
          if (++sent % 4 != 0) send(bytes.data(), bytes.size());
        });
      }
      send(&id, sizeof id);  // the client passes over the first datagram
      send(&id, sizeof id);
    }
    if (!conversation) continue;
    if (size > 4) conversation->Input({datagram, static_cast<size_t>(size)});
    bool isOver = false;
    while (const auto next = conversation->PeekSize()) {
      scenix::Bytes message(*next);
      conversation->Receive(message);
      conversation->Send(message);
      isOver = std::string(message.begin(), message.end()).ends_with("bye");
    }
    // Runs in each round, with or without input, as KCP sends and resends by this clock. It also
    // comes before the reset below, which would discard the queued answer.
    conversation->Update(std::chrono::steady_clock::now().time_since_epoch() /
                         std::chrono::milliseconds(1));
    if (isOver) {
      conversation.reset();
      send("\2\2\2\2", 4);
    }
  }
}

}  // namespace

EchoServer::EchoServer(Kind kind)
    : socket_(socket(AF_INET, (kind == Kind::Udp ? SOCK_DGRAM : SOCK_STREAM) | SOCK_CLOEXEC, 0)) {
  // Port 0 lets the system choose a free one, which getsockname then tells.
  sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
  socklen_t size = sizeof address;
  if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) != 0)
    throw scenix::Error("can't get a port for a game server");
  getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  // Before the constructor returns, so that a client can connect at once, even if the thread
  // hasn't run yet.
  if (kind != Kind::Udp) listen(socket_, 4);
  thread_ = std::jthread([=, this](std::stop_token stop) {
    if (kind == Kind::Udp) return ServeDatagrams(socket_, stop);
    ServeStreams(socket_, kind == Kind::Tcp ? &EchoFrames : &EchoWebFrames, stop);
  });
}

EchoServer::~EchoServer() {
  // Asks the thread to stop and joins it. Were the socket closed first, the thread would go on
  // using a descriptor that may belong to something else by then.
  thread_ = {};
  close(socket_);
}

}  // namespace client
