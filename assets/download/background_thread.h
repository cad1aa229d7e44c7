#pragma once

#include <functional>

namespace Druv::Base {

// Threads that nobody waits for while the client runs: the main thread may hold a script
// environment that a patched method on such a thread needs. What they use is theirs or shared with
// them. They are asked to end by other means, and the end of the process waits for them.
class BackgroundThread {
 public:
  static void Start(std::function<void()> work);  // any thread
  // Blocks until all have ended. For tests.
  static void WaitForAll();
};

}  // namespace Druv::Base
