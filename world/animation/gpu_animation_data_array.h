#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/object/method_shape.h"
#include "world/animation/records.h"

namespace GPUAnimationBaker::Engine {

// The state tables of many models back to back, each once under its key. A block that was given
// back serves the next table of the same length. Changed on the main thread, while no job reads it.
class GpuAnimationDataArray {
 public:
  static constexpr int Max = 64;  // a table has fewer states

  GpuAnimationDataArray();

  bool GetElement(int64_t hash, IndexAndCount& indexAndCount) const;
  // Stores the table at the first use of its key. One without states or with too many is logged,
  // once for its key, and has no block.
  IndexAndCount GetOrCreateElement(int64_t hash,
                                   const std::vector<GpuAnimationData>& shareGpuAnimationData);
  IndexAndCount AllocateElement(int count);
  void FreeNode(scenix::InOut<IndexAndCount> renderer);
  void Dispose();

  // Empty for a block that doesn't lie inside the store.
  std::span<const GpuAnimationData> StatesOf(IndexAndCount block) const noexcept {
    if (block.index < 0 || block.count < 0 ||
        int64_t{block.index} + block.count > std::ssize(states_)) {
      return {};
    }
    return {states_.data() + block.index, static_cast<size_t>(block.count)};
  }

  int GetFreeCount() const noexcept { return freeCount_; }
  int GetAllocatedCount() const noexcept { return allocatedCount_; }

 private:
  std::vector<GpuAnimationData> states_;
  // By length. The first state of a free block names the next one in its nextStateIndex.
  std::array<int32_t, Max> firstFree_;
  int freeCount_ = 0;
  int allocatedCount_ = 0;
  std::unordered_map<int64_t, IndexAndCount> blockByKey_;
  std::unordered_map<int32_t, int64_t> keyByIndex_;
};

}  // namespace GPUAnimationBaker::Engine
