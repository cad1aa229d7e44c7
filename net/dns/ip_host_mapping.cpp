#include "net/dns/ip_host_mapping.h"

#include "engine/base/format.h"
#include "engine/object/register.h"
#include "net/dns/dns_logger.h"

namespace Kelvo::Network::DNS {

using Logger = KelvoDNSLogger;

IpHostMappingManager& IpHostMappingManager::Instance() {
  static IpHostMappingManager instance;
  return instance;
}

void IpHostMappingManager::RecordMapping(const std::string& ip, const std::string& host) {
  if (ip.empty() || host.empty()) {
    return Logger::LogWarning("[IpHostMapping] Invalid mapping: ip=" + ip + ", host=" + host);
  }
  {
    std::lock_guard lock(mutex_);
    hostByIp_.Set(ip, host);
    ipByHost_.Set(host, ip);
  }
  Logger::LogDebug("[IpHostMapping] Recorded: " + ip + " → " + host);
}

Druv::TextMap IpHostMappingManager::GetAllMappings() const {
  std::lock_guard lock(mutex_);
  return hostByIp_;
}

void IpHostMappingManager::ClearAllMappings() {
  std::unique_lock lock(mutex_);
  const size_t count = hostByIp_.Size();
  hostByIp_.Clear();
  ipByHost_.Clear();
  lock.unlock();
  Logger::Log(scenix::Format("[IpHostMapping] Cleared all {0} mappings", count));
}

void IpHostMappingManager::PrintAllMappings() const {
  const Druv::TextMap mappings = GetAllMappings();
  Logger::Log(scenix::Format("[IpHostMapping] Total mappings: {0}", mappings.Size()));
  for (const auto& [ip, host] : mappings) {
    Logger::LogDebug("[IpHostMapping]   " + ip + " → " + host);
  }
}

namespace {
const auto kIpHostMappingManager = scenix::Register<IpHostMappingManager>()
                                       .Step<&IpHostMappingManager::RecordMapping>()
                                       .Step<&IpHostMappingManager::GetAllMappings>()
                                       .Step<&IpHostMappingManager::ClearAllMappings>()
                                       .Step<&IpHostMappingManager::PrintAllMappings>();
}  // namespace

}  // namespace Kelvo::Network::DNS
