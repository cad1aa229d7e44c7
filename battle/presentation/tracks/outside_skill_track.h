#pragma once

#include "battle/presentation/tracks/battle_track.h"

namespace Druv::Battle {

class BattleOutsideSkillManager;
class BattlePlayer;

// Plays a skill's cinematic, for no longer than its clip.
class OutsideSkillBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  double GetEndTiming() const;  // the cinematic's length; 0 without one

  scenix::Ref<BattleOutsideSkillManager> manager;
  scenix::Ref<scenix::SceneObject> skillObject;
};

class OutsideSkillClip : public BattleClip<OutsideSkillBehaviour> {
 public:
  scenix::Playable CreatePlayable(scenix::Ref<scenix::Director> director, double duration) override;

  // The quick one is for the battle's highest speed. Each stands in for the other.
  scenix::Ref<scenix::SceneObject> SkillObjectNormal;
  scenix::Ref<scenix::SceneObject> SkillObjectQuick;
  bool testMaxSpeed = false;
  scenix::Ref<BattleOutsideSkillManager> manager;
  scenix::Ref<BattlePlayer> player;

 protected:
  void Fill(OutsideSkillBehaviour& behaviour, const scenix::Director& director) const override;
};

class OutsideSkillTrack : public BattleTrack {
 public:
  void Unbind() override;

  scenix::Ref<BattlePlayer> player;

 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
