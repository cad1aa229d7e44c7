#pragma once

#include <array>
#include <string>

#include "engine/audio/audio_mixer.h"
#include "engine/scene/component.h"

namespace Druv::Script {

enum class ChannelGroup { Master, UI, SFX, BGM };

// Owns the mixer, and the player's volume for each group of sounds, in decibels. Volumes and mute
// flags can be set before there is a sound engine, and outlast it. Main thread.
class SoundEngine : public scenix::Component {
 public:
  using AudioConfigurationChangedHandler = scenix::Delegate<void(bool deviceWasChanged)>;

  // The mixer gets it cut to -80 ... 20. A group that doesn't exist is ignored, and reads as 1 and
  // false.
  static void SetVolume(ChannelGroup group, float volume);
  static float GetVolume(ChannelGroup group);  // as it was given
  static void SetMute(ChannelGroup group, bool mute);
  static bool GetMute(ChannelGroup group);
  // Any level of the mixer, if that has such a group.
  static void SetFloat(const std::string& group, const std::string& name, float value);
  void SyncProperty();

  // Changes of the sound output are followed only with "ENABLE_IN_BLUETOOTHPERMISSION".
  void RegisterAudioConfigurationChangedHandler(const AudioConfigurationChangedHandler& handler);
  void UnRegisterAudioConfigurationChangedHandler(const AudioConfigurationChangedHandler& handler);
  void OnAudioConfigurationChanged(bool deviceWasChanged);

  // Hands the mixer of each new sound engine to those who route sounds of their own.
  static scenix::Event<scenix::Ref<scenix::AudioMixer>>& Created();

  void Awake() override;
  void Start() override;
  void OnDestroy() override;

  static inline scenix::Ref<SoundEngine> Instance;
  static inline float volumeUIDB = 0;  // as SetVolume last applied them
  static inline float volumeSFXDB = 0;
  static inline scenix::EventOf<AudioConfigurationChangedHandler>
      OnAudioConfigurationChangedHandler;

  scenix::Ref<scenix::AudioMixer> mixer;
  bool isEnable_IN_BluetoothPermission = false;

 private:
  static constexpr size_t kGroups = 4;
  static constexpr std::array<const char*, kGroups> volumeProperty = {"VolumeMaster", "VolumeUI",
                                                                      "VolumeSFX", "VolumeBGM"};

  float Apply(size_t group);  // answers the level

  static inline std::array<float, kGroups> volumes{};
  static inline std::array<bool, kGroups> muted{};
};

}  // namespace Druv::Script
