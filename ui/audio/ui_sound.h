#pragma once

#include <cstdint>
#include <string>

#include "engine/audio/audio_source.h"
#include "engine/ui/events/pointer_event.h"

namespace Druv::Script {

enum class eMixerType { UI, SFX, CV };

// Sounds when the pointer is released over its object, unless that is a toggle which is on; with
// `autoPlay` also when it is enabled.
class UISound : public scenix::Component, public scenix::UpHandler {
 public:
  static constexpr int32_t kClick = 300001;

  void Play();
  void PlayFxAudio();  // through its own source, out of the folder of UI sounds

  void Awake() override;
  void OnEnable() override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnDestroy() override;

  int32_t soundID = kClick;
  eMixerType MixerType = eMixerType::UI;
  bool createAudioSource = false;  // else MusicController plays it, in place of what it plays
  bool autoPlay = false;
  bool isLoop = false;

 private:
  void ReleaseBundle();

  scenix::Ref<scenix::AudioSource> source;
  std::string loadABName;
};

}  // namespace Druv::Script
