#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "net/dns/dns_config.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

// Resolves one host name: asks the services in their order until one gives a public IPv4 address,
// keeps that answer for its lifetime, and shares one look-up among all who wait. Main thread.
class DNSServiceManager : public std::enable_shared_from_this<DNSServiceManager> {
 public:
  static constexpr int64_t DEFAULT_CACHE_TTL_MS = 600'000;
  static constexpr int32_t MIN_TTL_SECONDS = 60;
  static constexpr int32_t MAX_TTL_SECONDS = 3600;

  DNSServiceManager(std::string hostName, DNSServices services);

  // Calls back inside the call when the kept answer is fresh, else from a routine on `runner`.
  // Gives the kept address, which may be stale.
  MaybeText GetIPUrl(const DNSResolveCallback& callback, scenix::Ref<scenix::Component> runner);
  void RequestDNSService(scenix::Ref<scenix::Component> runner);

  MaybeText GetCachedIp() const;
  bool IsCacheExpired() const;
  int64_t GetRemainingTTLSeconds() const;

  // Null, with the reason logged, when the text holds no usable address.
  scenix::SharedRef<DNSEntity> ParseDNSResponse(const std::string& jsonData,
                                                const std::string& dnsServiceUrl) const;
  static bool IsValidPublicIPv4(const std::string& ip);
  // The query without the host name. The game configuration may name another server for a service:
  // "DOH_CLOUD_FLARE": "192.0.2.1:8443".
  static std::string GetDNSUrl(KelvoDNSService service);

 private:
  static const bool kSteps;

  static scenix::Routine AskServices(scenix::SharedRef<DNSServiceManager> self);
  void Keep(const scenix::SharedRef<DNSEntity>& entity);
  void OnSuccessCallback(const scenix::SharedRef<DNSEntity>& entity);
  void OnFailureCallback(const std::string& error);

  const std::string host_;
  const DNSServices services_;
  scenix::SharedRef<DNSEntity> cached_;
  int64_t cachedAt_ = 0;  // milliseconds since 1970
  int64_t lifetime_ = DEFAULT_CACHE_TTL_MS;
  std::vector<DNSResolveCallback> waiters_;
  scenix::Ref<scenix::Component> askingOn_;  // runs the look-up, which ends with it
};

}  // namespace Kelvo::Network::DNS
