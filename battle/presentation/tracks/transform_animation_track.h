#pragma once

#include "battle/presentation/effects/transform_snapshot.h"
#include "battle/presentation/tracks/battle_track.h"
#include "engine/object/method_shape.h"

namespace scenix {
class AnimationClip;
}

namespace Druv::Battle {

// Plays a clip on top of where a node and its bar stood when the play began, then puts them back.
class TransformAnimationBehaviour : public BattleBehaviour {
 public:
  using Place = scenix::Ref<scenix::Transform>;

  void OnGraphStart(const Playable& playable) override;
  void ProcessFrame(const Playable& playable, const FrameData& frame, Bound bound) override;
  void OnClipPause(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  TransformSnapshot TakeSnapshot(Place transform) const;
  void ApplyAnimation(Place transform, const TransformSnapshot& snapshot, Place animation) const;
  void Restore(Place transform, const TransformSnapshot& snapshot) const;
  void CleanUp();
  // Mirrors `value` along the axes in which `dir` points backwards.
  void ApplySign(const scenix::Vector3& dir, scenix::InOut<scenix::Vector3> value) const;

  scenix::Ref<scenix::AnimationClip> clip;
  bool shouldDistinguishNodeFoward = false;  // mirrored by the node's facing
  bool shouldInvertYAxis = false;

  Node node;
  scenix::Ref<scenix::SceneObject> dummy;  // what the clip is sampled onto
  TransformSnapshot node_shot;
  TransformSnapshot mask_shot;  // only kept
  TransformSnapshot hud_shot;

 private:
  void MakeDummy();
};
class TransformAnimationClip : public NodeClip<TransformAnimationBehaviour> {};
class TransformAnimationTrack : public NodeTrack<TransformAnimationClip> {};

}  // namespace Druv::Battle
