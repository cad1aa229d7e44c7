/*
 * Keeps the running jobs with their handles in the order of their starts, and tells each when its
 * work is through. ExecuteJob adds an entry; Finish, which every way of ending a job goes through,
 * waits for the work and takes the entry out.
 */
#include "world/vegetation/job_handle_manger.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/object/register.h"

namespace Vegetation {

JobHandleManger& JobHandleManger::Instance() {
  static JobHandleManger instance;
  return instance;
}

void JobHandleManger::ExecuteJob(const Lent& job) {
  if (std::ranges::find(running_, job.get(), &Running::job) != running_.end()) return;
  running_.push_back({job.get(), job->CreateJobHandle()});
}

void JobHandleManger::RemoveJob(const Lent& job) {
  Finish(*job);
}

void JobHandleManger::CompleteJob(const Lent& job) {
  // The entry is gone before the job is told, so OnJobCompleted can start the same job again.
  if (Finish(*job)) job->OnJobCompleted();
}

void JobHandleManger::Forget(IJobProxy& job) noexcept {
  Finish(job);
}

bool JobHandleManger::Finish(IJobProxy& job) {
  const auto found = std::ranges::find(running_, &job, &Running::job);
  if (found == running_.end()) return false;
  found->handle.Complete();
  running_.erase(found);
  return true;
}

void JobHandleManger::OnLateUpdate() {
  // Marked once, up front: a job started during this pass waits for the next, so one that restarts
  // itself can't keep the loop going.
  for (Running& entry : running_) entry.isDue = entry.handle.IsComplete();
  // Looked for anew each time: a job that is told may start and remove others.
  while (true) {
    const auto due = std::ranges::find(running_, true, &Running::isDue);
    if (due == running_.end()) return;
    // Cleared before the call, since a replaced CompleteJob may leave the entry in place, and it
    // would be found again without end.
    due->isDue = false;
    scenix::Guard([&, job = due->job] { CompleteJob(*job); });
  }
}

namespace {
const auto kProxy = scenix::Register<JobHandleManger::IJobProxy>();
const auto kManager = scenix::Register<JobHandleManger>().Step<&JobHandleManger::OnLateUpdate>();
}  // namespace

const bool JobHandleManger::kSteps =
    scenix::Extend<JobHandleManger>()
        .Step<scenix::Overload<void(const Lent&)>(&JobHandleManger::ExecuteJob)>()
        .Step<scenix::Overload<void(const Lent&)>(&JobHandleManger::RemoveJob)>()
        .Step<scenix::Overload<void(const Lent&)>(&JobHandleManger::CompleteJob)>();

}  // namespace Vegetation
