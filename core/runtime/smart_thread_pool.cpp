#include "core/runtime/smart_thread_pool.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <optional>
#include <utility>

#include <fmt/core.h>

#include "core/runtime/class_pool.h"
#include "engine/base/log.h"
#include "engine/lua/script_lock.h"
#include "engine/object/register.h"

namespace Druv::Common {

// What the workers share. m_JobSyncRoot guards all of it.
struct SmartThreadPool::Jobs {
  std::mutex m_JobSyncRoot;
  std::condition_variable changed;
  std::deque<std::shared_ptr<JobWorker>> m_JobQueue;
  ClassPool<JobWorker> m_JobWorkerPool{&Reset, &Reset};
  bool m_Abort = false;
  size_t endedWorkers = 0;

  static void Reset(const std::shared_ptr<JobWorker>& record) { *record = {}; }

  void Run() {
    while (const auto next = WaitForJob()) {
      if (!next->job) continue;
      try {
        next->job(next->parameter);
      } catch (const std::exception& error) {
        scenix::Log::Exception(error);
      }
    }
    std::lock_guard lock(m_JobSyncRoot);
    ++endedWorkers;
    changed.notify_all();
  }

  // Nothing once the pool is to end.
  std::optional<JobWorker> WaitForJob() {
    std::unique_lock lock(m_JobSyncRoot);
    changed.wait(lock, [&] { return m_Abort || !m_JobQueue.empty(); });
    if (m_Abort) return std::nullopt;
    const std::shared_ptr<JobWorker> record = std::move(m_JobQueue.front());
    m_JobQueue.pop_front();
    JobWorker next = *record;
    m_JobWorkerPool.Release(record);
    return next;
  }
};

SmartThreadPool::SmartThreadPool() : jobs_(std::make_shared<Jobs>()) {}

// The object counts as made before the first thread, so that its destructor ends the threads that
// are there when a further one can't be started.
SmartThreadPool::SmartThreadPool(int threadCount) : SmartThreadPool() {
  constexpr int kMostThreads = 256;
  if (threadCount < 0 || threadCount > kMostThreads) {
    throw scenix::Error(fmt::format("a thread pool can't have {} threads", threadCount));
  }
  for (int i = 0; i < threadCount; ++i) m_Threads.emplace_back([jobs = jobs_] { jobs->Run(); });
}

SmartThreadPool::~SmartThreadPool() {
  const scenix::ScriptLock::Pause pause;  // a running job may be waiting for its script
  Abort();
  for (std::thread& thread : m_Threads) {
    if (thread.get_id() == std::this_thread::get_id()) {
      thread.detach();  // this job held the pool to the end
    } else {
      thread.join();
    }
  }
}

void SmartThreadPool::QueueUserWorkItem(const WaitCallback& callBack, const scenix::Value& state) {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  std::shared_ptr<JobWorker> record = jobs_->m_JobWorkerPool.Get();
  record->job = callBack;
  record->parameter = state;
  jobs_->m_JobQueue.push_back(std::move(record));
  jobs_->changed.notify_one();
}

void SmartThreadPool::Abort() {
  const bool inside = std::any_of(m_Threads.begin(), m_Threads.end(), [](const auto& thread) {
    return thread.get_id() == std::this_thread::get_id();
  });
  // A job doesn't wait, and must not let others into a script that it is in the middle of.
  std::optional<scenix::ScriptLock::Pause> pause;
  if (!inside) pause.emplace();
  std::deque<std::shared_ptr<JobWorker>> dropped;  // let go after the lock
  std::unique_lock lock(jobs_->m_JobSyncRoot);
  jobs_->m_Abort = true;
  dropped.swap(jobs_->m_JobQueue);
  jobs_->changed.notify_all();
  if (inside) return;
  jobs_->changed.wait(lock, [&] { return jobs_->endedWorkers == m_Threads.size(); });
}

bool SmartThreadPool::IsAborted() const {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  return jobs_->m_Abort;
}

std::vector<std::shared_ptr<JobWorker>> SmartThreadPool::GetJobQueue() const {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  std::vector<std::shared_ptr<JobWorker>> jobs;
  for (const auto& record : jobs_->m_JobQueue) jobs.push_back(std::make_shared<JobWorker>(*record));
  return jobs;
}

static const auto kJobWorker =
    scenix::Register<JobWorker>().Field<&JobWorker::job>().Field<&JobWorker::parameter>();

static const auto kSmartThreadPool =
    scenix::Register<SmartThreadPool>()
        .Constructor<int>()
        .Property<&SmartThreadPool::GetThreadCount>("m_ThreadCount")
        .Property<&SmartThreadPool::GetJobQueue>("m_JobQueue")
        .Property<&SmartThreadPool::IsAborted>("m_Abort")
        .Method<&SmartThreadPool::QueueUserWorkItem>()
        .Method<&SmartThreadPool::Abort>();

}  // namespace Druv::Common
