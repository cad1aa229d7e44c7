#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "engine/scene/component.h"
#include "net/dns/dns_config.h"
#include "net/dns/dns_entity.h"
#include "net/dns/strategy_executor.h"

namespace Kelvo::Network::DNS {

class DNSServiceManager;

// The entry of the HTTP-DNS kit: resolves host names through resolvers that answer over HTTPS, for
// networks whose own name service fails or lies. It runs all routines of the kit. Refusals and kept
// answers are reported inside the call; nothing is thrown. Main thread.
class KelvoScenixDNSApi : public scenix::Component {
 public:
  using RequestCallback = KelvoDNSStrategyExecutor::RequestCallback;

  // Made again after a restart has ended it; resolving then is as it was switched.
  static scenix::Ref<KelvoScenixDNSApi> Instance();

  // --- Resolving. Hosts that were asked for before keep the services of that time.
  void EnableDNSService(const DNSServices& services);
  void DisableDNSService();
  void ResolveURL(const std::string& url, const DNSResolveCallback& callback);
  void ResolveHostName(const std::string& hostName, const DNSResolveCallback& callback);

  scenix::SharedRef<DNSServiceManager> GetDNSServiceManager(const std::string& hostName);
  MaybeText GetCachedIP(const std::string& hostName) const;  // however old it is
  void ClearDNSCache(const std::string& hostName);
  void ClearAllDNSCache();
  void SetLogLevel(KelvoDNSLogger::LogLevel level);

  // Nothing for an empty URL, and with a log line for one that is none.
  static MaybeText ExtractHostName(const std::string& url);
  // Replaces the host's text wherever it stands in the URL.
  static std::string ReplaceHostWithIP(const std::string& url, const std::string& ip);

  // --- Sending, which needs Initialize. A `timeout` below 1 s is the configuration's.
  void Initialize(const scenix::SharedRef<KelvoScenixDNSConfig>& config);
  bool IsInitialized() const noexcept { return config_ != nullptr; }
  DNSStrategy GetCurrentStrategy() const;
  void SetStrategy(DNSStrategy strategy);

  void SendRequest(const std::string& url, const std::string& method, const scenix::Bytes& bodyData,
                   const TextMap& headers, const RequestCallback& callback, int32_t timeout);
  void SendGetRequest(const std::string& url, const TextMap& headers,
                      const RequestCallback& callback, int32_t timeout);
  void SendPostRequest(const std::string& url, const scenix::Bytes& bodyData,
                       const TextMap& headers, const RequestCallback& callback, int32_t timeout);

  void Awake() override;

 private:
  void Resolve(const std::string& hostName, const DNSResolveCallback& callback);

  static inline scenix::Ref<KelvoScenixDNSApi> instance_;
  static inline DNSServices enabledServices_;  // none: resolving is off

  std::unordered_map<std::string, scenix::SharedRef<DNSServiceManager>> resolvers_;
  scenix::SharedRef<KelvoScenixDNSConfig> config_;
  KelvoDNSStrategyExecutor executor_{*this};
};

}  // namespace Kelvo::Network::DNS
