#include "net/dns/dns_config.h"

#include "engine/object/register.h"

namespace Kelvo::Network::DNS {

using enum KelvoDNSService;
using enum DNSStrategy;

const scenix::SharedRef<KelvoScenixDNSConfig>& KelvoScenixDNSConfig::Instance() {
  static const scenix::SharedRef instance = std::make_shared<KelvoScenixDNSConfig>();
  return instance;
}

const scenix::SharedRef<KelvoScenixDNSConfig>& KelvoScenixDNSConfig::GetProductionConfig() {
  Instance()->Configure(DNSOnFailure, {CLOUD_ALI, CLOUD_ALI_BACKUP, CLOUD_FLARE, CLOUD_GOOGLE},
                        kDefaultTimeout, 1, KelvoDNSLogger::LogLevel::Info);
  return Instance();
}

void KelvoScenixDNSConfig::Configure(DNSStrategy strategy, const DNSServices& dnsServices,
                                     int32_t defaultTimeout, int32_t maxRetryCount,
                                     KelvoDNSLogger::LogLevel logLevel) {
  CurrentStrategy = strategy;
  services_ = dnsServices;
  timeout_ = defaultTimeout;
  retries_ = maxRetryCount;
  logLevel_ = logLevel;
}

namespace {
using C = KelvoScenixDNSConfig;
const bool kServices =
    scenix::RegisterEnum<KelvoDNSService, CLOUD_FLARE, CLOUD_ALI, CLOUD_ALI_BACKUP, CLOUD_GOOGLE>();
const bool kStrategies =
    scenix::RegisterEnum<DNSStrategy, DNSDisable, DNSFixedInterval, DNSOnFailure>();
const auto kKelvoScenixDNSConfig = scenix::Register<C>()
                                       .Property<&C::Instance>()
                                       .Method<&C::GetProductionConfig>()
                                       .Method<&C::Configure>()
                                       .Field<&C::CurrentStrategy>()
                                       .Property<&C::GetDnsServices>("DnsServices")
                                       .Property<&C::GetDefaultTimeout>("DefaultTimeout")
                                       .Property<&C::GetMaxRetryCount>("MaxRetryCount")
                                       .Property<&C::GetLogLevel>("LogLevel");
}  // namespace

}  // namespace Kelvo::Network::DNS
