/*
 * Spreads work over a few threads that share one mutex and one linked list of ready jobs. Schedule
 * puts a job on that list, or hangs it on the jobs it has to wait for. Help takes a batch from the
 * head, runs it with the mutex released, and calls Finish when the job's last batch has returned,
 * which begins the followers. Threads waiting in Complete or CompleteAll call Help as workers do,
 * so waiting moves the work on. In inline mode Schedule runs the job itself and returns an empty
 * handle.
 */
#include "engine/frame/jobs.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/object/register.h"

namespace scenix {

// What a job does: one of the two, or nothing.
struct JobWork {
  std::function<void()> whole = {};
  std::function<void(int, int)> batch = {};

  void Run(int64_t begin, int64_t end) const noexcept {
    Guard([&] { whole ? whole() : batch(static_cast<int>(begin), static_cast<int>(end)); });
  }
};

// All but isComplete is guarded by the pool's mutex; `work` is only called outside of it.
struct Job {
  JobWork work;
  // In 64 bits so that begun plus batchSize can't overflow. Both come from int, so the casts in
  // Run lose nothing.
  int64_t count = 0;
  int64_t batchSize = 1;
  int64_t begun = 0;  // items handed out
  int running = 0;    // batches
  int waitsFor = 0;   // earlier jobs
  std::vector<SharedRef<Job>> followers;
  SharedRef<Job> nextReady;
  std::atomic<bool> isComplete{false};
};

// The private methods expect the caller to hold the mutex, except StopWorkers, which takes it
// itself.
class JobPool {
 public:
  static JobPool& Get() {
    static JobPool pool;
    return pool;
  }
  ~JobPool() { StopWorkers(); }

  JobHandle Schedule(JobWork work, int64_t count, int64_t batchSize,
                     std::span<const JobHandle> after) {
    if (isInline) {
      for (const JobHandle& earlier : after) earlier.Complete();
      for (int64_t begin = 0; begin < count; begin += batchSize) {
        work.Run(begin, std::min(begin + batchSize, count));
      }
      return {};
    }
    const std::lock_guard lock(mutex_);
    SharedRef<Job> job = NewJob();
    if (count > 0) job->work = std::move(work);
    job->count = count;
    job->batchSize = batchSize;
    JobHandle handle;
    handle.job_ = job;
    // While StopWorkers joins, workers_ is empty too. Threads started then would see isStopping_
    // and leave at once, so SetWorkerCount starts them afterwards.
    if (workers_.empty() && !isStopping_) StartWorkers();
    ++scheduled_;
    for (const JobHandle& earlier : after) {
      // isComplete is set under the mutex, so an earlier job can't finish between this test and
      // the push. A handle given twice is listed and counted twice, which Finish takes off again
      // in two steps.
      if (earlier.IsComplete()) continue;
      earlier.job_->followers.push_back(job);
      ++job->waitsFor;
    }
    if (job->waitsFor == 0) Begin(std::move(job));
    return handle;
  }

  void Complete(const Job& job) {
    std::unique_lock lock(mutex_);
    while (!job.isComplete) {
      if (!Help(lock)) changed_.wait(lock);
    }
  }

  void CompleteAll() {
    std::unique_lock lock(mutex_);
    while (scheduled_ > 0) {
      if (!Help(lock)) changed_.wait(lock);
    }
  }

  void SetWorkerCount(int count) {
    StopWorkers();
    workerCount = std::clamp(count, 1, kMostWorkers);
    const std::lock_guard lock(mutex_);
    if (workers_.empty() && scheduled_ > 0) StartWorkers();
  }

  // An unknown processor count is reported as 0, which gives -1 and is raised to 1; 4 give 3, and
  // 16 are cut to 8.
  std::atomic<int> workerCount{
      std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, kMostWorkers)};
  std::atomic<bool> isInline{false};

 private:
  static constexpr int kMostWorkers = 8;

  static constexpr size_t kMostKept = 64;

  // Frames schedule the same few jobs again and again, so one that nobody holds is used again.
  SharedRef<Job> NewJob() {
    for (const SharedRef<Job>& job : kept_) {
      if (job.use_count() > 1 || !job->isComplete) continue;
      // No more needs a reset: in a finished job running and waitsFor are 0, and its work,
      // followers and link have been emptied.
      job->begun = 0;
      job->isComplete = false;
      return job;
    }
    auto job = std::make_shared<Job>();
    if (kept_.size() < kMostKept) kept_.push_back(job);
    return job;
  }

  void Begin(SharedRef<Job> job) {
    if (job->count == 0) {
      Finish(*job);
    } else {
      // The slot that the new job goes into: the link of the last one, or the head when the list
      // is empty. lastReady_ is set before the move empties job.
      SharedRef<Job>& end = firstReady_ ? lastReady_->nextReady : firstReady_;
      lastReady_ = job.get();
      end = std::move(job);
    }
    idle_.notify_one();
    changed_.notify_all();
  }

  void Finish(Job& job) {
    job.isComplete = true;
    --scheduled_;
    for (SharedRef<Job>& next : job.followers) {
      if (--next->waitsFor == 0) Begin(std::move(next));
    }
    job.followers.clear();
    changed_.notify_all();
  }

  // Runs one batch of the first job that is ready. False when there is none.
  bool Help(std::unique_lock<std::mutex>& lock) {
    if (!firstReady_) return false;
    const SharedRef<Job> job = firstReady_;
    const int64_t begin = job->begun;
    // With 100 items in batches of 64 this hands out 0 to 64, then 64 to 100. The job leaves the
    // list with its last batch, while others of it may still run.
    const int64_t end = job->begun = std::min(begin + job->batchSize, job->count);
    if (end == job->count) firstReady_ = std::move(job->nextReady);
    ++job->running;
    const bool isMoreReady = firstReady_ != nullptr;
    lock.unlock();
    // Waking a thread takes longer than many a batch, so each one wakes the next.
    if (isMoreReady) idle_.notify_one();
    job->work.Run(begin, end);
    lock.lock();
    // running alone isn't enough: it can also drop to 0 between batches while items are left.
    if (--job->running == 0 && job->begun == job->count) {
      // Let go before Finish, so that whoever sees the job complete finds its captures released;
      // without the mutex, as a destructor may schedule a job.
      JobWork held = std::exchange(job->work, {});
      lock.unlock();
      held = {};  // may call anything
      lock.lock();
      Finish(*job);
    }
    return true;
  }

  void StartWorkers() {
    for (int i = 0; i < workerCount; ++i) {
      workers_.emplace_back([this] {
        std::unique_lock lock(mutex_);
        while (!isStopping_) {
          if (!Help(lock)) idle_.wait(lock);
        }
      });
    }
  }

  // Jobs that are still queued stay.
  void StopWorkers() {
    std::unique_lock lock(mutex_);
    isStopping_ = true;
    idle_.notify_all();
    // Moved out because the join has to happen without the mutex, which the workers need to leave
    // their loop.
    std::vector<std::thread> workers = std::move(workers_);
    lock.unlock();
    for (std::thread& worker : workers) worker.join();
    lock.lock();
    isStopping_ = false;
  }

  std::mutex mutex_;
  std::condition_variable idle_;     // of workers: something is ready, or they are to stop
  std::condition_variable changed_;  // of those who wait for a job: something is ready or complete
  SharedRef<Job> firstReady_;
  // Read only while firstReady_ is set, so it may point to a job long gone when the list is empty.
  Job* lastReady_ = nullptr;
  std::vector<SharedRef<Job>> kept_;
  std::vector<std::thread> workers_;
  int scheduled_ = 0;  // and not complete yet
  bool isStopping_ = false;
};

bool JobHandle::IsComplete() const noexcept {
  return job_ == nullptr || job_->isComplete;
}

void JobHandle::Complete() const {
  if (!IsComplete()) JobPool::Get().Complete(*job_);
}

JobHandle JobHandle::Combine(std::span<const JobHandle> handles) {
  return JobPool::Get().Schedule({}, 0, 1, handles);
}

JobHandle Jobs::Schedule(std::function<void()> work, const JobHandle& after) {
  return JobPool::Get().Schedule({.whole = std::move(work)}, 1, 1, {&after, 1});
}

JobHandle Jobs::ScheduleParallel(int count, int batchSize, std::function<void(int, int)> work,
                                 const JobHandle& after) {
  return JobPool::Get().Schedule({.batch = std::move(work)}, std::max(count, 0),
                                 std::max(batchSize, 1), {&after, 1});
}

void Jobs::CompleteAll() {
  JobPool::Get().CompleteAll();
}

int Jobs::GetWorkerCount() {
  return JobPool::Get().workerCount;
}
void Jobs::SetWorkerCount(int count) {
  JobPool::Get().SetWorkerCount(count);
}
void Jobs::SetInline(bool isInline) {
  JobPool::Get().isInline = isInline;
}

namespace {
const auto kHandle = Register<JobHandle>()
                         .Property<&JobHandle::IsComplete>("isComplete")
                         .Method<&JobHandle::Complete>();
}

}  // namespace scenix
