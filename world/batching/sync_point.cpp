/*
 * Holds jobs and callbacks until they are asked for, then completes or runs them and forgets them.
 */
#include "world/batching/sync_point.h"

#include <utility>

#include "engine/base/guard.h"

namespace Entities {

void SyncPoint::AddCallback(scenix::Delegate<void()> callback) {
  if (callback) callbacks_.push_back(std::move(callback));
}

void SyncPoint::CompleteJobs() {
  for (const scenix::JobHandle& job : jobs_) job.Complete();
  jobs_.clear();
}

void SyncPoint::RunCallbacks() {
  // Callbacks may add more, and a push into the vector being walked would invalidate the loop, so
  // the list is swapped out first.
  Callbacks due = std::exchange(callbacks_, std::move(spare_));
  for (const auto& callback : due) scenix::Guard(callback);
  due.clear();
  spare_ = std::move(due);
}

}  // namespace Entities
