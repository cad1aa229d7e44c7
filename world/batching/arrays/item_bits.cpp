/*
 * Splits a job's items into batches of whole words, and afterwards copies the items that were set
 * to a script's queue.
 */
#include "world/batching/arrays/item_bits.h"

#include "engine/frame/jobs.h"

namespace Entities {

namespace {
int DivideUp(int value, int divisor) {
  return (value + divisor - 1) / divisor;
}
}  // namespace

int ItemBits::BatchSize(int count) {
  // For 1000 items and 4 workers: 16 words, 4 for each worker, so batches of 256.
  return DivideUp(DivideUp(count, kWordSize), scenix::Jobs::GetWorkerCount()) * kWordSize;
}

void ItemBits::Resize(int count) {
  words_.resize(static_cast<size_t>(DivideUp(count, kWordSize)));
}

void ItemBits::Gather(const scenix::PinnedSlots& queue) const noexcept {
  int slot = 1;
  queue.Write(1, ForEach(queue.Capacity() - 1, [&](int item) { queue.Write(++slot, item); }));
}

}  // namespace Entities
