#include "engine/lua/script_lock.h"

namespace scenix {

namespace {
thread_local ScriptLock* last = nullptr;  // the lock that this thread took last
}

void ScriptLock::lock() {
  const std::thread::id self = std::this_thread::get_id();
  if (owner_.load(std::memory_order_relaxed) != self) {
    mutex_.lock();
    owner_.store(self, std::memory_order_relaxed);
    previous_ = std::exchange(last, this);
  }
  ++depth_;
}

void ScriptLock::unlock() noexcept {
  if (--depth_ > 0) return;
  last = previous_;
  owner_.store({}, std::memory_order_relaxed);
  mutex_.unlock();
}

ScriptLock::Pause::Pause() {
  while (last != nullptr) {
    ScriptLock* lock = last;
    given_.emplace_back(lock, std::exchange(lock->depth_, 1));
    lock->unlock();
  }
}

ScriptLock::Pause::~Pause() {
  for (; !given_.empty(); given_.pop_back()) {
    const auto& [lock, depth] = given_.back();
    lock->lock();
    lock->depth_ = depth;
  }
}

}  // namespace scenix
