/*
 * Ties a clip on the battle's timeline to a separate cinematic. The track hands the manager and
 * the player to its clips, and each clip chooses one of two cinematics when it fills its
 * behaviour. The clip's playable then takes its length from that choice, and the behaviour starts
 * and stops the cinematic through the manager.
 */
#include "battle/presentation/tracks/outside_skill_track.h"

#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/base/log.h"

namespace Druv::Battle {

using scenix::Director;

void OutsideSkillBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (!manager || !skillObject) return;
  // Playing begins in the callback, once the manager reports the timeline. The lambda holds its
  // own copy of manager and does not reach back into this behaviour.
  manager->TryLoadSkill(
      skillObject, [manager = manager](scenix::Ref<scenix::Timeline>) { manager->BegainPlay(); });
}

void OutsideSkillBehaviour::OnClipPause(const Playable&, const FrameData&) {
  if (manager && skillObject) manager->StopPlay();
}

double OutsideSkillBehaviour::GetEndTiming() const {
  const auto director = skillObject ? skillObject->GetComponent<Director>() : nullptr;
  return director ? director->GetDuration() : 0;
}

scenix::Playable OutsideSkillClip::CreatePlayable(scenix::Ref<Director> director, double duration) {
  // The base call has to come first: it creates the behaviour whose skillObject GetEndTiming
  // measures.
  const scenix::Playable playable = BattleClip::CreatePlayable(director, duration);
  const double end = static_cast<OutsideSkillBehaviour&>(*playable.GetBehaviour()).GetEndTiming();
  scenix::Log::Info("CurDuration={0}，NewDuration={1}", duration, end);
  // The cinematic's length replaces the one asked for. A clip of 5 seconds with a cinematic of 3.2
  // gets 3.2, and one without a Director gets 0.
  playable.SetDuration(end);
  playable.SetTime(end);
  return playable;
}

void OutsideSkillClip::Fill(OutsideSkillBehaviour& behaviour, const Director&) const {
  // A missing normal version counts as a wish for the quick one. The speed is read at this moment,
  // so a later change does not swap the cinematic.
  const bool wantsQuick = !SkillObjectNormal || (player && player->isMaxSpeed) || testMaxSpeed;
  behaviour.manager = manager;
  // With both present the wish decides; with one present that one is taken. With neither the
  // result is null, and the behaviour does nothing.
  behaviour.skillObject = SkillObjectQuick && wantsQuick ? SkillObjectQuick : SkillObjectNormal;
}

// The two cinematics stay on the clip, since they do not come from the binding.
void OutsideSkillTrack::Unbind() {
  player = nullptr;
  for (const auto& clip : GetClipAssets<OutsideSkillClip>()) {
    clip->manager = nullptr;
    clip->player = nullptr;
  }
}

void OutsideSkillTrack::FillClips(const Director& director) {
  for (const auto& clip : GetClipAssets<OutsideSkillClip>()) {
    // There is no early return without a binding. The clip then gets no manager, and its behaviour
    // skips both start and stop.
    clip->manager = director.GetBindingAs<BattleOutsideSkillManager>(this);
    clip->player = player;
  }
}

namespace {
const auto kOutsideSkillBehaviour = RegisterBehaviour<OutsideSkillBehaviour>()
                                        .Field<&OutsideSkillBehaviour::manager>()
                                        .Field<&OutsideSkillBehaviour::skillObject>()
                                        .Method<&OutsideSkillBehaviour::GetEndTiming>();
const auto kOutsideSkillClip = RegisterClip<OutsideSkillClip>()
                                   .Field<&OutsideSkillClip::SkillObjectNormal>()
                                   .Field<&OutsideSkillClip::SkillObjectQuick>()
                                   .Field<&OutsideSkillClip::testMaxSpeed>()
                                   .Field<&OutsideSkillClip::manager>()
                                   .Field<&OutsideSkillClip::player>()
                                   .Method<&OutsideSkillClip::CreatePlayable>();
const auto kOutsideSkillTrack =
    RegisterTrack<OutsideSkillTrack>().Field<&OutsideSkillTrack::player>();
}  // namespace

}  // namespace Druv::Battle
