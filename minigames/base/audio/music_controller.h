#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/audio/audio_source.h"
#include "engine/base/delegate.h"

namespace zerk::MiniGameBase {

struct SoundItem {
  std::string Name;
  scenix::Ref<scenix::AudioClip> audioClip;
};

// The sound of a mini-game, through the groups of the main game's mixer, so that the player's
// volumes hold. From its start until the last one has ended, the main game's music plays on unheard
// and the player listens here. What the main game lacks is passed over.
class MusicController : public scenix::Component {
 public:
  using Source = scenix::Ref<scenix::AudioSource>;
  using Group = scenix::Ref<scenix::AudioGroup>;

  static inline scenix::Ref<MusicController> Instance;  // the one made last

  bool AutoPlayFirstOne = true;
  std::vector<SoundItem> BGM, UI, FX;
  // Made at the start; each effect has a source of its own.
  Source BGM_AS, UI_AS;
  std::vector<Source> FX_AS;

  void InitVolume();
  Group GetBGMAudioMixer() const;
  Group GetUIAudioMixer() const;
  Group GetFXAudioMixer() const;

  // These two log a key that has no clip. PlayUI looks among the effects.
  void SetBackgroundMusic(const std::string& key, bool autoPlay, bool loop);
  void PlayUI(const std::string& key);
  // These two throw Error for it. The second plays outside of the mixer, and tells the clip's
  // length at once.
  void PlayFX(const std::string& key);
  void PlayFX(const std::string& key, const scenix::Vector3& position,
              scenix::Delegate<void(float)> callback);
  // The first entry of that name that has a clip.
  bool Contains(const std::vector<SoundItem>& list, const std::string& key, int32_t& index) const;

  void Awake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  scenix::Ref<scenix::AudioClip> GetEffect(const std::string& key) const;

  static inline int silencers_ = 0;  // of the main game's music
  bool isSilencing_ = false;
  Group bgm_AM, ui_AM, fx_AM;
};

}  // namespace zerk::MiniGameBase
