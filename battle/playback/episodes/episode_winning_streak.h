#pragma once

#include "battle/playback/episodes/episode_particle.h"

namespace Druv::Battle {

class BattleActorNode;
class BattleHudManager;

// After a delay, an effect above the role `caster`, on the game's canvas below the bars; nothing
// without that canvas. Nobody waits for it.
class EpisodeWinningStreak : public EpisodeParticle {
 public:
  EpisodeWinningStreak();

  void Play(bool main) override;
  void Clear() override;
  std::string GetResourceName() override;

  std::string assetPath;
  uint32_t caster = 0;
  float delayTime = 0;  // game seconds
  scenix::Ref<scenix::Transform> winningStreakRootTrans;
  scenix::RoutineHandle delayPlayRoutine;

  // Only kept for the scripts.
  uint32_t targetId = 0;
  scenix::Vector3 offset{0};
  scenix::Vector3 tmpFrontLeftUp{0};  // that corner of the caster's box, moved by `offset`
  scenix::Ref<BattleHudManager> manager;

 private:
  static scenix::Routine AppearLater(scenix::SharedRef<EpisodeWinningStreak> self);
  void Appear();
  void PlaceAbove(const BattleActorNode& node);
};

}  // namespace Druv::Battle
