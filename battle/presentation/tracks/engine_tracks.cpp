/*
 * Registers the battle's own kinds of audio track, control track and control clip, of which only
 * the control track changes what the engine does.
 */
#include "battle/presentation/tracks/engine_tracks.h"

#include "battle/presentation/register_global.h"
#include "battle/presentation/tracks/battle_track.h"

namespace Druv::Battle {

// Director and input count play no part: each call makes a new DefaultMixerBehaviour.
scenix::Playable ControlTrackTest::CreateMixer(scenix::Ref<scenix::Director>, int) {
  return {std::make_shared<DefaultMixerBehaviour>(), 0};
}

namespace {
const auto kAudio =
    RegisterGlobal<AudioExTrack, scenix::AudioTrack>().Field<&AudioExTrack::segment>();
const auto kControl = RegisterGlobal<ControlTrackTest, scenix::ControlTrack>()
                          .Method<&ControlTrackTest::CreateMixer>();
const auto kControlClip = RegisterGlobal<ControlTrackPlayableTest, scenix::ControlClipAsset>();
}  // namespace

}  // namespace Druv::Battle
