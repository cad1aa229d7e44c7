/*
 * Passes mini-games' calls for vibration on to the engine's Haptics and makes them known to
 * scripts.
 */
#include "minigames/base/audio/vibration.h"

#include "engine/device/haptics.h"

namespace zerk::MiniGameBase {

using scenix::Haptics;

void MiniVibration::PlayEmphasis(float amplitude, float frequency) {
  Haptics::PlayEmphasis(amplitude, frequency);
}

// The duration comes first here but last in Haptics. All three are floats, so the compiler would
// not notice a mix-up.
void MiniVibration::PlayConstant(float duration, float amplitude, float frequency) {
  Haptics::PlayConstant(amplitude, frequency, duration);
}

void MiniVibration::PlayPreset(PresetType presetType) {
  // The numbers go through unchanged, from Selection as 0 to SoftImpact as 8, with None as -1.
  Haptics::PlayPreset(static_cast<int>(presetType));
}

namespace {

// The constant exists so that the presets are registered while the program's statics are set up.
const bool kPresets = MiniVibration::RegisterPresets<MiniVibration::PresetType>();
const auto kVibration = scenix::Register<MiniVibration>()
                            .Method<&MiniVibration::PlayEmphasis>()
                            .Method<&MiniVibration::PlayConstant>()
                            .Method<&MiniVibration::PlayPreset>();

}  // namespace

}  // namespace zerk::MiniGameBase
