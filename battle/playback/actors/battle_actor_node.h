#pragma once

#include <optional>

#include "battle/playback/actors/actor_node_base.h"
#include "battle/presentation/bubbles/bubble_style.h"

namespace Druv::Battle {

class BattleActorManager;
class BattleHud;

// A slot of the battle layout. Its object also has the director and the audio source of its role.
class BattleActorNode : public ActorNodeBase {
 public:
  using Vector2 = scenix::Vector2;

  void AttachActor(Model actor, bool needLoadEffect, bool useMeshSimplify) override;
  void DettachActor() override;
  void AutoAssignRenderOrder();
  // Of the node and its bar; the difference from 1 is weakened by `scaleAttenuation`.
  void SetScale(float scale);
  void NotifyDead();  // hides the model
  void NotifyRevive();

  // Whether a tap at this point of the world hits the actor: never, unless scripts patch it.
  bool Intersect(const Vector2& pos) const;
  static float sign(const Vector2& p1, const Vector2& p2, const Vector2& p3);
  static bool PointInTriangle(const Vector2& pt, const Vector2& v1, const Vector2& v2,
                              const Vector2& v3);  // the edges count

  scenix::Ref<BattleActorManager> manager;
  scenix::Ref<BattleHud> Hud;
  scenix::Ref<scenix::SceneObject> Frame;
  scenix::Vector3 torward{0};
  BubbleStyle bubbleStyle = BubbleStyle::TopLeft;
  float scaleAttenuation = 1;
  int32_t Position = -1;                // set by its manager
  scenix::Ref<scenix::Transform> row;   // the anchor of its row
  scenix::Ref<scenix::Transform> area;  // and of its side of the field

 private:
  std::optional<scenix::Vector3> authoredScale_;  // as its first model found it
};

}  // namespace Druv::Battle
