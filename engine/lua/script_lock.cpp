#include "engine/lua/script_lock.h"

#include <mutex>

#include <linux/membarrier.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace scenix {

namespace {
std::mutex all_mutex;
std::vector<ScriptLock*> all;  // in order of making, which is the order in which pauses take them

// Whether the system makes all running threads keep the order of what they did, on demand.
bool OrdersThreads() noexcept {
  static const bool can =
      syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED, 0, 0) == 0;
  return can;
}
}  // namespace

ScriptLock::ScriptLock() : owner_(OrdersThreads() ? ThisThread() : nullptr) {
  std::lock_guard lock(all_mutex);
  all.push_back(this);
}

ScriptLock::~ScriptLock() {
  std::lock_guard lock(all_mutex);
  std::erase(all, this);
}

int ScriptLock::GetDepth() const noexcept {
  if (owner_ == ThisThread()) return inside_.load(std::memory_order_relaxed);
  return guest_.load(std::memory_order_relaxed) == ThisThread() ? guestDepth_ : 0;
}

void ScriptLock::WaitForGuest() noexcept {
  if (inside_.load() > 1) return;  // the guest waits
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
  if (owner_ != nullptr) syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED, 0, 0);
  while (const int depth = inside_.load()) inside_.wait(depth);
  guestDepth_ = 1;
}

void ScriptLock::UnlockAsGuest() noexcept {
  if (--guestDepth_ > 0) return;
  guest_.store(nullptr);
  guest_.notify_all();
}

ScriptLock::Pause::Pause() {
  {
    std::lock_guard lock(all_mutex);
    for (ScriptLock* held : all) {
      if (const int depth = held->GetDepth()) given_.emplace_back(held, depth);
    }
  }
  for (const auto& [lock, depth] : given_) {
    for (int i = 0; i < depth; ++i) lock->unlock();
  }
}

ScriptLock::Pause::~Pause() {
  for (const auto& [lock, depth] : given_) {
    for (int i = 0; i < depth; ++i) lock->lock();
  }
}

}  // namespace scenix
