#pragma once

#include <atomic>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace scenix {

// The re-entrant lock of one script environment, for std::lock_guard.
//
// A script may call a method that waits for other threads while one of those waits to call a
// script. Such a method lets them in for as long as it waits:
//
//   const ScriptLock::Pause pause;
//   worker.join();
class ScriptLock {
 public:
  ScriptLock() = default;
  ScriptLock(const ScriptLock&) = delete;
  ScriptLock& operator=(const ScriptLock&) = delete;

  void lock();
  void unlock() noexcept;  // the lock that this thread took last comes first

  // Gives up all script locks that this thread holds, and takes them back at its end.
  class Pause {
   public:
    Pause();
    ~Pause();
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;

   private:
    std::vector<std::pair<ScriptLock*, int>> given_;  // with the depth of each, last taken first
  };

 private:
  std::mutex mutex_;
  std::atomic<std::thread::id> owner_;
  int depth_ = 0;                   // of the owner
  ScriptLock* previous_ = nullptr;  // the lock that the owner took before this one
};

}  // namespace scenix
