#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace Druv::Base {

// Up to 32 events that threads wait for together. Each signal wakes one waiter and is then gone;
// signalling twice before anybody waits counts once.
class Signals {
 public:
  explicit Signals(uint32_t signalled = 0) : signalled_(signalled) {}

  void Set(int index = 0);
  int WaitAny();  // the lowest signalled one

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  uint32_t signalled_;  // one bit each
};

}  // namespace Druv::Base
