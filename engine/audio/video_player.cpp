/*
 * Runs a film as a clock with two flags: wanted_ asks for a start, and playing_ says that the
 * clock runs. Update turns the first into the second and raises the events, so Play itself raises
 * none.
 */
#include "engine/audio/video_player.h"

#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {

namespace {
const auto kVideoClip = Register<VideoClip, DataAsset>().Field<&VideoClip::length>();
const auto kPlayer = Register<VideoPlayer, Component>()
                         .Field<&VideoPlayer::clip>()
                         .Field<&VideoPlayer::time>()
                         .NotStored()
                         .Field<&VideoPlayer::loop>()
                         .Field<&VideoPlayer::playOnEnable>()
                         .Field<&VideoPlayer::started>()
                         .Field<&VideoPlayer::reachedEnd>()
                         .Field<&VideoPlayer::failed>()
                         .Property<&VideoPlayer::IsPlaying>("isPlaying")
                         .Method<&VideoPlayer::Play>()
                         .Method<&VideoPlayer::Pause>()
                         .Method<&VideoPlayer::Stop>();
}  // namespace

void VideoPlayer::Stop() noexcept {
  Pause();
  time = 0;
}

void VideoPlayer::Update() {
  if (!wanted_ && !playing_) return;
  if (!clip) {
    // Stop clears both flags, so the failure is told once and not in every frame.
    Stop();
    RaiseGuarded(failed, this, "\"" + GetName() + "\" has no video to play");
  } else if (std::exchange(wanted_, false)) {
    // A film that ended keeps its time at the end, so playing it again starts over; a paused one
    // goes on.
    if (time >= clip->length) time = 0;
    playing_ = true;
    RaiseGuarded(started, this);
  } else if (time += Time::UnscaledDelta(); time >= clip->length) {
    time = loop ? 0 : clip->length;
    // Set before the event, so that a listener can call Stop or Play with effect.
    playing_ = loop;
    RaiseGuarded(reachedEnd, this);
  }
}

}  // namespace scenix
