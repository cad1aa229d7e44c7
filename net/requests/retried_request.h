#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "engine/web/web_request.h"
#include "net/dns/ssl_client.h"
#include "net/texts.h"

namespace Druv::Script {

// A request with its attempts. The first goes to the URL as it was given. After each failure its
// host is resolved over HTTP-DNS, and the next attempt goes to that address under the host's name.
// Without an address, or after three retries, it has failed.
//
//   RetriedRequest request("Get", url, timeout);
//   co_await request.Run();
//   if (request.end == RetriedRequest::End::Succeeded) Use(request.text);
class RetriedRequest {
 public:
  static constexpr int32_t maxRetry = 3;
  static constexpr float kDnsSeconds = 0.4f;

  enum class End { Succeeded, Unresolved, Exhausted };

  // `name` is for the log; `timeout` is in seconds, for each attempt.
  RetriedRequest(const char* name, std::string url, int32_t timeout);

  // --- Before Run. With neither of these it is a GET.
  std::optional<scenix::WebHeaders> form;
  MaybeText json;
  bool usesTlsClient = false;  // for HTTPS retries; only 200 to 299 is a success there
  std::string retryNote;       // ends the log line before a retry
  // Hears of each resolution, with or without an address. True: no further attempt is needed.
  std::function<bool(const MaybeText& ip)> onResolved;
  // Judges the body of a good answer; gives why it is of no use.
  std::function<MaybeText(const scenix::Bytes& body)> refuse;

  scenix::Routine Run();  // this object outlives it

  // --- After it, of the last attempt.
  End end = End::Succeeded;
  int32_t status = 0;
  MaybeText error;
  scenix::Bytes body;
  std::string text;
  bool wasOverTlsClient = false;

  std::string DescribeFailure() const;
  const std::string& GetHost() const noexcept { return host_; }  // from the first retry on

 private:
  scenix::Routine SendRequestViaEngine(std::string url);
  scenix::Routine SendRequestViaTlsClient(std::string url);
  void LogRetry() const;

  const char* const name_;
  const std::string url_;
  const int32_t timeout_;
  std::string host_;
  int32_t retryCount_ = 0;
};

// Waits for an address of the URL's host; `ip` stays empty when none comes in time.
scenix::Routine ResolveDNSWithTimeout(std::string url, MaybeText& ip,
                                      float timeout = RetriedRequest::kDnsSeconds);

// The steps of an attempt. Every retry over HTTPS goes by the client's own TLS.
bool ShouldUseSslStreamForIpRequest(const std::string& url, const std::string& originalHost);
scenix::Routine SendRequestViaSslStream(
    std::string url, std::string originalHost, std::string method, TextMap headers,
    scenix::Bytes bodyData, int32_t timeout,
    Kelvo::Network::DNS::KelvoDNSSslClient::Completion callback);
bool CheckWebRequestError(const scenix::SharedRef<scenix::WebRequest>& request);

// A line of the HTTP-DNS log (dns_resolver.h) under the name of the scripts' client.
void LogSelf(int32_t level, const std::string& message);

}  // namespace Druv::Script
