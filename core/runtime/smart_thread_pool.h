#pragma once

#include <memory>
#include <vector>

#include "core/runtime/worker_thread.h"
#include "engine/object/value.h"

namespace Druv::Common {

using WaitCallback = scenix::Delegate<void(const scenix::Value& state)>;

// A job that waits for a worker.
struct JobWorker {
  WaitCallback job;
  scenix::Value parameter;
};

// Threads that run jobs in the order of queueing. A job that fails is logged. A job of a script
// waits for the script's environment, so it doesn't run beside the main thread's scripts; it is
// dropped once that has ended.
//
// Any thread may queue jobs and end the pool, also a job of its own. A pool in a shared_ptr, as
// those of scripts are, is held by its jobs until they are done.
class SmartThreadPool : public std::enable_shared_from_this<SmartThreadPool> {
 public:
  // What scripts see of a worker, of the pool of job records and of the lock: their state just now.
  struct Worker {
    bool IsAlive = false;
  };
  struct RecordPool {
    int countAll = 0;
    int countActive = 0;
    int countInactive = 0;
  };
  struct SyncRoot {};

  explicit SmartThreadPool(int threadCount);  // 0: jobs wait for ever
  ~SmartThreadPool();                         // ends the pool as Abort does
  SmartThreadPool(const SmartThreadPool&) = delete;
  SmartThreadPool& operator=(const SmartThreadPool&) = delete;

  void QueueUserWorkItem(const WaitCallback& callBack, const scenix::Value& state);

  // Drops the waiting jobs and returns once the running ones are done and every worker has ended;
  // inside a job of this pool it returns at once, and so it does in a job that another job is
  // waiting for in Abort. Jobs queued later never run.
  void Abort();

  int GetThreadCount() const { return static_cast<int>(m_Threads.size()); }
  bool IsAborted() const;
  std::vector<scenix::SharedRef<JobWorker>> GetJobQueue() const;  // copies
  std::vector<Worker> GetThreads() const;
  RecordPool GetJobWorkerPool() const;
  scenix::SharedRef<SyncRoot> GetJobSyncRoot() const;  // the same each time; it has no operations

 private:
  struct Jobs;

  void Stop() noexcept;

  scenix::SharedRef<Jobs> jobs_;  // also held by the workers, one of which may outlive the pool
  std::vector<Base::WorkerThread> m_Threads;
};

}  // namespace Druv::Common
