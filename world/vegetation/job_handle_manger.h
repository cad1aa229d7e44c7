#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "engine/frame/jobs.h"
#include "engine/object/shared_ref.h"

namespace Vegetation {

// For jobs whose results may come some frames later: starts none twice, and tells each on the main
// thread when it is through. No frame waits, unless it asks to. Main thread.
class JobHandleManger {
 public:
  // Its destructor calls Forget: a job must not outlast what it works on.
  class IJobProxy {
   public:
    virtual scenix::JobHandle CreateJobHandle() = 0;  // schedules the work
    virtual void OnJobCompleted() = 0;                // may start the job again

   protected:
    ~IJobProxy() = default;
  };

  // The one of the process, which all users share.
  static JobHandleManger& Instance();

  void ExecuteJob(IJobProxy& job) { ExecuteJob(Lend(job)); }  // unless it runs
  // These two wait for the work of a job that runs; only the second tells it then.
  void RemoveJob(IJobProxy& job) { RemoveJob(Lend(job)); }
  void CompleteJob(IJobProxy& job) { CompleteJob(Lend(job)); }
  void Forget(IJobProxy& job) noexcept;  // as RemoveJob, which scripts may have replaced

  // Tells the jobs that are through, in the order of their starts. Every user calls it in its
  // LateUpdate. An error of one job's OnJobCompleted is logged.
  void OnLateUpdate();

 private:
  static const bool kSteps;

  // As replacements get it: nobody owns a job here.
  using Lent = scenix::SharedRef<IJobProxy>;
  static Lent Lend(IJobProxy& job) noexcept { return {scenix::SharedRef<void>(), &job}; }
  void ExecuteJob(const Lent& job);
  void RemoveJob(const Lent& job);
  void CompleteJob(const Lent& job);

  struct Running {
    IJobProxy* job;
    scenix::JobHandle handle;
    bool isDue = false;  // found complete by the pass that is under way
  };

  bool Finish(IJobProxy& job);

  std::vector<Running> running_;
};

}  // namespace Vegetation
