/*
 * Keeps each piece of work as a WorkerThread in one list under tasksLock. Run clears out those
 * that have ended and adds the new one, while Wait and StopAll take the whole list and join it,
 * again and again until it is found empty. JoinAll joins outside the lock, as the work may itself
 * call Run.
 */
#include "core/runtime/worker_tasks.h"

#include <list>
#include <mutex>
#include <utility>

#include "core/runtime/worker_thread.h"
#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {

namespace {

std::mutex tasksLock;
std::list<WorkerThread> tasks;

// Work may start further work until it has been joined.
void JoinAll(bool stop) {
  for (;;) {
    std::list<WorkerThread> taken;
    {
      std::lock_guard lock(tasksLock);
      taken.swap(tasks);
    }
    if (taken.empty()) return;
    // All are asked before the first is joined, so that they wind down side by side.
    if (stop) {
      for (WorkerThread& task : taken) task.RequestStop();
    }
    for (WorkerThread& task : taken) task.Join();
  }
}

const bool kStopsAtReset =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, &WorkerTasks::StopAll), true);

}  // namespace

void WorkerTasks::Run(Work work, std::function<void()> then) {
  std::list<WorkerThread> ended;  // joined outside of the lock
  std::lock_guard lock(tasksLock);
  for (auto task = tasks.begin(); task != tasks.end();) {
    // Taken first, since splice moves task into the other list, where its successor is a different
    // one.
    const auto next = std::next(task);
    if (!task->IsRunning()) ended.splice(ended.end(), tasks, task);
    task = next;
  }
  tasks.emplace_back(
      [work = std::move(work), then = std::move(then)](std::stop_token stop) mutable {
        scenix::Guard([&] { work(stop); });
        if (then && !stop.stop_requested()) scenix::Dispatcher::Post(std::move(then));
      });
}

void WorkerTasks::Wait() {
  JoinAll(false);
}

void WorkerTasks::StopAll() {
  JoinAll(true);
}

}  // namespace Druv::Base
