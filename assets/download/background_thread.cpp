#include "assets/download/background_thread.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/base/guard.h"

namespace Druv::Base {

namespace {

class Running {
 public:
  using End = std::list<std::function<void()>>::iterator;

  ~Running() {
    {
      std::lock_guard lock(mutex_);
      for (const auto& end : ends_) {
        if (end) end();
      }
    }
    Wait();
  }
  End Add(std::function<void()> end) {
    std::lock_guard lock(mutex_);
    return ends_.insert(ends_.end(), std::move(end));
  }
  void Remove(End end) {
    std::function<void()> dropped;
    std::unique_lock lock(mutex_);
    dropped.swap(*end);
    lock.unlock();
    dropped = nullptr;  // what it held may take a while to end
    lock.lock();
    ends_.erase(end);
    changed_.notify_all();
  }
  void Wait() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return ends_.empty(); });
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::list<std::function<void()>> ends_;  // one for each thread
};

Running& GetRunning() {
  static Running running;
  return running;
}

}  // namespace

void BackgroundThread::Start(std::function<void()> work, std::function<void()> end) {
  Running& running = GetRunning();
  std::thread([&running, work = std::move(work), entry = running.Add(std::move(end))]() mutable {
    scenix::Guard(work);  // a script may stand in for what it calls
    work = nullptr;       // what it held ends before the thread counts as ended
    running.Remove(entry);
  }).detach();
}

void BackgroundThread::WaitForAll() {
  GetRunning().Wait();
}

}  // namespace Druv::Base
