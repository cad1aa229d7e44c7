#pragma once

#include <memory>

#include "engine/scene/transform.h"

namespace scenix {
class ImpulseSource;
class TargetGroup;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorNode;

// How much something counts in the camera's picture.
struct FoucesInfo {
  FoucesInfo() = default;
  FoucesInfo(float weight, float radius) : weight(weight), radius(radius) {}

  float weight = 0;
  float radius = 0;
};

// Makes the battle camera lean towards those who act, through the group that it keeps in frame.
class LensrigController : public scenix::Component {
 public:
  using Node = scenix::Ref<BattleActorNode>;
  using Target = scenix::Ref<scenix::Transform>;

  // With the weight of `defualt`.
  void Add(Node node);
  void Add(Target _node, float _radius);

  // These pass over what isn't a member, and report an empty group.
  void SetWeight(Target _target, float _weight, float _radius);
  void SetFocuse(Node node, const FoucesInfo& _info);
  void AttackFouces(Node node);
  void DefendFouces(Node node);
  void SkillFouces(Node node);

  void Recover();  // all members to `defualt`
  void Stop();     // removes all but "Center"

  scenix::SharedRef<FoucesInfo> defualt = std::make_shared<FoucesInfo>(1, 0.5f);
  scenix::SharedRef<FoucesInfo> attacker = std::make_shared<FoucesInfo>(1, 2);
  scenix::SharedRef<FoucesInfo> defender = std::make_shared<FoucesInfo>(1.5f, 2);
  scenix::SharedRef<FoucesInfo> skill = std::make_shared<FoucesInfo>(1.8f, 3);
  scenix::Ref<scenix::TargetGroup> targetGroup;
  float lineRate = 1.5f;  // these two are the scripts'
  scenix::Ref<scenix::ImpulseSource> impluseSource;
};

}  // namespace Druv::Battle
