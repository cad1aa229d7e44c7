#include "engine/frame/jobs.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "engine/base/guard.h"

namespace scenix {

// All but isComplete is guarded by the pool's mutex; `work` is only called outside of it.
struct Job {
  std::function<void(int, int)> work;
  int64_t count = 0;
  int64_t batchSize = 1;
  int64_t begun = 0;  // items handed out
  int running = 0;    // batches
  int waitsFor = 0;   // earlier jobs
  std::vector<std::shared_ptr<Job>> followers;
  std::atomic<bool> isComplete{false};
};

class JobPool {
 public:
  static JobPool& Get() {
    static JobPool pool;
    return pool;
  }
  ~JobPool() { StopWorkers(); }

  JobHandle Schedule(std::shared_ptr<Job> job, std::span<const JobHandle> after) {
    if (isInline) {
      for (const JobHandle& earlier : after) earlier.Complete();
      while (job->begun < job->count) Guard(NextBatch(*job));
      return {};
    }
    JobHandle handle;
    handle.job_ = job;
    const std::lock_guard lock(mutex_);
    if (workers_.empty() && !isStopping_) StartWorkers();
    ++scheduled_;
    for (const JobHandle& earlier : after) {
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

  std::atomic<int> workerCount{
      std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, kMostWorkers)};
  std::atomic<bool> isInline{false};

 private:
  static constexpr int kMostWorkers = 8;

  static std::function<void()> NextBatch(Job& job) {
    const int64_t begin = job.begun;
    job.begun = std::min(begin + job.batchSize, job.count);
    return [&job, begin, end = job.begun] {
      job.work(static_cast<int>(begin), static_cast<int>(end));
    };
  }

  void Begin(std::shared_ptr<Job> job) {
    if (job->count == 0)
      Finish(*job);
    else
      ready_.push_back(std::move(job));
    idle_.notify_one();
    changed_.notify_all();
  }

  void Finish(Job& job) {
    job.isComplete = true;
    --scheduled_;
    for (std::shared_ptr<Job>& next : std::exchange(job.followers, {})) {
      if (--next->waitsFor == 0) Begin(std::move(next));
    }
    changed_.notify_all();
  }

  // Runs one batch of the first job that is ready. False when there is none.
  bool Help(std::unique_lock<std::mutex>& lock) {
    if (ready_.empty()) return false;
    const std::shared_ptr<Job> job = ready_.front();
    const auto batch = NextBatch(*job);
    if (job->begun == job->count) ready_.pop_front();
    ++job->running;
    const bool isMoreReady = !ready_.empty();
    lock.unlock();
    // Waking a thread takes longer than many a batch, so each one wakes the next.
    if (isMoreReady) idle_.notify_one();
    Guard(batch);
    lock.lock();
    if (--job->running == 0 && job->begun == job->count) {
      auto held = std::move(job->work);
      lock.unlock();
      held = nullptr;  // may call anything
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
    std::vector<std::thread> workers = std::move(workers_);
    lock.unlock();
    for (std::thread& worker : workers) worker.join();
    lock.lock();
    isStopping_ = false;
  }

  std::mutex mutex_;
  std::condition_variable idle_;     // of workers: something is ready, or they are to stop
  std::condition_variable changed_;  // of those who wait for a job: something is ready or complete
  std::deque<std::shared_ptr<Job>> ready_;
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
  return JobPool::Get().Schedule(std::make_shared<Job>(), handles);
}

JobHandle Jobs::Schedule(std::function<void()> work, const JobHandle& after) {
  return ScheduleParallel(
      1, 1, [work = std::move(work)](int, int) { work(); }, after);
}

JobHandle Jobs::ScheduleParallel(int count, int batchSize, std::function<void(int, int)> work,
                                 const JobHandle& after) {
  auto job = std::make_shared<Job>();
  if (count > 0) job->work = std::move(work);
  job->count = std::max(count, 0);
  job->batchSize = std::max(batchSize, 1);
  return JobPool::Get().Schedule(std::move(job), {&after, 1});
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

}  // namespace scenix
