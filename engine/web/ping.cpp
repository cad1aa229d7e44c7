/*
 * Sends one ICMP echo request over a connected, non-blocking socket and later picks the matching
 * reply out of what has arrived. The constructor runs Send, which leaves the descriptor, the token
 * and the time of departure for GetTime to work with. Once time_ is set it is final and nothing
 * more is read. Departure and arrival are both taken from the system clock, because the kernel's
 * receive stamps use that clock.
 */
#include "engine/web/ping.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <cstring>
#include <numeric>
#include <random>

#include <netinet/icmp6.h>
#include <netinet/ip_icmp.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/web/host_lookup.h"

namespace scenix {

namespace {

// The fields add up to 16 bytes without padding, which the bit_cast in Checksum relies on.
struct Echo {
  uint8_t type;
  uint8_t code;
  uint16_t checksum;
  uint32_t number;
  uint64_t token;
};

uint16_t Checksum(const Echo& echo) {
  const auto words = std::bit_cast<std::array<uint16_t, sizeof echo / 2>>(echo);
  // Carries above 16 bits are folded back in until none is left: 0x2FFFE becomes 0xFFFE + 2 =
  // 0x10000, and that becomes 0 + 1 = 1.
  uint32_t sum = std::accumulate(words.begin(), words.end(), 0u);
  while (sum > UINT16_MAX) sum = (sum & UINT16_MAX) + (sum >> 16);
  return static_cast<uint16_t>(~sum);
}

std::chrono::system_clock::time_point ArrivalOf(msghdr& message) {
  const cmsghdr* stamp = CMSG_FIRSTHDR(&message);
  // Without a stamp from the kernel the present moment has to do, so the result then includes the
  // time until GetTime was called.
  if (stamp == nullptr || stamp->cmsg_type != SCM_TIMESTAMP)
    return std::chrono::system_clock::now();
  timeval time;
  std::memcpy(&time, CMSG_DATA(stamp), sizeof time);
  return std::chrono::system_clock::from_time_t(time.tv_sec) +
         std::chrono::microseconds(time.tv_usec);
}

}  // namespace

Ping::Ping(const std::string& address) {
  if (standIn) {
    time_ = standIn(address);
  } else if (!Send(address)) {
    time_ = kFailed;
  }
}

Ping::~Ping() {
  if (fd_ >= 0) close(fd_);
}

bool Ping::Send(const std::string& address) {
  const auto peer = SocketAddress::Parse(address);
  if (!peer) return false;
  isIPv6_ = peer->IsIPv6();
  // Phones let every application use the first kind; elsewhere it may take the second.
  for (const int kind : {SOCK_DGRAM, SOCK_RAW}) {
    if (fd_ >= 0) break;
    fd_ = socket(peer->Get()->sa_family, kind | SOCK_NONBLOCK | SOCK_CLOEXEC,
                 isIPv6_ ? int{IPPROTO_ICMPV6} : int{IPPROTO_ICMP});
  }
  if (fd_ < 0 || connect(fd_, peer->Get(), peer->GetSize()) != 0) return false;
  const int on = 1;
  setsockopt(fd_, SOL_SOCKET, SO_TIMESTAMP, &on, sizeof on);

  token_ = std::random_device()();
  Echo echo = {static_cast<uint8_t>(isIPv6_ ? ICMP6_ECHO_REQUEST : ICMP_ECHO), 0, 0, 0, token_};
  // The sum has to be taken while the checksum field is still zero.
  echo.checksum = Checksum(echo);
  sentAt_ = std::chrono::system_clock::now();
  return send(fd_, &echo, sizeof echo, 0) == sizeof echo;
}

std::optional<int32_t> Ping::GetTime() {
  while (!time_ && fd_ >= 0) {
    uint8_t packet[128];
    alignas(cmsghdr) char facts[CMSG_SPACE(sizeof(timeval))];
    iovec room = {packet, sizeof packet};
    msghdr message = {nullptr, 0, &room, 1, facts, sizeof facts, 0};
    const ssize_t size = recvmsg(fd_, &message, 0);
    // EAGAIN only means that no reply is there yet, so time_ stays empty and the caller can ask
    // again; other errors are final.
    if (size < 0 && errno != EAGAIN) time_ = kFailed;
    if (size < 0) break;
    if (static_cast<size_t>(size) < sizeof(Echo)) continue;

    Echo echo;  // behind the IP header, if the socket shows that
    // The echo is copied from the end of the packet: behind a 20-byte IP header 36 bytes arrive,
    // and the copy starts at offset 20.
    std::memcpy(&echo, packet + size - sizeof echo, sizeof echo);
    if (echo.type != (isIPv6_ ? ICMP6_ECHO_REPLY : ICMP_ECHOREPLY) || echo.token != token_)
      continue;
    const auto took = std::chrono::round<std::chrono::milliseconds>(ArrivalOf(message) - sentAt_);
    // The system clock may be set back in between; without the lower bound a difference of -1
    // would read as kFailed.
    time_ = static_cast<int32_t>(std::max<int64_t>(took.count(), 0));
  }
  return time_;
}

}  // namespace scenix
