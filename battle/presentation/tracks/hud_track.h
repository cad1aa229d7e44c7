#pragma once

#include "battle/presentation/tracks/battle_track.h"
#include "engine/math/curve.h"

namespace Druv::Battle {

// Clears a node's bar and fades it. It is whole again when the play ends.
class HudBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Curve alpha = scenix::Curve::EaseInOut(0, 1, 1, 0);
  Node node;
};
class HudClip : public NodeClip<HudBehaviour> {};
class HudTrack : public NodeTrack<HudClip> {};

}  // namespace Druv::Battle
