#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <netinet/in.h>

#include "engine/object/shared_ref.h"
#include "engine/web/socket_wait.h"

namespace scenix {

// An IPv4 or IPv6 address with a port, as the system's calls take it.
class SocketAddress {
 public:
  explicit SocketAddress(const sockaddr* address) noexcept;
  // Nothing for a text that is a name.
  static std::optional<SocketAddress> Parse(const std::string& text);

  bool IsIPv6() const noexcept { return any_.sa_family == AF_INET6; }
  std::string GetHost() const;  // "192.0.2.1", "2001:db8::1"
  SocketAddress WithPort(uint16_t port) const noexcept;

  const sockaddr* Get() const noexcept { return &any_; }
  socklen_t GetSize() const noexcept { return IsIPv6() ? sizeof v6_ : sizeof v4_; }

 private:
  union {
    sockaddr any_;
    sockaddr_in v4_;
    sockaddr_in6 v6_;
  };
};

class HostNotFound : public SocketError {
 public:
  HostNotFound(const std::string& host, const std::string& reason);
};

// The addresses of a host in the system's order; at least one. Blocks. Any thread. Throws
// HostNotFound.
std::vector<SocketAddress> LookUpHost(const std::string& host);

// The same in the background. It may be let go of at any time.
class HostLookup {
 public:
  explicit HostLookup(const std::string& host);

  SocketWait Wait() const;            // tests false once the answer is there
  std::vector<SocketAddress> Take();  // only then; throws HostNotFound

 private:
  struct Answer;
  SharedRef<Answer> answer_;
};

}  // namespace scenix
