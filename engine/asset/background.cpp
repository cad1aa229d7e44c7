/*
 * Runs loads on four worker threads and their second halves on the main thread. Run queues a load;
 * a worker calls `read` without the lock and then posts `finish` to a queue that the Input phase
 * of each frame works off for a time set by the priority. The workers start with the first call of
 * Background::Run.
 */
#include "engine/asset/background.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <stop_token>
#include <thread>
#include <utility>
#include <vector>

#include "engine/frame/frame_loop.h"
#include "engine/frame/frame_queue.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

constexpr size_t kWorkers = 4;
LoadingPriority priority = LoadingPriority::Normal;

std::chrono::milliseconds TimePerFrame() {
  switch (priority) {
    case LoadingPriority::Low:
      return std::chrono::milliseconds(2);
    case LoadingPriority::BelowNormal:
      return std::chrono::milliseconds(4);
    case LoadingPriority::Normal:
      return std::chrono::milliseconds(10);
    case LoadingPriority::High:
      return std::chrono::milliseconds(50);
  }
  return {};
}

class Workers {
 public:
  Workers() {
    FrameLoop::AddStep(FrameLoop::Phase::Input, [this] { ready_.RunSome(TimePerFrame()); });
    FrameLoop::AddStep(FrameLoop::Phase::Reset, [this] { Reset(); });
    for (size_t i = 0; i < kWorkers; ++i) {
      threads_.emplace_back([this](const std::stop_token& stop) { Work(stop); });
    }
  }

  void Run(std::function<void()> read, std::function<void()> finish) {
    bool isAnyIdle;  // waking nobody is a system call too
    {
      std::lock_guard lock(mutex_);
      waiting_.push_back({std::move(read), std::move(finish)});
      isAnyIdle = idle_ > 0;
    }
    if (isAnyIdle) wake_.notify_one();
  }

 private:
  struct Load {
    std::function<void()> read;
    std::function<void()> finish;
  };

  void Work(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    while (WaitForLoad(lock, stop)) {
      Load load = std::move(waiting_.front());
      waiting_.pop_front();
      // A reset during the read changes the count, and `finish` is then dropped: a load taken at
      // count 3 isn't posted once the count is 4.
      const int resets = resets_;
      lock.unlock();
      load.read();
      // Frees what the function captured here, outside the lock and before `finish` can run.
      load.read = nullptr;
      lock.lock();
      if (resets == resets_) ready_.Post(std::move(load.finish));
    }
  }

  bool WaitForLoad(std::unique_lock<std::mutex>& lock, const std::stop_token& stop) {
    ++idle_;
    // After a stop this still returns true while loads are waiting, so the workers empty the queue
    // before they end.
    const bool isThere = wake_.wait(lock, stop, [this] { return !waiting_.empty(); });
    --idle_;
    return isThere;
  }

  void Reset() {
    // Clearing and counting under one lock leaves no gap: a worker has either posted before and is
    // cleared, or sees the new count.
    std::lock_guard lock(mutex_);
    waiting_.clear();
    ready_.Clear();
    ++resets_;
  }

  std::mutex mutex_;
  std::condition_variable_any wake_;
  std::deque<Load> waiting_;
  FrameQueue ready_;
  int resets_ = 0;
  int idle_ = 0;
  // Declared last and so destroyed first: the threads are stopped and joined while the members
  // they use still exist.
  std::vector<std::jthread> threads_;
};

const bool kPriorities =
    RegisterEnum<LoadingPriority, LoadingPriority::Low, LoadingPriority::BelowNormal,
                 LoadingPriority::Normal, LoadingPriority::High>();

}  // namespace

void Background::Run(std::function<void()> read, std::function<void()> finish) {
  static Workers workers;
  workers.Run(std::move(read), std::move(finish));
}

LoadingPriority Background::GetPriority() noexcept {
  return priority;
}

void Background::SetPriority(LoadingPriority value) noexcept {
  priority = value;
}

}  // namespace scenix
