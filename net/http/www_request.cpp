/*
 * Runs one HTTP download as a coroutine and reports its progress and outcome to a handler. Request
 * stores the parameters and queues the object; OnExcute then creates the WWW, polls it once a
 * frame, reports the result and calls Release. An earlier Release empties m_pHandler, which the
 * coroutine reads as a sign to report nothing more.
 */
#include "net/http/www_request.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "net/http/www.h"

namespace Druv::Base {

CWWWRequest::CWWWRequest(scenix::Ref<RunableTaskExecutor> executor)
    : m_CoroutinePoolExcutor(executor) {}

bool CWWWRequest::Request(EMHTTP_METHOD, const std::string& strFileUrl,
                          const scenix::SharedRef<HTTP_Response_Handler>& handler, int32_t timeout,
                          const std::string& hostName) {
  // Zero or less keeps the value already there, 5 at first.
  if (timeout > 0) m_timeout = timeout;
  m_hostName = hostName;
  m_pHandler = handler;
  m_strFileUrl = strFileUrl;
  // shared_from_this needs a shared owner of this object to exist already.
  m_CoroutinePoolExcutor->AddTask(shared_from_this());
  return true;
}

scenix::Routine CWWWRequest::OnExcute() {
  // A script may release the request at any step.
  const auto handler = m_pHandler;
  // Released before its first step: no download is started.
  if (!handler) co_return;
  // The local copy keeps the WWW alive when Release empties m_pWww during a wait.
  const auto www = m_pWww = std::make_shared<WWW>(m_strFileUrl, m_timeout, m_hostName);
  while (!www->IsDone()) {
    handler->OnDataStream({}, 0, www->progress(), m_strFileUrl);
    co_await scenix::NextFrame();
  }
  if (m_pHandler) Report(*handler, *www);
  Release();
}

void CWWWRequest::Report(HTTP_Response_Handler& handler, WWW& www) {
  if (const MaybeText error = www.error()) {
    scenix::Log::Error("WWWRequest OnExcute Error:{0};Url= {1}", *error, m_strFileUrl);
    return handler.OnError(kHttpTimeoutCode, *error, m_strFileUrl);
  }
  const auto length = static_cast<uint32_t>(www.bytes().size());
  handler.ReceiveDownloadLength(length, www.GetHeader("content-type").value_or(""), m_strFileUrl);
  handler.OnResponse(www.bytes(), length, m_strFileUrl);
}

// Each member is moved out before its call, so a Release from inside CompleteTask, or a second
// one, finds nothing left to end.
void CWWWRequest::Release() {
  if (const auto handler = std::move(m_pHandler)) handler->CompleteTask();
  if (const auto www = std::move(m_pWww)) www->Dispose();
  m_hostName.clear();
  m_CoroutinePoolExcutor = nullptr;
}

float CWWWRequest::GetProgress() {
  return m_pWww ? m_pWww->progress() : 0;
}

namespace {
const auto kCWWWRequest = scenix::Register<CWWWRequest, IRequest>()
                              .Constructor<scenix::Ref<RunableTaskExecutor>>()
                              .Method<&CWWWRequest::OnExcute>();
}

}  // namespace Druv::Base
