/*
 * Changes the game's time scale while clips play. One behaviour asks a shared controller for an
 * override at its start and gives it up at its pause; the other writes the scale itself, frame by
 * frame, and doesn't restore it.
 */
#include "battle/presentation/tracks/time_tracks.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/presentation/stage/time_scale_controller.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"

namespace Druv::Battle {

using scenix::Time;
using Script::TSControllerManeger;

void TimeScaleBehaviour::OnClipStart(const Playable& playable, const FrameData&) {
  TSControllerManeger& controller = *TSControllerManeger::Instance();
  // The duration of 0 is also the mark by which OnClipPause knows that this clip began nothing.
  if (!isCutDownOther && !controller.TimeScaleIsEquals()) return playable.SetDuration(0);
  // One that has no length is never told to end what it began.
  if (playable.GetDuration() <= 0) return;
  // The controller gets the clip's end: one of length 1 that starts at 0 passes 1.
  // ResetTimeScaleTrack later names a time and the factor.
  controller.SetTimeScaleByTimelineTrack(timeScale, playable.GetTime() + playable.GetDuration());
}

void TimeScaleBehaviour::OnClipPause(const Playable& playable, const FrameData&) {
  if (playable.GetDuration() <= 0) return;
  TSControllerManeger::Instance()->ResetTimeScaleTrack(playable.GetTime(), timeScale);
}

void BulletTimePlayable::OnClipStart(const Playable&, const FrameData&) {
  _originalTimeScale = Time::GetScale();
}

void BulletTimePlayable::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  // Nothing is written at time 0, where the scale would still be the one noted at the start.
  if (playable.GetTime() <= 0) return;
  // From 1 to 0.2, half the clip gives 0.6.
  Time::SetScale(scenix::Lerp(_originalTimeScale, BulletTimeTimeScale, playable.GetProgress()));
}

namespace {
const auto kScale = RegisterBehaviour<TimeScaleBehaviour>()
                        .Field<&TimeScaleBehaviour::timeScale>()
                        .Field<&TimeScaleBehaviour::isCutDownOther>();
const auto kScaleClip = RegisterClip<TimeScaleClip>().Field<&TimeScaleClip::node>();
const auto kScaleTrack = RegisterTrack<TimeScaleTrack>();
const auto kBullet = RegisterBehaviour<BulletTimePlayable>()
                         .Field<&BulletTimePlayable::BulletTimeTimeScale>()
                         .Field<&BulletTimePlayable::_originalTimeScale>();
const auto kBulletClip = RegisterClip<BulletTimeClip>();
}  // namespace

}  // namespace Druv::Battle
