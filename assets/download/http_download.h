#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "assets/download/http_thread.h"
#include "assets/download/task_queue.h"
#include "core/runtime/static_cleanup.h"

namespace Druv::Base {

// The queue of downloads. Tasks are carried in the order of their requests, five at a time, and
// report to their handler from the carrying thread. Requests come from the main thread; cancelling
// and removing may come from any.
class HttpDownload {
 public:
  explicit HttpDownload(bool bAsync);
  ~HttpDownload();

  // Makes a task without queueing it. `endPos` below `startPos`: to the file's end.
  scenix::SharedRef<Task> ReqTask(const std::string& url, const std::string& path,
                                  scenix::SharedRef<DownloadHandler> handler, int64_t startPos,
                                  int64_t endPos);
  uint32_t Request(scenix::SharedRef<Task> task);
  uint32_t Request(const std::string& url, const std::string& path,
                   scenix::SharedRef<DownloadHandler> handler, int64_t startPos, int64_t endPos);

  scenix::SharedRef<Task> GetTask();
  void CancelRequest(uint32_t id);
  void RemoveTask(uint32_t id);
  void Dispose();
  void PrintReq(const std::string& mark, const std::string& url) const;

  // Keeps plain HTTP connections open for the next transfer to the same host.
  static std::atomic<bool> isHttpRepeatUse;

 private:
  // For the threads, which may outlive this: the same tasks, without threads of its own.
  explicit HttpDownload(scenix::SharedRef<TaskQueue> queue) : m_queue(std::move(queue)) {}
  bool IsOfTheThreads() const { return m_ThreadMgr == nullptr; }
  uint32_t Enqueue(scenix::SharedRef<Task> task);

  scenix::SharedRef<TaskQueue> m_queue;
  scenix::SharedRef<IHttpThread> m_ThreadMgr;
  scenix::SharedRef<IStaticCleanup> m_cleanup;
  uint32_t m_ID = 0;
};

// Holds the client's one queue, made on first use.
class DownloadMgr {
 public:
  static scenix::SharedRef<HttpDownload> Instance();
  static void ClearInstance();
};

}  // namespace Druv::Base
