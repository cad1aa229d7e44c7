#include "net/dns/strategy_executor.h"

#include <algorithm>
#include <memory>

#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"
#include "net/dns/dns_api.h"

namespace Kelvo::Network::DNS {

using scenix::Format;
using scenix::Routine;
using Logger = KelvoDNSLogger;
using Request = KelvoDNSStrategyExecutor::Request;
using HttpResult = KelvoDNSStrategyExecutor::HttpResult;

namespace {

constexpr char kTag[] = "StrategyExecutor";
constexpr float kRetryPauseSeconds = 0.5f;

SCENIX_REPLACEABLE std::optional<TextMap> GetResponseHeadersSafe(
    const scenix::SharedRef<scenix::WebRequest>& sent) {
  if (sent->GetHeaders().empty()) return std::nullopt;
  TextMap headers;
  for (const auto& [name, value] : sent->GetHeaders()) headers.Set(name, value);
  return headers;
}

// With an `originalHost` the URL holds an address, and the certificate is checked against the name.
SCENIX_REPLACEABLE Routine SendHttpRequest(const Request& request, std::string url,
                                           std::string originalHost,
                                           scenix::SharedRef<HttpResult> result) {
  scenix::WebRequestOptions options = {.url = std::move(url), .timeoutSeconds = request.timeout};
  if (!request.method.empty()) options.method = scenix::ToUpper(request.method);
  if (options.method != "GET") options.body = request.body;
  for (const auto& [name, value] : request.headers) {
    if (!name.empty() && scenix::ToLower(name) != "host") options.headers.emplace_back(name, value);
  }
  if (!originalHost.empty()) {
    scenix::NameTheServer(options, originalHost);
    Logger::LogDebug("[StrategyExecutor] Injected Host header: " + originalHost);
  }
  const auto sent = scenix::WebRequest::Send(std::move(options));
  co_await sent;

  result->HttpCode = sent->GetStatus();
  result->Headers = GetResponseHeadersSafe(sent);
  const bool isAnswered = sent->GetResult() != scenix::WebResult::ConnectionError;
  result->IsNetworkSuccess = result->IsHttpSuccess = isAnswered;
  if (isAnswered) {
    result->Body = sent->GetText();
    result->Error.reset();
  } else {
    result->Error = sent->GetError().value_or("Network error");
  }
}

// The strategies word their attempts at addresses differently.
struct Wording {
  const char* trying;
  const char* succeeded;
  const char* failed;
};
constexpr Wording kAddressFirst = {"Trying IP [{0}/{1}]: {2} (Host: {3})",
                                   "IP request succeeded: {0}", "IP request failed ({0}): {1}"};
constexpr Wording kNameFirst = {"DNS fallback - trying IP [{0}/{1}]: {2} (Host: {3})",
                                "DNS fallback succeeded with IP: {0}",
                                "DNS fallback IP failed ({0}): {1}"};

// Until one of them answers. `result` is that of the last attempt.
Routine TryAddresses(const Request& request, std::string host, std::vector<std::string> addresses,
                     const Wording& wording, scenix::SharedRef<HttpResult> result) {
  for (size_t i = 0; i < addresses.size(); ++i) {
    const std::string& address = addresses[i];
    const std::string url = KelvoScenixDNSApi::ReplaceHostWithIP(request.url, address);
    Logger::Log(kTag, Format(wording.trying, i + 1, addresses.size(), address, host));
    co_await SendHttpRequest(request, url, host, result);
    if (result->IsNetworkSuccess) co_return Logger::Log(kTag, Format(wording.succeeded, address));
    Logger::LogWarning(kTag, Format(wording.failed, address, *result->Error));
  }
}

void WarnUnresolved(const PendingAnswer& answer, const char* consequence) {
  Logger::LogWarning(kTag, Format("DNS resolve failed ({0}), {1}",
                                  answer.error.value_or("no result"), consequence));
}

}  // namespace

Routine WaitUnscaled(const bool& flag, float seconds) {
  for (float waited = 0; !flag && waited < seconds; waited += scenix::Time::UnscaledDelta()) {
    co_await scenix::NextFrame();
  }
}

Routine KelvoDNSStrategyExecutor::ExecuteRequest(Request request, DNSStrategy strategy) {
  if (request.url.empty()) {
    const HttpResult refusal = {.Error = "URL is null or empty"};
    co_return InvokeCallback(request.callback, refusal);
  }
  Logger::Log(kTag, Format("Execute [{0}] {1} {2}", scenix::EnumName(strategy), request.method,
                           request.url));
  if (strategy == DNSStrategy::DNSOnFailure) {
    co_await ExecuteOnFailure(request);
  } else if (strategy == DNSStrategy::DNSFixedInterval) {
    co_await ExecuteFixedInterval(request);
  } else {
    co_await ExecuteDisable(request);
  }
}

Routine KelvoDNSStrategyExecutor::ExecuteDisable(const Request& request) {
  Logger::LogDebug("[StrategyExecutor] Strategy: DNSDisable - using original URL directly");
  const int64_t attempts = int64_t{std::max(request.maxRetry, 0)} + 1;
  const auto result = std::make_shared<HttpResult>();
  for (int64_t attempt = 1;; ++attempt) {
    Logger::LogDebug(
        Format("[StrategyExecutor] Attempt {0}/{1}: {2}", attempt, attempts, request.url));
    co_await SendHttpRequest(request, request.url, "", result);
    if (result->IsNetworkSuccess || attempt == attempts) break;
    Logger::LogWarning(kTag, Format("Request failed (attempt {0}), retrying... Error: {1}", attempt,
                                    *result->Error));
    co_await scenix::Seconds(kRetryPauseSeconds);
  }
  InvokeCallback(request.callback, *result);
}

Routine KelvoDNSStrategyExecutor::ExecuteFixedInterval(const Request& request) {
  Logger::LogDebug("[StrategyExecutor] Strategy: DNSFixedInterval (IP first)");
  const std::string host = KelvoScenixDNSApi::ExtractHostName(request.url).value_or("");
  if (host.empty()) {
    Logger::LogWarning(kTag, "Cannot extract host, falling back to direct request");
    co_await ExecuteDisable(request);
    co_return;
  }

  const auto answer = std::make_shared<PendingAnswer>();
  api_.ResolveHostName(host, answer->MakeCallback());
  co_await WaitUnscaled(answer->isThere, request.timeout);
  if (!answer->isThere) {
    Logger::LogWarning(kTag, "DNS resolve timeout, falling back to original URL");
  }
  if (!answer->HasAddress()) {
    WarnUnresolved(*answer, "falling back to original URL");
    co_await ExecuteDisable(request);
    co_return;
  }

  const auto result = std::make_shared<HttpResult>();
  co_await TryAddresses(request, host, answer->entity->GetAllIps(), kAddressFirst, result);
  if (!result->IsNetworkSuccess) {
    Logger::LogWarning(kTag, "All IP attempts failed, falling back to original URL");
    co_await SendHttpRequest(request, request.url, "", result);
    if (result->IsNetworkSuccess) {
      Logger::Log(kTag, "Fallback to original URL succeeded");
    } else {
      Logger::LogError(kTag, "All attempts failed for " + request.url + ": " + *result->Error);
    }
  }
  InvokeCallback(request.callback, *result);
}

Routine KelvoDNSStrategyExecutor::ExecuteOnFailure(const Request& request) {
  Logger::LogDebug("[StrategyExecutor] Strategy: DNSOnFailure (Domain first)");
  Logger::Log(kTag, "Trying original URL: " + request.url);
  const auto result = std::make_shared<HttpResult>();
  co_await SendHttpRequest(request, request.url, "", result);
  if (result->IsNetworkSuccess) {
    Logger::Log(kTag, "Original URL request succeeded");
    co_return InvokeCallback(request.callback, *result);
  }
  Logger::LogWarning(kTag, "Original URL failed: " + *result->Error + ", trying DNS resolution...");

  const std::string host = KelvoScenixDNSApi::ExtractHostName(request.url).value_or("");
  if (host.empty()) {
    Logger::LogWarning(kTag, "Cannot extract host, returning original error");
    co_return InvokeCallback(request.callback, *result);
  }

  const auto answer = std::make_shared<PendingAnswer>();
  api_.ResolveHostName(host, answer->MakeCallback());
  co_await WaitUnscaled(answer->isThere, request.timeout);
  if (!answer->isThere) {
    Logger::LogWarning(kTag, "DNS resolve timeout");
  } else if (!answer->HasAddress()) {
    WarnUnresolved(*answer, "returning original error");
  } else {
    const std::vector<std::string> addresses = answer->entity->GetAllIps();
    co_await TryAddresses(request, host, addresses, kNameFirst, result);
    if (!result->IsNetworkSuccess) {
      Logger::LogError(kTag, Format("All attempts failed for {0} (original + {1} IPs)", request.url,
                                    addresses.size()));
    }
  }
  InvokeCallback(request.callback, *result);
}

void KelvoDNSStrategyExecutor::InvokeCallback(const RequestCallback& callback,
                                              const HttpResult& result) {
  if (!callback) return;
  try {
    callback(result.IsNetworkSuccess && result.IsHttpSuccess, result.Body, result.HttpCode,
             result.Headers, result.Error);
  } catch (const std::exception& error) {
    Logger::LogError(std::string("[StrategyExecutor] Callback exception: ") + error.what());
  }
}

namespace {
const auto kExecutorRequest = scenix::Register<Request>()
                                  .Field<&Request::url>()
                                  .Field<&Request::method>()
                                  .Field<&Request::body>()
                                  .Field<&Request::headers>()
                                  .Field<&Request::timeout>()
                                  .Field<&Request::maxRetry>()
                                  .Field<&Request::callback>();
const auto kExecutorResult = scenix::Register<HttpResult>()
                                 .Field<&HttpResult::IsNetworkSuccess>()
                                 .Field<&HttpResult::IsHttpSuccess>()
                                 .Field<&HttpResult::Body>()
                                 .Field<&HttpResult::HttpCode>()
                                 .Field<&HttpResult::Headers>()
                                 .Field<&HttpResult::Error>();
const auto kExecutor = scenix::Register<KelvoDNSStrategyExecutor>()
                           .Step<&KelvoDNSStrategyExecutor::ExecuteRequest>()
                           .Step<&KelvoDNSStrategyExecutor::InvokeCallback>()
                           .Step<&GetResponseHeadersSafe>()
                           .Step<&SendHttpRequest>();
}  // namespace

const bool KelvoDNSStrategyExecutor::kSteps =
    scenix::Extend<KelvoDNSStrategyExecutor>()
        .Step<&KelvoDNSStrategyExecutor::ExecuteDisable>()
        .Step<&KelvoDNSStrategyExecutor::ExecuteFixedInterval>()
        .Step<&KelvoDNSStrategyExecutor::ExecuteOnFailure>();

}  // namespace Kelvo::Network::DNS
