#include "net/dns/dns_service_manager.h"

#include <algorithm>
#include <utility>

#include "core/config/game_config.h"
#include "core/runtime/scoped_callback.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "net/dns/dns_http_client.h"
#include "net/dns/dns_response.h"
#include "net/wall_clock.h"

namespace Kelvo::Network::DNS {

using Druv::UnixMilliseconds;
using scenix::Format;
using Logger = KelvoDNSLogger;

namespace {

constexpr int32_t kExchangeSeconds = 10;
constexpr int32_t kAddressRecord = 1;
constexpr size_t kLoggedCharacters = 500;

void Tell(const DNSResolveCallback& waiter, const scenix::SharedRef<DNSEntity>& entity,
          const MaybeText& error) {
  try {
    waiter(entity != nullptr, entity, error);
  } catch (const std::exception& failure) {
    Logger::LogError(std::string("[DNSServiceManager] Callback error: ") + failure.what());
  }
}

std::nullptr_t RefuseAnswer(const std::string& reason) {
  Logger::LogWarning("[DNSServiceManager] " + reason);
  return nullptr;
}

std::string QueryOf(const char* setting, const char* address, const char* path) {
  return "https://" + Druv::Base::GameConfig::TryGetString(setting).value_or(address) + path +
         "?type=A&name=";
}

}  // namespace

DNSServiceManager::DNSServiceManager(std::string hostName, DNSServices services)
    : host_(std::move(hostName)), services_(std::move(services)) {}

MaybeText DNSServiceManager::GetIPUrl(const DNSResolveCallback& callback,
                                      scenix::Ref<scenix::Component> runner) {
  const auto self = shared_from_this();  // a callback may clear the cache that holds this
  if (IsCacheExpired()) {
    if (callback && std::ranges::count(waiters_, callback) == 0) waiters_.push_back(callback);
    RequestDNSService(runner);
    return GetCachedIp();
  }
  Logger::LogDebug(Format("[DNSServiceManager] Cache hit for {0}: {1} (TTL remaining: {2}s)", host_,
                          cached_->Ip, GetRemainingTTLSeconds()));
  std::erase(waiters_, callback);
  if (callback) Tell(callback, cached_, std::nullopt);
  return GetCachedIp();
}

MaybeText DNSServiceManager::GetCachedIp() const {
  return cached_ ? MaybeText(cached_->Ip) : std::nullopt;
}

bool DNSServiceManager::IsCacheExpired() const {
  return !cached_ || UnixMilliseconds() - cachedAt_ >= lifetime_;
}

int64_t DNSServiceManager::GetRemainingTTLSeconds() const {
  return cached_ ? std::max<int64_t>(cachedAt_ + lifetime_ - UnixMilliseconds(), 0) / 1000 : 0;
}

void DNSServiceManager::RequestDNSService(scenix::Ref<scenix::Component> runner) {
  if (askingOn_) {
    Logger::LogDebug("[DNSServiceManager] DNS request already in progress for " + host_);
  } else if (services_.empty()) {
    Logger::LogWarning("[DNSServiceManager] DNS service list is empty");
    OnFailureCallback("DNS service list is empty");
  } else if (!runner) {
    Logger::LogError("[DNSServiceManager] CoroutineRunner is null, cannot start DNS request");
    OnFailureCallback("CoroutineRunner is null");
  } else {
    askingOn_ = runner;
    runner->StartRoutine(AskServices(shared_from_this()));
  }
}

scenix::Routine DNSServiceManager::AskServices(scenix::SharedRef<DNSServiceManager> self) {
  if (self->host_.empty()) co_return self->OnFailureCallback("Invalid DNS URL or hostname");
  for (size_t i = 0; i < self->services_.size(); ++i) {
    const std::string service = GetDNSUrl(self->services_[i]);
    const std::string query = service + self->host_;
    Logger::Log(Format("[DNSServiceManager] Requesting DNS: {0} (Service index: {1})", query, i));

    scenix::SharedRef<DNSEntity> entity;
    const Druv::Base::ScopedCallback<DNSHttpClient::DNSRequestCallback> read(
        [&](bool success, const MaybeText& body, const MaybeText& error) {
          if (!success) return void(RefuseAnswer("DNS request failed: " + error.value_or("")));
          entity = self->ParseDNSResponse(body.value_or(""), service);
          if (!entity)
            RefuseAnswer("DNS response invalid for " + self->host_ + ", trying next service");
        });
    co_await DNSHttpClient::SendDNSRequest(query, read, kExchangeSeconds);
    if (!entity) continue;
    self->Keep(entity);
    co_return self->OnSuccessCallback(entity);
  }
  self->OnFailureCallback("All DNS services failed");
}

void DNSServiceManager::Keep(const scenix::SharedRef<DNSEntity>& entity) {
  cached_ = entity;
  cachedAt_ = UnixMilliseconds();
  lifetime_ = DEFAULT_CACHE_TTL_MS;
  if (entity->TTL < 1) return;
  const int32_t seconds = std::clamp(entity->TTL, MIN_TTL_SECONDS, MAX_TTL_SECONDS);
  lifetime_ = int64_t{seconds} * 1000;
  Logger::LogDebug(
      Format("[DNSServiceManager] Cache TTL set to {0}s (original: {1}s)", seconds, entity->TTL));
}

void DNSServiceManager::OnSuccessCallback(const scenix::SharedRef<DNSEntity>& entity) {
  askingOn_ = nullptr;
  for (const auto& waiter : std::exchange(waiters_, {})) Tell(waiter, entity, std::nullopt);
}

void DNSServiceManager::OnFailureCallback(const std::string& error) {
  askingOn_ = nullptr;
  for (const auto& waiter : std::exchange(waiters_, {})) Tell(waiter, nullptr, error);
}

scenix::SharedRef<DNSEntity> DNSServiceManager::ParseDNSResponse(
    const std::string& jsonData, const std::string& dnsServiceUrl) const {
  if (jsonData.empty()) return RefuseAnswer("Empty DNS response data for " + host_);
  constexpr std::string_view kByteOrderMark = "\uFEFF";
  std::string text(scenix::Trim(jsonData));
  if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
  Logger::Log("[DNSServiceManager] Raw DNS response for " + host_ + ": " +
              Preview(text, kLoggedCharacters));

  const DNSResponse response = ParseDNSResponseManual(text);
  if (response.Status != 0) {
    return RefuseAnswer(
        Format("DNS response status is {0} (non-zero) for {1}", response.Status, host_));
  }
  if (response.Answer.empty()) return RefuseAnswer("DNS response has no Answer array for " + host_);

  auto entity = std::make_shared<DNSEntity>();
  for (const DNSAnswer& answer : response.Answer) {
    if (answer.type != kAddressRecord || answer.data.empty()) continue;
    if (!IsValidPublicIPv4(answer.data)) {
      Logger::LogDebug("[DNSServiceManager] Filtered out IP: " + answer.data +
                       " (invalid or private)");
      continue;
    }
    (entity->Ip.empty() ? entity->Ip : entity->AlternativeIps.emplace_back()) = answer.data;
    if (entity->TTL == 0) entity->TTL = std::max(answer.TTL, 0);
  }
  if (entity->Ip.empty())
    return RefuseAnswer("No valid public IPv4 found in DNS response for " + host_);
  entity->Host = host_;
  entity->DnsService = dnsServiceUrl;
  entity->Timestamp = UnixMilliseconds();
  Logger::Log("[DNSServiceManager] DNS resolved: " + entity->ToString());
  return entity;
}

bool DNSServiceManager::IsValidPublicIPv4(const std::string& ip) {
  std::vector<int32_t> numbers;
  for (const std::string& part : scenix::Split(ip, '.')) {
    numbers.push_back(scenix::ParseInt32(part).value_or(-1));
    if (numbers.back() < 0 || numbers.back() > 255) return false;
  }
  if (numbers.size() != 4) return false;
  const int32_t first = numbers[0], second = numbers[1];
  return !(first == 0 || first == 10 || first == 127 || (first == 169 && second == 254) ||
           (first == 172 && second >= 16 && second <= 31) || (first == 192 && second == 168));
}

std::string DNSServiceManager::GetDNSUrl(KelvoDNSService service) {
  switch (service) {
    case KelvoDNSService::CLOUD_FLARE:
      return QueryOf("DOH_CLOUD_FLARE", "1.1.1.1", "/dns-query");
    case KelvoDNSService::CLOUD_ALI_BACKUP:
      return QueryOf("DOH_CLOUD_ALI_BACKUP", "223.6.6.6", "/resolve");
    case KelvoDNSService::CLOUD_GOOGLE:
      return QueryOf("DOH_CLOUD_GOOGLE", "8.8.8.8", "/resolve");
    default:
      return QueryOf("DOH_CLOUD_ALI", "223.5.5.5", "/resolve");
  }
}

namespace {
using M = DNSServiceManager;
const auto kManager = scenix::Register<M>()
                          .Constructor<std::string, DNSServices>()
                          .Method<&M::GetIPUrl>()
                          .Method<&M::RequestDNSService>()
                          .Method<&M::GetCachedIp>()
                          .Method<&M::IsCacheExpired>()
                          .Method<&M::GetRemainingTTLSeconds>()
                          .Method<&M::ParseDNSResponse>()
                          .Method<&M::IsValidPublicIPv4>()
                          .Method<&M::GetDNSUrl>();
}  // namespace

const bool DNSServiceManager::kSteps = scenix::Extend<DNSServiceManager>()
                                           .Step<&DNSServiceManager::OnSuccessCallback>()
                                           .Step<&DNSServiceManager::OnFailureCallback>();

}  // namespace Kelvo::Network::DNS
