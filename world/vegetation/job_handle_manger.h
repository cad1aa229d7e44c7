#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "engine/frame/jobs.h"

namespace Vegetation {

// For jobs whose results may come some frames later: starts none twice, and tells each on the main
// thread when it is through. No frame waits, unless it asks to. Main thread.
class JobHandleManger {
 public:
  // Who ends while it is registered calls RemoveJob first.
  class IJobProxy {
   public:
    virtual scenix::JobHandle CreateJobHandle() = 0;  // schedules the work
    virtual void OnJobCompleted() = 0;                // may start the job again

   protected:
    ~IJobProxy() = default;
  };

  // The one of the process, which all users share.
  static JobHandleManger& Instance();

  void ExecuteJob(IJobProxy& job);  // unless it runs
  // These two wait for the work of a job that runs; only the second tells it then.
  void RemoveJob(IJobProxy& job);
  void CompleteJob(IJobProxy& job);

  // Tells the jobs that are through, in the order of their starts. Every user calls it in its
  // LateUpdate. An error of one job's OnJobCompleted is logged.
  void OnLateUpdate();

 private:
  struct Running {
    IJobProxy* job;
    scenix::JobHandle handle;
    bool isDue = false;  // found complete by the pass that is under way
  };

  bool Finish(IJobProxy& job);

  std::vector<Running> running_;
};

}  // namespace Vegetation
