#pragma once

#include <string>

#include "battle/presentation/tracks/effect_tracks.h"

namespace Druv::Battle {

class BattleOutsideSkillManager;
class BattlePlayer;

enum class SkillHitType { Normal = 0, LightChainSkill = 1 };

// A skill's main effect: a copy between the caster and each target. It may also start the skill's
// cinematic.
class ParticleAttackBehaviour : public EffectBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void SetFlyEffectReverse(const Driver& driver, int32_t i);

  std::string particleSystemAbName;  // only kept
  scenix::Ref<scenix::SceneObject> outsideSkillPrefab;
  std::string outsideSkillPrefabAbName;  // comes before the template
  float AlphaOffset = 0;
  bool IsFlyEffectNeedReverse = false;
  int32_t needReverseMultiple = 2;  // each n-th copy is turned; 0: none, -1: all
  SkillHitType skillType = SkillHitType::Normal;
  int32_t hitIndexRound = 0;  // of a chain: the hop that leads to this entry of `rootSources`

  Node source;
  std::vector<Node> dest;
  std::vector<Node> rootSources;
  scenix::Ref<BattleOutsideSkillManager> manager;

 private:
  void Place(const Driver& driver, size_t index);
  void StartCinematic();
};

class ParticleAttackClip : public BattleClip<ParticleAttackBehaviour> {
 public:
  scenix::Ref<scenix::Transform> parent;
  Node source;
  std::vector<Node> dest;
  scenix::Ref<BattleOutsideSkillManager> manager;
  scenix::Ref<BattlePlayer> player;
  std::vector<Node> rootSources;

 protected:
  void Fill(ParticleAttackBehaviour& behaviour, const scenix::Director& director) const override;
};

// Without a bound transform its clips stay as they are.
class ParticleAttackTrack : public BattleTrack {
 public:
  Drives GetDrives() const override { return Drives::Transform; }
  void Unbind() override;

  int32_t segment = 0;
  Node source;
  std::vector<Node> dest;
  scenix::Ref<BattlePlayer> player;
  scenix::Ref<BattleOutsideSkillManager> manager;
  std::vector<Node> rootSources;

 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
