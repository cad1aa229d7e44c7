#include "core/runtime/worker_thread.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/lua/script_lock.h"

namespace Druv::Base {

struct WorkerThread::State {
  std::stop_source stop;
  std::atomic<bool> isRunning = true;
  const State* awaited = nullptr;  // the one that this thread is joining; guarded by All::mutex
  std::mutex joining;              // guards the next
  std::thread thread;

  static inline thread_local State* ofThisThread = nullptr;

  struct All {
    std::mutex mutex;
    std::vector<std::shared_ptr<State>> states;  // those that haven't been joined yet
    bool isEnding = false;                       // what begins is to stop
    bool isOver = false;                         // nothing begins
  };
  static All& GetAll() {
    static All* const all = new All;  // used until the very end
    return *all;
  }

  void Run(Work work) {
    ofThisThread = this;
    scenix::Guard([&] { work(stop.get_token()); });
    work = nullptr;
    isRunning = false;
  }

  // False when that would be waiting for itself.
  bool BeginJoin() {
    std::lock_guard lock(GetAll().mutex);
    if (ofThisThread == nullptr) return true;
    for (const State* next = this; next != nullptr; next = next->awaited) {
      if (next == ofThisThread) return false;
    }
    ofThisThread->awaited = this;
    return true;
  }

  void Join() {
    if (!BeginJoin()) return;
    {
      std::optional<scenix::ScriptLock::Pause> pause;
      if (isRunning) pause.emplace();
      std::lock_guard lock(joining);
      if (thread.joinable()) thread.join();
    }
    std::lock_guard lock(GetAll().mutex);
    if (ofThisThread != nullptr) ofThisThread->awaited = nullptr;
    std::erase_if(GetAll().states, [this](const auto& state) { return state.get() == this; });
  }

  // Those that ended their own owner, so that nobody joined them.
  static void JoinLeft() {
    std::vector<std::shared_ptr<State>> left;
    {
      std::lock_guard lock(GetAll().mutex);
      for (const auto& state : GetAll().states) {
        if (state.use_count() == 1 && !state->isRunning) left.push_back(state);
      }
    }
    for (const auto& state : left) state->Join();
  }
};

WorkerThread::WorkerThread(Work work) {
  State::JoinLeft();
  auto state = std::make_shared<State>();
  State::All& all = State::GetAll();
  std::lock_guard lock(all.mutex);
  if (all.isOver) return;
  if (all.isEnding) state->stop.request_stop();
  all.states.push_back(state);
  try {
    state->thread = std::thread(
        [self = state.get(), work = std::move(work)]() mutable { self->Run(std::move(work)); });
  } catch (...) {
    all.states.pop_back();
    throw;
  }
  state_ = std::move(state);
}

WorkerThread& WorkerThread::operator=(WorkerThread&& other) noexcept {
  WorkerThread ending;
  ending.state_ = std::exchange(state_, std::move(other.state_));
  return *this;
}

std::stop_token WorkerThread::ThisStop() noexcept {
  return State::ofThisThread != nullptr ? State::ofThisThread->stop.get_token() : std::stop_token();
}

bool WorkerThread::IsRunning() const noexcept {
  return state_ != nullptr && state_->isRunning;
}

void WorkerThread::RequestStop() noexcept {
  if (state_ != nullptr) state_->stop.request_stop();
}

void WorkerThread::Join() noexcept {
  if (const auto state = state_) state->Join();
}

void WorkerThread::End() noexcept {
  RequestStop();
  Join();
}

// Work may start further work until it has been joined.
void WorkerThread::EndAll() noexcept {
  State::All& all = State::GetAll();
  for (;;) {
    std::unique_lock lock(all.mutex);
    all.isEnding = true;
    all.isOver = all.states.empty();
    if (all.isOver) return;
    const auto states = all.states;
    lock.unlock();
    for (const auto& state : states) state->stop.request_stop();
    for (const auto& state : states) state->Join();
  }
}

// What belongs to a thread ends before anything static, whichever way the process ends.
const bool WorkerThread::kEndsWithMainThread = [] {
  struct End {
    ~End() { EndAll(); }
  };
  static thread_local const End end;
  return true;
}();

}  // namespace Druv::Base
