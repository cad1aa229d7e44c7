#pragma once

#include <cstdint>
#include <vector>

#include "minigames/casualgame/root/tulm_behv.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Measures the frame rate once in a second of game time. When the application quits, the mean of
// more than 30 measurements is kept in the preference "tulmgame_Fps".
class FpsMgr : public TulmManager<FpsMgr> {
 public:
  int32_t tarFps = 0;  // asked of the engine, if it is 30 or more
  bool showFps = false;
  // After every sixth measurement, with the mean of the last five.
  scenix::Delegate<void(int32_t)> onLastFps;

  // The last measurement.
  int32_t fps = 0;
  float timeDelta = 0;
  float frameDelta = 0;
  std::vector<int32_t> fpsList;  // the last ten minutes', oldest first

  int32_t averageFpsSinceStart() const;  // -1 up to 30 measurements
  // The mean of the newest; `defaultV` unless there are more than `count`.
  int32_t lastFps(int32_t count, int32_t defaultV = 40) const;
  scenix::Routine UpdateCounter();

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnApplicationQuit() override;

 private:
  void Record();
  void OnGUI() const;

  int32_t setFPsCounter = 0;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
