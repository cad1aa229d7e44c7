/*
 * Walks the system's list of network interfaces and stops at the first one that is running, isn't
 * loopback and has an IPv4 or IPv6 address.
 */
#include "engine/web/network.h"

#include <memory>

#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>

namespace scenix {

bool HasNetwork() {
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return true;  // only trying tells
  const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> all(first, &freeifaddrs);
  for (const ifaddrs* each = first; each != nullptr; each = each->ifa_next) {
    // An interface can be listed without an address; AF_UNSPEC then matches neither family.
    const int family = each->ifa_addr == nullptr ? AF_UNSPEC : each->ifa_addr->sa_family;
    const bool isUp = (each->ifa_flags & IFF_RUNNING) != 0 && (each->ifa_flags & IFF_LOOPBACK) == 0;
    if (isUp && (family == AF_INET || family == AF_INET6)) return true;
  }
  return false;
}

}  // namespace scenix
