/*
 * Starts GETs through one of four backends, each made anew for its request, and reports a start
 * that fails. Instance builds the single facade on first use and hands it the task executor, which
 * all backends but CHTTPWebRequest take. Request checks its arguments, joins handler and backend
 * through Init, then starts the backend; from there on the two talk without the facade. The static
 * objects at the end register enum, interfaces and facade with the engine.
 */
#include "net/http/http_facade.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "net/http/http_web_request.h"
#include "net/http/scenix_web_request.h"
#include "net/http/www_request.h"

namespace Druv::Base {

using enum EMHTTP_METHOD;

namespace {

// The executor's limit for one frame: with 100 tasks waiting, 99 get a step and the last has its
// turn in the next frame.
constexpr int32_t kStepsPerFrame = 99;

bool Refuse(const std::string& line) {
  scenix::Log::Error(line);
  return false;
}

}  // namespace

// A new executor asks for the facade in turn, so the instance is there before it is obtained.
scenix::SharedRef<CHttp> CHttp::Instance() {
  if (_instance == nullptr) {
    StaticVariableCleanupManager::RegisterCleanupTarget(Singleton::Instance());
    _instance->Create(RunableTaskExecutor::instance());
  }
  return _instance;
}

bool CHttp::Create(scenix::Ref<RunableTaskExecutor> executor) {
  if (!executor) return Refuse("CHttp Create failed! coroutinePoolExcutor == null.");
  executor_ = executor;
  executor->SetMaxConcurrent(kStepsPerFrame);
  return true;
}

void CHttp::Release() {
  executor_ = nullptr;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

bool CHttp::Request(EMHTTP_METHOD requestType, const std::string& szUrl,
                    const scenix::SharedRef<HTTP_Response_Handler>& pHandler, int32_t timeout,
                    const std::string& hostName) {
  if (requestType < EMHTTP_METHOD_WWW || requestType >= EMHTTP_MAX) {
    return Refuse("CHttp Request failed! UnKnow requestType.");
  }
  if (szUrl.empty()) return Refuse("CHttp Request failed! Incorrect szUrl.");
  if (!pHandler) return Refuse("CHttp Request failed! pHandler== null.");

  const scenix::SharedRef<IRequest> backend = MakeBackend(requestType);
  // Init stands outside the try: what it throws goes to the caller, and the handler gets no
  // OnError, which would hit a request it may already serve.
  pHandler->Init({backend});
  std::string reason = "the backend refused it";
  try {
    if (backend->Request(requestType, szUrl, pHandler, timeout, hostName)) return true;
  } catch (const std::exception& error) {
    reason = error.what();
  }
  pHandler->OnError(0, "the request can't begin: " + reason, szUrl);
  backend->Release();
  return Refuse("pRequest.Request Fail : szUrl=" + szUrl);
}

scenix::SharedRef<IRequest> CHttp::MakeBackend(EMHTTP_METHOD requestType) {
  if (requestType == EMHTTP_METHOD_HTTPWEB) return std::make_shared<CHTTPWebRequest>();
  // The executor can be destroyed while the facade lives on, so it is looked up again here.
  // CHTTPWebRequest above runs on a worker and does without one.
  if (!executor_ || executor_->IsMarkedDestroyed()) Create(RunableTaskExecutor::instance());
  if (requestType == EMHTTP_METHOD_WWW) return std::make_shared<CWWWRequest>(executor_);
  if (requestType == EHHTTP_METHOD_SCENIXWEB) return std::make_shared<CScenixWebRequest>(executor_);
  return std::make_shared<CScenixWebRequestReadTimout>(executor_);
}

void CHttp::CleanupStaticVariables() {
  // Moving the instance out empties _instance, so the next Instance() builds a new facade, while
  // the local reference keeps this object alive until Release has run.
  const scenix::SharedRef<CHttp> ending = std::move(_instance);
  Release();
}

int CHttp::GetCleanupPriority() {
  return 300;
}

std::string CHttp::GetCleanupTargetName() {
  return "CHttp";
}

namespace {
using H = HTTP_Response_Handler;
const bool kMethods =
    scenix::RegisterEnum<EMHTTP_METHOD, EMHTTP_METHOD_WWW, EMHTTP_METHOD_HTTPWEB,
                         EHHTTP_METHOD_SCENIXWEB, EHHTTP_METHOD_SCENIXWEB_TIMEOUT, EMHTTP_MAX>();
const auto kIRequest = scenix::Register<IRequest>()
                           .Method<&IRequest::Request>()
                           .Method<&IRequest::Release>()
                           .Method<&IRequest::GetProgress>();
const auto kHTTP_Response_Handler = scenix::Register<H>()
                                        .Method<&H::OnResponse>()
                                        .Method<&H::OnError>()
                                        .Method<&H::OnLocation>()
                                        .Method<&H::OnDataStream>()
                                        .Method<&H::GetCurrentHttpMethod>()
                                        .Method<&H::GetDesc>()
                                        .Method<&H::ReceiveDownloadLength>()
                                        .Method<&H::Init>()
                                        .Method<&H::CompleteTask>();
// The defaults stand for timeout and hostName, so a script may call Request with three arguments.
const auto kFacade = scenix::Register<CHttp, IStaticCleanup>()
                         .Property<&CHttp::Instance>()
                         .Method<&CHttp::Create>()
                         .Method<&CHttp::Release>()
                         .Method<&CHttp::Request>(-1, "");
}  // namespace

}  // namespace Druv::Base
