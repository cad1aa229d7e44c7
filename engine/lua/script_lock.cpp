#include "engine/lua/script_lock.h"

#include <linux/membarrier.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace scenix {

const bool ScriptLock::kGuestsOrder =
    syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED, 0, 0) == 0;
thread_local ScriptLock* ScriptLock::last_ = nullptr;

int ScriptLock::GetDepth() const noexcept {
  if (owner_ == ThisThread()) return depth_;
  return guest_.load(std::memory_order_relaxed) == ThisThread() ? guestDepth_ : 0;
}

void ScriptLock::WaitForGuest() noexcept {
  do {
    inside_.store(0);
    inside_.notify_all();
    while (const void* guest = guest_.load()) guest_.wait(guest);
    inside_.store(1);
  } while (guest_.load() != nullptr);
}

void ScriptLock::LockAsGuest() noexcept {
  const void* self = ThisThread();
  if (guest_.load(std::memory_order_relaxed) == self) {
    ++guestDepth_;
    return;
  }
  for (const void* other = nullptr; !guest_.compare_exchange_weak(other, self); other = nullptr) {
    if (other != nullptr) guest_.wait(other);
  }
  // From here on the owner has seen this guest, or what the owner announced is seen here.
  if (kGuestsOrder) syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED, 0, 0);
  while (inside_.load() != 0) inside_.wait(1);
  guestDepth_ = 1;
  previous_ = std::exchange(last_, this);
}

void ScriptLock::UnlockAsGuest() noexcept {
  if (--guestDepth_ > 0) return;
  last_ = previous_;
  guest_.store(nullptr);
  guest_.notify_all();
}

ScriptLock::Pause::Pause() {
  while (ScriptLock* lock = last_) {
    given_.emplace_back(lock, std::exchange(lock->Depth(), 1));
    lock->unlock();
  }
}

ScriptLock::Pause::~Pause() {
  for (; !given_.empty(); given_.pop_back()) {
    const auto& [lock, depth] = given_.back();
    lock->lock();
    lock->Depth() = depth;
  }
}

}  // namespace scenix
