#pragma once

#include "engine/object/ref.h"

namespace scenix {
class AudioGroup;
class AudioMixer;
class Component;
}  // namespace scenix

namespace Druv::Battle {

// The groups of the game's mixer. One that it lacks is absent, as all are before Initialize.
class BattleAudio {
 public:
  static void Initialize(scenix::Ref<scenix::AudioMixer> mixer);  // when the sound engine starts
  // Sends the audio source on the object of `node`, if there is one, to the group `battle`.
  static void RouteToBattle(scenix::Ref<scenix::Component> node);

  static inline scenix::Ref<scenix::AudioGroup> master, bgm, sfx, ui, battle;
};

}  // namespace Druv::Battle
