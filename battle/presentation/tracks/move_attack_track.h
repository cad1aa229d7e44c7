#pragma once

#include "battle/playback/actors/acting_config.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/tracks/battle_track.h"

namespace scenix {
class Animator;
}

namespace Druv::Battle {

// Carries the caster's model to its first target, or back from there, and fits its size to the
// target's. Both ends of the way are taken when the play begins. A forward clip leaves the model at
// the target; a backward one puts it home however the play ends, also before the clip.
class MoveAttackBehaviour : public BattleBehaviour {
 public:
  using Vector3 = scenix::Vector3;

  void OnGraphStart(const Playable& playable) override;
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  void SetTargetPosition(const Vector3& curPos, const Vector3& curSize);

  MoveAttackConfig moveAttackConfig;
  FoucesInfo dest_camera{1, 0.5f};  // the target's place in the picture

  scenix::Ref<scenix::Transform> parent;
  Node source;
  Node dest;
  int32_t destPosition = -1;
  scenix::Ref<LensrigController> cineControl;
  scenix::Ref<scenix::Animator> animator;
  Vector3 orgPos{0};
  Vector3 targetPos{0};
  Vector3 orgSize{0};
  Vector3 targeSize{0};
  float percent = 0;
  MoveAttackConfig realMoveAtkCfg;  // as the play began

 private:
  bool Moves() const;
  bool IsBackward() const;

  bool hasPaused_ = false;
};

class MoveAttackClip : public BattleClip<MoveAttackBehaviour> {
 public:
  scenix::Ref<scenix::Transform> parent;
  Node source;
  std::vector<Node> dest;
  std::vector<int32_t> targetPosSet;
  scenix::Ref<LensrigController> cineControl;
  scenix::Ref<scenix::Animator> animator;

 protected:
  void Fill(MoveAttackBehaviour& behaviour, const scenix::Director& director) const override;
};

// Without a bound transform its clips stay as they are.
class MoveAttackTrack : public BattleTrack {
 public:
  Drives GetDrives() const override { return Drives::Transform; }
  void Unbind() override;

  int32_t segment = 0;
  Node source;
  std::vector<Node> dest;
  std::vector<int32_t> targetPosSet;  // the position of each in the layout
  scenix::Ref<LensrigController> cineControl;
  scenix::Ref<scenix::Animator> animator;

 protected:
  void FillClips(const scenix::Director& director) override;
};

}  // namespace Druv::Battle
