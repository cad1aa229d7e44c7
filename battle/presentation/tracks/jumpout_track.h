#pragma once

#include <string>

#include "battle/presentation/tracks/battle_track.h"
#include "engine/math/curve.h"
#include "engine/math/shapes.h"

namespace Druv::Battle {

class BattleJumpoutManager;

// Shows a copy of the caster's model in front of the battle, from its arrival to the end of the
// play. The caster's own model stays as the last frame leaves it. Needs the switch EnableJumpOut.
class JumpoutBehaviour : public BattleBehaviour,
                         public std::enable_shared_from_this<JumpoutBehaviour> {
 public:
  // For one of the two models. Times go over the clip, from 0 to 1.
  struct Param {
    scenix::Curve alphaCurve;
    int32_t alphaLayer = 0;  // a mask
    scenix::Curve scaleCurve;
    float scaleFactor = 0;
    std::string animatorTrigger;
    float animationDelay = 0;
  };

  void OnGraphStart(const Playable& playable) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnGraphStop(const Playable& playable) override;

  void InitJumperCard(scenix::Ref<scenix::SceneObject> jumpActor,
                      scenix::Ref<BattleJumpoutManager> manager);
  void ProcessCard(scenix::Ref<Card> card, const Param& param, float normalizedTime) const;
  // Moves the card's parent along x and y until the card is within `scene`. The upper edges win.
  void AdjustCard(scenix::Ref<Card> card, const scenix::Bounds& scene) const;
  void ReleaseCardWithCache(scenix::Ref<Card> card) const;

  Param inner;   // the caster's own
  Param outter;  // the copy
  int32_t jumpoutLayer = 0;

  Node node;
  scenix::Ref<Card> jumperCard;
  bool innerAnimated = false;
  bool outterAnimated = false;
  scenix::Vector3 pos{0};
  scenix::Ref<scenix::Transform> jumpout;  // lent by the manager
  bool bDisposed = false;
  bool bUseCache = false;

 private:
  scenix::Ref<BattleJumpoutManager> FindManager() const;
  void AskCache(scenix::Ref<BattleJumpoutManager> manager);
};
class JumpoutClip : public NodeClip<JumpoutBehaviour> {};
class JumpoutTrack : public NodeTrack<JumpoutClip> {};

}  // namespace Druv::Battle
