#pragma once

#include <functional>
#include <stop_token>

namespace Druv::Base {

// Work that waits for a disk or the network, each piece on a thread of its own, so that it holds up
// neither the frame's jobs nor other such work. Any thread may start it. It outlives whoever did:
// let it own what it touches.
//
//   WorkerTasks::Run([=](std::stop_token) { *text = Read(path); }, [=] { Show(*text); });
class WorkerTasks {
 public:
  using Work = std::function<void(std::stop_token stop)>;

  // `then` follows on the main thread, through the dispatcher. An error that leaves `work` is
  // logged, and `then` follows all the same.
  static void Run(Work work, std::function<void()> then = {});

  // Returns when no work is running. Not for the work itself.
  static void Wait();
  // Asks all work to stop first; its `then` doesn't follow. The frame loop's reset does this.
  static void StopAll();
};

}  // namespace Druv::Base
