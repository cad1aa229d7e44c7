// What casual games may ask their host for. This host grants none of it: their sound and vibration
// go through the base library.
#include "engine/object/register.h"
#include "minigames/base/audio/vibration.h"

namespace CasualGame::Middleware {

using zerk::MiniGameBase::MiniVibration;

struct MusicUtils {
  static void StopBGMAudio();
};

struct VibrateUtils {
  struct PresetType {};

  static void PlayVibrate(float duration, float amplitude, float frequency);
  static void PlayPresetVibrate(MiniVibration::PresetType presetType);
};

// Not in the class, so that a script can put something in their place.
void MusicUtils::StopBGMAudio() {}
void VibrateUtils::PlayVibrate(float, float, float) {}
void VibrateUtils::PlayPresetVibrate(MiniVibration::PresetType) {}

namespace {

const auto kMusic = scenix::Register<MusicUtils>().Method<&MusicUtils::StopBGMAudio>();
const auto kVibrate = scenix::Register<VibrateUtils>()
                          .Method<&VibrateUtils::PlayVibrate>()
                          .Method<&VibrateUtils::PlayPresetVibrate>();
const bool kPresets = MiniVibration::RegisterPresets<VibrateUtils::PresetType>();

}  // namespace

}  // namespace CasualGame::Middleware
