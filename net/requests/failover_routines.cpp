/*
 * Runs web requests as coroutines and turns each outcome into the arguments of one callback. Most
 * routines set up a RetriedRequest, wait for its Run and then read its result; the options have to
 * be set before Run starts. PostBytesCoroutine instead resolves the host itself and sends once,
 * and ResolveAndReplaceIPCoroutine only rewrites a URL without sending anything. Strings and
 * callbacks are taken by value because the routines still use them after a co_await, when a
 * caller's own variables may be gone.
 */
#include "net/requests/failover_routines.h"

#include "engine/base/log.h"
#include "net/dns/dns_resolver.h"
#include "net/requests/retried_request.h"

namespace Druv::Script {

using Base::DNSResolver;
using scenix::Routine;
using std::nullopt;

namespace {

constexpr int32_t kRoutineUploadSeconds = 3;
constexpr int64_t kFirstErrorStatus = 400;

bool HasSucceeded(const RetriedRequest& request) {
  return request.end == RetriedRequest::End::Succeeded;
}

// Every failure sets the first flag and leaves the second false, unlike HttpUtils::InternalSend,
// which uses the two to tell connection errors from protocol errors. Only the status and the
// description can say more here.
void Report(const RetriedRequest& request, const std::string& url, const OutcomeCallback& callback,
            const MaybeText& textOfFailure) {
  if (HasSucceeded(request)) {
    CallIfGiven(callback, url, false, false, nullopt, request.status, request.text);
  } else {
    CallIfGiven(callback, url, true, false, request.DescribeFailure(), request.status,
                textOfFailure);
  }
}

// An empty body becomes nil only when it came over the TLS client; otherwise it is delivered as
// zero bytes.
MaybeBytes BytesOf(const RetriedRequest& request) {
  return request.wasOverTlsClient && request.body.empty() ? nullopt : MaybeBytes(request.body);
}

}  // namespace

Routine GetWithRetry(std::string url, int32_t timeout, OutcomeCallback callback) {
  RetriedRequest request("Get", url, timeout);
  request.usesTlsClient = true;
  co_await request.Run();
  // A failed Get delivers nil as its text, while a failed Post delivers "".
  Report(request, url, callback, nullopt);
}

Routine PostWithRetry(std::string url, int32_t timeout, scenix::WebHeaders fields,
                      OutcomeCallback callback) {
  RetriedRequest request("Post", url, timeout);
  request.usesTlsClient = true;
  request.form = std::move(fields);
  co_await request.Run();
  Report(request, url, callback, "");
}

Routine GetRawWithRetry(std::string url, int32_t timeout, RawCallback callback) {
  RetriedRequest request("GetRaw", url, timeout);
  request.usesTlsClient = true;
  co_await request.Run();
  if (!HasSucceeded(request)) co_return CallIfGiven(callback, nullopt, true);
  CallIfGiven(callback, BytesOf(request), false);
}

Routine PostJsonWithRetry(std::string url, int32_t timeout, std::string json,
                          RecordCallback callback) {
  RetriedRequest request("PostJson", url, timeout);
  request.usesTlsClient = true;
  request.json = std::move(json);
  co_await request.Run();
  if (!HasSucceeded(request)) {
    co_return CallIfGiven(callback, nullopt, request.DescribeFailure(), nullopt);
  }
  CallIfGiven(callback, request.text, nullopt, BytesOf(request));
}

Routine RequestRecordCoroutine(std::string url, int32_t timeout, TextCallback callback) {
  RetriedRequest request("RequestRecord", url, timeout);
  // The lambda captures by reference, which holds because `url` and `request` both live in the
  // coroutine's frame until the routine ends.
  request.onResolved = [&](const MaybeText& ip) {
    if (ip) LogSelf(2, "DNS resolved: " + url + " -> " + *ip);
    return false;
  };
  co_await request.Run();
  if (!HasSucceeded(request)) co_return CallIfGiven(callback, nullopt);
  CallIfGiven(callback, request.text);
}

Routine RequestRecord_TimeoutCoroutine(std::string url, int32_t timeout, RecordCallback callback) {
  RetriedRequest request("RequestRecord_Timeout", url, timeout);
  request.retryNote = "," + url;
  request.onResolved = [&](const MaybeText& ip) {
    if (ip) {
      LogSelf(1, "DNS解析成功: " + request.GetHost() + " -> " + *ip);
    } else {
      DNSResolver::Instance()->Log(1, "DNS解析失败" + url);
    }
    return false;
  };
  co_await request.Run();
  // Here a failure gives "" and the plain error, where PostJsonWithRetry gives nil and
  // DescribeFailure. On success the body is passed as it is, so an empty one doesn't turn into
  // nil.
  if (!HasSucceeded(request)) co_return CallIfGiven(callback, "", request.error, nullopt);
  CallIfGiven(callback, request.text, nullopt, request.body);
}

Routine PostBytesCoroutine(std::string url, MaybeBytes data, FlagCallback callback) {
  // Logs the reason and reports false. Each path through the routine calls the callback once,
  // either here or at the end.
  const auto fail = [&](const std::string& reason) {
    scenix::Log::Error("[HttpUtilsWithDNS] PostBytes error: {0} {1}", url, reason);
    CallIfGiven(callback, false);
  };
  MaybeText ip;
  co_await ResolveDNSWithTimeout(url, ip);
  // Checked after the lookup, so missing data is reported only once the lookup has finished.
  if (!data) co_return fail("there is no data");

  scenix::WebRequestOptions options = {.method = "POST",
                                       .url = url,
                                       .body = std::move(*data),
                                       .timeoutSeconds = kRoutineUploadSeconds};
  // The address replaces the host in the URL, so the original host name has to be passed on
  // separately. Without an address the request goes to the URL unchanged.
  if (ip) {
    options.url = DNSResolver::ReplaceHostWithIP(url, *ip);
    scenix::NameTheServer(options, DNSResolver::ExtractHostName(url).value_or(""));
  }
  const auto request = scenix::WebRequest::Send(std::move(options));
  // Waits at least one frame, then until a status arrives or the request ends. A status still at 0
  // afterwards means that it ended without a response. A 204 or 302 counts as success, a 404 is
  // reported as "HTTP 404".
  do {
    co_await scenix::NextFrame();
  } while (!request->IsDone() && request->GetStatus() == 0);  // the body isn't waited for
  const int64_t status = request->GetStatus();
  if (status == 0) co_return fail(request->GetError().value_or(""));
  if (status >= kFirstErrorStatus) co_return fail(scenix::Format("HTTP {0}", status));
  CallIfGiven(callback, true);
}

Routine ResolveAndReplaceIPCoroutine(std::string originalUrl,
                                     HttpUtilsWithDNS::ReplaceCallback callback, float timeout) {
  DNSResolver& resolver = *DNSResolver::Instance();
  if (!resolver.IsEnabled()) {
    CallIfGiven(callback, false, originalUrl, "DNSServices NOT OPEN");
    co_return resolver.Log(1, "KelvoDNS解析 未开启");
  }
  if (resolver.HasFailedLately(originalUrl)) {
    CallIfGiven(callback, false, originalUrl, "URL Invalid or ALL DNS Fail");
    co_return resolver.Log(1, "地址错误或所有的DNS都解析失败了");
  }
  MaybeText ip;
  co_await ResolveDNSWithTimeout(originalUrl, ip, timeout);
  // The error is nil although the lookup failed, so callers must go by the flag and not by the
  // error. They get the original URL back, as in the two early exits above.
  if (!ip) co_return CallIfGiven(callback, false, originalUrl, nullopt);
  const std::string host = DNSResolver::ExtractHostName(originalUrl).value_or("");
  LogSelf(2, "DNS resolved: " + host + " -> " + *ip);
  const std::string replaced = DNSResolver::ReplaceHostWithIP(originalUrl, *ip);
  LogSelf(2, "URL replaced: " + originalUrl + " -> " + replaced);
  CallIfGiven(callback, true, replaced, nullopt);
}

}  // namespace Druv::Script
