#pragma once

#include <string>
#include <vector>

#include "engine/animation/animation_event.h"
#include "engine/timeline/timeline.h"

namespace scenix {

class AnimationClip;
class AudioClip;

// The engine's own kinds of tracks and clips.

// Poses the object of an Animator in place of its states.
class AnimationTrack : public Track {
 public:
  Drives GetDrives() const override { return Drives::Animator; }
};

class AnimationClipAsset : public ClipAsset {
 public:
  Ref<AnimationClip> clip;

  Playable CreatePlayable(Ref<Director> director, double duration) override;
};

// Plays sounds on an AudioSource, at the speed of the clip's time scale.
class AudioTrack : public Track {};

class AudioClipAsset : public ClipAsset {
 public:
  Ref<AudioClip> clip;
  bool loop = false;

  Playable CreatePlayable(Ref<Director> director, double duration) override;
};

// Runs other objects for the time of its clips.
class ControlTrack : public Track {};

class ControlClipAsset : public ClipAsset {
 public:
  std::string source;  // among the director's references
  bool active = true;  // the object is active during the clip only
  bool updateDirector = true;
  bool updateParticle = true;

  Playable CreatePlayable(Ref<Director> director, double duration) override;
};

// Sends signals as playback passes their times: to the bound object, else to the director's.
class MarkerTrack : public Track {
 public:
  static constexpr std::string_view kName = "Markers";

  MarkerTrack() { SetName(kName); }

  std::vector<AnimationEvent> signals;

  double GetEnd() const override;
  Playable CreateMixer(Ref<Director> director, int inputCount) override;
};

}  // namespace scenix
