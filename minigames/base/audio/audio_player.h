#pragma once

#include "engine/audio/audio_source.h"
#include "minigames/base/components/asset_choice.h"

namespace zerk::MiniGameBase {

// Plays the clips that are listed on it. A failed look-up plays nothing, and switches to no clip.
class AudioPlayer : public scenix::Component {
 public:
  scenix::Ref<scenix::AudioSource>
      audoiSource;  // by default that of its object, or a new one there
  std::vector<scenix::Ref<scenix::AudioClip>> clipList;

  void Check();
  scenix::Ref<scenix::AudioClip> GetClipByIndex(int32_t index);
  scenix::Ref<scenix::AudioClip> GetClipByName(const std::string& clipName);

  void SwitchByIndex(int32_t index);
  void SwitchByName(const std::string& clipName);
  void PlayOneShotByIndex(int32_t index);
  void PlayOneShotByName(const std::string& clipName);
  void PlayByIndex(int32_t index);
  void PlayByName(const std::string& clipName);
  void Stop();

 private:
  void Play(scenix::Ref<scenix::AudioClip> clip);

  AssetChoice<scenix::AudioClip> clipDic;
};

}  // namespace zerk::MiniGameBase
