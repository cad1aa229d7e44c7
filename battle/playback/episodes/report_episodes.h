#pragma once

#include "battle/playback/episodes/episode.h"

// Steps that tell the scripts or the roles of something, and are over at once.
namespace Druv::Battle {

// A weapon's new power.
class EpisodeWeaponHub : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  int32_t value = 0;
  uint32_t masterId = 0;  // only kept
};

// The damage that `caster` took, for the scripts' statistics.
class EpisodeCountDamage : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  uint32_t from = 0;
  int32_t damage = 0;
};

class EpisodeRoleProp : public Episode {
 public:
  void Play(bool main) override;

  uint32_t casterID = 0;
  double propId = 0;
  double prop1 = 0, prop2 = 0, prop3 = 0;
};

class EpisodeRevive : public Episode {
 public:
  void Play(bool main) override;

  uint32_t caster = 0;
  RoleIds targetIdList;
};

}  // namespace Druv::Battle
