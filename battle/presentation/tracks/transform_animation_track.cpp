/*
 * Adds an animation clip's motion to the resting pose of a node and its bar. OnGraphStart records
 * both poses once, and ProcessFrame samples the clip onto a separate dummy object and then writes
 * pose plus dummy to the real transforms. Since each frame starts from the recorded pose and not
 * from the current one, offsets don't pile up. CleanUp puts the poses back and gives up the dummy,
 * both when the clip has run out and when the graph stops.
 */
#include "battle/presentation/tracks/transform_animation_track.h"

#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/animation/animation_clip.h"

namespace Druv::Battle {

void TransformAnimationBehaviour::OnGraphStart(const Playable&) {
  if (!node) return;
  node_shot = TakeSnapshot(node->GetTransform());
  if (node->Hud) hud_shot = TakeSnapshot(node->Hud->GetTransform());
  MakeDummy();
}

void TransformAnimationBehaviour::ProcessFrame(const Playable& playable, const FrameData&, Bound) {
  if (!CardOf(node) || !clip) return;
  // CleanUp clears the dummy when the clip runs out, so a later pass needs a new one. The
  // snapshots are still those of OnGraphStart.
  MakeDummy();  // again, in a loop
  clip->Sample(dummy, static_cast<float>(playable.GetTime()));
  ApplyAnimation(node->GetTransform(), node_shot, dummy->GetTransform());
  if (node->Hud) ApplyAnimation(node->Hud->GetTransform(), hud_shot, dummy->GetTransform());
}

void TransformAnimationBehaviour::OnClipPause(const Playable&, const FrameData& frame) {
  // A pause for which HasRunOut is false leaves the animated pose and the dummy as they are.
  if (HasRunOut(frame)) CleanUp();
}

void TransformAnimationBehaviour::OnGraphStop(const Playable&) {
  CleanUp();
}

void TransformAnimationBehaviour::MakeDummy() {
  if (!dummy) dummy = scenix::SceneObject::Create("TransformAnimationDummy");
}

TransformSnapshot TransformAnimationBehaviour::TakeSnapshot(Place transform) const {
  return TransformSnapshot::Of(*transform);
}

// Positions add up, while rotations and scales multiply, so a clip scale of 1 keeps the recorded
// scale. Only the offset is mirrored, never the rotation. With a recorded x of 3, a clip offset of
// 2 and a node facing x = -1, the result is 3 - 2 = 1.
void TransformAnimationBehaviour::ApplyAnimation(Place transform, const TransformSnapshot& snapshot,
                                                 Place animation) const {
  scenix::Vector3 offset = animation->GetLocalPosition();
  if (shouldDistinguishNodeFoward && node) ApplySign(node->torward, offset);
  transform->SetLocalPosition(snapshot.pos + offset);
  transform->SetLocalRotation(snapshot.rotate * animation->GetLocalRotation());
  transform->SetLocalScale(snapshot.scale * animation->GetLocalScale());
}

void TransformAnimationBehaviour::Restore(Place transform,
                                          const TransformSnapshot& snapshot) const {
  snapshot.Restore(*transform);
}

void TransformAnimationBehaviour::CleanUp() {
  if (node) Restore(node->GetTransform(), node_shot);
  if (node && node->Hud) Restore(node->Hud->GetTransform(), hud_shot);
  if (scenix::Director::isPreviewing) scenix::DestroyImmediate(dummy);
  // Leaving null behind is what lets MakeDummy create another one.
  scenix::Destroy(std::exchange(dummy, nullptr));
}

// Writes through to the caller's vector. A zero in `dir` never flips its axis, whichever way
// shouldInvertYAxis is set. For `dir` (-1, 0, 0), the value (2, 1, 0) becomes (-2, 1, 0).
void TransformAnimationBehaviour::ApplySign(const scenix::Vector3& dir,
                                            scenix::InOut<scenix::Vector3> value) const {
  scenix::Vector3& mirrored = value;
  if (dir.x < 0) mirrored.x = -mirrored.x;
  if (shouldInvertYAxis ? dir.y > 0 : dir.y < 0) mirrored.y = -mirrored.y;
  if (dir.z < 0) mirrored.z = -mirrored.z;
}

namespace {
using Behaviour = TransformAnimationBehaviour;
// MakeDummy is private, so it can't be named here.
const auto kTransformAnimationBehaviour = RegisterBehaviour<Behaviour>()
                                              .Field<&Behaviour::clip>()
                                              .Field<&Behaviour::shouldDistinguishNodeFoward>()
                                              .Field<&Behaviour::shouldInvertYAxis>()
                                              .Field<&Behaviour::node>()
                                              .Field<&Behaviour::dummy>()
                                              .Field<&Behaviour::node_shot>()
                                              .Field<&Behaviour::mask_shot>()
                                              .Field<&Behaviour::hud_shot>()
                                              .Method<&Behaviour::TakeSnapshot>()
                                              .Method<&Behaviour::ApplyAnimation>()
                                              .Method<&Behaviour::Restore>()
                                              .Method<&Behaviour::CleanUp>()
                                              .Method<&Behaviour::ApplySign>();
const auto kTransformAnimationClip =
    RegisterClip<TransformAnimationClip>().Field<&TransformAnimationClip::node>();
const auto kTransformAnimationTrack = RegisterTrack<TransformAnimationTrack>();
}  // namespace

}  // namespace Druv::Battle
