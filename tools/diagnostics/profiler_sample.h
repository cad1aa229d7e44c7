#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/scene/transform.h"

namespace tools {

// What the client can tell of itself at one moment; memory is in bytes. The collected heap is that
// of the game's scripts. What nothing here measures stays 0.
struct ProfilerSample {
  int64_t m_totalUsedMemoryRecorder = 0;
  int64_t m_totalReservedMemoryRecorder = 0;
  int64_t m_gcUsedMemoryRecorder = 0;
  int64_t m_gcReservedMemoryRecorder = 0;
  int64_t m_gfxUsedMemoryRecorder = 0;
  int64_t m_gfxReservedMemoryRecorder = 0;
  int64_t m_systemUsedMemoryRecorder = 0;
  int64_t m_textureCountRecorder = 0;
  int64_t m_textureMemoryRecorder = 0;
  int64_t m_meshCountRecorder = 0;
  int64_t m_meshMemoryRecorder = 0;
  int64_t m_materialCountRecorder = 0;
  int64_t m_materialMemoryRecorder = 0;
  int64_t m_animationClipCountRecorder = 0;
  int64_t m_animationClipMemoryRecorder = 0;
  int64_t m_assetCountRecorder = 0;
  int64_t m_gameObjectsInScenesRecorder = 0;
  int64_t m_totalObjectsInScenesRecorder = 0;
  int64_t m_totalScenixObjectCountRecorder = 0;
  int64_t m_gcAllocationInFrameCountRecorder = 0;
  int64_t m_gcAllocatedInFrameRecorder = 0;
  int64_t m_setPassCallsRecorder = 0;
  int64_t m_drawCallsRecorder = 0;
  int64_t m_verticesRecorder = 0;
  int64_t nativeReserved = 0;
  int64_t nativeAllocated = 0;
  int64_t tempAllocator = 0;
};

// Keeps a sample up from frame to frame. Counting all objects would add to the frame time that it
// is there to show, so each step counts a few of them, and the sample has the last complete count.
class ProfilerSampler {
 public:
  // Counts all of them now.
  const ProfilerSample& Restart();
  // The render counters are those of the frame's drawing so far.
  void Step();
  const ProfilerSample& GetSample() const noexcept { return sample_; }

 private:
  void BeginCount();
  void Count(size_t most);
  void CountObject(const scenix::Object& object);
  void CountInScene(const scenix::Transform& place);
  void MeasureMemory();
  void CountDraws();

  ProfilerSample sample_;
  ProfilerSample counted_;  // so far
  std::vector<scenix::Ref<scenix::Object>> objectsLeft_;
  std::vector<scenix::Ref<scenix::Transform>> treesLeft_;
};

}  // namespace tools
