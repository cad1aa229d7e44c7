#include "world/vegetation/job_handle_manger.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/object/register.h"

namespace Vegetation {

JobHandleManger& JobHandleManger::Instance() {
  static JobHandleManger instance;
  return instance;
}

void JobHandleManger::ExecuteJob(IJobProxy& job) {
  if (std::ranges::find(running_, &job, &Running::job) != running_.end()) return;
  running_.push_back({&job, job.CreateJobHandle()});
}

void JobHandleManger::RemoveJob(IJobProxy& job) {
  Finish(job);
}

void JobHandleManger::CompleteJob(IJobProxy& job) {
  if (Finish(job)) job.OnJobCompleted();
}

bool JobHandleManger::Finish(IJobProxy& job) {
  const auto found = std::ranges::find(running_, &job, &Running::job);
  if (found == running_.end()) return false;
  found->handle.Complete();
  running_.erase(found);
  return true;
}

void JobHandleManger::OnLateUpdate() {
  for (Running& entry : running_) entry.isDue = entry.handle.IsComplete();
  // Looked for anew each time: a job that is told may start and remove others.
  while (true) {
    const auto due = std::ranges::find(running_, true, &Running::isDue);
    if (due == running_.end()) return;
    scenix::Guard([&, job = due->job] { CompleteJob(*job); });
  }
}

namespace {
const auto kManager = scenix::Register<JobHandleManger>().Step<&JobHandleManger::OnLateUpdate>();
}

}  // namespace Vegetation
