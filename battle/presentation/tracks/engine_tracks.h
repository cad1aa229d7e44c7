#pragma once

#include <cstdint>

#include "engine/timeline/tracks.h"

// Kinds of tracks that work as the engine's do.
namespace Druv::Battle {

// Sounds of one hit of a skill.
class AudioExTrack : public scenix::AudioTrack {
 public:
  int32_t segment = 0;
};

class ControlTrackTest : public scenix::ControlTrack {
 public:
  scenix::Playable CreateMixer(scenix::Ref<scenix::Director> director, int inputCount) override;
};

class ControlTrackPlayableTest : public scenix::ControlClipAsset {};

}  // namespace Druv::Battle
