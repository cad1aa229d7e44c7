#pragma once

#include <cstdint>
#include <memory>

#include "engine/scene/component.h"

namespace Utility {

// Counts frames in periods of half a real second. A period's rate is twice its frames, however late
// the frame came that closed it. Main thread.
class FPSUtility {
 public:
  void Start();
  void Update();  // once a frame
  void Clean();   // forgets the closed periods

  uint32_t GetCurrentFps() const { return currentFps; }  // of the last closed period
  // Of the periods since Clean; 0 without one.
  uint32_t GetMinFps() const;
  uint32_t GetMaxFps() const;
  uint32_t GetFpsCount() const;
  uint32_t GetTotalFps() const;

 private:
  static constexpr double fpsMeasurePeriod = 0.5;

  int32_t m_FpsAccumulator = 0;
  double m_FpsNextPeriod = 0;
  uint32_t currentFps = 0;
  uint32_t m_nMinFps = 0;
  uint32_t m_nMaxFps = 0;
  uint32_t m_nFpsCount = 0;
  uint32_t m_nTotalFps = 0;
};

// Drives one of them.
class FPSCounter : public scenix::Component {
 public:
  void Start() override;
  void Update() override;

  uint32_t GetCurrentFps() const;
  uint32_t GetMinFps() const;
  uint32_t GetMaxFps() const;
  uint32_t GetFpsCount() const;
  uint32_t GetTotalFps() const;
  void Clean();

  const scenix::SharedRef<FPSUtility> fpsUtility = std::make_shared<FPSUtility>();
};

}  // namespace Utility
