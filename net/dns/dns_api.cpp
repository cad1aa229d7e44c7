/*
 * Gives scripts one component that resolves host names and sends HTTP requests. A lookup passes
 * from ResolveURL or ResolveHostName through Resolve to the manager of its host, which is made on
 * first use and kept in resolvers_. It needs a list of services, set by EnableDNSService or taken
 * from the config. Requests go to the executor instead and need Initialize first, because
 * strategy, retries and default timeout come from the config.
 */
#include "net/dns/dns_api.h"

#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "engine/web/web_address.h"
#include "net/dns/dns_service_manager.h"
#include "net/kept_component.h"

namespace Kelvo::Network::DNS {

using scenix::EnumName;
using scenix::Format;
using Logger = KelvoDNSLogger;

namespace {

// Reports a failure before the calling method returns, so a callback may run while its caller is
// still inside ResolveURL.
void Refuse(const DNSResolveCallback& callback, const char* reason) {
  if (callback) scenix::Guard([&] { callback(false, nullptr, reason); });
}

// Turns a parse error into a log line and an empty result; `tried` names the operation in that
// line.
MaybeText HostOf(const std::string& url, const char* tried) {
  try {
    return scenix::WebAddress::Parse(url).host;
  } catch (const scenix::Error& error) {
    Logger::LogError(Format("[KelvoScenixDNSApi] {0} failed: {1}", tried, error.what()));
    return std::nullopt;
  }
}

}  // namespace

// Creates the component on first use, so a mere read of Instance can make one.
scenix::Ref<KelvoScenixDNSApi> KelvoScenixDNSApi::Instance() {
  if (!instance_) {
    instance_ = Druv::MakeKeptComponent<KelvoScenixDNSApi>("KelvoScenixDNSApi");
    Logger::Log("[KelvoScenixDNSApi] Instance created");
  }
  return instance_;
}

void KelvoScenixDNSApi::Awake() {
  Druv::BecomeInstanceOrEnd(instance_, *this);
}

void KelvoScenixDNSApi::EnableDNSService(const DNSServices& services) {
  // An empty list is refused and the current services stay; DisableDNSService is the way to turn
  // lookups off.
  if (services.empty()) return Logger::LogWarning("[KelvoScenixDNSApi] DNS service list is empty");
  enabledServices_ = services;
  Logger::Log(
      Format("[KelvoScenixDNSApi] DNS service enabled with {0} providers", services.size()));
}

void KelvoScenixDNSApi::DisableDNSService() {
  // The managers go as well, and cached addresses with them. The strategy in the config is left
  // alone, so SendRequest keeps using it.
  enabledServices_.clear();
  resolvers_.clear();
  Logger::Log("[KelvoScenixDNSApi] DNS service disabled");
}

void KelvoScenixDNSApi::ResolveURL(const std::string& url, const DNSResolveCallback& callback) {
  // Checked before the address, so a bad URL is reported as "not enabled" while there are no
  // services.
  if (enabledServices_.empty()) return Refuse(callback, "DNS service is not enabled");
  const std::string host = ExtractHostName(url).value_or("");
  if (host.empty()) return Refuse(callback, "Invalid URL");
  Resolve(host, callback);
}

void KelvoScenixDNSApi::ResolveHostName(const std::string& hostName,
                                        const DNSResolveCallback& callback) {
  if (enabledServices_.empty()) return Refuse(callback, "DNS service is not enabled");
  if (hostName.empty()) return Refuse(callback, "Hostname is empty");
  Resolve(hostName, callback);
}

void KelvoScenixDNSApi::Resolve(const std::string& hostName, const DNSResolveCallback& callback) {
  const auto resolver = GetDNSServiceManager(hostName);
  if (!resolver) return Refuse(callback, "Failed to create DNS manager");
  resolver->GetIPUrl(callback, this);
}

scenix::SharedRef<DNSServiceManager> KelvoScenixDNSApi::GetDNSServiceManager(
    const std::string& hostName) {
  if (hostName.empty()) return nullptr;
  // Adds an empty entry for a new host, which is filled just below. Later calls share that
  // manager, and calling EnableDNSService again doesn't replace it.
  auto& resolver = resolvers_[hostName];
  if (!resolver) {
    resolver = std::make_shared<DNSServiceManager>(hostName, enabledServices_);
    Logger::LogDebug("[KelvoScenixDNSApi] Created DNS manager for host: " + hostName);
  }
  return resolver;
}

MaybeText KelvoScenixDNSApi::GetCachedIP(const std::string& hostName) const {
  // Looks up without creating, so asking for an unknown host leaves no manager behind.
  const auto found = resolvers_.find(hostName);
  if (enabledServices_.empty() || found == resolvers_.end()) return std::nullopt;
  return found->second->GetCachedIp();
}

void KelvoScenixDNSApi::ClearDNSCache(const std::string& hostName) {
  // Drops only this component's share: a manager that someone else still holds lives on, but the
  // next lookup makes a new one.
  if (resolvers_.erase(hostName) == 0) return;
  Logger::Log("[KelvoScenixDNSApi] Cleared DNS cache for host: " + hostName);
}

void KelvoScenixDNSApi::ClearAllDNSCache() {
  resolvers_.clear();
  Logger::Log("[KelvoScenixDNSApi] Cleared all DNS cache");
}

void KelvoScenixDNSApi::SetLogLevel(Logger::LogLevel level) {
  // The level belongs to the logger class, so it applies to all users of the logger.
  Logger::CurrentLevel = level;
}

MaybeText KelvoScenixDNSApi::ExtractHostName(const std::string& url) {
  return url.empty() ? std::nullopt : HostOf(url, "Extract hostname");
}

std::string KelvoScenixDNSApi::ReplaceHostWithIP(const std::string& url, const std::string& ip) {
  // Returns the address unchanged if there is nothing to replace: an empty argument here, or a
  // host that can't be parsed below.
  if (url.empty() || ip.empty()) return url;
  const std::string host = HostOf(url, "Replace host with IP").value_or("");
  return host.empty() ? url : scenix::Replace(url, host, ip);
}

void KelvoScenixDNSApi::Initialize(const scenix::SharedRef<KelvoScenixDNSConfig>& config) {
  if (!config) return Logger::LogError("[KelvoScenixDNSApi] Initialize failed: config is null");
  // Shares the caller's object, so SetStrategy later writes into that same config and changes made
  // to it elsewhere take effect here.
  config_ = config;
  const DNSServices& services = config->GetDnsServices();
  // With DNS disabled or no services in the config, a list enabled earlier stays as it is.
  if (config->CurrentStrategy != DNSStrategy::DNSDisable && !services.empty()) {
    EnableDNSService(services);
  }
  Logger::Log(
      Format("[KelvoScenixDNSApi] Initialized - Strategy: {0}, DNS Services: {1}, Timeout: {2}s, "
             "MaxRetry: {3}",
             EnumName(config->CurrentStrategy), services.size(), config->GetDefaultTimeout(),
             config->GetMaxRetryCount()));
}

DNSStrategy KelvoScenixDNSApi::GetCurrentStrategy() const {
  return config_ ? config_->CurrentStrategy : DNSStrategy::DNSDisable;
}

void KelvoScenixDNSApi::SetStrategy(DNSStrategy strategy) {
  if (!config_) {
    return Logger::LogWarning("[KelvoScenixDNSApi] SetStrategy failed: SDK not initialized");
  }
  const DNSStrategy before = std::exchange(config_->CurrentStrategy, strategy);
  // Only the step from DNSDisable to another strategy fetches the services, and only if none are
  // enabled, so a list set by hand survives. Going back to DNSDisable doesn't clear them, and
  // ResolveURL keeps working.
  const bool begins = before == DNSStrategy::DNSDisable && strategy != DNSStrategy::DNSDisable;
  if (begins && enabledServices_.empty() && !config_->GetDnsServices().empty()) {
    EnableDNSService(config_->GetDnsServices());
  }
  Logger::Log(Format("[KelvoScenixDNSApi] Strategy changed: {0} -> {1}", EnumName(before),
                     EnumName(strategy)));
}

void KelvoScenixDNSApi::SendRequest(const std::string& url, const std::string& method,
                                    const scenix::Bytes& bodyData, const TextMap& headers,
                                    const RequestCallback& callback, int32_t timeout) {
  // Without a config there is neither strategy nor default timeout, so the request isn't started
  // and the callback gets an error.
  if (!config_) {
    Logger::LogError("[KelvoScenixDNSApi] SDK not initialized. Call Initialize() first.");
    return KelvoDNSStrategyExecutor::InvokeCallback(
        callback, {.Error = "DNS SDK not initialized. Call Initialize() first."});
  }
  StartRoutine(
      executor_.ExecuteRequest({.url = url,
                                .method = method,
                                .body = bodyData,
                                .headers = headers,
                                .timeout = timeout > 0 ? timeout : config_->GetDefaultTimeout(),
                                .maxRetry = config_->GetMaxRetryCount(),
                                .callback = callback},
                               config_->CurrentStrategy));
}

void KelvoScenixDNSApi::SendGetRequest(const std::string& url, const TextMap& headers,
                                       const RequestCallback& callback, int32_t timeout) {
  SendRequest(url, "GET", {}, headers, callback, timeout);
}

void KelvoScenixDNSApi::SendPostRequest(const std::string& url, const scenix::Bytes& bodyData,
                                        const TextMap& headers, const RequestCallback& callback,
                                        int32_t timeout) {
  SendRequest(url, "POST", bodyData, headers, callback, timeout);
}

namespace {
using A = KelvoScenixDNSApi;
// Runs during static initialization and makes the class known to scripts, with Instance as the way
// to the shared component.
const auto kApi = scenix::Register<A, scenix::Component>()
                      .Property<&A::Instance>()
                      .Property<&A::IsInitialized>()
                      .Method<&A::Initialize>()
                      .Method<&A::EnableDNSService>()
                      .Method<&A::DisableDNSService>()
                      .Method<&A::ResolveURL>()
                      .Method<&A::ResolveHostName>()
                      .Method<&A::GetDNSServiceManager>()
                      .Method<&A::GetCachedIP>()
                      .Method<&A::ClearDNSCache>()
                      .Method<&A::ClearAllDNSCache>()
                      .Method<&A::SetLogLevel>()
                      .Method<&A::ExtractHostName>()
                      .Method<&A::ReplaceHostWithIP>()
                      .Method<&A::GetCurrentStrategy>()
                      .Method<&A::SetStrategy>()
                      .Method<&A::SendRequest>(0)
                      .Method<&A::SendGetRequest>(0)
                      .Method<&A::SendPostRequest>(0);
}  // namespace

}  // namespace Kelvo::Network::DNS
