#include "net/requests/http_utils_with_dns.h"

#include "engine/base/log.h"
#include "engine/device/preferences.h"
#include "engine/object/register.h"
#include "net/dns/dns_resolver.h"
#include "net/kept_component.h"
#include "net/requests/failover_routines.h"
#include "net/requests/retried_request.h"

namespace Druv::Script {

using Base::DNSResolver;
using scenix::Ref;
using scenix::Routine;
using std::nullopt;

namespace {

constexpr int32_t kUsualTimeout = 10;
constexpr char kNoUrl[] = "url is null or empty";
constexpr int32_t kNoUrlStatus = 404;

bool IsMissing(const std::string& url, const std::string& operation) {
  if (url.empty()) LogSelf(0, operation + ": " + kNoUrl);
  return url.empty();
}

// Makes `request` take only a picture, which becomes `texture`.
void AskForPicture(RetriedRequest& request, Ref<scenix::Texture>& texture) {
  request.refuse = [&texture](const scenix::Bytes& body) {
    texture = DecodeTexture(body);
    return texture ? nullopt : MaybeText(kNoPicture);
  };
}

}  // namespace

Ref<HttpUtilsWithDNS> HttpUtilsWithDNS::Instance() {
  if (!_instance) _instance = MakeKeptComponent<HttpUtilsWithDNS>("HttpUtilsWithDNS");
  return _instance;
}

bool HttpUtilsWithDNS::UseDNSOptimize() {
  return Instance()->Inited() && scenix::Preferences::GetInt(DNSResolver::kSwitchKey) == 1;
}

bool HttpUtilsWithDNS::Inited() const {
  return DNSResolver::Instance()->IsEnabled();
}

bool HttpUtilsWithDNS::SetDNSServiceEnable(bool enable,
                                           const std::vector<std::string>& preResolveURL) {
  return DNSResolver::Instance()->EnableDNSService(enable, preResolveURL);
}

void HttpUtilsWithDNS::SetLogLevel(int32_t level) {
  DNSResolver::Instance()->SetLogLevel(level);
}

void HttpUtilsWithDNS::PreResolveURL(const std::string& url) {
  DNSResolver::Instance()->PreResolveURL(url);
}

void HttpUtilsWithDNS::PreResolveURL(const std::vector<std::string>& urls) {
  DNSResolver::Instance()->PreResolveURLs(urls);
}

MaybeText HttpUtilsWithDNS::GetDomainName(const std::string& url) {
  return DNSResolver::ExtractHostName(url);
}

void HttpUtilsWithDNS::ResolveAndReplaceIP(const std::string& originalUrl,
                                           const ReplaceCallback& callback, bool autoInit,
                                           float timeout) {
  if (autoInit) SetDNSServiceEnable(true);
  StartRoutine(ResolveAndReplaceIPCoroutine(originalUrl, callback, timeout));
}

void HttpUtilsWithDNS::Get(const std::string& url, int32_t timeout,
                           const OutcomeCallback& callback) {
  if (IsMissing(url, "Get")) {
    return CallIfGiven(callback, url, true, false, kNoUrl, kNoUrlStatus, nullopt);
  }
  StartRoutine(GetWithRetry(url, timeout, callback));
}

void HttpUtilsWithDNS::Post(const std::string& url, int32_t timeout, const FormBody& body,
                            const OutcomeCallback& callback) {
  if (IsMissing(url, "Post")) {
    return CallIfGiven(callback, url, true, false, kNoUrl, kNoUrlStatus, nullopt);
  }
  if (!HasPairs(body)) return CallIfGiven(callback, url, true, false, "Invalid body format", 0, "");
  StartRoutine(PostWithRetry(url, timeout, ToFormFields(body), callback));
}

void HttpUtilsWithDNS::GetRaw(const std::string& url, int32_t timeout,
                              const RawCallback& callback) {
  if (IsMissing(url, "GetRaw")) return CallIfGiven(callback, nullopt, true);
  StartRoutine(GetRawWithRetry(url, timeout, callback));
}

void HttpUtilsWithDNS::PostJson(const std::string& url, int32_t timeout, const MaybeText& jsonData,
                                const RecordCallback& callback) {
  if (IsMissing(url, "PostJson")) return CallIfGiven(callback, nullopt, kNoUrl, nullopt);
  if (!jsonData) return CallIfGiven(callback, nullopt, "jsonData is null", nullopt);
  StartRoutine(PostJsonWithRetry(url, timeout, *jsonData, callback));
}

void HttpUtilsWithDNS::PostBytes(const std::string& url, const MaybeBytes& data,
                                 const FlagCallback& callback) {
  if (IsMissing(url, "PostBytes")) return CallIfGiven(callback, false);
  StartRoutine(PostBytesCoroutine(url, data, callback));
}

void HttpUtilsWithDNS::RequestRecord(const std::string& url, const TextCallback& callback) {
  if (IsMissing(url, "RequestRecordCoroutine")) return CallIfGiven(callback, nullopt);
  StartRoutine(RequestRecordCoroutine(url, kUsualTimeout, callback));
}

void HttpUtilsWithDNS::RequestRecord_Timeout(const std::string& url, int32_t timeout,
                                             const RecordCallback& callback) {
  if (IsMissing(url, "RequestRecord_TimeoutCoroutine")) {
    return CallIfGiven(callback, nullopt, nullopt, nullopt);
  }
  StartRoutine(RequestRecord_TimeoutCoroutine(url, timeout, callback));
}

void HttpUtilsWithDNS::RequestRecord_Raw(const std::string& url, const RawCallback& callback) {
  GetRaw(url, kUsualTimeout, callback);
}

void HttpUtilsWithDNS::HttpPostJson(const std::string& url, const MaybeText& jsonData,
                                    const RecordCallback& callback) {
  PostJson(url, kUsualTimeout, jsonData, callback);
}

void HttpUtilsWithDNS::ReqPostBytes(const std::string& uri, const MaybeBytes& data,
                                    const FlagCallback& callback) {
  PostBytes(uri, data, callback);
}

void HttpUtilsWithDNS::DownLoadImage(const std::string& url, const SpriteCallback& callback) {
  if (IsMissing(url, "DownLoadImage")) return CallIfGiven(callback, "URL is null or empty");
  StartRoutine(DownloadSpriteWithRetry(url, callback));
}

void HttpUtilsWithDNS::DownLoadRawImage(const std::string& url, const TextureCallback& callback) {
  if (IsMissing(url, "DownLoadRawImage")) return CallIfGiven(callback, nullptr);
  StartRoutine(DownloadTextureWithRetry(url, callback));
}

// Another download of the same picture may succeed between two attempts.
Routine HttpUtilsWithDNS::DownloadSpriteWithRetry(std::string url, SpriteCallback callback) {
  const auto kept = [&] { return FindPicture(*downSpriteDic, url); };
  if (!kept()) {
    Ref<scenix::Texture> texture;
    RetriedRequest request("DownLoadImage", url, kUsualTimeout);
    AskForPicture(request, texture);
    request.onResolved = [&](const MaybeText& ip) { return ip && kept(); };
    co_await request.Run();
    if (request.end == RetriedRequest::End::Unresolved) {
      co_return CallIfGiven(callback, *request.error);
    }
    if (request.end == RetriedRequest::End::Exhausted) {
      co_return CallIfGiven(callback, request.DescribeFailure());
    }
    if (texture) downSpriteDic->Set(url, MakeWholeSprite(texture));
  }
  CallIfGiven(callback, kept());
}

Routine HttpUtilsWithDNS::DownloadTextureWithRetry(std::string url, TextureCallback callback) {
  const auto kept = [&] { return FindPicture(*downRawImageDic, url); };
  if (!kept()) {
    Ref<scenix::Texture> texture;
    RetriedRequest request("DownLoadRawImage", url, kUsualTimeout);
    AskForPicture(request, texture);
    request.onResolved = [&](const MaybeText& ip) { return ip && kept(); };
    co_await request.Run();
    if (request.end == RetriedRequest::End::Exhausted) {
      LogSelf(0, "DownLoadRawImage error: " + *request.error);
    }
    if (request.end != RetriedRequest::End::Succeeded) co_return CallIfGiven(callback, nullptr);
    if (texture) downRawImageDic->Set(url, texture);
  }
  CallIfGiven(callback, kept());
}

void HttpUtilsWithDNS::ReleaseImage(const std::string& url) {
  ReleaseSprite(*downSpriteDic, url);
  scenix::Destroy(FindPicture(*downRawImageDic, url));
  downRawImageDic->Erase(url);
}

Routine HttpUtilsWithDNS::CorotineHandler(
    const scenix::SharedRef<scenix::AsyncOperation>& operation,
    const scenix::Delegate<void()>& callback) {
  return CallWhenDone(operation, callback, [](const std::string& reason) {
    LogSelf(0, "CorotineHandler exception: " + reason);
  });
}

scenix::RoutineHandle HttpUtilsWithDNS::StartScenixCoroutine(
    const scenix::SharedRef<scenix::AsyncOperation>& operation,
    const scenix::Delegate<void()>& callback) {
  return StartRoutine(CorotineHandler(operation, callback));
}

void HttpUtilsWithDNS::OnDestroy() {
  if (downSpriteDic) ReleaseSprites(*downSpriteDic);
  if (downRawImageDic) {
    for (const auto& [url, texture] : std::exchange(*downRawImageDic, {})) scenix::Destroy(texture);
  }
  scenix::Log::Info("[HttpUtilsWithDNS] OnDestroy: All cached images released!");
}

namespace {
using H = HttpUtilsWithDNS;
using scenix::Overload;
const auto kClient =
    scenix::Register<H, scenix::Component>()
        .Property<&H::Instance>()
        .Property<&H::Inited>()
        .Method<&H::SetDNSServiceEnable>(std::vector<std::string>())
        .Method<&H::SetLogLevel>()
        .Method<Overload<void(const std::string&)>(&H::PreResolveURL)>()
        .Method<Overload<void(const std::vector<std::string>&)>(&H::PreResolveURL)>()
        .Method<&H::GetDomainName>()
        .Method<&H::ResolveAndReplaceIP>(false, RetriedRequest::kDnsSeconds)
        .Method<&H::Get>()
        .Method<&H::Post>()
        .Method<&H::GetRaw>()
        .Method<&H::PostJson>()
        .Method<&H::PostBytes>()
        .Method<&H::RequestRecord>()
        .Method<&H::RequestRecord_Timeout>()
        .Method<&H::RequestRecord_Raw>()
        .Method<&H::HttpPostJson>()
        .Method<&H::ReqPostBytes>()
        .Method<&H::DownLoadImage>()
        .Method<&H::DownLoadRawImage>()
        .Method<&H::ReleaseImage>()
        .Field<&H::downSpriteDic>()
        .Field<&H::downRawImageDic>()
        .Method<&H::CorotineHandler>()
        .Method<&H::StartScenixCoroutine>();
}  // namespace

const bool HttpUtilsWithDNS::kSteps = scenix::Extend<HttpUtilsWithDNS>()
                                          .Step<&HttpUtilsWithDNS::DownloadSpriteWithRetry>()
                                          .Step<&HttpUtilsWithDNS::DownloadTextureWithRetry>()
                                          .Step<&HttpUtilsWithDNS::UseDNSOptimize>()
                                          .Step<&GetWithRetry>()
                                          .Step<&PostWithRetry>()
                                          .Step<&GetRawWithRetry>()
                                          .Step<&PostJsonWithRetry>()
                                          .Step<&RequestRecordCoroutine>()
                                          .Step<&RequestRecord_TimeoutCoroutine>()
                                          .Step<&PostBytesCoroutine>()
                                          .Step<&ResolveAndReplaceIPCoroutine>()
                                          .Step<&ResolveDNSWithTimeout>()
                                          .Step<&LogSelf>()
                                          .Step<&ShouldUseSslStreamForIpRequest>()
                                          .Step<&SendRequestViaSslStream>()
                                          .Step<&CheckWebRequestError>();

}  // namespace Druv::Script
