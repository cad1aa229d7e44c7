#include "core/runtime/smart_thread_pool.h"

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <optional>
#include <utility>

#include <fmt/core.h>

#include "core/runtime/class_pool.h"
#include "engine/base/log.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_threads.h"
#include "engine/object/register.h"

namespace Druv::Common {

// What the workers share. m_JobSyncRoot guards all of it.
struct SmartThreadPool::Jobs {
  std::mutex m_JobSyncRoot;
  std::condition_variable_any changed;
  std::deque<scenix::SharedRef<JobWorker>> m_JobQueue;
  ClassPool<JobWorker> m_JobWorkerPool{&Reset, &Reset};
  bool m_Abort = false;
  SyncRoot syncRoot;
  scenix::SharedRef<SmartThreadPool> owner;  // while jobs wait for its workers

  static inline thread_local const Jobs* ofThisThread = nullptr;

  struct Turn {
    scenix::SharedRef<SmartThreadPool> owner;
    JobWorker work;
  };

  static void Reset(const scenix::SharedRef<JobWorker>& record) { *record = {}; }

  void Run() {
    ofThisThread = this;
    while (const auto next = WaitForJob()) {
      if (!next->work.job) continue;
      try {
        next->work.job(next->work.parameter);
      } catch (const scenix::ScriptEnded&) {
        continue;
      } catch (const std::exception& error) {
        scenix::Log::Exception(error);
      }
    }
  }

  // Nothing once the pool is to end.
  std::optional<Turn> WaitForJob() {
    std::unique_lock lock(m_JobSyncRoot);
    const std::stop_token stop = Base::WorkerThread::ThisStop();
    changed.wait(lock, stop, [&] { return m_Abort || !m_JobQueue.empty(); });
    if (m_Abort || stop.stop_requested()) return std::nullopt;
    const scenix::SharedRef<JobWorker> record = std::move(m_JobQueue.front());
    m_JobQueue.pop_front();
    Turn next{owner, *record};
    if (m_JobQueue.empty()) owner = nullptr;
    m_JobWorkerPool.Release(record);
    return next;
  }
};

SmartThreadPool::SmartThreadPool(int threadCount) : jobs_(std::make_shared<Jobs>()) {
  constexpr int kMostThreads = 256;
  if (threadCount < 0 || threadCount > kMostThreads) {
    throw scenix::Error(fmt::format("a thread pool can't have {} threads", threadCount));
  }
  for (int i = 0; i < threadCount; ++i) {
    m_Threads.emplace_back([jobs = jobs_](std::stop_token) { jobs->Run(); });
  }
}

SmartThreadPool::~SmartThreadPool() {
  Stop();
}

void SmartThreadPool::QueueUserWorkItem(const WaitCallback& callBack, const scenix::Value& state) {
  JobWorker work{callBack, state};
  scenix::PrepareForWorker(work.job, work.parameter);
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  scenix::SharedRef<JobWorker> record = jobs_->m_JobWorkerPool.Get();
  *record = std::move(work);
  jobs_->m_JobQueue.push_back(std::move(record));
  if (!jobs_->m_Abort && !m_Threads.empty()) jobs_->owner = weak_from_this().lock();
  jobs_->changed.notify_one();
}

void SmartThreadPool::Abort() {
  const auto self = weak_from_this().lock();  // its jobs may be the only ones that hold it
  Stop();
  if (Jobs::ofThisThread == jobs_.get()) return;
  for (Base::WorkerThread& thread : m_Threads) thread.Join();
}

void SmartThreadPool::Stop() noexcept {
  scenix::SharedRef<SmartThreadPool> owner;  // these are let go after the lock
  std::deque<scenix::SharedRef<JobWorker>> dropped;
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  jobs_->m_Abort = true;
  owner.swap(jobs_->owner);
  dropped.swap(jobs_->m_JobQueue);
  jobs_->changed.notify_all();
}

bool SmartThreadPool::IsAborted() const {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  return jobs_->m_Abort;
}

std::vector<scenix::SharedRef<JobWorker>> SmartThreadPool::GetJobQueue() const {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  std::vector<scenix::SharedRef<JobWorker>> jobs;
  for (const auto& record : jobs_->m_JobQueue) jobs.push_back(std::make_shared<JobWorker>(*record));
  return jobs;
}

std::vector<SmartThreadPool::Worker> SmartThreadPool::GetThreads() const {
  std::vector<Worker> workers;
  for (const auto& thread : m_Threads) workers.push_back({thread.IsRunning()});
  return workers;
}

SmartThreadPool::RecordPool SmartThreadPool::GetJobWorkerPool() const {
  std::lock_guard lock(jobs_->m_JobSyncRoot);
  const ClassPool<JobWorker>& pool = jobs_->m_JobWorkerPool;
  return {pool.countAll(), pool.countActive(), pool.countInactive()};
}

scenix::SharedRef<SmartThreadPool::SyncRoot> SmartThreadPool::GetJobSyncRoot() const {
  return {jobs_, &jobs_->syncRoot};
}

static const auto kPoolWorker = scenix::Register<SmartThreadPool::Worker>()
                                    .AnyThread()
                                    .Field<&SmartThreadPool::Worker::IsAlive>();
static const auto kRecordPool = scenix::Register<SmartThreadPool::RecordPool>()
                                    .AnyThread()
                                    .Field<&SmartThreadPool::RecordPool::countAll>()
                                    .Field<&SmartThreadPool::RecordPool::countActive>()
                                    .Field<&SmartThreadPool::RecordPool::countInactive>();
static const auto kSyncRoot = scenix::Register<SmartThreadPool::SyncRoot>().AnyThread();
static const auto kJobWorker =
    scenix::Register<JobWorker>().Field<&JobWorker::job>().Field<&JobWorker::parameter>();

static const auto kSmartThreadPool =
    scenix::Register<SmartThreadPool>()
        .AnyThread()
        .Constructor<int>()
        .Property<&SmartThreadPool::GetThreadCount>("m_ThreadCount")
        .Property<&SmartThreadPool::GetJobQueue>("m_JobQueue")
        .Property<&SmartThreadPool::GetThreads>("m_Threads")
        .Property<&SmartThreadPool::GetJobWorkerPool>("m_JobWorkerPool")
        .Property<&SmartThreadPool::GetJobSyncRoot>("m_JobSyncRoot")
        .Property<&SmartThreadPool::IsAborted>("m_Abort")
        .Method<&SmartThreadPool::QueueUserWorkItem>()
        .Method<&SmartThreadPool::Abort>();

}  // namespace Druv::Common
