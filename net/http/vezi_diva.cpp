#include "net/http/vezi_diva.h"

#include <algorithm>

#include "core/logging/string_ex.h"
#include "core/runtime/scoped_callback.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "net/dns/dns_resolver.h"
#include "net/http/http_facade.h"

namespace global {

using namespace Druv::Base;

namespace {
constexpr EMHTTP_METHOD methodList[] = {EMHTTP_METHOD::EMHTTP_METHOD_HTTPWEB,
                                        EMHTTP_METHOD::EMHTTP_METHOD_WWW};
constexpr size_t kBatchSize = 8;
constexpr double kBatchSeconds = 1;
}  // namespace

void VeziDiva::SetUrls(const std::string& key, const std::vector<std::string>& urls) {
  StaticVariableCleanupManager::RegisterCleanupTarget(shared_from_this());
  for (const std::string& url : urls) {
    for (const EMHTTP_METHOD method : methodList) Queue(key, url, method);
    _cache.Set(key, nullptr);
  }
}

void VeziDiva::Queue(const std::string& key, const std::string& url, EMHTTP_METHOD method) {
  const auto request = std::make_shared<CCallbackResponse>();
  request->cMethod = method;
  request->url = url;
  request->param = key;
  request->callback = [weak = weak_from_this(), url](const Response& handler, bool success) {
    if (const auto fetch = weak.lock()) fetch->OnResponse(handler, success, url);
  };
  sendlist.push_back(request);
}

void VeziDiva::Start() {
  StaticVariableCleanupManager::RegisterCleanupTarget(shared_from_this());
  finish = false;
  RunableTaskExecutor::instance()->AddTask(shared_from_this());
}

scenix::Routine VeziDiva::OnExcute() {
  return SendBatches(++runs_);
}

scenix::Routine VeziDiva::SendBatches(int32_t run) {
  const auto self = shared_from_this();
  while (!finish && run == runs_) {
    for (size_t sent = 0; sent < kBatchSize && !sendlist.empty(); ++sent) {
      const Response request = std::move(sendlist.front());
      sendlist.pop_front();
      Send(request);
    }
    const double next = scenix::Time::SinceStartup() + kBatchSeconds;
    while (scenix::Time::SinceStartup() < next) co_await scenix::NextFrame();
  }
  StringEx::print("", {"Exist VeziDiva"});
}

void VeziDiva::Send(const Response& request) {
  const CCallbackResponse& wanted = *request;
  if (DNSResolver::Instance()->IsEnabled()) {
    RunableTaskExecutor::instance()->StartRoutine(SendWithDNS(request));
  } else {
    CHttp::Instance()->Request(wanted.cMethod, wanted.url, request, timeout, "");
  }
}

scenix::Routine VeziDiva::SendWithDNS(Response request) {
  const auto self = shared_from_this();
  const std::string originalUrl = request->url;
  const std::string originalHost = DNSResolver::ExtractHostName(originalUrl).value_or("");
  const Druv::Base::ScopedCallback<DNSResolver::Answer> aim(
      [&](bool ok, const Druv::MaybeText& ip) {
        if (!ok) return scenix::Log::Warning("[VeziDiva] DNS解析失败，使用原URL: " + originalUrl);
        request->url = DNSResolver::ReplaceHostWithIP(originalUrl, *ip);
        scenix::Log::Info("[VeziDiva] DNS解析成功: {0} -> {1}, URL: {2}", originalHost, *ip,
                          request->url);
      });
  co_await DNSResolver::Instance()->ResolveURL(originalUrl, dnsTimeout, aim);
  CHttp::Instance()->Request(request->cMethod, request->url, request, timeout, originalHost);
}

// `url` is the address as it was before it was resolved.
void VeziDiva::OnResponse(const Response& handler, bool success, const std::string& url) {
  const std::string key = ToText(handler->param);
  if (success && IsAccepted(handler)) {
    _cache.Set(key, handler);
    CheckFinish();
  } else if (!finish) {
    if (!success)
      StringEx::PrintError("", {"VeziDiva:error:", handler->error(), handler->GetDesc()});
    Queue(key, url, handler->cMethod);
  }
}

// A judge that fails would fail at each further answer, too.
bool VeziDiva::IsAccepted(const Response& answer) const {
  bool isAccepted = true;
  if (const auto judge = accept) scenix::Guard([&] { isAccepted = judge(answer); });
  return isAccepted;
}

bool VeziDiva::CheckFinish() {
  if (std::ranges::any_of(_cache, [](const auto& entry) { return !entry.second; })) return false;
  finish = true;
  accept = nullptr;
  if (!callback) return true;
  // Also after a failing callback: answers that are still on their way would call it again.
  scenix::Guard([&] { callback(shared_from_this()); });
  if (finish) callback = nullptr;
  return true;
}

void VeziDiva::CleanupStaticVariables() {
  _cache.Clear();
  sendlist.clear();
  finish = true;
  timeout = -1;
  callback = nullptr;
  accept = nullptr;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);  // until it is used again
}

int VeziDiva::GetCleanupPriority() {
  return 300;
}

std::string VeziDiva::GetCleanupTargetName() {
  return "VeziDiva";
}

namespace {
const auto kFetch = scenix::Register<VeziDiva, IRunnableTask>()
                        .Field<&VeziDiva::timeout>()
                        .Field<&VeziDiva::dnsTimeout>()
                        .Field<&VeziDiva::finish>()
                        .Field<&VeziDiva::callback>()
                        .Property<&VeziDiva::Cache>()
                        .Method<&VeziDiva::SetUrls>()
                        .Method<&VeziDiva::Start>()
                        .Method<&VeziDiva::Send>()
                        .Method<&VeziDiva::SendWithDNS>()
                        .Method<&VeziDiva::CheckFinish>()
                        .Method<&VeziDiva::CleanupStaticVariables>()
                        .Method<&VeziDiva::GetCleanupPriority>()
                        .Method<&VeziDiva::GetCleanupTargetName>();
}

const bool VeziDiva::kSteps = scenix::Extend<VeziDiva>().Step<&VeziDiva::OnResponse>();

}  // namespace global
