#include "assets/download/http_thread.h"

#include <algorithm>
#include <cstdint>

#include <fmt/core.h>

#include "assets/download/http_download.h"
#include "assets/download/http_request.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

void HttpThread::Start(scenix::SharedRef<HttpDownload> mgr) {
  m_running = m_threadNum;
  for (int i = 0; i < m_threadNum; ++i) {
    WorkerTasks::Run([self = shared_from_this(), mgr](std::stop_token stop) {
      const std::stop_callback end(stop, [&] { self->End(); });
      scenix::Guard([&] { self->Run(mgr); });
      --self->m_running;
    });
  }
}

void HttpThread::Stop() {
  End();
}

void HttpThread::End() noexcept {
  m_poller.Stop();
  m_autoResetEvent.Set();
}

bool HttpThread::IsRunning() const {
  return m_running > 0;
}

void HttpThread::SetEvent() {
  m_autoResetEvent.Set();
}

// A worker that finds work, or the end, wakes the next one.
void HttpThread::Run(const scenix::SharedRef<HttpDownload>& mgr) {
  while (!m_poller.IsStopped()) {
    m_autoResetEvent.WaitAny();
    while (!m_poller.IsStopped()) {
      const TaskPtr task = mgr->GetTask();
      if (!task) break;
      SetEvent();
      Carry(task);
      mgr->RemoveTask(task->ID);
    }
  }
  SetEvent();
}

void HttpThread::Carry(const TaskPtr& task) {
  try {
    Do(task);
  } catch (const std::exception& error) {
    scenix::Log::Error("Run, task.Url:{0}, task.Length:{1}, task.ID:{2} {3}", task->Url,
                       task->GetLength(), task->ID, error.what());
    task->State = TASK_STATE::Error;
    try {
      task->Handler->OnError(task, static_cast<int>(WEB_REQ_CODE::Exception), error.what());
    } catch (const std::exception& second) {
      scenix::Log::Exception(second);
    }
  }
}

void HttpThread::Do(const TaskPtr& task) {
  thread_local Buffers buffers;
  HttpRequest request(m_poller);
  Outcome outcome;
  try {
    outcome = Transfer(request, task, buffers);
  } catch (const std::exception& error) {
    outcome = {WEB_REQ_CODE::Exception, error.what()};
  }
  if (outcome.code != WEB_REQ_CODE::Success && m_poller.IsStopped()) {
    outcome = {WEB_REQ_CODE::ThreadStop, {}};
  }
  const int code = static_cast<int>(outcome.code);
  if (outcome.text.empty()) outcome.text = WEB_REQ_CODE_DESC::GetCodeDesc(code);
  task->State = outcome.code == WEB_REQ_CODE::Success        ? TASK_STATE::Finished
                : outcome.code == WEB_REQ_CODE::TaskCanceled ? TASK_STATE::Canceled
                                                             : TASK_STATE::Error;
  request.Close();
  if (outcome.code == WEB_REQ_CODE::Success) {
    task->Handler->OnFinished(task);
  } else {
    task->Handler->OnError(task, code, outcome.text);
  }
}

HttpThread::Outcome HttpThread::Transfer(HttpRequest& request, const TaskPtr& task,
                                         Buffers& buffers) {
  const WEB_REQ_CODE code = request.HttpDownload(task, buffers.head);
  if (code == WEB_REQ_CODE::HttpError) {
    return {code, fmt::format("{}:{}", WEB_REQ_CODE_DESC::GetCodeDesc(static_cast<int>(code)),
                              request.GetResponseCode())};
  }
  return code == WEB_REQ_CODE::Success ? Receive(request, task, buffers) : Outcome{code, {}};
}

HttpThread::Outcome HttpThread::Receive(HttpRequest& request, const TaskPtr& task,
                                        Buffers& buffers) {
  while (task->Length < task->Size) {
    if (m_poller.IsStopped()) return {WEB_REQ_CODE::ThreadStop, {}};
    const int64_t left = task->Size - task->Length;
    const int received = request.ReadData(buffers.body.data(),
                                          static_cast<int>(std::min<int64_t>(left, kBufferSize)));
    if (task->State == TASK_STATE::Canceling) return {WEB_REQ_CODE::TaskCanceled, {}};
    if (received <= 0) {
      throw scenix::Error(fmt::format("the server ended the connection after {} of {} bytes",
                                      task->GetLength(), task->GetSize()));
    }
    task->Length += received;
    task->Handler->OnDataStream(task, buffers.body, received);
  }
  return {WEB_REQ_CODE::Success, {}};
}

namespace {
const auto kThreadMode = scenix::Register<IHttpThread>()
                             .Step<&IHttpThread::Start>()
                             .Step<&IHttpThread::Stop>()
                             .Step<&IHttpThread::IsRunning>()
                             .Step<&IHttpThread::SetEvent>()
                             .Step<&IHttpThread::Run>();
}

const bool HttpThread::kSteps = scenix::Register<HttpThread, IHttpThread>().Step<&HttpThread::Do>();

}  // namespace Druv::Base
