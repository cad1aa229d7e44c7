#pragma once

#include "minigames/base/audio/vibration.h"
#include "minigames/casualgame/managers/fps_mgr.h"

namespace CasualGame::lib_Pelvar {

// Vibrates, unless that is switched off or the scene's FpsMgr finds the game too slow for it.
class VibrationMgr : public TulmG::TulmManager<VibrationMgr> {
 public:
  using HapticType = zerk::MiniGameBase::MiniVibration::PresetType;

  bool log = true;
  float minFps = 35;
  bool isOn = true;

  void PlayEmphasis(float strengh, float frequency);
  void PlayConstant(float strengh, float frequency, float duration);
  void PlayPreset(HapticType presetType);

 private:
  bool MayPlay(bool looksAgain);

  scenix::Ref<TulmG::FpsMgr> _fpsMgr;
};

}  // namespace CasualGame::lib_Pelvar
