#include "assets/download/http_download.h"

#include <cstdint>

#include "assets/download/http_thread_a.h"
#include "core/config/config.h"
#include "core/logging/string_ex.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// Ends a queue's threads for a restart.
class QueueCleanup : public IStaticCleanup {
 public:
  QueueCleanup(scenix::SharedRef<TaskQueue> queue, scenix::SharedRef<IHttpThread> threads)
      : queue_(std::move(queue)), threads_(std::move(threads)) {}

  void CleanupStaticVariables() override {
    threads_->Stop();
    queue_->Clear();
    HttpDownload::isHttpRepeatUse = false;
    DownloadMgr::ClearInstance();
  }
  int GetCleanupPriority() override { return 300; }
  std::string GetCleanupTargetName() override { return "HttpDownload"; }

 private:
  const scenix::SharedRef<TaskQueue> queue_;
  const scenix::SharedRef<IHttpThread> threads_;
};

scenix::SharedRef<HttpDownload> downloads;

}  // namespace

std::atomic<bool> HttpDownload::isHttpRepeatUse = false;

HttpDownload::HttpDownload(bool bAsync) : m_queue(std::make_shared<TaskQueue>()) {
  if (bAsync) {
    m_ThreadMgr = std::make_shared<HttpThreadA>();
  } else {
    m_ThreadMgr = std::make_shared<HttpThread>();
  }
  m_ThreadMgr->Start(scenix::SharedRef<HttpDownload>(new HttpDownload(m_queue)));
  m_cleanup = std::make_shared<QueueCleanup>(m_queue, m_ThreadMgr);
  StaticVariableCleanupManager::RegisterCleanupTarget(m_cleanup);
}

HttpDownload::~HttpDownload() {
  if (IsOfTheThreads()) return;
  m_ThreadMgr->End();
  StaticVariableCleanupManager::UnregisterCleanupTarget(m_cleanup.get());
}

scenix::SharedRef<Task> HttpDownload::ReqTask(const std::string& url, const std::string& path,
                                              scenix::SharedRef<DownloadHandler> handler,
                                              int64_t startPos, int64_t endPos) {
  auto task = std::make_shared<Task>();
  task->ID = ++m_ID;
  task->Url = url;
  task->Path = path;
  task->Handler = std::move(handler);
  task->StartPos = startPos;
  task->EndPos = endPos;
  return task;
}

uint32_t HttpDownload::Request(scenix::SharedRef<Task> task) {
  PrintReq("RequestTask", task->Url);
  return Enqueue(std::move(task));
}

uint32_t HttpDownload::Request(const std::string& url, const std::string& path,
                               scenix::SharedRef<DownloadHandler> handler, int64_t startPos,
                               int64_t endPos) {
  PrintReq("Request", url);
  return Enqueue(ReqTask(url, path, std::move(handler), startPos, endPos));
}

uint32_t HttpDownload::Enqueue(scenix::SharedRef<Task> task) {
  task->Handler.Require();  // the thread that carries the task can't do without
  const uint32_t id = task->ID;
  IHttpThread& threads = *m_ThreadMgr;
  m_queue->Add(std::move(task));
  threads.SetEvent();
  return id;
}

scenix::SharedRef<Task> HttpDownload::GetTask() {
  auto task = m_queue->GetTask();
  // One that a thread carries stays known, so that it can be cancelled.
  if (task && !IsOfTheThreads()) m_queue->RemoveTask(task->ID);
  return task;
}

void HttpDownload::CancelRequest(uint32_t id) {
  m_queue->CancelRequest(id);
}

void HttpDownload::RemoveTask(uint32_t id) {
  m_queue->RemoveTask(id);
}

void HttpDownload::Dispose() {
  if (IsOfTheThreads()) return;
  m_ThreadMgr->Stop();
  StaticVariableCleanupManager::UnregisterCleanupTarget(m_cleanup.get());
}

void HttpDownload::PrintReq(const std::string& mark, const std::string& url) const {
  if (Config::EnableHttpDownloadLog) StringEx::PrintError("", {mark, url});
}

scenix::SharedRef<HttpDownload> DownloadMgr::Instance() {
  if (!downloads) downloads = std::make_shared<HttpDownload>(false);
  return downloads;
}

void DownloadMgr::ClearInstance() {
  downloads.reset();
}

namespace {

using Queue = HttpDownload;
const auto kQueue =
    scenix::Register<Queue>()
        .Property<+[] { return Queue::isHttpRepeatUse.load(); },
                  +[](bool on) { Queue::isHttpRepeatUse = on; }>("isHttpRepeatUse")
        .Constructor<bool>()
        .Method<&Queue::ReqTask>()
        .Method<scenix::Overload<uint32_t(scenix::SharedRef<Task>)>(&Queue::Request)>()
        .Method<scenix::Overload<uint32_t(const std::string&, const std::string&,
                                          scenix::SharedRef<DownloadHandler>, int64_t, int64_t)>(
            &Queue::Request)>()
        .Method<&Queue::GetTask>()
        .Method<&Queue::CancelRequest>()
        .Method<&Queue::RemoveTask>()
        .Method<&Queue::Dispose>()
        .Method<&Queue::PrintReq>();
const auto kDownloadMgr = scenix::Register<DownloadMgr>()
                              .Property<&DownloadMgr::Instance>("Instance")
                              .Method<&DownloadMgr::ClearInstance>();

}  // namespace

}  // namespace Druv::Base
