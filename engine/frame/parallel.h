#pragma once

#include "engine/frame/jobs.h"

namespace scenix {

// Calls `work(item)` for the items from 0 to `count`, in any order and at the same time, once
// `after` is complete. Returns when all is done.
template <class Work>
void ForEachInParallel(int count, const Work& work, const JobHandle& after = {}) {
  constexpr int kBatchSize = 2048;  // fewer are done before a worker is awake
  const auto batch = [&work](int begin, int end) {
    for (int item = begin; item < end; ++item) work(item);
  };
  if (count > kBatchSize) return Jobs::ScheduleParallel(count, kBatchSize, batch, after).Complete();
  after.Complete();
  batch(0, count);
}

}  // namespace scenix
