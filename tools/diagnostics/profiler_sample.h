#pragma once

#include <cstdint>

namespace tools {

// What the client can tell of itself at one moment; memory is in bytes. The collected heap is that
// of the game's scripts. What nothing here measures stays 0.
struct ProfilerSample {
  // Walks all objects. The render counters are those of the frame's drawing so far.
  static ProfilerSample Take();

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

 private:
  void CountObjects();
  void CountScenes();
  void CountDraws();
  void MeasureMemory();
};

}  // namespace tools
