#include "net/test_peer.h"

#include <algorithm>
#include <chrono>

#include <arpa/inet.h>
#include <lzo/lzo1x.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/error.h"
#include "engine/frame/frame_loop.h"

namespace Druv {

namespace {

sockaddr_in Loopback(int port) {
  return {AF_INET, htons(static_cast<uint16_t>(port)), {htonl(INADDR_LOOPBACK)}, {}};
}

void Await(int fd, short events) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  for (pollfd wanted = {fd, events, 0}; poll(&wanted, 1, 1) <= 0; scenix::FrameLoop::Step(0)) {
    if (std::chrono::steady_clock::now() > end) throw scenix::Error("the client does nothing");
  }
}

}  // namespace

TestPeer::TestPeer() : listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address = Loopback(0);
  socklen_t size = sizeof address;
  if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
      listen(listener_, 64) != 0) {
    throw scenix::Error("can't listen on this machine");
  }
  getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
}

TestPeer::~TestPeer() {
  close(listener_);
  for (const int fd : open_) close(fd);
}

void TestPeer::StopListening() {
  shutdown(listener_, SHUT_RDWR);
}

// The system ignores further callers while one waits for a listener that has room for none.
void TestPeer::Clog() {
  listen(listener_, 0);
  const sockaddr_in address = Loopback(port_);
  open_.push_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  connect(open_.back(), reinterpret_cast<const sockaddr*>(&address), sizeof address);
  Await(listener_, POLLIN);
}

void TestPeer::Accept() {
  Await(listener_, POLLIN);
  open_.push_back(accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC));
  const int on = 1;
  setsockopt(open_.back(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

void TestPeer::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    Await(open_.back(), POLLOUT);
    const ssize_t sent =
        send(open_.back(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (sent < 0) return;  // the client has hung up
    bytes.remove_prefix(sent);
  }
}

std::string TestPeer::Read(size_t size) {
  std::string bytes(size, 0);
  for (size_t have = 0; have < size;) {
    Await(open_.back(), POLLIN);
    const ssize_t got = recv(open_.back(), &bytes[have], size - have, 0);
    if (got <= 0) return bytes.substr(0, have);
    have += got;
  }
  return bytes;
}

std::string TestPeer::ReadUpTo(std::string_view end) {
  std::string text;
  while (!text.ends_with(end)) {
    const std::string next = Read(1);
    if (next.empty()) break;
    text += next;
  }
  return text;
}

void TestPeer::HangUp() {
  shutdown(open_.back(), SHUT_WR);
}

void TestPeer::Reset() {
  const linger atOnce = {1, 0};
  setsockopt(open_.back(), SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
  close(open_.back());
  open_.pop_back();
}

std::string LittleEndian(uint64_t value, int size) {
  std::string bytes;
  for (; size > 0; --size, value >>= 8) bytes += static_cast<char>(value);
  return bytes;
}

std::string ServerMessage(uint32_t action, std::string_view rest) {
  return "\1\2" + LittleEndian(7, 2) + LittleEndian(action, 4) + std::string(rest);
}

std::string Frame(std::string_view payload) {
  return LittleEndian(payload.size(), 2) + std::string(payload);
}

std::string CompressedFrame(std::string_view payload) {
  std::vector<uint8_t> packed(payload.size() * 2 + 100), work(LZO1X_1_MEM_COMPRESS);
  lzo_uint size = 0;
  lzo1x_1_compress(reinterpret_cast<const uint8_t*>(payload.data()), payload.size(), packed.data(),
                   &size, work.data());
  return LittleEndian(0x8000 | size, 2) + std::string(packed.begin(), packed.begin() + size);
}

std::string Pattern(size_t size) {
  std::string bytes(size, 0);
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(i % 251);
  return bytes;
}

}  // namespace Druv
