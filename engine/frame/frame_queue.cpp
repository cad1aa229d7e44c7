#include "engine/frame/frame_queue.h"

#include <utility>

#include "engine/base/guard.h"

namespace scenix {

void FrameQueue::Post(Action action) {
  std::lock_guard lock(mutex_);
  waiting_.push_back(std::move(action));
}

// What the actions hold is let go outside the lock: its end may post something.
void FrameQueue::Clear() {
  std::deque<Action> dropped;
  std::lock_guard lock(mutex_);
  dropped.swap(waiting_);
}

FrameQueue::Action FrameQueue::Take() {
  std::lock_guard lock(mutex_);
  if (waiting_.empty()) return nullptr;
  Action action = std::move(waiting_.front());
  waiting_.pop_front();
  return action;
}

void FrameQueue::RunSome(std::chrono::milliseconds share) {
  const auto end = std::chrono::steady_clock::now() + share;
  do {
    const Action action = Take();
    if (!action) return;
    Guard(action);
  } while (std::chrono::steady_clock::now() < end);
}

}  // namespace scenix
