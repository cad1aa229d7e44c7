#include "assets/download/background_thread.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

namespace Druv::Base {

namespace {

struct Running {
  std::mutex mutex;
  std::condition_variable ended;
  int count = 0;

  ~Running() { Wait(); }
  void Wait() {
    std::unique_lock lock(mutex);
    ended.wait(lock, [&] { return count == 0; });
  }
};

Running& GetRunning() {
  static Running running;
  return running;
}

}  // namespace

void BackgroundThread::Start(std::function<void()> work) {
  Running& running = GetRunning();
  {
    std::lock_guard lock(running.mutex);
    ++running.count;
  }
  std::thread([&running, work = std::move(work)]() mutable {
    work();
    work = nullptr;  // what the work held ends before the thread counts as ended
    std::lock_guard lock(running.mutex);
    --running.count;
    running.ended.notify_all();
  }).detach();
}

void BackgroundThread::WaitForAll() {
  GetRunning().Wait();
}

}  // namespace Druv::Base
