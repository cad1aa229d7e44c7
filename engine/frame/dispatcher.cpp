#include "engine/frame/dispatcher.h"

#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/routine_scheduler.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

using Queue = std::deque<std::function<void()>>;

// The program's static objects are made on its main thread.
const std::thread::id main_thread = std::this_thread::get_id();

std::mutex mutex;
Queue& TheQueue() {
  static auto* queue = new Queue;  // threads may still post while the process ends
  return *queue;
}

// The object that hostless routines end with.
class RoutineHost final : public Object {};
Ref<RoutineHost> routine_host;

}  // namespace

void Dispatcher::Post(std::function<void()> action) {
  if (!action) return;
  std::lock_guard lock(mutex);
  TheQueue().push_back(std::move(action));
}

// What the routines and actions hold is let go outside the lock: its end may post something.
void Dispatcher::Clear() {
  if (routine_host) RoutineScheduler::StopAll(*routine_host);
  Queue dropped;
  std::lock_guard lock(mutex);
  dropped.swap(TheQueue());
}

RoutineHandle Dispatcher::StartRoutine(Routine routine) {
  if (!routine_host) routine_host = Create<RoutineHost>();
  return RoutineScheduler::Start(Ref<Object>(routine_host), std::move(routine));
}

bool Dispatcher::IsMainThread() noexcept {
  return std::this_thread::get_id() == main_thread;
}

void Dispatcher::RunOne() {
  std::function<void()> action;
  {
    std::lock_guard lock(mutex);
    if (TheQueue().empty()) return;
    action = std::move(TheQueue().front());
    TheQueue().pop_front();
  }
  Guard(action);
}

}  // namespace scenix
