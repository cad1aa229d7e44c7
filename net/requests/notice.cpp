#include "net/requests/notice.h"

#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "luahost/main_loop.h"

namespace Druv::Script {

void Notice::GetJson(const std::string& url, const TextCallback& callback) {
  if (url.empty()) return scenix::Log::Error("url为空");
  requestIndex = requestIndex == INT32_MAX ? 1 : requestIndex + 1;
  requestList.Set(requestIndex, {url, callback});
  scenix::Component* host = MainLoop::Instance.Get();
  (host != nullptr ? host : this)->StartRoutine(ReqGetJson(requestIndex));
}

scenix::Routine Notice::ReqGetJson(int32_t index) {
  if (!requestList.Contains(index)) co_return;
  const UrlItem item = requestList[index];
  const auto request = scenix::WebRequest::Send({.url = item.url});
  co_await Later(request);
  scenix::Guard([&] { CallIfGiven(item.luaGetJsonCallback, request->GetText()); });
  requestList.Erase(index);
}

namespace {
const auto kItem = scenix::Register<Notice::UrlItem>()
                       .Field<&Notice::UrlItem::url>()
                       .Field<&Notice::UrlItem::luaGetJsonCallback>();
const auto kNotice = scenix::Register<Notice, scenix::Component>()
                         .Field<&Notice::requestList>()
                         .NotStored()
                         .Field<&Notice::requestIndex>()
                         .NotStored()
                         .Method<&Notice::GetJson>()
                         .Method<&Notice::ReqGetJson>();
}  // namespace

}  // namespace Druv::Script
