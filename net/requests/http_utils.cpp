/*
 * Sends GET requests, form posts and byte uploads, handing them to HttpUtilsWithDNS while the
 * switch is on. Otherwise Get and Post share InternalSend, which waits for the request and reports
 * its outcome, whereas an upload is sent off and reported at once.
 */
#include "net/requests/http_utils.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/web/web_form.h"
#include "engine/web/web_stream.h"
#include "net/requests/http_utils_with_dns.h"

namespace Druv::Script {

using scenix::WebRequest;
using scenix::WebResult;

namespace {

constexpr int32_t kUploadSeconds = 3;

// True means only that the request was handed over, not that a server accepted it. Missing data is
// thrown so that it ends in the same log line as a failed start; present but empty data is sent.
bool Upload(const std::string& uri, const MaybeBytes& data) {
  try {
    if (!data) throw scenix::Error("there is no data");
    scenix::SendAndForget(
        {.method = "POST", .url = uri, .body = *data, .timeoutSeconds = kUploadSeconds});
    return true;
  } catch (const scenix::Error& error) {
    scenix::Log::Error("ReqPostBytes error:{0} {1} {2}", uri, data ? "bytes" : "", error.what());
    return false;
  }
}

}  // namespace

bool HttpUtils::UseDNSOptimize() {
  return HttpUtilsWithDNS::UseDNSOptimize();
}

void HttpUtils::Get(const std::string& url, int32_t timeout, const OutcomeCallback& callback) {
  // An empty URL is dropped without a log entry or a callback. Post does the same for a form
  // without pairs.
  if (url.empty()) return;
  if (UseDNSOptimize()) return HttpUtilsWithDNS::Instance()->Get(url, timeout, callback);
  StartRoutine(InternalSend(WebRequest::Send({.url = url, .timeoutSeconds = timeout}), callback));
}

void HttpUtils::Post(const std::string& url, int32_t timeout, const FormBody& body,
                     const OutcomeCallback& callback) {
  if (url.empty() || !HasPairs(body)) return;
  if (UseDNSOptimize()) return HttpUtilsWithDNS::Instance()->Post(url, timeout, body, callback);
  scenix::WebRequestOptions options = scenix::MakeForm(url, ToFormFields(body));
  options.timeoutSeconds = timeout;
  StartRoutine(InternalSend(WebRequest::Send(std::move(options)), callback));
}

void HttpUtils::ReqPostBytes(const std::string& uri, const MaybeBytes& data,
                             const FlagCallback& callback) {
  if (UseDNSOptimize()) return HttpUtilsWithDNS::Instance()->ReqPostBytes(uri, data, callback);
  // The callback runs before ReqPostBytes returns, since nothing is waited for.
  CallIfGiven(callback, Upload(uri, data));
}

// Takes the shared reference by value, which keeps the request alive during the wait. At most one
// flag is true: a connection error gives true and false, a protocol error false and true.
scenix::Routine HttpUtils::InternalSend(scenix::SharedRef<WebRequest> request,
                                        OutcomeCallback callback) {
  co_await Later(request);
  const WebResult result = request->GetResult();
  CallIfGiven(callback, request->GetUrl(), result == WebResult::ConnectionError,
              result == WebResult::ProtocolError, request->GetError(),
              static_cast<int32_t>(request->GetStatus()), request->GetText());
}

namespace {
const auto kUtils = scenix::Register<HttpUtils, scenix::Component>()
                        .Property<&HttpUtils::Instance>()
                        .Property<&HttpUtils::InstanceThreadSafe>()
                        .Property<&HttpUtils::UseDNSOptimize>()
                        .Method<&HttpUtils::Get>()
                        .Method<&HttpUtils::Post>()
                        .Method<&HttpUtils::ReqPostBytes>()
                        .Method<&HttpUtils::InternalSend>();
}

}  // namespace Druv::Script
