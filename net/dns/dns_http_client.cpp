#include "net/dns/dns_http_client.h"

#include "core/runtime/scoped_callback.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/web/web_address.h"
#include "engine/web/web_request.h"
#include "net/dns/dns_logger.h"
#include "net/dns/ssl_client.h"

namespace Kelvo::Network::DNS {

using scenix::Format;
using Logger = KelvoDNSLogger;

namespace {

constexpr char kClientTag[] = "DNSHttpClient";

void Fail(const DNSHttpClient::DNSRequestCallback& callback, const std::string& error) {
  if (callback) callback(false, std::nullopt, error);
}

}  // namespace

bool IsHttps(const std::string& url) {
  return scenix::ToLower(url).starts_with("https://");
}

bool IsPhone() {
  const scenix::DeviceProfile& device = scenix::Device::Profile();
  return !device.isEditor && (device.platform == "Android" || device.platform == "iOS");
}

scenix::Routine DNSHttpClient::SendDNSRequest(std::string url, DNSRequestCallback callback,
                                              int32_t timeout) {
  if (url.empty()) {
    Fail(callback, "URL is null or empty");
  } else if (IsHttps(url) && ShouldUseSslStream()) {
    co_await SendDNSRequestViaSslStream(url, callback, timeout);
  } else {
    co_await SendDNSRequestViaScenixWebRequest(url, callback, timeout);
  }
}

bool DNSHttpClient::ShouldUseSslStream() {
  const auto answer = [](bool yes, const std::string& reason) {
    Logger::LogDebug(
        Format("[DNSHttpClient] ShouldUseSslStream: {0} ({1})", yes ? "true" : "false", reason));
    return yes;
  };
  if (ForceSslStream) return answer(true, "ForceSslStream=true");
  if (IsPhone()) return answer(true, "RuntimePlatform=" + scenix::Device::Profile().platform);
  return answer(false, "Desktop/Editor");
}

scenix::Routine DNSHttpClient::SendDNSRequestViaSslStream(std::string url,
                                                          DNSRequestCallback callback,
                                                          int32_t timeout) {
  Logger::LogDebug("[DNSHttpClient] Using SslStream for DNS HTTPS request (mobile platform)");
  std::string host;
  try {
    host = scenix::WebAddress::Parse(url).host;
  } catch (const scenix::Error& error) {
    co_return Fail(callback, std::string("Invalid URL: ") + error.what());
  }
  const TextMap headers = {{"Accept", "application/dns-json"},
                           {"Content-Type", "application/json"}};
  const Druv::Base::ScopedCallback<KelvoDNSSslClient::Completion> report(
      [&](const KelvoDNSSslClient::HttpResult& result) {
        if (result.Success) {
          Logger::LogDebug("[DNSHttpClient] SslStream DNS request success - URL: " + url);
          if (callback) callback(true, result.Body, std::nullopt);
          return;
        }
        const std::string error = result.Error.value_or("SslStream request failed");
        Logger::LogWarning(kClientTag,
                           Format("SslStream DNS request failed: {0} - URL: {1}", error, url));
        Fail(callback, "DNS Request Failed: " + error);
      });
  co_await KelvoDNSSslClient::SendRequest(url, host, "GET", headers, scenix::Bytes(),
                                          int64_t{timeout} * 1000, report);
}

scenix::Routine DNSHttpClient::SendDNSRequestViaScenixWebRequest(std::string url,
                                                                 DNSRequestCallback callback,
                                                                 int32_t timeout) {
  if (IsHttps(url)) {
    Logger::LogDebug("[DNSHttpClient] Using CertificateHandler for DNS HTTPS request");
  }
  const auto request = scenix::WebRequest::Send({.url = url,
                                                 .headers = {{"Content-Type", "application/json"},
                                                             {"charset", "utf-8"},
                                                             {"accept", "application/dns-json"}},
                                                 .timeoutSeconds = timeout});
  co_await request;
  if (request->GetResult() == scenix::WebResult::ConnectionError) {
    const std::string message = "DNS Request Failed: " + request->GetError().value_or("");
    Logger::LogWarning(kClientTag, message + " - URL: " + url);
    co_return Fail(callback, message);
  }
  Logger::LogDebug("[DNSHttpClient] DNS request success - URL: " + url);
  if (callback) callback(true, request->GetText(), std::nullopt);
}

namespace {
const auto kDNSHttpClient = scenix::Register<DNSHttpClient>()
                                .Step<&DNSHttpClient::SendDNSRequest>()
                                .Step<&DNSHttpClient::SendDNSRequestViaSslStream>()
                                .Step<&DNSHttpClient::SendDNSRequestViaScenixWebRequest>()
                                .Step<&DNSHttpClient::ShouldUseSslStream>();
}  // namespace

}  // namespace Kelvo::Network::DNS
