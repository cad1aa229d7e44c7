#include "net/dns/proxy_api.h"

#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "engine/web/web_form.h"
#include "net/dns/dns_api.h"
#include "net/dns/ip_host_mapping.h"
#include "net/kept_component.h"

namespace Kelvo::Network::DNS {

using scenix::EnumName;
using scenix::Format;
using scenix::Routine;
using Logger = KelvoDNSLogger;
using Proxy = KelvoScenixProxyApi;

namespace {

using Attempt = scenix::SharedRef<scenix::WebRequest>;

SCENIX_REPLACEABLE bool IsError(const Attempt& attempt) {
  return attempt->GetResult() == scenix::WebResult::ConnectionError;
}

// One request on its way. Forms take the same steps as the others, but log next to nothing.
struct Exchange {
  Proxy::HttpRequestConfig config;
  std::optional<TextMap> form;
  Proxy::HttpRequestCallback callback;
  std::string host = {};
  std::string ip = {};  // empty while there is none

  void Note(const std::string& line) const {
    if (!form) Logger::LogDebug(line);
  }
  void Warn(const std::string& line) const {
    if (!form) Logger::LogWarning(line);
  }

  scenix::WebRequestOptions CreateRequest(const std::string& url) const {
    scenix::WebRequestOptions options = {.method = config.Method, .url = url};
    if (form) {
      options = scenix::MakeForm(url, {form->begin(), form->end()});
    } else {
      options.headers.assign(config.Headers.begin(), config.Headers.end());
      if (config.Method != "GET") options.body = config.Body;
    }
    options.timeoutSeconds = config.Timeout;
    return options;
  }

  Attempt SendToName() const { return scenix::WebRequest::Send(CreateRequest(config.Url)); }

  Attempt SendToAddress() const {
    auto options = CreateRequest(KelvoScenixDNSApi::ReplaceHostWithIP(config.Url, ip));
    scenix::NameTheServer(options, host);
    return scenix::WebRequest::Send(std::move(options));
  }

  Routine Resolve(const char* tag) {
    host = KelvoScenixDNSApi::ExtractHostName(config.Url).value_or("");
    const auto answer = std::make_shared<PendingAnswer>();
    KelvoScenixDNSApi::Instance()->ResolveHostName(host, answer->MakeCallback());
    do {
      co_await scenix::NextFrame();
    } while (!answer->isThere);
    if (!answer->entity) {
      co_return Warn(Format("{0} DNS failed: {1}", tag, answer->error.value_or("")));
    }
    ip = answer->entity->Ip;
    IpHostMappingManager::Instance().RecordMapping(ip, host);
    Note(Format("{0} DNS resolved: {1} → {2}", tag, host, ip));
  }

  void Fail(int64_t status, const MaybeText& error) const {
    if (callback) callback(false, config.Url, status, std::nullopt, error);
  }

  void Finish(const Attempt& attempt) const {
    if (IsError(attempt)) return Fail(attempt->GetStatus(), attempt->GetError());
    if (callback) callback(true, config.Url, attempt->GetStatus(), attempt->GetText(), {});
  }
};

Routine SendDisable(Exchange exchange) {
  Logger::LogDebug(exchange.form ? "[DNS_DISABLE] POST form using system DNS only"
                                 : "[DNS_DISABLE] Using system DNS only");
  const Attempt attempt = exchange.SendToName();
  co_await attempt;
  exchange.Finish(attempt);
}

Routine SendFixedInterval(Exchange exchange) {
  exchange.Note("[DNS_FIXED_INTERVAL] Step 1: Try IP first");
  co_await exchange.Resolve("[DNS_FIXED_INTERVAL]");
  if (!exchange.ip.empty()) {
    const Attempt attempt = exchange.SendToAddress();
    co_await attempt;
    if (!IsError(attempt)) {
      exchange.Note("[DNS_FIXED_INTERVAL] ✅ IP request succeeded");
      co_return exchange.Finish(attempt);
    }
    exchange.Warn("[DNS_FIXED_INTERVAL] IP request failed: " + *attempt->GetError());
  }
  exchange.Note("[DNS_FIXED_INTERVAL] Step 2: Fallback to original host");
  const Attempt attempt = exchange.SendToName();
  co_await attempt;
  exchange.Finish(attempt);
}

Routine SendOnFailure(Exchange exchange) {
  Logger::LogDebug(exchange.form ? "[DNS_ON_FAILURE] POST: Try original URL first"
                                 : "[DNS_ON_FAILURE] Step 1: Try original URL first");
  Attempt attempt = exchange.SendToName();
  co_await attempt;
  if (!IsError(attempt)) {
    exchange.Note("[DNS_ON_FAILURE] ✅ Original URL succeeded (most common case)");
    co_return exchange.Finish(attempt);
  }
  exchange.Warn("[DNS_ON_FAILURE] Original URL failed: " + *attempt->GetError());

  exchange.Note("[DNS_ON_FAILURE] Step 2: Resolve DNS and retry with IP");
  co_await exchange.Resolve("[DNS_ON_FAILURE]");
  if (exchange.ip.empty()) co_return exchange.Fail(0, "DNS resolution failed");
  attempt = exchange.SendToAddress();
  co_await attempt;
  if (!IsError(attempt)) {
    exchange.Note("[DNS_ON_FAILURE] ✅ IP retry succeeded");
  } else if (!exchange.form) {
    Logger::LogError("[DNS_ON_FAILURE] ❌ IP retry failed: " + *attempt->GetError());
  }
  exchange.Finish(attempt);
}

// Scripts replace the steps of forms and those of other requests apart.
template <Routine (*Strategy)(Exchange), bool kIsForm>
SCENIX_REPLACEABLE Routine Handle(Exchange exchange) {
  return Strategy(std::move(exchange));
}

template <bool kIsForm>
SCENIX_REPLACEABLE Routine Dispatch(Exchange exchange) {
  const DNSStrategy strategy = exchange.config.Strategy;
  exchange.Note("[KelvoScenixProxyApi] Request: " + exchange.config.Url);
  exchange.Note("[KelvoScenixProxyApi] Strategy: " + EnumName(strategy));
  if (strategy == DNSStrategy::DNSOnFailure)
    return Handle<&SendOnFailure, kIsForm>(std::move(exchange));
  if (strategy == DNSStrategy::DNSFixedInterval)
    return Handle<&SendFixedInterval, kIsForm>(std::move(exchange));
  if (strategy != DNSStrategy::DNSDisable) {
    exchange.Warn(Format("[KelvoScenixProxyApi] Unknown strategy: {0}, fallback to DNSDisable",
                         EnumName(strategy)));
  }
  return Handle<&SendDisable, kIsForm>(std::move(exchange));
}

Proxy::HttpRequestConfig MakeConfig(const std::string& url, const char* method, int32_t timeout) {
  const KelvoScenixDNSConfig& shared = *KelvoScenixDNSConfig::Instance();
  return {.Url = url,
          .Method = method,
          .Timeout = timeout > 0 ? timeout : shared.GetDefaultTimeout(),
          .Strategy = shared.CurrentStrategy};
}

}  // namespace

scenix::Ref<Proxy> KelvoScenixProxyApi::Instance() {
  if (!_instance) {
    _instance = Druv::MakeKeptComponent<Proxy>("KelvoScenixProxyApi");
    Logger::Log("[KelvoScenixProxyApi] Instance created");
  }
  return _instance;
}

void KelvoScenixProxyApi::Awake() {
  Druv::BecomeInstanceOrEnd(_instance, *this);
}

void KelvoScenixProxyApi::Initialize(scenix::SharedRef<KelvoScenixDNSConfig> config) {
  if (_config) return Logger::LogWarning("[KelvoScenixProxyApi] Already initialized");
  _config = config ? std::move(config) : KelvoScenixDNSConfig::GetProductionConfig();
  Logger::CurrentLevel = _config->GetLogLevel();
  const auto dnsApi = KelvoScenixDNSApi::Instance();
  if (!_config->GetDnsServices().empty()) dnsApi->EnableDNSService(_config->GetDnsServices());
  Logger::Log("[KelvoScenixProxyApi] Initialized");
  Logger::LogDebug("  Strategy: " + EnumName(_config->CurrentStrategy));
  Logger::LogDebug(Format("  Timeout: {0}s", _config->GetDefaultTimeout()));
  Logger::LogDebug(Format("  MaxRetry: {0}", _config->GetMaxRetryCount()));
  Logger::LogDebug("  LogLevel: " + EnumName(_config->GetLogLevel()));
}

bool KelvoScenixProxyApi::CheckInitialized(const HttpRequestCallback& callback) const {
  if (_config) return true;
  Logger::LogError("[KelvoScenixProxyApi] Not initialized! Please call Initialize() first");
  if (callback) callback(false, "", 0, std::nullopt, "KelvoScenixProxyApi not initialized");
  return false;
}

void KelvoScenixProxyApi::Get(const std::string& url, const HttpRequestCallback& callback,
                              int32_t timeout) {
  SendCustomRequest(MakeConfig(url, "GET", timeout), callback);
}

void KelvoScenixProxyApi::Post(const std::string& url, const TextMap& formData,
                               const HttpRequestCallback& callback, int32_t timeout) {
  if (!CheckInitialized(callback)) return;
  StartRoutine(Dispatch<true>({MakeConfig(url, "POST_FORM", timeout), formData, callback}));
}

void KelvoScenixProxyApi::PostBytes(const std::string& url, const scenix::Bytes& bodyData,
                                    const HttpRequestCallback& callback, int32_t timeout) {
  HttpRequestConfig config = MakeConfig(url, "POST", timeout);
  config.Body = bodyData;
  SendCustomRequest(config, callback);
}

void KelvoScenixProxyApi::SendCustomRequest(const HttpRequestConfig& config,
                                            const HttpRequestCallback& callback) {
  if (CheckInitialized(callback)) StartRoutine(Dispatch<false>({config, std::nullopt, callback}));
}

void KelvoScenixProxyApi::ClearDNSCache(const std::string& hostName) {
  if (!_config) return;
  if (hostName.empty()) return KelvoScenixDNSApi::Instance()->ClearAllDNSCache();
  KelvoScenixDNSApi::Instance()->ClearDNSCache(hostName);
}

void KelvoScenixProxyApi::ClearIpHostMappings() {
  IpHostMappingManager::Instance().ClearAllMappings();
}

void KelvoScenixProxyApi::PrintIpHostMappings() {
  IpHostMappingManager::Instance().PrintAllMappings();
}

namespace {
using Config = Proxy::HttpRequestConfig;
const auto kHttpRequestConfig = scenix::Register<Config>()
                                    .Field<&Config::Url>()
                                    .Field<&Config::Method>()
                                    .Field<&Config::Headers>()
                                    .Field<&Config::Body>()
                                    .Field<&Config::Timeout>()
                                    .Field<&Config::Strategy>();
const auto kExchange = scenix::Register<Exchange>("Kelvo.Network.DNS.KelvoScenixProxyApi.Exchange")
                           .Field<&Exchange::config>()
                           .Field<&Exchange::form>()
                           .Field<&Exchange::callback>();
const auto kProxy = scenix::Register<Proxy, scenix::Component>()
                        .Property<&Proxy::Instance>()
                        .Method<&Proxy::Initialize>()
                        .Method<&Proxy::Get>(-1)
                        .Method<&Proxy::Post>(-1)
                        .Method<&Proxy::PostBytes>(-1)
                        .Method<&Proxy::SendCustomRequest>()
                        .Method<&Proxy::ClearDNSCache>("")
                        .Method<&Proxy::ClearIpHostMappings>()
                        .Method<&Proxy::PrintIpHostMappings>();
}  // namespace

const bool KelvoScenixProxyApi::kSteps =
    scenix::Extend<KelvoScenixProxyApi>()
        .Step<&KelvoScenixProxyApi::CheckInitialized>()
        .Step<&IsError>()
        .Step<&Handle<&SendDisable, false>>("HandleDNSDisable")
        .Step<&Handle<&SendDisable, true>>("HandleDNSDisable_PostForm")
        .Step<&Handle<&SendFixedInterval, false>>("HandleDNSFixedInterval")
        .Step<&Handle<&SendFixedInterval, true>>("HandleDNSFixedInterval_PostForm")
        .Step<&Handle<&SendOnFailure, false>>("HandleDNSOnFailure")
        .Step<&Handle<&SendOnFailure, true>>("HandleDNSOnFailure_PostForm")
        .Step<&Dispatch<false>>("SendRequest")
        .Step<&Dispatch<true>>("SendPostFormRequest");

}  // namespace Kelvo::Network::DNS
