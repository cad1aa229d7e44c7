/*
 * Sends single web requests and downloads pictures for scripts. The public entry points read the
 * switch on each call and either forward to HttpUtilsWithDNS or start one of this component's own
 * routines; RequestFriendsRecords skips the switch. An own routine sends, waits through Later and
 * then calls back, and the picture routines first look in a map keyed by URL and store there what
 * they decode. Because the switch can change between calls, pictures may lie in the maps of both
 * components.
 */
#include "net/requests/http_req.h"

#include "engine/base/log.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "net/http/www.h"
#include "net/requests/http_utils_with_dns.h"

namespace Druv::Script {

using scenix::Log;
using scenix::Routine;
using scenix::WebRequest;

namespace {

// Applies to the routines built on WWW: Req, Req_Raw and DownSprite. DownRawImage sets no timeout
// of its own.
constexpr int32_t kTimeout = 5;

scenix::Ref<HttpUtilsWithDNS> WithDns() {
  return HttpUtilsWithDNS::Instance();
}

// Delivers text, error and body together whatever the result, so the callback has to look at the
// error before it uses the rest.
Routine SendForRecord(scenix::WebRequestOptions options, RecordCallback callback) {
  const auto request = WebRequest::Send(std::move(options));
  co_await Later(request);
  CallIfGiven(callback, request->GetText(), request->GetError(), request->GetBody());
}

}  // namespace

bool HTTPReq::UseDNSOptimize() {
  return HttpUtilsWithDNS::UseDNSOptimize();
}

void HTTPReq::RequestRecord(const std::string& url, const TextCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->RequestRecord(url, callback);
  StartRoutine(Req(url, callback));
}

void HTTPReq::RequestRecord_Timeout(const std::string& url, int32_t timeout,
                                    const RecordCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->RequestRecord_Timeout(url, timeout, callback);
  StartRoutine(Req_Timeout(url, timeout, callback));
}

void HTTPReq::RequestRecord_Raw(const std::string& url, const RawCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->RequestRecord_Raw(url, callback);
  StartRoutine(Req_Raw(url, callback));
}

void HTTPReq::HttpPostJson(const std::string& url, const MaybeText& jsonData,
                           const RecordCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->HttpPostJson(url, jsonData, callback);
  // Only the own way turns nil into an empty body; the forwarded call above passes nil on.
  StartRoutine(PostJson(url, jsonData.value_or(""), callback));
}

void HTTPReq::RequestFriendsRecords(const std::string& url, const Texts& roleids,
                                    const TextCallback& callback) {
  StartRoutine(ReqPost(url, roleids, callback));
}

void HTTPReq::DownLoadImage(const std::string& url, const SpriteCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->DownLoadImage(url, callback);
  StartRoutine(DownSprite(url, callback));
}

void HTTPReq::DownLoadRawImage(const std::string& url, const TextureCallback& callback) {
  if (UseDNSOptimize()) return WithDns()->DownLoadRawImage(url, callback);
  StartRoutine(DownRawImage(url, callback));
}

void HTTPReq::ReleaseImage(const std::string& url) {
  // There is no return here, unlike in the other methods: a sprite may have been kept in the own
  // map while the switch was off, so that map is always cleared of this URL as well.
  if (UseDNSOptimize()) WithDns()->ReleaseImage(url);
  ReleaseSprite(*_downSpriteDic, url);
}

// Gives the map that is in use at this moment. A caller that holds on to the result keeps the same
// map even after the switch has changed, and then no longer sees new pictures.
scenix::SharedRef<SpriteMap> HTTPReq::downSpriteDic() const {
  return UseDNSOptimize() ? WithDns()->downSpriteDic : _downSpriteDic;
}

scenix::SharedRef<TextureMap> HTTPReq::downRawImageDic() const {
  return UseDNSOptimize() ? WithDns()->downRawImageDic : _downRawImageDic;
}

scenix::RoutineHandle HTTPReq::StartScenixCoroutine(
    const scenix::SharedRef<scenix::AsyncOperation>& operation,
    const scenix::Delegate<void()>& callback) {
  return StartRoutine(CallWhenDone(operation, callback, [](const std::string& reason) {
    Log::Error("CorotineHandler exception:" + reason);
  }));
}

// The error goes only to the log. The callback gets just the text and can't tell a failure from a
// normal answer, whereas Req_Raw adds a flag for that.
Routine HTTPReq::Req(std::string url, TextCallback callback) {
  const auto www = std::make_shared<Base::WWW>(url, kTimeout);
  co_await Later(www);
  if (const MaybeText error = www->error()) Log::Info(url + *error);
  CallIfGiven(callback, www->text());
}

Routine HTTPReq::Req_Raw(std::string url, RawCallback callback) {
  const auto www = std::make_shared<Base::WWW>(url, kTimeout);
  co_await Later(www);
  const MaybeText error = www->error();
  if (error) Log::Error(url + *error);
  CallIfGiven(callback, www->bytes(), error.has_value());
}

// Not a coroutine itself: it moves its arguments into SendForRecord, whose frame then owns them,
// and returns that routine. PostJson works the same way.
Routine HTTPReq::Req_Timeout(std::string url, int32_t timeout, RecordCallback callback) {
  return SendForRecord({.url = std::move(url), .timeoutSeconds = timeout}, std::move(callback));
}

Routine HTTPReq::PostJson(std::string url, std::string jsonData, RecordCallback callback) {
  return SendForRecord(MakePost(std::move(url), jsonData, kJsonType), std::move(callback));
}

Routine HTTPReq::ReqPost(std::string url, Texts roleids, TextCallback callback) {
  // The ids are sent as one JSON array of strings: the ids 7 and 12 become ["7","12"], and an
  // empty list becomes [].
  const std::string json = scenix::WriteJson(scenix::ValueList(roleids.begin(), roleids.end()));
  const auto request = WebRequest::Send(MakePost(url, json, "application/json"));
  co_await Later(request);
  if (const MaybeText error = request->GetError()) Log::Info(url + *error);
  CallIfGiven(callback, request->GetText());
}

Routine HTTPReq::DownSprite(std::string url, SpriteCallback callback) {
  // An empty URL is only logged and the callback isn't called. Later failures do reach it, but as
  // text in place of a sprite, so the callback must check which of the two it was given.
  if (url.empty()) co_return Log::Error("DownSprite url null");
  // A URL enters the map only after its picture has been decoded, so a second call made in the
  // meantime starts a download of its own.
  if (const auto kept = FindPicture(*_downSpriteDic, url)) co_return CallIfGiven(callback, kept);
  const auto www = std::make_shared<Base::WWW>(url, kTimeout);
  co_await Later(www);
  if (const MaybeText error = www->error()) co_return CallIfGiven(callback, *error);
  const auto texture = DecodeTexture(www->bytes());
  if (!texture) co_return CallIfGiven(callback, kNoPicture);
  // The callback receives what Set returns rather than the new sprite directly.
  const auto sprite = _downSpriteDic->Set(url, MakeWholeSprite(texture));
  CallIfGiven(callback, sprite);
}

Routine HTTPReq::DownRawImage(std::string url, TextureCallback callback) {
  if (const auto kept = FindPicture(*_downRawImageDic, url)) co_return CallIfGiven(callback, kept);
  const auto request = WebRequest::Send({.url = url});
  co_await Later(request);
  // Both failures in this routine end in the log without calling the callback, so a caller must
  // not count on an answer.
  if (const MaybeText error = request->GetError())
    co_return Log::Info("DownRawImage Error:" + *error);
  const auto texture = DecodeTexture(request->GetBody());
  if (!texture) co_return Log::Info(std::string("DownRawImage Error:") + kNoPicture);
  _downRawImageDic->Set(url, texture);
  CallIfGiven(callback, texture);
}

// The own sprites go whatever the switch says by now: nobody else would release them.
void HTTPReq::OnDestroy() {
  ReleaseSprites(*_downSpriteDic);
  Log::Info("HTTPReq is destroy. All sprite is released!");
}

namespace {
// The component's own routines are registered beside the public requests. Calling one of them
// directly bypasses the switch, which is read only in the entry points.
const auto kRequests = scenix::Register<HTTPReq, scenix::Component>()
                           .Property<&HTTPReq::UseDNSOptimize>()
                           .Property<&HTTPReq::downSpriteDic>()
                           .Property<&HTTPReq::downRawImageDic>()
                           .Method<&HTTPReq::RequestRecord>()
                           .Method<&HTTPReq::RequestRecord_Timeout>()
                           .Method<&HTTPReq::RequestRecord_Raw>()
                           .Method<&HTTPReq::HttpPostJson>()
                           .Method<&HTTPReq::RequestFriendsRecords>()
                           .Method<&HTTPReq::DownLoadImage>()
                           .Method<&HTTPReq::DownLoadRawImage>()
                           .Method<&HTTPReq::ReleaseImage>()
                           .Method<&HTTPReq::StartScenixCoroutine>()
                           .Method<&HTTPReq::Req>()
                           .Method<&HTTPReq::Req_Raw>()
                           .Method<&HTTPReq::Req_Timeout>()
                           .Method<&HTTPReq::PostJson>()
                           .Method<&HTTPReq::ReqPost>()
                           .Method<&HTTPReq::DownSprite>()
                           .Method<&HTTPReq::DownRawImage>();
}

}  // namespace Druv::Script
