/*
 * Places the parts of an effect for each use and moves those that follow the body or a bone. Awake
 * records authored transforms, which later placements and Reset build on. Initialize strips the
 * copy down to its own parts. Tweak then places the source part, the target parts and the flights
 * in this order, since a flight needs the start from the first and currDestPos from the second.
 * Update works only between Tweak and Reset, and there it places body parts and flights that start
 * at a bone anew each frame.
 */
#include "battle/presentation/effects/skill_effect_config.h"

#include <ranges>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/layout/layout_positions.h"
#include "battle/presentation/effects/transform_snapshot.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using scenix::Log;
using scenix::Ref;
using scenix::Transform;
using scenix::Vector3;

namespace {

constexpr Vector3 kTurnedRound{0, 180, 0};

// The parts that have their object.
template <class T>
std::vector<scenix::SharedRef<T>> Shown(const std::vector<scenix::SharedRef<T>>& parts) {
  // The list is a copy, so a loop over it may destroy objects as it goes. Null entries and parts
  // whose object is gone fall out here, which lets callers use m_Effect without a check.
  std::vector<scenix::SharedRef<T>> shown;
  for (const auto& part : parts) {
    if (part && part->m_Effect) shown.push_back(part);
  }
  return shown;
}

template <class T>
void Remember(T& part) {
  const TransformSnapshot place = TransformSnapshot::Of(*part.m_Effect->GetTransform());
  part.oriPos = place.pos;
  part.oriQuat = place.rotate;
  part.oriScale = place.scale;
}

template <class T>
void PutBack(const T& part) {
  // The reset methods built on this are also registered for outside callers, who may pass a part
  // that has lost its object.
  if (!part.m_Effect) return;
  TransformSnapshot{part.oriPos, part.oriQuat, part.oriScale}.Restore(
      *part.m_Effect->GetTransform());
}

void Flip(const PointEffectNode& part, bool isFlipped) {
  if (!part.flipBySide) return;
  // The angles are set, not added, so repeated uses give the same facing. This overwrites the
  // authored rotation, hence only parts with flipBySide are touched.
  part.m_Effect->GetTransform()->SetLocalEulerAngles(isFlipped ? kTurnedRound : Vector3(0));
}

}  // namespace

void SkillEffectConfig::Awake() {
  // Every flight is recorded, because each use moves, turns and stretches it. The matrix has to be
  // taken at the authored place: UpdateFlyingEffect uses it to bring the authored ends into the
  // part's own space.
  for (const auto& part : Shown(flyEffects)) {
    Remember(*part);
    part->oriWorld2LocalMat = part->m_Effect->GetTransform()->GetWorldToLocal();
  }
  for (const auto& part : Shown(destEffects)) {
    if (part->flipBySide) Remember(*part);
  }
  for (const auto& part : Shown(sourceEffects)) {
    if (part->flipBySide) Remember(*part);
  }
}

void SkillEffectConfig::Initialize(int32_t index, AnyNode node) {
  const auto drop = [this](const EffectNode& part) {
    scenix::DestroyImmediate(part.m_Effect);
    needDestroy = true;
  };
  // Copy 0 keeps all the parts passed here, further copies only those meant for each copy. A part
  // that stays may take the scale of the caster's card; without a card it keeps its own.
  const auto keepIf = [&](bool isForEachCopy, const EffectNode& part) {
    if (index > 0 && !isForEachCopy) return drop(part);
    if (!part.needScale || !node || !node->card) return;
    part.m_Effect->GetTransform()->SetLocalScale(node->card->GetTransform()->GetLocalScale());
  };
  for (const auto& part : Shown(bodyEffects)) keepIf(false, *part);
  for (const auto& part : Shown(destEffects)) keepIf(part->NeedClone(), *part);
  for (const auto& part : Shown(flyEffects)) keepIf(part->NeedClone, *part);
  // Source parts belong to copies by position: with three entries, copy 1 keeps only
  // sourceEffects[1]. The comparison handles the signed index correctly, so a negative one matches
  // no entry.
  for (size_t i = 0; i < sourceEffects.size(); ++i) {
    const auto& part = sourceEffects[i];
    if (part && part->m_Effect && std::cmp_not_equal(i, index)) drop(*part);
  }
  thisIndex = index;
  // FindCarrier may have switched the component off during an earlier use.
  SetEnabled(true);
}

void SkillEffectConfig::Tweak(AnyNode uiNode) {
  IsInit = true;
  baseNode = uiNode;
}

// Both nodes must exist. The caster's side is flipped when its z is the greater one, for instance
// 0 against a target at -5. SourceNode and isBodyRevert are set first because UpdateFlyingEffect
// reads them.
void SkillEffectConfig::Tweak(Node source, Node dest) {
  const bool isFlipped =
      source->GetTransform()->GetPosition().z > dest->GetTransform()->GetPosition().z;
  SourceNode = source;
  IsInit = true;
  isBodyRevert = source->order < kSidePositions;
  const Vector3 start = PlaceSourceEffect(source, isFlipped);
  PlaceDestEffects(dest, isFlipped);
  needUpdateSource = false;
  for (const auto& part : Shown(flyEffects)) {
    if (part->StartBone.empty())
      UpdateFlyingEffect(start, currDestPos, part);
    else
      needUpdateSource = true;
  }
}

// Answers where flights begin. That holds also for a copy whose part at the caster is gone.
Vector3 SkillEffectConfig::PlaceSourceEffect(Node source, bool isFlipped) {
  Vector3 point = GetShifaPosClamped(source);
  if (sourceEffects.empty()) return point;
  // A single entry serves every copy. Copy 2 has lost its object, but the entry's offset still
  // decides where that copy's flights begin.
  size_t chosen = sourceEffects.size() == 1 ? 0 : static_cast<size_t>(thisIndex);
  // A negative thisIndex has become a huge number in the cast and is caught here too.
  if (chosen >= sourceEffects.size()) {
    Log::Error("Source is not compare to the hitIndex，Length={0}，hit={1}", sourceEffects.size(),
               thisIndex);
    chosen = 0;
  }
  const auto& part = sourceEffects[chosen];
  if (!part) return point;
  // Grounding takes precedence over the offset and changes only the height.
  if (part->forceGround) {
    point.y = GetCenterPosClamped(source).y;
  } else if (part->offset != Vector3(0) && source->card) {
    Vector3 offset = part->offset;
    if (part->flipBySide && isFlipped) offset.z = -offset.z;
    const Transform& model = *source->card->GetTransform();
    // The offset counts from the model's place, not from the cast point, and grows with the model:
    // (0, 0, 1) at scale 1.5 lies 1.5 away, towards smaller z when flipped.
    point = model.GetPosition() + offset * model.GetLocalScale().x;
  }
  UpdateEffect(part->m_Effect, point);
  if (part->m_Effect) Flip(*part, isFlipped);
  return point;
}

void SkillEffectConfig::PlaceDestEffects(Node dest, bool isFlipped) {
  const auto pointOf = [&](PointEffectNode::RangeType range) {
    switch (range) {
      using enum PointEffectNode::RangeType;
      case Row:
        return GetRowPosClamped(dest);
      case Team:
        return GetAreaPosClamped(dest);
      case Center:
        return GetCenterPosClamped(dest);
      default:
        return GetShoujiPosClamped(dest);
    }
  };
  // Zero stands for no main target. In that case flights aim at the point of the last part placed,
  // since the loop leaves its point in currDestPos.
  Vector3 mainPoint{0};
  for (const auto& part : Shown(destEffects)) {
    currDestPos = pointOf(part->CreatePoint);
    if (part->forceGround) currDestPos.y = GetCenterPosClamped(dest).y;
    UpdateEffect(part->m_Effect, currDestPos);
    if (part->isMainTarget) mainPoint = currDestPos;
    Flip(*part, isFlipped);
  }
  if (mainPoint != Vector3(0)) currDestPos = mainPoint;
}

void SkillEffectConfig::UpdateFlyingEffect(Vector3 shifaPos, Vector3 shoujiPos,
                                           const scenix::SharedRef<FlyEffectNode>& item) {
  const FlyEffectNode& part = *item;
  if (!part.m_Effect) return;
  // Both ends get the caster's ground height, which makes the flight level.
  if (part.forceGround) shifaPos.y = shoujiPos.y = GetCenterPosClamped(SourceNode).y;
  Vector3 way = shoujiPos - shifaPos;
  // Only the direction and length lose their height here; the flight still starts at the height of
  // shifaPos.
  if (part.overrideY) way.y = 0;
  const Fit fit = FitFlight(part.destPoint - part.sourcePoint, way);
  const Vector3 scale = part.StretchedScale(fit.stretch);
  if (isBodyRevert) part.FixMirrorModle();

  const scenix::Quaternion flip =
      part.flipFlying ? scenix::FromEuler(kTurnedRound) : scenix::kNoRotation;
  // The product applies from right to left: the authored rotation, then the half turn that swaps
  // the ends, then the turn towards the target.
  const scenix::Quaternion rotation = fit.turn * flip * part.oriQuat;
  // The end of the flight that is to lie at the caster, in the part's own space.
  const Vector3 anchor = scenix::TransformPoint(
      part.oriWorld2LocalMat, part.flipFlying ? part.destPoint : part.sourcePoint);
  Vector3 angles = scenix::ToEuler(rotation);
  // The roll that came out of the product is replaced, so a flight is either upright or rolled
  // over by half a turn.
  angles.z = flyEffectNeedReverse ? 180 : 0;

  Transform& place = *part.m_Effect->GetTransform();
  // Solves for the place that puts the anchor on shifaPos. Take a part authored at z = 2 with
  // scale 2 and ends at 0 and 5, whose anchors are -1 and 1.5. For a way of 10 along z the scale
  // is 4, so from a start at 0 the place is 4 and the far end lies at 4 + 4 * 1.5 = 10.
  place.SetPosition(shifaPos - rotation * (scale * anchor));
  place.SetEulerAngles(angles);
  place.SetLocalScale(scale);
}

void SkillEffectConfig::UpdateBodyEffect() {
  // The caster given with a target wins over the node given alone.
  if (SourceNode)
    targetNode = SourceNode;
  else if (baseNode)
    targetNode = baseNode;
  if (!targetNode || !targetNode->card) return;
  for (const auto& part : Shown(bodyEffects)) {
    targetBodyTrans = FindCarrier(*part);
    UpdateEffect(part->m_Effect, targetBodyTrans->GetPosition());
    if (part->synAngle) part->m_Effect->GetTransform()->SetRotation(targetBodyTrans->GetRotation());
  }
}

// Needs a targetNode with a card, which UpdateBodyEffect has checked. A part that names no bone,
// or one the model lacks, is carried by the model itself.
Ref<Transform> SkillEffectConfig::FindCarrier(const BodyEffectNode& part) {
  const Ref<Transform> model = targetNode->card->GetTransform();
  if (part.BoneName.empty() || part.BoneName == "null") return model;
  if (const Ref<Transform> bone = GetBoneTrans(targetNode, part.BoneName)) return bone;
  if (scenix::Device::Profile().isEditor) {
    // Switching the component off keeps the error from being logged again each frame; Initialize
    // switches it on again.
    SetEnabled(false);
    Log::Error("[Skill Effect] Can't find any bone names[{0}], please check effect:{1}",
               part.BoneName, GetName());
  }
  return model;
}

void SkillEffectConfig::Update() {
  if (!IsInit) return;
  if (!bodyEffects.empty()) UpdateBodyEffect();
  if (!needUpdateSource || !SourceNode) return;
  for (const auto& part : Shown(flyEffects)) {
    if (part->StartBone.empty()) continue;
    const Ref<Transform> bone = GetBoneTrans(SourceNode, part->StartBone);
    // Without the bone the flight starts at the cast point, or at the node's place if there is no
    // card.
    UpdateFlyingEffect(bone ? bone->GetPosition() : GetShifaPosClamped(SourceNode), currDestPos,
                       part);
  }
}

void SkillEffectConfig::Reset() {
  for (const auto& part : Shown(bodyEffects)) ResetEffect(part->m_Effect);
  for (const auto& part : Shown(sourceEffects)) ResetEffect(part->m_Effect);
  // Target parts go back only if they can be flipped, as Awake recorded no others. Parts that
  // Initialize destroyed don't return, and needDestroy stays set.
  for (const auto& part : Shown(destEffects)) ResetFestEffect(part);
  for (const auto& part : Shown(flyEffects)) ResetFlyingEffect(part);
  IsInit = false;
  flyEffectNeedReverse = false;
  targetBodyTrans = nullptr;
  targetNode = nullptr;
}

void SkillEffectConfig::ResetFestEffect(const scenix::SharedRef<DestEffectNode>& item) const {
  if (item->flipBySide) PutBack(*item);
}

void SkillEffectConfig::ResetFlyingEffect(const scenix::SharedRef<FlyEffectNode>& item) const {
  PutBack(*item);
}

bool SkillEffectConfig::GetWaitShowEffect() const {
  return canWaitShowEffect;
}

void SkillEffectConfig::SetWaitShowEffect(bool v) {
  canWaitShowEffect = v;
}

Ref<Transform> SkillEffectConfig::GetBoneTrans(AnyNode node, const std::string& boneName) const {
  if (node && node->card) return node->card->GetBonePointByName(boneName);
  Log::Error("node is null or card is null");
  return nullptr;
}

Vector3 SkillEffectConfig::GetShifaPosClamped(Node node) const {
  return node->card ? node->card->GetShifaPoint() : node->GetTransform()->GetPosition();
}

// Unlike GetShifaPosClamped this accepts a null node.
Vector3 SkillEffectConfig::GetShoujiPosClamped(Node node) const {
  return node && node->card ? node->card->GetShoujiPoint() : Vector3(0);
}

namespace {
using SkillConfig = SkillEffectConfig;
// Only the four part lists are marked as stored; the other fields hold the state of a use. Tweak
// has two forms, so each has to be picked by its signature.
const auto kSkillEffectConfig =
    scenix::Register<SkillConfig, EffectPlacement>()
        .Field<&SkillConfig::bodyEffects>()
        .Stored()
        .Field<&SkillConfig::sourceEffects>()
        .Stored()
        .Field<&SkillConfig::destEffects>()
        .Stored()
        .Field<&SkillConfig::flyEffects>()
        .Stored()
        .Field<&SkillConfig::flyEffectNeedReverse>()
        .Field<&SkillConfig::needDestroy>()
        .Field<&SkillConfig::baseNode>()
        .Field<&SkillConfig::SourceNode>()
        .Field<&SkillConfig::isBodyRevert>()
        .Field<&SkillConfig::currDestPos>()
        .Field<&SkillConfig::needUpdateSource>()
        .Field<&SkillConfig::thisIndex>()
        .Field<&SkillConfig::IsInit>()
        .Field<&SkillConfig::canWaitShowEffect>()
        .Field<&SkillConfig::targetBodyTrans>()
        .Field<&SkillConfig::targetNode>()
        .Method<&SkillConfig::Awake>()
        .Method<&SkillConfig::Update>()
        .Method<&SkillConfig::Initialize>()
        .Method<scenix::Overload<void(SkillConfig::AnyNode)>(&SkillConfig::Tweak)>()
        .Method<scenix::Overload<void(SkillConfig::Node, SkillConfig::Node)>(&SkillConfig::Tweak)>()
        .Method<&SkillConfig::Reset>()
        .Method<&SkillConfig::GetWaitShowEffect>()
        .Method<&SkillConfig::SetWaitShowEffect>()
        .Method<&SkillConfig::UpdateFlyingEffect>()
        .Method<&SkillConfig::UpdateBodyEffect>()
        .Method<&SkillConfig::GetBoneTrans>()
        .Method<&SkillConfig::GetShifaPosClamped>()
        .Method<&SkillConfig::GetShoujiPosClamped>()
        .Method<&SkillConfig::ResetFestEffect>()
        .Method<&SkillConfig::ResetFlyingEffect>();
}  // namespace

}  // namespace Druv::Battle
