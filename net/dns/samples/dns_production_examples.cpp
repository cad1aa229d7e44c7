#include "net/dns/samples/dns_production_examples.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "net/dns/dns_api.h"
#include "net/dns/proxy_api.h"
#include "net/dns/samples/sample_settings.h"

namespace global {

using namespace Kelvo::Network::DNS;
using scenix::Format;
using scenix::Log;
using Api = KelvoScenixDNSApi;
using Examples = KelvoDNSProductionExamples;
using Logger = KelvoDNSLogger;
using Proxy = KelvoScenixProxyApi;
using Url = const std::string&;
using Text = const MaybeText&;
using Entity = const scenix::SharedRef<DNSEntity>&;

namespace {

void ReportSuccess(const char* title, Url url, int64_t code, Text text) {
  Log::Info(title);
  Log::Info("   URL: " + url);
  Log::Info("   响应码: {0}", code);
  Log::Info("   数据大小: {0} bytes", scenix::Utf16Length(*text));
}

void ReportFailure(const char* title, Url url, int64_t code, Text error) {
  Logger::LogError(title);
  Log::Error("   URL: " + url);
  Log::Error("   错误: " + *error);
  Log::Error("   响应码: {0}", code);
  Examples::HandleRequestError(url, code, *error);
}

}  // namespace

void Examples::Start() {
  InitializeProductionEnvironment();
}

void Examples::InitializeProductionEnvironment() {
  using enum KelvoDNSService;
  const DNSServices services = {CLOUD_ALI, CLOUD_ALI_BACKUP, CLOUD_FLARE, CLOUD_GOOGLE};
  const auto& config = KelvoScenixDNSConfig::Instance();
  config->Configure(DNSStrategy::DNSOnFailure, services, 30, 2, Logger::LogLevel::Info);
  Proxy::Instance()->Initialize(config);
  Api::Instance()->EnableDNSService(services);
  Logger::Log("[Production] DNS SDK initialized successfully");
}

void Examples::ProductionExample1_HttpGet() {
  if (!Sample::CheckPlaying()) return;
  Logger::Log("[Production Example 1] 开始请求: " + Sample::FileListUrl());
  Proxy::Instance()->Get(
      Sample::FileListUrl(), [](bool success, Url url, int64_t code, Text text, Text error) {
        if (success) return ReportSuccess("✅ [Production Example 1] HTTP请求成功", url, code, text);
        ReportFailure("❌ [Production Example 1] HTTP请求失败", url, code, error);
      });
}

void Examples::ProductionExample2_HttpsGet() {
  if (!Sample::CheckPlaying()) return;
  Logger::Log("[Production Example 2] 开始HTTPS请求: " + Sample::BundleUrl());
  Logger::Log("[Production Example 2] 策略: 第一次用原始URL（保留SSL验证），失败后DNS fallback");
  Proxy::Instance()->Get(
      Sample::BundleUrl(), [](bool success, Url url, int64_t code, Text text, Text error) {
        if (success)
          return ReportSuccess("✅ [Production Example 2] HTTPS请求成功", url, code, text);
        ReportFailure("❌ [Production Example 2] HTTPS请求失败", url, code, error);
        ReportErrorToAnalytics("https_request_failed", url, *error);
      });
}

void Examples::ProductionExample3_Post() {
  if (!Sample::CheckPlaying()) return;
  const TextMap form = {{"username", Sample::UserName()},
                        {"password", Sample::Password()},
                        {"device_id", scenix::Device::Profile().uniqueId}};
  Logger::Log("[Production Example 3] POST请求: " + Sample::LoginUrl());
  Proxy::Instance()->Post(
      Sample::LoginUrl(), form, [](bool success, Url, int64_t, Text text, Text error) {
        if (!success) return Logger::LogError("❌ [Production Example 3] POST请求失败: " + *error);
        Log::Info("✅ [Production Example 3] POST请求成功");
        Log::Info("   响应: " + *text);
      });
}

void Examples::ProductionExample4_BatchDownload() {
  if (!Sample::CheckPlaying()) return;
  const auto paths = {"/resource1.dat", "/resource2.dat", "/resource3.dat"};
  const auto batch = std::make_shared<Sample::Batch>(paths.size());
  Logger::Log(Format("[Production Example 4] 开始批量下载 {0} 个资源", batch->total));
  const Proxy::HttpRequestCallback count = [batch](bool success, Url url, int64_t, Text,
                                                   Text error) {
    if (success) {
      Logger::Log(Format("✅ 资源下载成功 ({0}/{1}): {2}", ++batch->successes, batch->total, url));
    } else {
      Logger::LogError(Format("❌ 资源下载失败 ({0}/{1}): {2} - {3}", ++batch->failures,
                              batch->total, url, *error));
    }
    if (!batch->IsComplete()) return;
    Logger::Log("[Production Example 4] 批量下载完成");
    batch->LogCounts();
    ReportDownloadStats(batch->successes, batch->failures, batch->total);
  };
  for (const char* path : paths) Proxy::Instance()->Get(Sample::CdnUrl(path), count);
}

void Examples::ProductionExample5_ManualDNS() {
  if (!Sample::CheckPlaying()) return;
  const std::string url = Sample::CdnUrl("/test.txt");
  Logger::Log("[Production Example 5] 手动DNS解析: " + url);
  Api::Instance()->ResolveURL(url, [url](bool success, Entity entity, Text error) {
    if (!success || !entity) {
      Log::Error("❌ DNS解析失败: " + error.value_or(""));
      return Logger::Log("[Production Example 5] 回退到原始URL: " + url);
    }
    Log::Info("✅ DNS解析成功");
    Log::Info("   域名: " + entity->Host);
    Log::Info("   IP: " + entity->Ip);
    Log::Info("   DNS服务: " + entity->DnsService);
    Logger::Log("[Production Example 5] 可以使用IP URL进行请求: " +
                Api::ReplaceHostWithIP(url, entity->Ip));
    Logger::Log("[Production Example 5] 记得设置Host头: " + entity->Host);
  });
}

void Examples::ProductionExample6_DNSPrewarm() {
  if (!Sample::CheckPlaying()) return;
  const std::vector<std::string> hosts = Sample::HostsToPrewarm();
  const size_t total = hosts.size();
  Logger::Log(Format("[Production Example 6] 开始DNS缓存预热，预热 {0} 个域名", total));
  const auto done = std::make_shared<size_t>(0);
  for (const std::string& host : hosts) {
    Api::Instance()->ResolveHostName(host, [=](bool success, Entity entity, Text error) {
      ++*done;
      if (success && entity) {
        Logger::LogDebug(
            Format("✅ DNS预热成功 ({0}/{1}): {2} -> {3}", *done, total, host, entity->Ip));
      } else {
        Logger::LogWarning(Format("⚠️ DNS预热失败 ({0}/{1}): {2} - {3}", *done, total, host,
                                  error.value_or("")));
      }
      if (*done == total) Logger::Log("[Production Example 6] DNS缓存预热完成");
    });
  }
}

void Examples::ProductionExample7_ClearCache() {
  Proxy::Instance()->ClearDNSCache();
  Logger::Log("[Production Example 7] DNS缓存已清除");
}

void Examples::HandleRequestError(Url url, int64_t responseCode, const std::string& errorMsg) {
  const auto handle = [&](const std::string& what, const char* event, const std::string& details) {
    Logger::LogError("[ErrorHandler] " + what + ": " + url);
    ReportErrorToAnalytics(event, url, details);
  };
  if (responseCode == 404) {
    handle("资源不存在 (404)", "resource_not_found", errorMsg);
  } else if (responseCode == 403) {
    handle("访问被拒绝 (403)", "access_forbidden", errorMsg);
  } else if (responseCode == 0) {
    handle("网络连接失败", "network_connection_failed", errorMsg);
  } else if (responseCode >= 500) {
    handle(Format("服务器错误 ({0})", responseCode), "server_error",
           Format("Code: {0}, Error: {1}", responseCode, errorMsg));
  }
}

void Examples::ReportErrorToAnalytics(const std::string& eventType, Url url,
                                      const std::string& errorDetails) {
  Logger::LogDebug("[Analytics] Reporting event: " + eventType);
  Log::Info("   URL: " + url);
  Log::Info("   Details: " + errorDetails);
  Log::Info("   Platform: " + scenix::Device::Profile().platform);
  Log::Info("   SDK Version: 1.0.0");
}

void Examples::ReportDownloadStats(int32_t successCount, int32_t failureCount, int32_t totalCount) {
  Logger::LogDebug("[Analytics] Download Statistics:");
  Log::Info("   Success: {0}/{1} ({2:F2}%)", successCount, totalCount,
            100.0f * successCount / totalCount);
  Log::Info("   Failure: {0}/{1}", failureCount, totalCount);
}

namespace {
const auto kKelvoDNSProductionExamples = scenix::Register<Examples, scenix::Component>()

                                             .Method<&Examples::InitializeProductionEnvironment>()
                                             .Method<&Examples::ProductionExample1_HttpGet>()
                                             .Method<&Examples::ProductionExample2_HttpsGet>()
                                             .Method<&Examples::ProductionExample3_Post>()
                                             .Method<&Examples::ProductionExample4_BatchDownload>()
                                             .Method<&Examples::ProductionExample5_ManualDNS>()
                                             .Method<&Examples::ProductionExample6_DNSPrewarm>()
                                             .Method<&Examples::ProductionExample7_ClearCache>()
                                             .Step<&Examples::HandleRequestError>()
                                             .Step<&Examples::ReportErrorToAnalytics>()
                                             .Step<&Examples::ReportDownloadStats>();
}

}  // namespace global
