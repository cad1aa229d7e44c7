#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/presentation/effects/effect_nodes.h"
#include "battle/presentation/effects/effect_placement.h"

namespace Druv::Battle {

class ActorNodeBase;

// On the root of an effect: puts its parts at the caster, at the target, between them, and on the
// caster's body. Its holder calls Initialize and one Tweak for each use, and Reset in between.
class SkillEffectConfig : public EffectPlacement {
 public:
  template <class T>
  using Parts = std::vector<scenix::SharedRef<T>>;
  using AnyNode = scenix::Ref<ActorNodeBase>;

  void Awake() override;
  void Update() override;

  // Makes it the copy for target number `index`; `node` is the caster and may be absent. Parts that
  // this copy doesn't show are destroyed: see `needDestroy`.
  void Initialize(int32_t index, AnyNode node);
  void Tweak(AnyNode uiNode);  // only the parts on the body
  void Tweak(Node source, Node dest);
  void Reset();

  // While it is set, the effect's timeline brings in the stand effect of the model, not its holder.
  bool GetWaitShowEffect() const;
  void SetWaitShowEffect(bool v);

  void UpdateFlyingEffect(Vector3 shifaPos, Vector3 shoujiPos,
                          const scenix::SharedRef<FlyEffectNode>& item);
  void UpdateBodyEffect();
  scenix::Ref<scenix::Transform> GetBoneTrans(AnyNode node, const std::string& boneName) const;
  Vector3 GetShifaPosClamped(Node node) const;   // the cast point; without a card, the node's place
  Vector3 GetShoujiPosClamped(Node node) const;  // the hit point; without a card, zero
  void ResetFestEffect(const scenix::SharedRef<DestEffectNode>& item) const;
  void ResetFlyingEffect(const scenix::SharedRef<FlyEffectNode>& item) const;

  Parts<BodyEffectNode> bodyEffects;
  Parts<SourceEffectNode> sourceEffects;  // one for each copy
  Parts<DestEffectNode> destEffects;
  Parts<FlyEffectNode> flyEffects;

  bool flyEffectNeedReverse = false;  // flights are rolled over, until Reset
  bool needDestroy = false;           // it has lost parts and must not go back to a pool
  AnyNode baseNode;
  Node SourceNode;
  bool isBodyRevert = false;  // the caster is of the lower side
  Vector3 currDestPos{0};     // what flights aim at
  bool needUpdateSource = false;
  int32_t thisIndex = 0;
  bool IsInit = false;  // between Tweak and Reset
  bool canWaitShowEffect = false;
  scenix::Ref<scenix::Transform> targetBodyTrans;
  AnyNode targetNode;

 private:
  Vector3 PlaceSourceEffect(Node source, bool isFlipped);
  void PlaceDestEffects(Node dest, bool isFlipped);
  scenix::Ref<scenix::Transform> FindCarrier(const BodyEffectNode& part);
};

}  // namespace Druv::Battle
