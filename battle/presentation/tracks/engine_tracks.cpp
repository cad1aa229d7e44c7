#include "battle/presentation/tracks/engine_tracks.h"

#include "battle/presentation/tracks/battle_track.h"
#include "engine/object/register.h"

namespace Druv::Battle {

scenix::Playable ControlTrackTest::CreateMixer(scenix::Ref<scenix::Director>, int) {
  return {std::make_shared<DefaultMixerBehaviour>(), 0};
}

namespace {
const auto kAudio =
    scenix::Register<AudioExTrack, scenix::AudioTrack>().Field<&AudioExTrack::segment>();
const auto kControl = scenix::Register<ControlTrackTest, scenix::ControlTrack>()
                          .Method<&ControlTrackTest::CreateMixer>();
const auto kControlClip = scenix::Register<ControlTrackPlayableTest, scenix::ControlClipAsset>();
}  // namespace

}  // namespace Druv::Battle
