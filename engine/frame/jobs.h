#pragma once

#include <functional>
#include <memory>
#include <span>

#include "engine/object/shared_ref.h"

namespace scenix {

// A scheduled job, or several combined. A default handle counts as complete. Any thread.
class JobHandle {
 public:
  bool IsComplete() const noexcept;
  // Waits for the end of the job, and works on what is ready meanwhile. What the job held has been
  // let go when it returns.
  void Complete() const;

  // Complete once all of them are.
  static JobHandle Combine(std::span<const JobHandle> handles);

 private:
  friend class JobPool;
  SharedRef<struct Job> job_;
};

// Work on all processors, for plain memory: engine objects and scripts belong to the main thread. A
// job begins when the one it is scheduled after is complete. An error that leaves one is logged,
// and ends the batch that it came from. Any thread may schedule.
class Jobs {
 public:
  static JobHandle Schedule(std::function<void()> work, const JobHandle& after = {});

  // Calls `work(begin, end)` for the items from 0 to `count`, in any order and at the same time.
  // Every call is one batch: it begins at a multiple of `batchSize` and is never split.
  static JobHandle ScheduleParallel(int count, int batchSize,
                                    std::function<void(int begin, int end)> work,
                                    const JobHandle& after = {});

  // Waits for every job that is scheduled.
  static void CompleteAll();

  // Threads beside the caller's, 1 to 8; at start one for each processor but one. Changed from the
  // main thread, and cut to that range.
  static int GetWorkerCount();
  static void SetWorkerCount(int count);

  // Runs every job inside the call that schedules it.
  static void SetInline(bool isInline);
};

}  // namespace scenix
