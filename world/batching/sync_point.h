#pragma once

#include <vector>

#include "engine/base/delegate.h"
#include "engine/frame/jobs.h"

namespace Entities {

// Jobs that must be complete before scripts go on, and what is to be called once they are. Main
// thread.
class SyncPoint {
 public:
  void AddJob(const scenix::JobHandle& job) { jobs_.push_back(job); }
  void AddCallback(scenix::Delegate<void()> callback);

  void CompleteJobs();
  // Each once, in the order of adding. An error of one is logged. Those that are added meanwhile
  // wait for the next call.
  void RunCallbacks();

 private:
  using Callbacks = std::vector<scenix::Delegate<void()>>;

  std::vector<scenix::JobHandle> jobs_;
  Callbacks callbacks_;
  Callbacks spare_;  // empty; keeps its room from frame to frame
};

}  // namespace Entities
