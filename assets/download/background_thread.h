#pragma once

#include <functional>

namespace Druv::Base {

// Threads that nobody waits for while the client runs: the main thread may hold a script
// environment that a patched method on such a thread needs. What they use is theirs or shared with
// them.
class BackgroundThread {
 public:
  // Runs `work` on a thread of its own. `end` makes it return soon; the end of the process calls it
  // and then waits. Any thread.
  static void Start(std::function<void()> work, std::function<void()> end);
  // Blocks until all have returned by themselves. For tests.
  static void WaitForAll();
};

}  // namespace Druv::Base
