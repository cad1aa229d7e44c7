#include "net/dns/dns_resolver.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "net/dns/dns_api.h"

namespace Druv::Base {

namespace dns = Kelvo::Network::DNS;
using Kit = dns::KelvoScenixDNSApi;
using scenix::Format;
using scenix::Preferences;
using scenix::Time;

namespace {
constexpr std::string_view kLogLevelKey = "sw_log_kelvo_dns_level";
}

// URLs and host names take the same steps under different words.
struct DNSResolver::Question {
  std::string subject;
  bool isUrl;

  std::string Line(const std::string& rest) const {
    return std::string("[DNSResolver] ") + (isUrl ? "DNS" : "域名") + rest;
  }
  std::string LineWithSubject(const std::string& rest) const {
    return Line(rest + (isUrl ? ", URL: " : ", Host: ") + subject);
  }
};

DNSResolver::DNSResolver() : _logLevel(Preferences::GetInt(kLogLevelKey)) {}

const scenix::SharedRef<DNSResolver>& DNSResolver::Instance() {
  static scenix::SharedRef<DNSResolver> instance;
  if (!instance) {
    instance.reset(new DNSResolver);
    StaticVariableCleanupManager::RegisterCleanupTarget(instance);
    if (Preferences::GetInt(kSwitchKey) == 1) instance->EnableDNSService(true);
  }
  return instance;
}

bool DNSResolver::EnableDNSService(bool enable, const std::vector<std::string>& preResolveURLs) {
  if (!enable) {
    Kit::Instance()->DisableDNSService();
    Kit::Instance()->ClearAllDNSCache();
    _failedUrlMap.Clear();
    _isEnabled = false;
    Log(2, "[DNSResolver] DNS服务已禁用");
    return false;
  }
  if (_isEnabled) {
    PreResolveURLs(preResolveURLs);
    return true;
  }
  try {
    using enum dns::KelvoDNSService;
    Kit::Instance()->EnableDNSService({CLOUD_FLARE, CLOUD_GOOGLE, CLOUD_ALI, CLOUD_ALI_BACKUP});
    ApplyLogLevel();
    Log(2, "[DNSResolver] DNS服务初始化完成");
    _isEnabled = true;
    PreResolveURLs(preResolveURLs);
  } catch (const std::exception& error) {
    Log(0, std::string("[DNSResolver] DNS服务初始化失败: ") + error.what());
    _isEnabled = false;
  }
  return _isEnabled;
}

scenix::Routine DNSResolver::ResolveURL(std::string url, float timeout, Answer callback) {
  return Resolve({std::move(url), true}, timeout, std::move(callback));
}

scenix::Routine DNSResolver::ResolveHostName(std::string hostName, float timeout, Answer callback) {
  return Resolve({std::move(hostName), false}, timeout, std::move(callback));
}

scenix::Routine DNSResolver::Resolve(Question question, float timeout, Answer callback) {
  const auto refuse = [&](int32_t level, const std::string& line) {
    Log(level, line);
    if (callback) callback(false, std::nullopt);
  };
  const std::string& subject = question.subject;
  if (!_isEnabled) co_return refuse(2, "[DNSResolver] DNS服务未启用");
  if (subject.empty()) {
    co_return refuse(0, question.isUrl ? "[DNSResolver] URL为空" : "[DNSResolver] 域名为空");
  }
  if (question.isUrl && HasFailedLately(subject)) {
    co_return refuse(1, "[DNSResolver] URL在失败列表中，跳过解析: " + subject);
  }

  // Set, perhaps to the empty text, once the kit has answered; that may be after this has ended.
  const auto ip = std::make_shared<MaybeText>();
  const auto fail = [this, question, ip](int32_t level, const char* what, const std::string& why) {
    ip->emplace();
    if (question.isUrl) CheckAndMarkFailedURL(question.subject, why);
    Log(level, question.LineWithSubject(what + why));
  };
  const dns::DNSResolveCallback onAnswer =
      [this, question, ip, fail](bool ok, const scenix::SharedRef<dns::DNSEntity>& entity,
                                 const MaybeText& error) {
        if (!ok || !entity) return fail(1, "解析失败: ", error.value_or(""));
        *ip = entity->Ip;
        Log(2, question.Line("解析成功: " + question.subject + " -> " + entity->Ip));
      };
  try {
    if (question.isUrl) {
      Kit::Instance()->ResolveURL(subject, onAnswer);
    } else {
      Kit::Instance()->ResolveHostName(subject, onAnswer);
    }
  } catch (const std::exception& error) {
    fail(0, "解析异常: ", error.what());
  }

  const double begun = Time::SinceStartup();
  co_await scenix::Until([&] { return ip->has_value() || Time::SinceStartup() - begun > timeout; });
  if (!*ip) co_return refuse(1, question.LineWithSubject(Format("解析超时({0}秒)", timeout)));
  if (**ip == "") ip->reset();
  if (callback) callback(ip->has_value(), *ip);
}

void DNSResolver::PreResolveURLs(const std::vector<std::string>& urls) {
  if (!_isEnabled) return;
  for (const std::string& url : urls) {
    if (url.empty()) continue;
    Log(2, "[DNSResolver] 预解析URL: " + url);
    PreResolveURL(url);
  }
}

void DNSResolver::PreResolveURL(const std::string& url) {
  if (!_isEnabled) return;
  const std::string host = ExtractHostName(url).value_or("");
  if (host.empty()) return;
  Kit::Instance()->ResolveHostName(
      host, [this, host](bool ok, const scenix::SharedRef<dns::DNSEntity>& entity,
                         const MaybeText& error) {
        if (ok && entity) return Log(2, "[DNSResolver] 预解析成功: " + host + " -> " + entity->Ip);
        Log(1, "[DNSResolver] 预解析失败: " + error.value_or("") + ", Host: " + host);
      });
}

MaybeText DNSResolver::ExtractHostName(const std::string& url) {
  return Kit::ExtractHostName(url);
}

std::string DNSResolver::ReplaceHostWithIP(const std::string& url, const std::string& ip) {
  return Kit::ReplaceHostWithIP(url, ip);
}

bool DNSResolver::CheckAndMarkFailedURL(const std::string& url, const std::string& error) {
  if (error.find(DNS_ERROR_ALL_FAILED) == error.npos &&
      error.find(DNS_ERROR_INVALID_URL) == error.npos) {
    return false;
  }
  _failedUrlMap.Set(url, Time::Now());
  Log(0, Format("[DNSResolver] URL标记为失败: {0}, 原因: {1}, TTL: {2}s", url, error, _errUrlTTL));
  return true;
}

bool DNSResolver::HasFailedLately(const std::string& url) const {
  const double* failedAt = _failedUrlMap.Find(url);
  return failedAt != nullptr && Time::Now() - *failedAt < _errUrlTTL;
}

void DNSResolver::Log(int32_t level, const std::string& message) {
  if (level != 0) {
    if (_logLevel >= level) scenix::Log::Info(message);
    return;
  }
  const double now = Time::SinceStartup();
  if (_logLevel == 0 && now - _lastLogOutputTime < _ignoreLevelZeroLogInterval) return;
  _lastLogOutputTime = now;
  scenix::Log::Warning(message);
}

void DNSResolver::SetLogLevel(int32_t level) {
  _logLevel = level;
  if (_isEnabled) ApplyLogLevel();
  Preferences::SetInt(kLogLevelKey, level);
  Log(2, Format("[DNSResolver] 日志等级已设置为: {0}", level));
}

// The kit's levels begin one earlier, with "none".
void DNSResolver::ApplyLogLevel() {
  Kit::Instance()->SetLogLevel(dns::KelvoDNSLogger::LogLevel(std::min(_logLevel, 3) + 1));
}

void DNSResolver::CleanupStaticVariables() {
  _failedUrlMap.Clear();
  _isEnabled = false;
  _logLevel = 0;
  _lastLogOutputTime = 0;
  Log(2, "[DNSResolver] 静态变量已清理");
}

int DNSResolver::GetCleanupPriority() {
  return 300;
}

std::string DNSResolver::GetCleanupTargetName() {
  return "DNSResolver";
}

namespace {
using R = DNSResolver;
const auto kResolver = scenix::Register<R, IStaticCleanup>()
                           .Property<&R::Instance>()
                           .Property<&R::IsEnabled>()
                           .Property<&R::GetLogLevel>("LogLevel")
                           .Property<&R::GetFailedUrlMap>("FailedUrlMap")
                           .Property<&R::GetErrUrlTTL>("ErrUrlTTL")
                           .Constant<&R::DNS_ERROR_ALL_FAILED>()
                           .Constant<&R::DNS_ERROR_INVALID_URL>()
                           .Method<&R::EnableDNSService>(std::vector<std::string>())
                           .Method<&R::SetLogLevel>()
                           .Method<&R::ResolveURL>()
                           .Method<&R::ResolveHostName>()
                           .Method<&R::PreResolveURLs>()
                           .Method<&R::PreResolveURL>()
                           .Method<&R::ExtractHostName>()
                           .Method<&R::ReplaceHostWithIP>()
                           .Method<&R::CheckAndMarkFailedURL>()
                           .Method<&R::Log>();
}  // namespace

}  // namespace Druv::Base
