#pragma once

#include <memory>

#include "battle/playback/player/own_methods.h"
#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

class EpisodeAction;

// Ties the tracks of a skill's timeline to the actors of one action, just before it plays. A track
// is known by its exact class; others stay as they are. Targets without a role are left out.
//
// Tracks of a hit that the action doesn't reach are muted: trigger, event, sound and main effect.
// Its flashes, and its effects at the targets, have no place and show nothing. Main thread.
class BattleTracksBinding {
 public:
  using Director = scenix::Ref<scenix::Director>;
  using Output = const scenix::TimelineOutput&;
  using Action = const scenix::SharedRef<EpisodeAction>&;
  using BindingHandler = scenix::Delegate<void(Director director, Output binding, Action action)>;

  BattleTracksBinding();

  // Throws NullReference for an action without a role.
  void Bind(Director director, Output binding, Action action) const;
  void BindAll(Director director, scenix::Ref<scenix::Timeline> timeline, Action action) const;

  // Each throws Error for a track of another kind than it needs.
  void BindingAnimationSpeedTrack(Director director, Output binding, Action action) const;
  void BindingAnimationTrack(Director director, Output binding, Action action) const;
  void BindingAnimationTriggerTrack(Director director, Output binding, Action action) const;
  void BindingAudioTrack(Director director, Output binding, Action action) const;
  void BindingAudioExTrack(Director director, Output binding, Action action) const;
  void BindingCardDissolveTrack(Director director, Output binding, Action action) const;
  void BindingCameraShakeTrack(Director director, Output binding, Action action) const;
  void BindingEventTrack(Director director, Output binding, Action action) const;
  void BindingFlashTrack(Director director, Output binding, Action action) const;
  void BindingGraynessTrack(Director director, Output binding, Action action) const;
  void BindingHudTrack(Director director, Output binding, Action action) const;
  void BindingJumpoutTrack(Director director, Output binding, Action action) const;
  void BindingParticleSpawnTrack(Director director, Output binding, Action action) const;
  void BindingParticleAttackTrack(Director director, Output binding, Action action) const;
  void BindingShrinkTrack(Director director, Output binding, Action action) const;
  void BindingTransformAnimationTrack(Director director, Output binding, Action action) const;
  void BindingMoveAttackTrack(Director director, Output binding, Action action) const;
  void BindCrazingTrack(Director director, Output binding, Action action) const;
  void BindingLenzrig(Director director, Output binding, Action action) const;
  void BindingOutsideSkillTrack(Director director, Output binding, Action action) const;

  scenix::OrderedMap<const scenix::Class*, BindingHandler> bindings;  // by the track's class

 private:
  OwnMethods<const BattleTracksBinding> own_{this};
};

}  // namespace Druv::Battle
