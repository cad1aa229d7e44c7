#pragma once

#include <functional>
#include <memory>
#include <stop_token>

namespace Druv::Base {

// The one kind of thread that the game's code starts. It is told to stop by a token and always
// waited for, at the latest when the main thread ends, which is before static data does. Whoever
// waits lets scripts in meanwhile, as the work may need one; let them hold no mutex that it takes.
//
//   WorkerThread thread_;  // last, so that it ends before what it uses
//   thread_ = WorkerThread([this](std::stop_token stop) { Run(stop); });
class WorkerThread {
 public:
  using Work = std::function<void(std::stop_token stop)>;

  WorkerThread() noexcept = default;  // none
  // Begins at once; not any more once the process is ending. An error that leaves `work` is logged,
  // and what it holds ends on the thread.
  explicit WorkerThread(Work work);
  ~WorkerThread() { End(); }
  WorkerThread(WorkerThread&& other) noexcept = default;
  WorkerThread& operator=(WorkerThread&& other) noexcept;  // ends the one that was here

  explicit operator bool() const noexcept { return state_ != nullptr; }  // also when it has ended

  // For what the work calls: the token of the thread it is asked on. On others it never stops.
  static std::stop_token ThisStop() noexcept;

  bool IsRunning() const noexcept;  // until the work and what it held have ended
  void RequestStop() noexcept;

  // Waits for the end of the work. A thread doesn't wait for itself, nor for one that waits for it,
  // be it through others: there Join returns at once, and the work goes on. Work that may end its
  // own owner has to own what it uses.
  void Join() noexcept;
  void End() noexcept;  // asks it to stop, and joins it

 private:
  struct State;
  static void EndAll() noexcept;
  static const bool kEndsWithMainThread;

  std::shared_ptr<State> state_;
};

}  // namespace Druv::Base
