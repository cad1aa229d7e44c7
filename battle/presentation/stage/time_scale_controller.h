#pragma once

#include "core/runtime/singleton.h"

namespace Druv::Script {

// Decides between the two who set the time scale. The game's holds, unless a clip of a timeline
// multiplies it; what the game sets meanwhile takes effect when that clip ends. Main thread.
class TSControllerManeger : public Base::Singleton<TSControllerManeger> {
 public:
  void SetTimeScaleByGame(float timeScale);
  float GetTimeScale() const;        // the one in effect
  float GetOriginTimeScale() const;  // the game's
  void ResetTimeScale();             // everything back to 1

  // Takes over, also from another clip. `endTime` is in the clip's own time.
  void SetTimeScaleByTimelineTrack(float offsetTimeScale, double endTime);
  // Whether the scale in effect is exactly `originTrackTimeScale`. Traces both as an error.
  bool TimeScaleIsEquals() const;
  void ResetSaveTimeScale();  // back to the game's
  // The same, if the clip with this time and factor is still the one in force.
  void ResetTimeScaleTrack(double endTime, float offset);

  float originTimeScale = 1;
  bool hasSaveOnce = false;  // a clip is in force
  double playableEndTime = 0;
  float originTrackTimeScale = 1;  // the game's when that clip began; 1 without one
};

}  // namespace Druv::Script
