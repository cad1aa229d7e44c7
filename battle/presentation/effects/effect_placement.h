#pragma once

#include "engine/scene/scene_object.h"

namespace Druv::Battle {

class BattleActorNode;

// What the two components that place the parts of an effect have in common. Points are in the
// world.
class EffectPlacement : public scenix::Component {
 public:
  using Effect = scenix::Ref<scenix::SceneObject>;
  using Node = scenix::Ref<BattleActorNode>;
  using Vector3 = scenix::Vector3;

  // Each is the node's own position when the node has no such point.
  Vector3 GetRowPosClamped(Node node) const;
  Vector3 GetAreaPosClamped(Node node) const;
  Vector3 GetCenterPosClamped(Node node) const;  // of the field

  // Both pass over an absent effect.
  void UpdateEffect(Effect go, const Vector3& pos) const;
  void ResetEffect(Effect go) const;  // to the origin of its parent

 protected:
  // What makes a flight as it was authored fit the one that is wanted.
  struct Fit {
    float stretch;
    scenix::Quaternion turn;
  };
  // An authored flight without length is reported, and not stretched.
  Fit FitFlight(const Vector3& authored, const Vector3& wanted) const;
};

}  // namespace Druv::Battle
