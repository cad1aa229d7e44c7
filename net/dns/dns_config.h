#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/object/shared_ref.h"
#include "net/dns/dns_logger.h"

namespace Kelvo::Network::DNS {

// Public resolvers that answer over HTTPS.
enum class KelvoDNSService : int32_t { CLOUD_FLARE, CLOUD_ALI, CLOUD_ALI_BACKUP, CLOUD_GOOGLE };
using DNSServices = std::vector<KelvoDNSService>;

enum class DNSStrategy : int32_t {
  DNSDisable,        // a request goes to the host by its name
  DNSFixedInterval,  // to its resolved addresses first
  DNSOnFailure       // to those only after the name has failed
};

// How the kit sends requests. Main thread.
class KelvoScenixDNSConfig {
 public:
  static constexpr int32_t kDefaultTimeout = 30;

  static const scenix::SharedRef<KelvoScenixDNSConfig>& Instance();
  // The shared one, after it was set to the values that the game ships with.
  static const scenix::SharedRef<KelvoScenixDNSConfig>& GetProductionConfig();

  void Configure(DNSStrategy strategy, const DNSServices& dnsServices, int32_t defaultTimeout,
                 int32_t maxRetryCount, KelvoDNSLogger::LogLevel logLevel);

  const DNSServices& GetDnsServices() const noexcept { return services_; }
  int32_t GetDefaultTimeout() const noexcept { return timeout_; }  // seconds
  int32_t GetMaxRetryCount() const noexcept { return retries_; }
  KelvoDNSLogger::LogLevel GetLogLevel() const noexcept { return logLevel_; }

  DNSStrategy CurrentStrategy = DNSStrategy::DNSOnFailure;

 private:
  DNSServices services_;
  int32_t timeout_ = kDefaultTimeout;
  int32_t retries_ = 1;
  KelvoDNSLogger::LogLevel logLevel_ = KelvoDNSLogger::LogLevel::Info;
};

}  // namespace Kelvo::Network::DNS
