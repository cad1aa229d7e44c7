#pragma once

#include <memory>

#include "engine/animation/states.h"
#include "engine/scene/component.h"

namespace CasualGame::lib_Pelvar::Helper {

class ISync {
 public:
  virtual ~ISync() = default;
  virtual void SyncFrom() = 0;
  virtual void SyncTo() = 0;
};

// A state of an animation in plain fields, for scripts. Of these only the speed and a mixer's
// parameters are written back. Without a state it does nothing.
class KinoraStateSync : public ISync {
 public:
  explicit KinoraStateSync(scenix::SharedRef<scenix::PlayState> state);

  scenix::SharedRef<scenix::PlayState> kinoraState;
  float Speed = 0, NormalizedTime = 0, Time = 0, Duration = 0;
  bool IsActive = false, IsStopped = false, IsPlaying = false;
  float paraFloat1 = 0, paraFloat2 = 0, paraFloat3 = 0;  // the third is the scripts' own

  void SyncFrom() override;
  void SyncTo() override;
};

class SyncParameterBehv : public scenix::Component {
 public:
  scenix::SharedRef<ISync> sync;
  bool autoUpdate = false;     // SyncFrom in each update
  bool autoLateUpdate = true;  // SyncTo after all of them

  void Update() override;
  void LateUpdate() override;
};

}  // namespace CasualGame::lib_Pelvar::Helper
