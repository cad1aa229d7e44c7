#include "net/dns/samples/sample_settings.h"

#include "core/config/game_config.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "net/dns/dns_logger.h"

namespace Kelvo::Network::DNS::Sample {

namespace {

std::string Setting(const char* key, const char* fallback) {
  return Druv::Base::GameConfig::TryGetString(key).value_or(fallback);
}

std::string CdnHost() {
  return Setting("DNS_SAMPLE_CDN_HOST", "cdn.example");
}

std::string ApiHost() {
  return Setting("DNS_SAMPLE_API_HOST", "api.game.example");
}

}  // namespace

std::string EchoUrl(const std::string& path) {
  return "https://" + Setting("DNS_SAMPLE_ECHO_HOST", "echo.example") + path;
}

std::string JsonApiUrl(const std::string& path) {
  return "https://" + Setting("DNS_SAMPLE_JSON_HOST", "json.example") + path;
}

std::string CdnUrl(const std::string& path) {
  return "http://" + CdnHost() + path;
}

std::string FileListUrl() {
  return CdnUrl("/brelm/ed7341/Android/resource/351/se/s1/files2.bytes");
}

std::string BundleUrl() {
  return "https://" + CdnHost() + "/brelm/ed7341/Android/resource/329/ui/gwlimitgift.spritepack";
}

std::string LoginUrl() {
  return "https://" + ApiHost() + "/api/user/login";
}

std::vector<std::string> HostsToPrewarm() {
  return {CdnHost(), ApiHost(), Setting("DNS_SAMPLE_GAME_CDN_HOST", "cdn.game.example")};
}

std::string UserName() {
  return Setting("DNS_SAMPLE_USER", "");
}

std::string Password() {
  return Setting("DNS_SAMPLE_PASSWORD", "");
}

bool CheckPlaying() {
  const bool isPlaying = !scenix::Device::Profile().isEditor || scenix::Time::FrameCount() > 0;
  if (!isPlaying) KelvoDNSLogger::LogError("请先进入播放模式（Play Mode）再运行示例");
  return isPlaying;
}

void Batch::LogCounts() const {
  scenix::Log::Info("   成功: {0}/{1}", successes, total);
  scenix::Log::Info("   失败: {0}/{1}", failures, total);
}

}  // namespace Kelvo::Network::DNS::Sample
