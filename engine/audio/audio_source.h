#pragma once

#include "engine/audio/audio_mixer.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

// Nothing is heard here, so a sound is known by its length alone.
class AudioClip final : public DataAsset {
 public:
  float length = 0;  // seconds
};

// Plays a clip: a position that moves in real time, whatever the time scale. It stops at the clip's
// end, and when it is disabled. Main thread.
class AudioSource final : public Component {
 public:
  Ref<AudioClip> GetClip() const noexcept { return clip_; }
  void SetClip(Ref<AudioClip> clip) noexcept;  // another one stops it

  void Play();  // from the beginning; not without a clip, nor while it is disabled
  void Stop() noexcept;
  void Pause() noexcept { playing_ = false; }
  void Resume() noexcept;
  bool IsPlaying() const noexcept { return playing_ || overlayLeft_ > 0; }

  // Once, over whatever else it plays.
  void PlayOneShot(Ref<AudioClip> clip, float volumeScale = 1);
  // Once, from a source of its own that ends with the sound.
  static void PlayAt(Ref<AudioClip> clip, const Vector3& point, float volume = 1);

  // Raised for each sound that begins, with its volume: what a loudspeaker would get.
  static Event<Ref<AudioSource>, Ref<AudioClip>, float>& Began();

  void OnEnable() override;
  void Update() override;
  void OnDisable() override { Stop(); }

  Ref<AudioGroup> group;
  float volume = 1;
  float pitch = 1;  // also its speed
  float time = 0;   // in the clip
  bool loop = false;
  bool mute = false;  // it plays on
  bool playOnEnable = true;

 private:
  Ref<AudioClip> clip_;
  float overlayLeft_ = 0;  // of the longest one-shot
  bool playing_ = false;
  bool endsWithSound_ = false;
};

// Where the player's ears are, while it is enabled.
class AudioListener final : public Component {};

}  // namespace scenix
