#pragma once

#include <atomic>
#include <coroutine>
#include <deque>
#include <exception>
#include <memory>
#include <mutex>
#include <type_traits>
#include <utility>
#include <variant>

#include "engine/base/delegate.h"
#include "engine/base/error.h"
#include "engine/object/shared_ref.h"

namespace scenix {
class Routine;
}

namespace Launch {

enum class AwaiterStatus : int32_t { Pending = 0, Succeeded = 1, Faulted = 2 };

template <class T = void>
class LaunchTask;

// What the launcher's asynchronous functions give. Such a function may be a coroutine:
//
//   Task<bool> Check() {
//     const auto text = co_await assets->LoadStringAsync("files.json", 7);
//     co_return !text.empty();
//   }
//
// It runs inside the call up to its first wait, and goes on inside the call that completes what it
// waits for. When whoever could complete that lets go of it, the function ends without going on.
// Pass arguments by value.
template <class T = void>
using Task = scenix::SharedRef<LaunchTask<T>>;

// The result of a step that may not be over yet. Taking the result gives the task back to a pool,
// so it is awaited once and not kept. Main thread, but for Create, Recycle and the two SetState
// calls.
template <class T>
class LaunchTask : public std::enable_shared_from_this<LaunchTask<T>> {
  static constexpr bool kIsPlain = std::is_void_v<T>;

 public:
  using Result = std::conditional_t<kIsPlain, std::monostate, T>;
  static constexpr size_t kPoolLimit = 100;  // a pool with more takes no further task

  static Task<T> Create() {
    std::lock_guard lock(ThePool().mutex);
    auto& queue = ThePool().queue;
    if (queue.empty()) return std::make_shared<LaunchTask>();
    Task<T> task = std::move(queue.front());
    queue.pop_front();
    return task;
  }

  Task<T> GetAwaiter() { return this->shared_from_this(); }
  bool IsCompleted() const { return state_ != AwaiterStatus::Pending; }
  // There is one continuation: a later one replaces it.
  void OnCompleted(scenix::Delegate<void()> continuation) { callback_ = std::move(continuation); }

  // Throws the failure of a faulted task, and Error for one that isn't completed.
  T GetResult() {
    if (!IsCompleted()) throw scenix::Error("LaunchTask state error");
    const std::exception_ptr exception = exception_;
    Result value = std::move(value_);
    Recycle();
    if (exception) std::rethrow_exception(exception);
    if constexpr (!kIsPlain) return value;
  }

  void SetResult(Result value = {}) {
    value_ = std::move(value);
    state_ = AwaiterStatus::Succeeded;
    if (invokeBefore_) invokeBefore_(value_);
    CallStateComplete();
  }
  void SetException(std::exception_ptr exception = nullptr) {
    SetStateFaulted(std::move(exception));
    CallStateComplete();
  }
  // Sees the result before the continuation does.
  void SetInvokeBefore(scenix::Delegate<void(const Result&)> invokeBefore) {
    invokeBefore_ = std::move(invokeBefore);
  }

  // For workers: these tell nobody. The main thread looks, and then calls CallStateComplete.
  void SetStateSucceeded() { state_ = AwaiterStatus::Succeeded; }
  void SetStateFaulted(std::exception_ptr exception) {
    exception_ = std::move(exception);
    state_ = AwaiterStatus::Faulted;
  }
  void CallStateComplete() {
    if (!IsCompleted()) return;
    isHandedOver_ = true;
    if (const auto continuation = std::exchange(callback_, nullptr)) continuation();
  }
  // Completed, and no longer watched by whoever waited for its worker.
  bool IsHandedOver() const { return isHandedOver_; }

  void Recycle() {
    state_ = AwaiterStatus::Pending;
    isHandedOver_ = false;
    value_ = {};
    invokeBefore_ = nullptr;
    callback_ = nullptr;
    exception_ = nullptr;
    std::lock_guard lock(ThePool().mutex);
    if (ThePool().queue.size() <= kPoolLimit) ThePool().queue.push_back(GetAwaiter());
  }

 private:
  struct Pool {
    std::mutex mutex;
    std::deque<Task<T>> queue;
  };
  static Pool& ThePool() {
    static Pool& pool = *new Pool;  // workers may still come while the process ends
    return pool;
  }

  std::atomic<AwaiterStatus> state_ = AwaiterStatus::Pending;
  bool isHandedOver_ = false;
  Result value_ = {};
  scenix::Delegate<void(const Result&)> invokeBefore_;
  scenix::Delegate<void()> callback_;
  std::exception_ptr exception_;
};

// For a task that nobody awaits: its failure goes to the engine's log.
void Detach(Task<> task);

// Completes the task, in the first frame that finds that its worker has ended.
scenix::Routine SyncScenixThread(Task<> task);
// Runs `work` and sets the task's state by how it ended. For workers.
void RunForTask(LaunchTask<>& task, const scenix::Delegate<void()>& work) noexcept;

namespace detail {

// While a function waits, its frame belongs to the task that it waits for, and not the other way
// round.
template <class T>
class TaskAwaiter {
 public:
  explicit TaskAwaiter(Task<T> task) : awaited_(task.get()), held_(std::move(task)) {}

  bool await_ready() const { return awaited_->IsHandedOver(); }
  void await_suspend(std::coroutine_handle<> frame) {
    const Task<T> task = std::move(held_);
    task->OnCompleted([waiting = std::make_shared<Waiting>(frame)] { waiting->Resume(); });
  }
  T await_resume() { return awaited_->GetResult(); }

 private:
  struct Waiting {
    explicit Waiting(std::coroutine_handle<> frame) : frame(frame) {}
    ~Waiting() {
      if (frame) frame.destroy();
    }
    void Resume() { std::exchange(frame, nullptr).resume(); }
    std::coroutine_handle<> frame;
  };

  LaunchTask<T>* awaited_;
  Task<T> held_;
};

template <class T>
struct TaskPromiseBase {
  Task<T> get_return_object() { return task; }
  std::suspend_never initial_suspend() const noexcept { return {}; }
  std::suspend_never final_suspend() const noexcept { return {}; }
  void unhandled_exception() { task->SetException(std::current_exception()); }
  template <class U>
  TaskAwaiter<U> await_transform(Task<U>&& awaited) {
    return TaskAwaiter<U>(std::move(awaited));
  }

  const Task<T> task = LaunchTask<T>::Create();
};

template <class T>
struct TaskPromise : TaskPromiseBase<T> {
  TaskPromise() {}
  void return_value(T value) { this->task->SetResult(std::move(value)); }
};

template <>
struct TaskPromise<void> : TaskPromiseBase<void> {
  TaskPromise() {}
  void return_void() { task->SetResult(); }
};

}  // namespace detail

}  // namespace Launch

template <class T, class... A>
struct std::coroutine_traits<Launch::Task<T>, A...> {
  using promise_type = Launch::detail::TaskPromise<T>;
};
