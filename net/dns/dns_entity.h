#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/object/shared_ref.h"
#include "net/texts.h"

namespace Kelvo::Network::DNS {

using Druv::MaybeText;
using Druv::TextMap;

// The addresses of one host. All who waited for the same answer get the same object.
struct DNSEntity {
  std::string Host;
  std::string Ip;
  std::string DnsService;  // base address of the service that answered
  int64_t Timestamp = 0;   // of the answer, in milliseconds since 1970
  int32_t TTL = 0;         // seconds; 0: the answer named none
  std::vector<std::string> AlternativeIps;

  std::vector<std::string> GetAllIps() const;
  std::string ToString() const;
};

using DNSResolveCallback = scenix::Delegate<void(
    bool success, const scenix::SharedRef<DNSEntity>& dnsEntity, const MaybeText& errorMsg)>;

// An answer that a routine waits for. It may come after the routine has given up.
struct PendingAnswer : std::enable_shared_from_this<PendingAnswer> {
  bool isThere = false;
  scenix::SharedRef<DNSEntity> entity;  // null after a failure
  MaybeText error;

  DNSResolveCallback MakeCallback();
  bool HasAddress() const noexcept { return entity != nullptr && !entity->Ip.empty(); }
};

}  // namespace Kelvo::Network::DNS
