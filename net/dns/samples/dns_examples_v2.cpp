#include "net/dns/samples/dns_examples_v2.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "net/dns/ip_host_mapping.h"
#include "net/dns/proxy_api.h"
#include "net/dns/samples/sample_settings.h"

namespace global {

using namespace Kelvo::Network::DNS;
using scenix::Format;
using scenix::Log;
using Logger = KelvoDNSLogger;
using Level = Logger::LogLevel;
using Proxy = KelvoScenixProxyApi;
using Url = const std::string&;
using Text = const MaybeText&;

namespace {

// False when the example can't run.
bool Begin(const char* title) {
  if (!Sample::CheckPlaying()) return false;
  Logger::Log(title);
  return true;
}

void Get(Url url, const Proxy::HttpRequestCallback& callback) {
  Proxy::Instance()->Get(url, callback);
}

void UseStrategy(DNSStrategy strategy) {
  KelvoScenixDNSConfig::Instance()->CurrentStrategy = strategy;
}

void TellSuccess(const char* title, Url url, int64_t code, Text text) {
  Logger::Log(title);
  Logger::LogDebug("   URL: " + url);
  Logger::LogDebug(Format("   响应码: {0}", code));
  Logger::LogDebug(Format("   数据大小: {0} bytes", scenix::Utf16Length(*text)));
}

void TellFailure(const char* title, Url url, int64_t code, Text error) {
  Logger::LogError(title);
  Logger::LogError("   URL: " + url);
  Logger::LogError("   错误: " + *error);
  Log::Error("   响应码: {0}", code);
}

}  // namespace

void KelvoDNSExamplesV2::Start() {
  InitializeProduction();
}

void KelvoDNSExamplesV2::InitializeProduction() {
  if (!Begin("=== 示例 0-1: 生产环境初始化 ===")) return;
  Proxy::Instance()->Initialize(KelvoScenixDNSConfig::GetProductionConfig());
  Logger::Log("✅ 生产环境初始化完成");
  Logger::Log("   策略: DNSOnFailure (域名优先，失败后用 IP)");
  Log::Info("   超时: 30 秒");
  Log::Info("   DNS 服务: 阿里云 → Cloudflare → Google");
}

void KelvoDNSExamplesV2::InitializeCustom() {
  if (!Begin("=== 示例 0-2: 自定义配置初始化 ===")) return;
  using enum KelvoDNSService;
  const auto& config = KelvoScenixDNSConfig::Instance();
  config->Configure(DNSStrategy::DNSOnFailure, {CLOUD_FLARE, CLOUD_GOOGLE, CLOUD_ALI}, 60, 2,
                    Level::Debug);
  Proxy::Instance()->Initialize(config);
  Logger::Log("✅ 自定义配置初始化完成");
}

void KelvoDNSExamplesV2::Example1_HttpGet() {
  if (!Begin("=== 示例 1: HTTP GET 请求 ===")) return;
  Get(Sample::FileListUrl(), [](bool success, Url url, int64_t code, Text text, Text error) {
    if (!success) return TellFailure("❌ 示例 1: HTTP 请求失败", url, code, error);
    TellSuccess("✅ 示例 1: HTTP 请求成功", url, code, text);
  });
}

void KelvoDNSExamplesV2::Example2_HttpsGet() {
  if (!Begin("=== 示例 2: HTTPS GET 请求 ===")) return;
  Logger::Log("使用 ScenixHostnameVerifier 验证 SSL 证书");
  Get(Sample::BundleUrl(), [](bool success, Url url, int64_t code, Text text, Text error) {
    if (!success) return TellFailure("❌ 示例 2: HTTPS 请求失败", url, code, error);
    TellSuccess("✅ 示例 2: HTTPS 请求成功", url, code, text);
    Logger::LogDebug("");
    Logger::LogDebug("🔐 SSL 证书验证流程:");
    Log::Info("   1. 第一次尝试用域名 - SSL 验证正常");
    Log::Info("   2. 如果失败，DNS 解析获取 IP");
    Log::Info("   3. 第二次尝试用 IP + ScenixHostnameVerifier");
    Log::Info("   4. ScenixHostnameVerifier 验证原始域名匹配证书 CN ✅");
  });
}

void KelvoDNSExamplesV2::Example3_PostForm() {
  if (!Begin("=== 示例 3: POST 表单请求 ===")) return;
  const TextMap form = {{"title", "Test Post"}, {"body", "This is a test."}, {"userId", "1"}};
  const auto tell = [](bool success, Url, int64_t, Text text, Text error) {
    if (!success) return Logger::LogError("❌ 示例 3: POST 请求失败: " + *error);
    Logger::Log("✅ 示例 3: POST 请求成功");
    Logger::LogDebug("   响应: " + *text);
  };
  Proxy::Instance()->Post(Sample::JsonApiUrl("/posts"), form, tell);
}

void KelvoDNSExamplesV2::Example4_DNSDisable() {
  if (!Begin("=== 示例 4: DNSDisable 策略 ===")) return;
  UseStrategy(DNSStrategy::DNSDisable);
  Get(Sample::JsonApiUrl("/posts/1"), [](bool success, Url, int64_t, Text, Text error) {
    if (success) {
      Log::Info("✅ DNSDisable: 成功（仅使用系统 DNS）");
    } else {
      Logger::LogError("❌ DNSDisable: 失败 - " + *error);
    }
    UseStrategy(DNSStrategy::DNSOnFailure);
  });
}

void KelvoDNSExamplesV2::Example5_DNSFixedInterval() {
  if (!Begin("=== 示例 5: DNSFixedInterval 策略 ===")) return;
  UseStrategy(DNSStrategy::DNSFixedInterval);
  Get(Sample::CdnUrl("/test.txt"), [](bool success, Url, int64_t, Text, Text error) {
    if (success) {
      Log::Info("✅ DNSFixedInterval: 成功");
      Log::Info("   策略流程: 先用 IP → 失败后用域名");
    } else {
      Log::Error("❌ DNSFixedInterval: 失败 - " + *error);
    }
    UseStrategy(DNSStrategy::DNSOnFailure);
  });
}

void KelvoDNSExamplesV2::Example6_DNSOnFailure() {
  if (!Begin("=== 示例 6: DNSOnFailure 策略（推荐）===")) return;
  UseStrategy(DNSStrategy::DNSOnFailure);
  Get(Sample::BundleUrl(), [](bool success, Url, int64_t, Text, Text error) {
    if (!success) return Log::Error("❌ DNSOnFailure: 失败 - " + *error);
    Log::Info("✅ DNSOnFailure: 成功");
    Log::Info("   策略流程: 先用域名 → 失败后用 IP + ScenixHostnameVerifier");
    Log::Info("   优势: 大多数情况第一次就成功，性能最优 + SSL 验证正常");
  });
}

void KelvoDNSExamplesV2::Example7_PrintMappings() {
  Logger::Log("=== 示例 7: 查看 IP-Host 映射 ===");
  Proxy::Instance()->PrintIpHostMappings();
  const TextMap mappings = IpHostMappingManager::Instance().GetAllMappings();
  Logger::LogDebug(Format("Total mappings: {0}", mappings.Size()));
  for (const auto& [ip, host] : mappings)
    Logger::LogDebug("  " + ip + " (IP) → " + host + " (Host)");
}

void KelvoDNSExamplesV2::Example8_ClearCache() {
  Logger::Log("=== 示例 8: 清除所有缓存 ===");
  Proxy::Instance()->ClearDNSCache();
  Proxy::Instance()->ClearIpHostMappings();
  Logger::Log("✅ 所有缓存已清除");
}

void KelvoDNSExamplesV2::Example9_BatchDownload() {
  if (!Begin("=== 示例 9: 批量下载资源 ===")) return;
  const auto paths = {"/posts/1", "/posts/2", "/posts/3"};
  const auto batch = std::make_shared<Sample::Batch>(paths.size());
  const Proxy::HttpRequestCallback count = [batch](bool success, Url url, int64_t, Text, Text) {
    if (success) {
      Logger::LogDebug(Format("✅ 下载成功 ({0}/{1}): {2}", ++batch->successes, batch->total, url));
    } else {
      Logger::LogError(Format("❌ 下载失败 ({0}/{1}): {2}", ++batch->failures, batch->total, url));
    }
    if (!batch->IsComplete()) return;
    Logger::LogDebug("");
    Log::Info("=== 批量下载完成 ===");
    batch->LogCounts();
  };
  for (const char* path : paths) Get(Sample::JsonApiUrl(path), count);
}

void KelvoDNSExamplesV2::Example10_ChangeLogLevel() {
  Logger::Log("=== 示例 10: 动态调整日志等级 ===");
  Logger::Log("当前日志等级: " + scenix::EnumName(Logger::CurrentLevel.load()));
  for (const auto& [level, announcement] :
       {std::pair(Level::Debug, "\n1. 设置为 Debug 等级（输出所有日志）"),
        {Level::Info, "\n2. 设置为 Info 等级（输出 Info、Warning、Error）"},
        {Level::Warning, "\n3. 设置为 Warning 等级（输出 Warning、Error）"},
        {Level::Error, "\n4. 设置为 Error 等级（只输出 Error）"}}) {
    Logger::Log(announcement);
    Logger::CurrentLevel = level;
    TestAllLogLevels();
  }
  Logger::CurrentLevel = Level::None;
  Logger::Log("\n5. 设置为 None（不输出任何日志 - 你看不到这条消息）");
  TestAllLogLevels();
  Logger::CurrentLevel = Level::Info;
  Logger::Log("\n✅ 日志等级已恢复为 Info");
}

void KelvoDNSExamplesV2::TestAllLogLevels() {
  Logger::LogDebug("  [Debug] 这是调试日志");
  Logger::Log("  [Info] 这是信息日志");
  Logger::LogWarning("  [Warning] 这是警告日志");
  Logger::LogError("  [Error] 这是错误日志");
}

namespace {
using E = KelvoDNSExamplesV2;
const auto kKelvoDNSExamplesV2 = scenix::Register<E, scenix::Component>()

                                     .Method<&E::InitializeProduction>()
                                     .Method<&E::InitializeCustom>()
                                     .Method<&E::Example1_HttpGet>()
                                     .Method<&E::Example2_HttpsGet>()
                                     .Method<&E::Example3_PostForm>()
                                     .Method<&E::Example4_DNSDisable>()
                                     .Method<&E::Example5_DNSFixedInterval>()
                                     .Method<&E::Example6_DNSOnFailure>()
                                     .Method<&E::Example7_PrintMappings>()
                                     .Method<&E::Example8_ClearCache>()
                                     .Method<&E::Example9_BatchDownload>()
                                     .Method<&E::Example10_ChangeLogLevel>()
                                     .Method<&E::TestAllLogLevels>();
}  // namespace

}  // namespace global
