#include "assets/download/http_thread_a.h"

#include <algorithm>

#include "assets/download/http_download.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/guard.h"
#include "engine/object/register.h"

namespace Druv::Base {

// The task that the slot carried before stays known until then. False when there is none waiting.
bool HttpThreadA::Slot::TakeTask(HttpDownload& mgr) {
  mgr.RemoveTask(taskId);
  scenix::SharedRef<Task> task = mgr.GetTask();
  if (!task) return false;
  taskId = task->ID;
  request->AsyncHttpDownload(std::move(task));
  return true;
}

void HttpThreadA::Start(scenix::SharedRef<HttpDownload> mgr) {
  m_isRunning = true;
  WorkerTasks::Run([self = shared_from_this(), mgr](std::stop_token stop) {
    const std::stop_callback end(stop, [&] { self->End(); });
    scenix::Guard([&] { self->Run(mgr); });
    self->m_isRunning = false;
  });
}

void HttpThreadA::Stop() {
  End();
}

void HttpThreadA::End() noexcept {
  m_poller.Stop();
  m_autoResetEvent.Set(kNewTask);
}

bool HttpThreadA::IsStoped() const {
  return m_poller.IsStopped();
}

bool HttpThreadA::IsRunning() const {
  return m_isRunning;
}

void HttpThreadA::SetEvent() {
  m_autoResetEvent.Set(kNewTask);
}

void HttpThreadA::Run(const scenix::SharedRef<HttpDownload>& mgr) {
  for (int i = 0; i < m_nAsyncNum; ++i) {
    m_slots[static_cast<size_t>(i)].request = std::make_unique<HttpRequestA>(
        m_poller, [this, i] { m_autoResetEvent.Set(kNewTask + 1 + i); });
  }
  while (!IsStoped()) {
    const int event = m_autoResetEvent.WaitAny();
    if (IsStoped()) break;
    if (event == kNewTask) {
      for (Slot& slot : m_slots) {
        if (!slot.request->IsRunning() && !slot.TakeTask(*mgr)) break;
      }
    } else {
      Slot& slot = m_slots[static_cast<size_t>(event - kNewTask - 1)];
      if (!slot.request->IsRunning()) slot.TakeTask(*mgr);
    }
  }
  const auto isRunning = [](const Slot& slot) { return slot.request->IsRunning(); };
  while (std::any_of(m_slots.begin(), m_slots.end(), isRunning)) m_autoResetEvent.WaitAny();
}

namespace {
const auto kAsyncMode = scenix::Register<HttpThreadA, IHttpThread>().Step<&HttpThreadA::IsStoped>();
}

}  // namespace Druv::Base
