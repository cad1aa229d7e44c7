#include "engine/lua/script_lock.h"

#include <chrono>
#include <mutex>
#include <thread>
#include <utility>

namespace scenix {

namespace {
std::mutex all_mutex;

// In order of making, which is the order in which pauses take them. Never destroyed: a worker may
// drop the last of an environment while the process ends.
std::vector<ScriptLock*>& AllLocks() {
  static auto* locks = new std::vector<ScriptLock*>;
  return *locks;
}
}  // namespace

ScriptLock::ScriptLock(lua_State** stack) : stack_(stack) {
  std::lock_guard lock(all_mutex);
  AllLocks().push_back(this);
}

ScriptLock::~ScriptLock() {
  std::lock_guard lock(all_mutex);
  std::erase(AllLocks(), this);
}

void ScriptLock::Await(const void* self) noexcept {
  constexpr std::chrono::microseconds kPause(20);
  const void* nobody = nullptr;
  while (!holder_.compare_exchange_strong(nobody, self, std::memory_order_acquire)) {
    nobody = nullptr;
    std::this_thread::sleep_for(kPause);
  }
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
