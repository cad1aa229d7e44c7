/*
 * Places the parts of an effect around a caster and a target. Awake records how the parts were
 * made, Reset puts them back, Initialize hides what a copy doesn't show, and Tweak moves the parts
 * to the points of the two nodes and fits the flight between them. Update then keeps the body
 * effect on the caster's card. Initialize can hide parts but not show them, so Reset has to come
 * first to bring back what an earlier use has hidden.
 */
#include "battle/presentation/effects/particle_config.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/layout/layout_positions.h"
#include "battle/presentation/effects/transform_snapshot.h"
#include "engine/base/log.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using scenix::Transform;
using scenix::Vector3;

namespace {
constexpr char kCenterFliped[] = "centerFlipedEffect";
constexpr Vector3 kUpsideDown{0, 0, 180};
}  // namespace

// Pairs each part with its bit, so that the loops below treat all parts alike. Absent parts are in
// the list as null references, which is why the methods that take a part check it.
auto ParticleConfig::GetParts() const -> std::array<std::pair<Effect, EffectTypeFlag>, 10> {
  using enum EffectTypeFlag;
  return {{{sourceEffect, Source},
           {sourceRowEffect, SourceRow},
           {sourceAreaEffect, SourceArea},
           {flyingEffect, Flying},
           {destEffect, Dest},
           {destRowEffect, DestRow},
           {destAreaEffect, DestArea},
           {centerEffect, Center},
           {centerFlipedEffect, CenterFliped},
           {bodyEffect, Body}}};
}

// Has to run while the parts still stand as they were authored, since Reset and
// StretchFlyingEffect work from what is recorded here.
void ParticleConfig::Awake() {
  if (flyingEffect) {
    const Transform& place = *flyingEffect->GetTransform();
    oriPos = place.GetLocalPosition();
    oriQuat = place.GetLocalRotation();
    oriScale = place.GetLocalScale();
    // Leads from the world, as it was at authoring, into the flight's own space.
    // StretchFlyingEffect takes `sourcePoint` or `destPoint` through it.
    oriWorld2LocalMat = place.GetWorldToLocal();
  }
  for (const auto& [part, flag] : GetParts()) CombineVisibleFlag(part, flag);
  if (centerFlipedEffect) {
    const auto place = TransformSnapshot::Of(*centerFlipedEffect->GetTransform());
    effectTransformSet.Set(kCenterFliped, {place.pos, place.rotate, place.scale});
  }
}

// Follows the card in each frame, as it may move after Tweak. Position and rotation are copied,
// the scale is not. Once the card has ended, the effect stays where it is.
void ParticleConfig::Update() {
  if (!bodyTrans || !bodyEffect) return;
  tempRote = bodyTrans->GetRotation();
  UpdateEffect(bodyEffect, bodyTrans->GetPosition());
  bodyEffect->GetTransform()->SetRotation(tempRote);
}

void ParticleConfig::Reset() {
  for (const auto& [part, flag] : GetParts()) {
    ResetVisible(part, flag);
    ResetEffect(part);
  }
  // These two come after the loop, which has moved all parts to the origin of their parents, and
  // would be undone by it if they came first.
  ResetTransform(kCenterFliped, centerFlipedEffect);
  ResetFlyingEffect(flyingEffect);
}

void ParticleConfig::Initialize(bool isMain, Node) {
  if (isMain) return;
  for (const auto& [part, flag] : GetParts()) ActiveEffect(part, static_cast<int32_t>(flag));
}

// `source` must exist. `dest` may be null only if the effect has no row or area part for the
// target and no active flipped centre; the hit part and the flight then go to the world's origin.
void ParticleConfig::Tweak(Node source, Node dest) {
  const Vector3 start = GetShifaPosClamped(source);
  const Vector3 center = GetCenterPosClamped(source);
  // The hit part and the flight share this point, so an effect with an area part sends both of
  // them to the area instead of the hit point.
  const Vector3 end = destAreaEffect ? GetAreaPosClamped(dest) : GetShoujiPosClamped(dest);
  UpdateEffect(sourceEffect, start);
  UpdateEffect(sourceRowEffect, GetRowPosClamped(source));
  UpdateEffect(sourceAreaEffect, GetAreaPosClamped(source));
  UpdateEffect(destEffect, end);
  // UpdateEffect would pass over an absent part, but its argument is worked out first and would
  // read `dest`; the check prevents that.
  if (destRowEffect) UpdateEffect(destRowEffect, GetRowPosClamped(dest));
  UpdateEffect(destAreaEffect, end);
  UpdateEffect(centerEffect, center);
  if (bodyEffect) {
    // Without a card this is null, which makes Update leave the body effect alone.
    bodyTrans = source->card ? source->card->GetTransform() : nullptr;
    isBodyRevert = source->order < kSidePositions;
    if (dest && dest->card) bodyScale = dest->card->thisOrderSize;
  }
  FlipCenterEffect(source, dest, center);
  StretchFlyingEffect(start, end);
}

// A copy whose flipped centre was hidden by Initialize returns here, before either node is read.
// The angles are set afresh, so repeated calls don't add up, and nodes of equal height leave the
// effect upright.
void ParticleConfig::FlipCenterEffect(Node source, Node dest, const Vector3& center) {
  if (!centerFlipedEffect || !centerFlipedEffect->IsActiveSelf()) return;
  const bool isAbove =
      source->GetTransform()->GetPosition().y > dest->GetTransform()->GetPosition().y;
  UpdateEffect(centerFlipedEffect, center);
  centerFlipedEffect->GetTransform()->SetLocalEulerAngles(isAbove ? kUpsideDown : Vector3(0));
}

// Aims at the hit point even if there is an area part, unlike Tweak.
void ParticleConfig::StretchFlyingEffect(Node source, Node dest) {
  StretchFlyingEffect(GetShifaPosClamped(source), GetShoujiPosClamped(dest));
}

// Lays the flight between two world points, starting from the recorded pose, so it can be called
// repeatedly. With an unrotated flight authored from (0, 0, 0) to (0, 4, 0), the default stretch
// and a way from (1, 0, 0) to (1, 8, 0), the ratio is 2, the scale (1, 2, 1) and the position (1,
// 0, 0); the far end then lands on (1, 8, 0).
void ParticleConfig::StretchFlyingEffect(const Vector3& shifaPos, const Vector3& shoujiPos) {
  if (!flyingEffect) return;
  const Fit fit = FitFlight(destPoint - sourcePoint, shoujiPos - shifaPos);
  const Vector3 scale = StretchedScale(fit.stretch);
  const scenix::Quaternion flip = flipFlying ? scenix::FromEuler(kUpsideDown) : scenix::kNoRotation;
  // Read from the right: first the authored rotation, then the half turn about z, last the turn
  // into the wanted direction.
  const scenix::Quaternion rotation = fit.turn * flip * oriQuat;
  // The point of the flight, in its own space, that has to lie at the caster. A flipped flight is
  // held by its far end.
  const Vector3 anchor =
      scenix::TransformPoint(oriWorld2LocalMat, flipFlying ? destPoint : sourcePoint);
  Transform& place = *flyingEffect->GetTransform();
  // A local point ends up at position + rotation * (scale * point). Solved for the position, this
  // pins the anchor to `shifaPos`.
  place.SetPosition(shifaPos - rotation * (scale * anchor));
  place.SetRotation(rotation);
  place.SetLocalScale(scale);
}

Vector3 ParticleConfig::StretchedScale(float ratio) const {
  switch (stretch) {
    using enum StretchMode;
    case Stretch_XYZ:
      return oriScale * ratio;
    case Stretch_X:
      return oriScale * Vector3(ratio, 1, 1);
    case Stretch_Z:
      return oriScale * Vector3(1, 1, ratio);
    // The authored scale is dropped here as well, not just the ratio.
    case Stretch_None:
      return Vector3(1);
    // Stretch_Default and Stretch_Y share this case.
    default:
      return oriScale * Vector3(1, ratio, 1);
  }
}

Vector3 ParticleConfig::GetShifaPosClamped(Node node) const {
  if (!node->card || overrideSourcePoint) return node->GetTransform()->GetPosition();
  return node->card->GetAvatarCard()->GetShifaPoint();
}

// The card is checked before the overrides, so a node without one gives zero even when its own
// place is asked for.
Vector3 ParticleConfig::GetShoujiPosClamped(Node node) const {
  if (!node || !node->card) return Vector3(0);
  if (overrideDestPoint || forceDestGround) return node->GetTransform()->GetPosition();
  return node->card->GetAvatarCard()->GetShoujiPoint();
}

// With the default `cloneFlag` of 8 + 16 = 24, the flight (8) stays, since 24 & 8 is 8, while the
// centre (128) is hidden, since 24 & 128 is 0.
void ParticleConfig::ActiveEffect(Effect go, int32_t flag) const {
  if (go && (cloneFlag & flag) == 0) go->SetActive(false);
}

void ParticleConfig::CombineVisibleFlag(Effect obj, EffectTypeFlag flag) {
  if (obj) visibleFlag |= static_cast<int32_t>(flag);
}

void ParticleConfig::ResetVisible(Effect obj, EffectTypeFlag flag) const {
  if (obj) obj->SetActive((visibleFlag & static_cast<int32_t>(flag)) != 0);
}

// Awake stores a transform under the name of the flipped centre alone; under a name that isn't in
// the set, nothing is moved.
void ParticleConfig::ResetTransform(const std::string& effectName, Effect go) const {
  const TransformInfo* info = effectName.empty() ? nullptr : effectTransformSet.Find(effectName);
  if (!go || info == nullptr) return;
  TransformSnapshot{info->localPosition, info->localRotation, info->localScale}.Restore(
      *go->GetTransform());
}

void ParticleConfig::ResetFlyingEffect(Effect go) const {
  if (go) TransformSnapshot{oriPos, oriQuat, oriScale}.Restore(*go->GetTransform());
}

// Logs the caller's text next to the real world position, rounded to two decimals, so that the two
// can be compared.
void ParticleConfig::DebugEffectPos(const std::string& tag, Effect effect,
                                    const std::string& pos) const {
  if (!effect) return;
  const Vector3 real = effect->GetTransform()->GetPosition();
  scenix::Log::Error("{0}{1}\tpos:{2}, realPos:{3}", tag, effect->GetName(), pos,
                     scenix::Format("({0:F2}, {1:F2}, {2:F2})", real.x, real.y, real.z));
}

namespace {
using Config = ParticleConfig;
using enum Config::EffectTypeFlag;
using enum Config::StretchMode;
const bool kFlags =
    scenix::RegisterEnum<Config::EffectTypeFlag, Source, SourceRow, SourceArea, Flying, Dest,
                         DestRow, DestArea, Center, CenterFliped, Body>();
const bool kParticleConfigModes =
    scenix::RegisterEnum<Config::StretchMode, Stretch_Default, Stretch_XYZ, Stretch_X, Stretch_Y,
                         Stretch_Z, Stretch_None>();
const auto kInfo = scenix::Register<Config::TransformInfo>()
                       .Field<&Config::TransformInfo::localPosition>()
                       .Field<&Config::TransformInfo::localRotation>()
                       .Field<&Config::TransformInfo::localScale>();
// StretchFlyingEffect has two forms, so each is picked by its signature.
const auto kParticleConfig =
    scenix::Register<Config, EffectPlacement>()
        .Field<&Config::bodyEffect>()
        .Field<&Config::sourceEffect>()
        .Field<&Config::sourceRowEffect>()
        .Field<&Config::sourceAreaEffect>()
        .Field<&Config::flyingEffect>()
        .Field<&Config::flipFlying>()
        .Field<&Config::destEffect>()
        .Field<&Config::destRowEffect>()
        .Field<&Config::destAreaEffect>()
        .Field<&Config::centerEffect>()
        .Field<&Config::centerFlipedEffect>()
        .Field<&Config::cloneFlag>()
        .Field<&Config::sourcePoint>()
        .Field<&Config::destPoint>()
        .Field<&Config::stretch>()
        .Field<&Config::overrideSourcePoint>()
        .Field<&Config::overrideDestPoint>()
        .Field<&Config::forceDestGround>()
        .Field<&Config::visibleFlag>()
        .Field<&Config::effectTransformSet>()
        .Field<&Config::oriPos>()
        .Field<&Config::oriQuat>()
        .Field<&Config::oriScale>()
        .Field<&Config::oriWorld2LocalMat>()
        .NotStored()
        .Field<&Config::bodyTrans>()
        .Field<&Config::isBodyRevert>()
        .Field<&Config::bodyScale>()
        .Field<&Config::tempRote>()
        .Method<scenix::Overload<void(const Vector3&, const Vector3&)>(
            &Config::StretchFlyingEffect)>()
        .Method<scenix::Overload<void(Config::Node, Config::Node)>(&Config::StretchFlyingEffect)>()
        .Method<&Config::Awake>()
        .Method<&Config::Update>()
        .Method<&Config::Reset>()
        .Method<&Config::Initialize>()
        .Method<&Config::Tweak>()
        .Method<&Config::FlipCenterEffect>()
        .Method<&Config::GetShifaPosClamped>()
        .Method<&Config::GetShoujiPosClamped>()
        .Method<&Config::ActiveEffect>()
        .Method<&Config::CombineVisibleFlag>()
        .Method<&Config::ResetVisible>()
        .Method<&Config::ResetTransform>()
        .Method<&Config::ResetFlyingEffect>()
        .Method<&Config::DebugEffectPos>();
}  // namespace

}  // namespace Druv::Battle
