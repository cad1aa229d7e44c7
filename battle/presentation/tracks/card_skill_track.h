#pragma once

#include "battle/presentation/tracks/battle_track.h"

namespace Druv::Battle {

class SkillEffectConfig;

// In the timeline of an effect that shows a model's appearance: brings the model's stand effect in
// at the clip's time, and until the play ends asks the effect's holder not to do that itself.
class CardSkillBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Ref<SkillEffectConfig> config;
  bool isInit = true;  // the stand effect is yet to be loaded
};

class CardSkillClip : public BattleClip<CardSkillBehaviour> {
 public:
  scenix::Ref<SkillEffectConfig> config;

 protected:
  void Fill(CardSkillBehaviour& behaviour, const scenix::Director& director) const override;
};

class CardSkillTrack : public BattleTrack {
 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
