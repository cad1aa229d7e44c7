#pragma once

#include <atomic>
#include <vector>

struct lua_State;

namespace scenix {

// The re-entrant lock of one script environment, for std::lock_guard. It is taken many thousand
// times a frame, nearly always by the main thread alone, so it costs one atomic instruction.
// Whoever finds it taken looks again until it is free.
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
    const void* self = ThisThread();
    if (holder_.load(std::memory_order_relaxed) != self) {
      const void* nobody = nullptr;
      if (!holder_.compare_exchange_strong(nobody, self, std::memory_order_acquire)) [[unlikely]]
        Await(self);
    }
    ++depth_;
  }
  void unlock() noexcept {
    if (--depth_ == 0) holder_.store(nullptr, std::memory_order_release);
  }

  // How often this thread has taken it.
  int GetDepth() const noexcept {
    return holder_.load(std::memory_order_relaxed) == ThisThread() ? depth_ : 0;
  }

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
  void Await(const void* self) noexcept;

  std::atomic<const void*> holder_ = nullptr;  // a thread
  int depth_ = 0;                              // how often it has taken the lock
  lua_State** const stack_;
};

}  // namespace scenix
