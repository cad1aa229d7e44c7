/*
 * Turns the name of a host into socket addresses, at once or in the background. LookUpHost asks
 * the system and blocks. HostLookup runs it on a detached thread, which leaves the addresses or
 * the failure in an Answer that both share. Its caller waits until Wait tests false and then calls
 * Take. A text that is already an address needs no thread.
 */
#include "engine/web/host_lookup.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <exception>
#include <thread>

#include <arpa/inet.h>
#include <fmt/core.h>
#include <netdb.h>

namespace scenix {

SocketAddress::SocketAddress(const sockaddr* address) noexcept : v6_{} {
  // Copies by family, since an IPv4 address is shorter and the larger size would read past its
  // end. The rest stays zero.
  std::memcpy(&v6_, address, address->sa_family == AF_INET6 ? sizeof v6_ : sizeof v4_);
}

std::optional<SocketAddress> SocketAddress::Parse(const std::string& text) {
  const sockaddr_in6 empty{};
  SocketAddress address(reinterpret_cast<const sockaddr*>(&empty));
  // inet_pton fills in the address bytes only, so the family is set once it has succeeded. The
  // port stays 0 until WithPort.
  if (inet_pton(AF_INET, text.c_str(), &address.v4_.sin_addr) == 1) {
    address.v4_.sin_family = AF_INET;
  } else if (inet_pton(AF_INET6, text.c_str(), &address.v6_.sin6_addr) == 1) {
    address.v6_.sin6_family = AF_INET6;
  } else {
    return std::nullopt;
  }
  return address;
}

std::string SocketAddress::GetHost() const {
  char text[INET6_ADDRSTRLEN];
  return IsIPv6() ? inet_ntop(AF_INET6, &v6_.sin6_addr, text, sizeof text)
                  : inet_ntop(AF_INET, &v4_.sin_addr, text, sizeof text);
}

// The port is stored in network byte order: 443 becomes the bytes 01 BB.
SocketAddress SocketAddress::WithPort(uint16_t port) const noexcept {
  SocketAddress address = *this;
  (IsIPv6() ? address.v6_.sin6_port : address.v4_.sin_port) = htons(port);
  return address;
}

HostNotFound::HostNotFound(const std::string& host, const std::string& reason)
    : SocketError(EHOSTUNREACH, fmt::format("can't find the host {}: {}", host, reason)) {}

std::vector<SocketAddress> LookUpHost(const std::string& host) {
  addrinfo wanted{};
  wanted.ai_socktype = SOCK_STREAM;  // else each address comes once for each kind of socket
  addrinfo* found = nullptr;
  // No service is asked for, so the addresses come without a port.
  if (const int error = getaddrinfo(host.c_str(), nullptr, &wanted, &found); error != 0) {
    throw HostNotFound(host, gai_strerror(error));
  }
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owned(found, &freeaddrinfo);
  std::vector<SocketAddress> addresses;
  for (const addrinfo* one = found; one != nullptr; one = one->ai_next) {
    addresses.emplace_back(one->ai_addr);
  }
  return addresses;
}

// Owned by the HostLookup and its thread together, so whichever ends last frees it. The failure
// and the addresses may be read only once isThere is true.
struct HostLookup::Answer {
  WakeUp done;
  std::atomic<bool> isThere = false;  // set last
  std::optional<HostNotFound> failure;
  std::vector<SocketAddress> addresses;
};

// The system's look-up of a name can't be broken off, so it runs on a thread of its own that nobody
// waits for. The thread touches only what it shares with this object.
HostLookup::HostLookup(const std::string& host) : answer_(std::make_shared<Answer>()) {
  if (const auto address = SocketAddress::Parse(host)) {
    answer_->addresses = {*address};
    answer_->isThere = true;
    return;
  }
  std::thread([host, answer = answer_] {
    try {
      answer->addresses = LookUpHost(host);
    } catch (const HostNotFound& failure) {
      answer->failure = failure;
    }
    // Set after the results, so that whoever reads true also sees them, and before the signal, so
    // that whoever is woken finds the answer there.
    answer->isThere = true;
    answer->done.Raise();
  }).detach();
}

SocketWait HostLookup::Wait() const {
  return answer_->isThere ? SocketWait() : answer_->done.Wait();
}

// Moves the addresses out, so a second call would give none.
std::vector<SocketAddress> HostLookup::Take() {
  if (answer_->failure) throw *answer_->failure;
  return std::move(answer_->addresses);
}

}  // namespace scenix
