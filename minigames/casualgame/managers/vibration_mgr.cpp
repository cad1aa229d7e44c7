/*
 * Passes vibrations on to MiniVibration if the switch and the frame rate allow it. The three Play
 * methods ask MayPlay first, which keeps the FpsMgr it found in _fpsMgr for later calls.
 */
#include "minigames/casualgame/managers/vibration_mgr.h"

#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar {

using TulmG::TulmGame;
using zerk::MiniGameBase::MiniVibration;

bool VibrationMgr::MayPlay(bool looksAgain) {
  if (!isOn) return false;
  // Presets look the manager up afresh each time; the other two calls keep the one found earlier
  // and look only while there is none.
  if (TulmGame::Instance && (looksAgain || !_fpsMgr)) _fpsMgr = TulmGame::GetMgr<TulmG::FpsMgr>();
  // Without an FpsMgr there is no limit. The bound is inclusive: with a minFps of 35, 35 plays and
  // 34 doesn't.
  return !_fpsMgr || static_cast<float>(_fpsMgr->fps) >= minFps;
}

void VibrationMgr::PlayEmphasis(float strengh, float frequency) {
  if (MayPlay(false)) MiniVibration::PlayEmphasis(strengh, frequency);
}

void VibrationMgr::PlayConstant(float strengh, float frequency, float duration) {
  // MiniVibration takes the duration first, unlike this method.
  if (MayPlay(false)) MiniVibration::PlayConstant(duration, strengh, frequency);
}

void VibrationMgr::PlayPreset(HapticType presetType) {
  if (MayPlay(true)) MiniVibration::PlayPreset(presetType);
}

namespace {

struct Presets {};
const bool kPresets = MiniVibration::RegisterPresets<Presets>("CasualGame.lib_Pelvar.HapticType");

const auto kVibrationMgr = scenix::Register<VibrationMgr, TulmG::TulmBehvSingleton>()
                               .Property<&VibrationMgr::_Instance>()
                               .Field<&VibrationMgr::log>()
                               .Field<&VibrationMgr::minFps>()
                               .Field<&VibrationMgr::isOn>()
                               .Method<&VibrationMgr::PlayEmphasis>()
                               .Method<&VibrationMgr::PlayConstant>()
                               .Method<&VibrationMgr::PlayPreset>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
