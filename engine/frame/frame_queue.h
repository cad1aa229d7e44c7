#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <mutex>

namespace scenix {

// Brings results of other threads to the main thread when they are too many for the dispatcher,
// which runs one in a frame. Whoever owns the queue empties it in a step of the frame.
class FrameQueue {
 public:
  using Action = std::function<void()>;

  void Post(Action action);  // any thread
  void Clear();              // drops what waits

  // Runs what waits, in order: one action at least, then more until `share` has passed. An error
  // that leaves an action is logged.
  void RunSome(std::chrono::milliseconds share);

 private:
  Action Take();  // empty when nothing waits

  std::mutex mutex_;
  std::deque<Action> waiting_;
};

}  // namespace scenix
