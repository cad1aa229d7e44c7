/*
 * Keeps the animation states of many models in one growing array and hands out blocks of it by
 * index and count. A key leads to one shared block, and a second map leads from a block's index
 * back to its key for freeing. Freed blocks are chained by size through the states themselves and
 * are reused for requests of the same count. The allocated and free counts together equal the
 * length of the array.
 */
#include "world/animation/gpu_animation_data_array.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace GPUAnimationBaker::Engine {

using scenix::Log;

GpuAnimationDataArray::GpuAnimationDataArray() {
  // 0 is a valid index, so -1 marks an empty chain.
  firstFree_.fill(-1);
}

bool GpuAnimationDataArray::GetElement(int64_t hash, IndexAndCount& indexAndCount) const {
  const auto found = blockByKey_.find(hash);
  // A miss writes an empty block, so the caller's old value never survives.
  indexAndCount = found == blockByKey_.end() ? IndexAndCount() : found->second;
  return found != blockByKey_.end();
}

IndexAndCount GpuAnimationDataArray::GetOrCreateElement(
    int64_t hash, const std::vector<GpuAnimationData>& shareGpuAnimationData) {
  IndexAndCount block;
  // A known key returns its block as it is; the states passed this time are not compared or
  // copied.
  if (GetElement(hash, block)) return block;
  block = AllocateElement(static_cast<int>(shareGpuAnimationData.size()));
  if (StatesOf(block).size() != shareGpuAnimationData.size()) block = {};
  // A refused block is remembered too, so later calls with this key get the empty block without
  // another error.
  blockByKey_.emplace(hash, block);
  if (block.count == 0) return block;
  keyByIndex_.emplace(block.index, hash);
  std::ranges::copy(shareGpuAnimationData, states_.begin() + block.index);
  return block;
}

IndexAndCount GpuAnimationDataArray::AllocateElement(int count) {
  if (count < 1 || count >= Max) {
    Log::Error("[GpuAnimationDataArray] Invalid count: {0}, must be in range (0, {1})", count, Max);
    return {};
  }
  int32_t index = firstFree_[count];
  if (index < 0) {
    index = static_cast<int32_t>(states_.size());
    // Growing may move the array, so pointers into it don't last; blocks are therefore held as
    // indexes.
    states_.resize(states_.size() + count);
  } else {
    // In a free block the first state's nextStateIndex holds the index of the next free block of
    // that size, which now becomes the head.
    firstFree_[count] = states_[index].nextStateIndex;
    freeCount_ -= count;
  }
  allocatedCount_ += count;
  return {index, count};
}

void GpuAnimationDataArray::FreeNode(scenix::InOut<IndexAndCount> renderer) {
  IndexAndCount& block = renderer.value;
  if (block.index < 0 || block.count <= 0) return;
  if (block.count >= Max || StatesOf(block).empty()) {
    return Log::Error("[GpuAnimationDataArray] FreeNode: Invalid count {0}, cannot free",
                      block.count);
  }
  if (const auto key = keyByIndex_.extract(block.index)) {
    // Holders of a block aren't counted: one call frees it for everyone who got it by this key.
    blockByKey_.erase(key.mapped());
  } else {
    Log::Warning(
        "[GpuAnimationDataArray] FreeNode: index {0} not found in indexToHashMap, possible "
        "double-free or corruption",
        block.index);
  }
  allocatedCount_ -= block.count;
  freeCount_ += block.count;
  // Puts the block at the head of its chain. Freeing blocks of 4 at 8 and then at 12 leaves 12 as
  // the head, pointing to 8, so the next request for 4 gets 12.
  states_[block.index].nextStateIndex = std::exchange(firstFree_[block.count], block.index);
  // Empties the caller's copy, so freeing through it again returns at the top.
  block = {};
}

// Assigning a new object also runs the constructor, which sets the chains back to -1. Blocks
// handed out before are no longer valid.
void GpuAnimationDataArray::Dispose() {
  *this = {};
}

namespace {
const auto kArray = scenix::Register<GpuAnimationDataArray>()
                        .Constant<&GpuAnimationDataArray::Max>()
                        .Property<&GpuAnimationDataArray::GetFreeCount>("freeCount")
                        .Property<&GpuAnimationDataArray::GetAllocatedCount>("allocatedCount")
                        .Method<&GpuAnimationDataArray::GetElement>()
                        .Method<&GpuAnimationDataArray::GetOrCreateElement>()
                        .Step<&GpuAnimationDataArray::AllocateElement>()
                        .Step<&GpuAnimationDataArray::FreeNode>()
                        .Step<&GpuAnimationDataArray::Dispose>();
}

}  // namespace GPUAnimationBaker::Engine
