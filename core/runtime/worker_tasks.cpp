#include "core/runtime/worker_tasks.h"

#include <atomic>
#include <list>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {

namespace {

struct Task {
  std::atomic<bool> isOver = false;
  std::jthread thread;  // last, so that it is joined first
};

std::mutex tasksLock;
std::list<Task> tasks;

// Work may start further work until it has been joined.
void JoinAll(bool stop) {
  for (;;) {
    std::list<Task> taken;
    {
      std::lock_guard lock(tasksLock);
      taken.swap(tasks);
    }
    if (taken.empty()) return;
    if (stop) {
      for (Task& task : taken) task.thread.request_stop();
    }
    for (Task& task : taken) task.thread.join();
  }
}

const bool kStopsAtReset =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &WorkerTasks::StopAll), true);

}  // namespace

void WorkerTasks::Run(Work work, std::function<void()> then) {
  std::lock_guard lock(tasksLock);
  tasks.remove_if([](const Task& task) { return task.isOver.load(); });
  Task& task = tasks.emplace_back();
  auto run = [&task, work = std::move(work), then = std::move(then)](std::stop_token stop) mutable {
    scenix::Guard([&] { work(stop); });
    if (then && !stop.stop_requested()) scenix::Dispatcher::Post(std::move(then));
    // What they hold ends here, where nobody waits for it under the lock.
    work = nullptr;
    then = nullptr;
    task.isOver = true;
  };
  try {
    task.thread = std::jthread(std::move(run));
  } catch (...) {
    tasks.pop_back();
    throw;
  }
}

void WorkerTasks::Wait() {
  JoinAll(false);
}

void WorkerTasks::StopAll() {
  JoinAll(true);
}

}  // namespace Druv::Base
