#include "engine/lua/script_lock.h"

#include <mutex>
#include <utility>

#include <linux/membarrier.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace scenix {

namespace {
std::mutex all_mutex;

// In order of making, which is the order in which pauses take them. Never destroyed: a worker may
// drop the last of an environment while the process ends.
std::vector<ScriptLock*>& AllLocks() {
  static auto* locks = new std::vector<ScriptLock*>;
  return *locks;
}

// Whether the system makes all running threads keep the order of what they did, on demand.
bool OrdersThreads() noexcept {
  static const bool can =
      syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED, 0, 0) == 0;
  return can;
}
}  // namespace

ScriptLock::ScriptLock(lua_State** stack)
    : owner_(OrdersThreads() ? ThisThread() : nullptr), stack_(stack) {
  std::lock_guard lock(all_mutex);
  AllLocks().push_back(this);
}

ScriptLock::~ScriptLock() {
  std::lock_guard lock(all_mutex);
  std::erase(AllLocks(), this);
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
    for (ScriptLock* held : AllLocks()) {
      if (const int depth = held->GetDepth()) given_.push_back({held, depth, nullptr});
    }
  }
  for (auto& [lock, depth, stack] : given_) {
    if (lock->stack_ != nullptr) stack = std::exchange(*lock->stack_, nullptr);
    for (int i = 0; i < depth; ++i) lock->unlock();
  }
}

ScriptLock::Pause::~Pause() {
  for (const auto& [lock, depth, stack] : given_) {
    for (int i = 0; i < depth; ++i) lock->lock();
    if (lock->stack_ != nullptr) *lock->stack_ = stack;
  }
}

}  // namespace scenix
