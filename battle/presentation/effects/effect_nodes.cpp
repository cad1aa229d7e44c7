/*
 * Holds the small rules that the parts of a skill's effect work out for themselves, and registers
 * their types with the engine. Whoever places a part asks it whether each target needs a copy, or
 * which scale fits the distance, and does the moving itself. Nothing here changes a node;
 * FixMirrorModle turns the transform that its node refers to.
 */
#include "battle/presentation/effects/effect_nodes.h"

#include "engine/object/register.h"

namespace Druv::Battle {

using scenix::Vector3;

// Worked out from `CreatePoint`: a hit point belongs to one target, while a row, a side or the
// field's centre isn't tied to a single one.
bool DestEffectNode::NeedClone() const {
  return CreatePoint == RangeType::Point;
}

// The angles are set, not added, so calling it again changes nothing. They are relative to the
// parent of `FixTarget`.
void FlyEffectNode::FixMirrorModle() const {
  if (FixTarget) FixTarget->SetLocalEulerAngles(MirrorFix);
}

// Multiplies the authored scale axis by axis. With `oriScale` (2, 2, 2) and a ratio of 1.5,
// Stretch_XZ gives (3, 2, 3).
Vector3 FlyEffectNode::StretchedScale(float ratio) const {
  switch (stretch) {
    using enum StretchMode;
    case Stretch_XYZ:
      return oriScale * ratio;
    case Stretch_XZ:
      return oriScale * Vector3(ratio, 1, ratio);
    case Stretch_XY:
      return oriScale * Vector3(ratio, ratio, 1);
    case Stretch_X:
      return oriScale * Vector3(ratio, 1, 1);
    case Stretch_Y:
      return oriScale * Vector3(1, ratio, 1);
    case Stretch_Z:
      return oriScale * Vector3(1, 1, ratio);
    // Drops the authored scale as well, so an `oriScale` of 2 becomes 1 here but stays 2 in the
    // default case.
    case Stretch_None:
      return Vector3(1);
    default:
      return oriScale;
  }
}

namespace {

using scenix::Register;

// The constant exists so that the registration runs while the program's statics are set up; the
// lambda lets the enum's names stand unqualified.
const bool kRanges = [] {
  using enum PointEffectNode::RangeType;
  return scenix::RegisterEnum<PointEffectNode::RangeType, Point, Row, Team, Center>();
}();
const bool kStretchMode = [] {
  using enum FlyEffectNode::StretchMode;
  return scenix::RegisterEnum<FlyEffectNode::StretchMode, Stretch_Default, Stretch_XYZ, Stretch_XZ,
                              Stretch_XY, Stretch_X, Stretch_Y, Stretch_Z, Stretch_None>();
}();
const auto kNode =
    Register<EffectNode>().Field<&EffectNode::m_Effect>().Field<&EffectNode::needScale>();
const auto kPoint = Register<PointEffectNode, EffectNode>()
                        .Field<&PointEffectNode::CreatePoint>()
                        .Field<&PointEffectNode::forceGround>()
                        .Field<&PointEffectNode::flipBySide>()
                        .Field<&PointEffectNode::oriPos>()
                        .Field<&PointEffectNode::oriQuat>()
                        .Field<&PointEffectNode::oriScale>();
const auto kBody = Register<BodyEffectNode, EffectNode>()
                       .Field<&BodyEffectNode::BoneName>()
                       .Field<&BodyEffectNode::synAngle>();
const auto kSource = Register<SourceEffectNode, PointEffectNode>()
                         .Field<&SourceEffectNode::offset>()
                         .Field<&SourceEffectNode::PreviewPosition>();
// NeedClone is a property here because it is computed from `CreatePoint`; a flight stores its own
// as a field.
const auto kDest = Register<DestEffectNode, PointEffectNode>()
                       .Field<&DestEffectNode::isMainTarget>()
                       .Property<&DestEffectNode::NeedClone>();
const auto kFly = Register<FlyEffectNode, EffectNode>()
                      .Field<&FlyEffectNode::NeedClone>()
                      .Field<&FlyEffectNode::flipFlying>()
                      .Field<&FlyEffectNode::forceGround>()
                      .Field<&FlyEffectNode::stretch>()
                      .Field<&FlyEffectNode::sourcePoint>()
                      .Field<&FlyEffectNode::destPoint>()
                      .Field<&FlyEffectNode::StartBone>()
                      .Field<&FlyEffectNode::overrideY>()
                      .Field<&FlyEffectNode::FixTarget>()
                      .Field<&FlyEffectNode::MirrorFix>()
                      .Field<&FlyEffectNode::PreviewTrack>()
                      .Field<&FlyEffectNode::oriPos>()
                      .Field<&FlyEffectNode::oriQuat>()
                      .Field<&FlyEffectNode::oriScale>()
                      .Field<&FlyEffectNode::oriWorld2LocalMat>()
                      .NotStored()
                      .Method<&FlyEffectNode::FixMirrorModle>();

}  // namespace

}  // namespace Druv::Battle
