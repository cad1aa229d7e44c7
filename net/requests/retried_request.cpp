#include "net/requests/retried_request.h"

#include "core/runtime/scoped_callback.h"
#include "engine/base/format.h"
#include "engine/web/web_address.h"
#include "engine/web/web_form.h"
#include "net/dns/dns_http_client.h"
#include "net/dns/dns_resolver.h"
#include "net/dns/ssl_client.h"
#include "net/requests/script_requests.h"

namespace Druv::Script {

namespace dns = Kelvo::Network::DNS;
using Base::DNSResolver;
using scenix::Format;
using scenix::Routine;

namespace {

std::string EncodeForm(const scenix::WebHeaders& fields) {
  std::string text;
  for (const auto& [key, value] : fields) {
    text +=
        (text.empty() ? "" : "&") + scenix::PercentEncode(key) + '=' + scenix::PercentEncode(value);
  }
  return text;
}

}  // namespace

void LogSelf(int32_t level, const std::string& message) {
  DNSResolver::Instance()->Log(level, "[HttpUtilsWithDNS] " + message);
}

Routine ResolveDNSWithTimeout(std::string url, MaybeText& ip, float timeout) {
  const Druv::Base::ScopedCallback<DNSResolver::Answer> keep([&](bool ok, const MaybeText& answer) {
    if (ok) ip = answer;
  });
  co_await DNSResolver::Instance()->ResolveURL(url, timeout, keep);
}

bool ShouldUseSslStreamForIpRequest(const std::string& url, const std::string& originalHost) {
  if (!dns::IsHttps(url) || originalHost.empty()) return false;
  LogSelf(2, Format("Using SslStream for mobile {0}: {1}",
                    dns::IsPhone() ? "platform IP request" : "build", url));
  return true;
}

Routine SendRequestViaSslStream(std::string url, std::string originalHost, std::string method,
                                TextMap headers, scenix::Bytes bodyData, int32_t timeout,
                                dns::KelvoDNSSslClient::Completion callback) {
  using Client = dns::KelvoDNSSslClient;
  const Client::Completion report = [url, callback](const Client::HttpResult& result) {
    if (result.Error) {
      LogSelf(1, "SslStream request failed: " + *result.Error + ", URL: " + url);
    } else {
      LogSelf(2, Format("SslStream request success: {0} -> HTTP {1}", url, result.HttpCode));
    }
    callback(result);
  };
  co_await Client::SendRequest(url, originalHost, method, headers, bodyData,
                               int64_t{timeout} * 1000, report);
}

bool CheckWebRequestError(const scenix::SharedRef<scenix::WebRequest>& request) {
  return request->GetError().has_value();
}

RetriedRequest::RetriedRequest(const char* name, std::string url, int32_t timeout)
    : name_(name), url_(std::move(url)), timeout_(timeout) {}

Routine RetriedRequest::Run() {
  for (std::string url = url_;; ++retryCount_) {
    wasOverTlsClient = usesTlsClient && ShouldUseSslStreamForIpRequest(url, host_);
    Routine attempt = wasOverTlsClient ? SendRequestViaTlsClient(url) : SendRequestViaEngine(url);
    co_await std::move(attempt);
    if (!error && refuse) error = refuse(body);
    if (!error) co_return;
    if (retryCount_ == maxRetry) {
      end = End::Exhausted;
      co_return;
    }

    LogRetry();
    MaybeText ip;
    co_await ResolveDNSWithTimeout(url_, ip);
    if (ip) host_ = DNSResolver::ExtractHostName(url_).value_or("");
    if (onResolved && onResolved(ip)) co_return;
    if (!ip) {
      end = End::Unresolved;
      if (wasOverTlsClient) status = 0;
      co_return;
    }
    url = DNSResolver::ReplaceHostWithIP(url_, *ip);
  }
}

void RetriedRequest::LogRetry() const {
  const char* pattern = wasOverTlsClient ? "SslStream {0} failed, trying next IP. Retry: {1}/{2}"
                                         : "{0} failed, trying DNS resolution. Retry: {1}/{2}";
  LogSelf(2, Format(pattern, name_, retryCount_ + 1, maxRetry) + retryNote);
}

std::string RetriedRequest::DescribeFailure() const {
  if (end == End::Unresolved) return Format("DNS resolve failed after retry {0}", retryCount_);
  return Format("Max retry count ({0}) exceeded: {1}", maxRetry, error.value_or(""));
}

Routine RetriedRequest::SendRequestViaEngine(std::string url) {
  scenix::WebRequestOptions options = {.url = url};
  if (form) options = scenix::MakeForm(url, *form);
  if (json) options = MakePost(url, *json, kJsonType);
  options.timeoutSeconds = timeout_;
  scenix::NameTheServer(options, host_);
  const auto request = scenix::WebRequest::Send(std::move(options));
  co_await Later(request);
  status = static_cast<int32_t>(request->GetStatus());
  error.reset();
  if (CheckWebRequestError(request)) error = request->GetError().value_or("");
  body = request->GetBody();
  text = request->GetText();
}

Routine RetriedRequest::SendRequestViaTlsClient(std::string url) {
  using Client = dns::KelvoDNSSslClient;
  TextMap headers;
  if (form) headers.Set("Content-Type", "application/x-www-form-urlencoded");
  if (json) headers.Set("Content-Type", kJsonType);
  const std::string content = form ? EncodeForm(*form) : json.value_or("");
  const scenix::Bytes bodyData(content.begin(), content.end());
  const char* method = headers.Empty() ? "GET" : "POST";
  const Druv::Base::ScopedCallback<Client::Completion> keep([&](const Client::HttpResult& result) {
    status = result.HttpCode;
    error = result.Error;
    body = result.Data;
    text = result.Body;
  });
  co_await SendRequestViaSslStream(url, host_, method, headers, bodyData, timeout_, keep);
}

}  // namespace Druv::Script
