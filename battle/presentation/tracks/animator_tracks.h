#pragma once

#include <string>

#include "battle/playback/actors/acting_config.h"
#include "battle/presentation/tracks/battle_track.h"
#include "engine/math/curve.h"
#include "engine/math/rotation.h"

namespace scenix {
class Animator;
}

// Tracks that work an animator.
namespace Druv::Battle {

// Sets the speed of the bound node's model.
class AnimationSpeedBehaviour : public BattleBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnGraphStop(const Playable& playable) override;

  scenix::Curve speedCurve;  // over the clip, from 0 to 1; without keys `speed` counts
  float speed = 1;
  bool revertWhenEnd = true;
  float oldSpeed = 1;
  scenix::Ref<scenix::Animator> animator;
  float inverseDuration = 0;

 private:
  scenix::Ref<Card> card_;  // the animator's
};
class AnimationSpeedClip : public BattleClip<AnimationSpeedBehaviour> {};
class AnimationSpeedTrack : public BattleTrack {};

// Sets the caster's parameters and a trigger, once in each play: when its clip starts, or else when
// the play ends. The caster faces its first target during the clip.
class AnimationTriggerBehaviour : public BattleBehaviour {
 public:
  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;
  void ExeEvent();

  std::string trigger = "Ability";
  // "CanMove" with true leaves moving and turning to the animator's states.
  std::vector<AttachBoolConfig> boolConfig = {AttachBoolConfig()};
  std::vector<AttachIntConfig> IntConfig = {AttachIntConfig()};
  e_MoveTo m_moveTo = e_MoveTo::Target;
  std::vector<AttachBoolConfig> ConflitBool;  // when one of them holds, nothing is set
  bool needRote = true;
  float roteBackTime = 0.5f;  // the last seconds of the clip, in which it turns back

  Node SourceCard;
  std::vector<Node> TargetCards;
  scenix::Ref<scenix::Animator> animator;
  bool excuted = false;
  scenix::Vector3 mainTargetPos{0};
  scenix::Quaternion tempFacing = scenix::kNoRotation;
  float percent = 0;
  float disTime = 0;

 private:
  void HandOverTargets();
  scenix::Ref<scenix::Transform> GetTurnedModel() const;
};

class AnimationTriggerClip : public BattleClip<AnimationTriggerBehaviour> {
 public:
  scenix::Ref<scenix::Animator> animator;
  Node source;
  std::vector<Node> dests;

 protected:
  void Fill(AnimationTriggerBehaviour& behaviour, const scenix::Director& director) const override;
};

// Without a bound animator its clips stay as they are.
class AnimationTriggerTrack : public BattleTrack {
 public:
  Drives GetDrives() const override { return Drives::Animator; }
  void Unbind() override;

  int32_t segment = 0;
  Node source;
  std::vector<Node> dests;

 protected:
  void FillClips(const scenix::Director& director) override;
};

// Sets a trigger of the layout's animator, which plays the shake.
class CameraShakeBehaviour : public BattleBehaviour {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;

  std::string trigger;
  scenix::Ref<scenix::Animator> animator;
};

class CameraShakeClip : public BattleClip<CameraShakeBehaviour> {
 public:
  scenix::Ref<scenix::Animator> animator;

 protected:
  void Fill(CameraShakeBehaviour& behaviour, const scenix::Director& director) const override;
};

class CameraShakeTrack : public BattleTrack {
 public:
  Drives GetDrives() const override { return Drives::Animator; }

 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
