#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/base/bytes.h"
#include "engine/scene/component.h"
#include "net/dns/dns_config.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

// The kit's plain face for requests: at most two attempts, one at the host's name and one at its
// resolved address, in the strategy's order. An answer with any status is a success. Main thread.
class KelvoScenixProxyApi : public scenix::Component {
 public:
  struct HttpRequestConfig {
    std::string Url;
    std::string Method = "GET";
    TextMap Headers = {};
    scenix::Bytes Body = {};
    int32_t Timeout = KelvoScenixDNSConfig::kDefaultTimeout;  // seconds, of each attempt
    DNSStrategy Strategy = DNSStrategy::DNSOnFailure;
  };
  // `url` is the caller's, never the one with the address.
  using HttpRequestCallback =
      scenix::Delegate<void(bool success, const std::string& url, int64_t responseCode,
                            const MaybeText& responseText, const MaybeText& errorMsg)>;

  static scenix::Ref<KelvoScenixProxyApi> Instance();

  // Once. Null stands for the production configuration. Requests before it fail inside their call.
  void Initialize(scenix::SharedRef<KelvoScenixDNSConfig> config);

  // Strategy, and time-out when that is below 1, are those of the shared configuration.
  void Get(const std::string& url, const HttpRequestCallback& callback, int32_t timeout = -1);
  void Post(const std::string& url, const TextMap& formData, const HttpRequestCallback& callback,
            int32_t timeout = -1);
  void PostBytes(const std::string& url, const scenix::Bytes& bodyData,
                 const HttpRequestCallback& callback, int32_t timeout = -1);
  void SendCustomRequest(const HttpRequestConfig& config, const HttpRequestCallback& callback);

  void ClearDNSCache(const std::string& hostName = {});  // empty: of all hosts
  void ClearIpHostMappings();
  void PrintIpHostMappings();

  void Awake() override;

 private:
  static const bool kSteps;

  bool CheckInitialized(const HttpRequestCallback& callback) const;

  static inline scenix::Ref<KelvoScenixProxyApi> _instance;
  scenix::SharedRef<KelvoScenixDNSConfig> _config;  // null before Initialize
};

}  // namespace Kelvo::Network::DNS
