#pragma once

#include "battle/presentation/tracks/battle_track.h"

// Clips that change how fast the game runs.
namespace Druv::Battle {

// Multiplies the game's time scale during its clip. It drops out, by a duration of 0, when the
// scale isn't the plain one: while another such clip is in force, or the battle is sped up.
class TimeScaleBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;

  float timeScale = 1;
  bool isCutDownOther = false;  // never drops out
};

class TimeScaleClip : public BattleClip<TimeScaleBehaviour> {
 public:
  Node node;  // only kept
};
class TimeScaleTrack : public BattleTrack {};

// Slides the time scale to a value over its clip and leaves it there: a further clip takes it back.
class BulletTimePlayable : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;

  float BulletTimeTimeScale = 0;
  float _originalTimeScale = 1;
};
class BulletTimeClip : public BattleClip<BulletTimePlayable> {};

}  // namespace Druv::Battle
