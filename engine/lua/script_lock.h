#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

struct lua_State;

namespace scenix {

// The re-entrant lock of one script environment, for std::lock_guard. It costs its owner, the
// thread that made it, next to nothing. Every other thread can take it too; that is slower, and the
// owner then waits like anybody else.
//
// A script may call a method that waits for other threads while one of those waits to call a
// script. Such a method lets them in for as long as it waits:
//
//   const ScriptLock::Pause pause;
//   worker.join();
class ScriptLock {
 public:
  // `stack` is where the holder has the Lua stack that it works on. A pause leaves null there, and
  // puts the thread's own back at its end.
  explicit ScriptLock(lua_State** stack = nullptr);
  ~ScriptLock();
  ScriptLock(const ScriptLock&) = delete;
  ScriptLock& operator=(const ScriptLock&) = delete;

  void lock() noexcept {
    if (owner_ != ThisThread()) [[unlikely]]
      return LockAsGuest();
    Announce(1);
    if (guest_.load(std::memory_order_acquire) != nullptr) [[unlikely]]
      WaitForGuest();
  }
  void unlock() noexcept {
    if (owner_ != ThisThread()) [[unlikely]]
      return UnlockAsGuest();
    Announce(-1);
    if (guest_.load(std::memory_order_relaxed) != nullptr) [[unlikely]]
      inside_.notify_all();
  }

  // How often this thread has taken it.
  int GetDepth() const noexcept;

  static const void* ThisThread() noexcept { return __builtin_thread_pointer(); }

  // Gives up all script locks that this thread holds, and takes them back at its end.
  class Pause {
   public:
    Pause();
    ~Pause();
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;

   private:
    struct Given {
      ScriptLock* lock;
      int depth;
      lua_State* stack;
    };
    std::vector<Given> given_;
  };

 private:
  // The owner comes in deeper or goes out. Guests are told before the owner looks for one: the
  // compiler keeps the order of the two; that the processor does too is the guests' business, who
  // come rarely.
  void Announce(int change) noexcept {
    inside_.store(inside_.load(std::memory_order_relaxed) + change, std::memory_order_release);
    std::atomic_signal_fence(std::memory_order_seq_cst);
  }
  void WaitForGuest() noexcept;
  void LockAsGuest() noexcept;
  void UnlockAsGuest() noexcept;

  const void* const owner_;                  // null when the system can't order guests
  std::atomic<int> inside_{0};               // how deep the owner is
  std::atomic<const void*> guest_{nullptr};  // the thread that has the lock or waits for the owner
  int guestDepth_ = 0;
  lua_State** const stack_;
};

}  // namespace scenix
