#pragma once

#include <string>

#include "engine/math/rotation.h"
#include "engine/scene/scene_object.h"

// The parts of a skill's effect, as a SkillEffectConfig lists them.
namespace Druv::Battle {

struct EffectNode {
  scenix::Ref<scenix::SceneObject> m_Effect;  // a node without one is passed over
  bool needScale = false;                     // takes the scale of the caster's model
};

struct PointEffectNode : EffectNode {
  // Of the target: its hit point, its row, its side, or the centre of the field.
  enum class RangeType { Point = 0, Row = 1, Team = 2, Center = 3 };

  RangeType CreatePoint = RangeType::Point;
  bool forceGround = false;  // at the height of the field's centre
  bool flipBySide = false;   // turned round when the caster stands behind the target

  // Its local place as it was made; only with `flipBySide`.
  scenix::Vector3 oriPos{0};
  scenix::Quaternion oriQuat = scenix::kNoRotation;
  scenix::Vector3 oriScale{1};
};

// Follows a model or one of its bones.
struct BodyEffectNode : EffectNode {
  BodyEffectNode() { needScale = true; }

  std::string BoneName = "null";  // this and the empty name: the model itself
  bool synAngle = true;           // turns with it, too
};

struct SourceEffectNode : PointEffectNode {
  scenix::Vector3 offset{0};     // from the caster's model; zero: at its cast point
  bool PreviewPosition = false;  // for the authors' tools
};

struct DestEffectNode : PointEffectNode {
  bool NeedClone() const;  // each target gets one

  bool isMainTarget = false;  // flights aim at it
};

// Reaches from the caster to the target.
struct FlyEffectNode : EffectNode {
  // The axes that grow with the distance. Default: none; None: the scale is 1.
  enum class StretchMode {
    Stretch_Default = 0,
    Stretch_XYZ = 1,
    Stretch_XZ = 2,
    Stretch_XY = 3,
    Stretch_X = 4,
    Stretch_Y = 5,
    Stretch_Z = 6,
    Stretch_None = 7
  };

  void FixMirrorModle() const;  // turns `FixTarget` to `MirrorFix`
  scenix::Vector3 StretchedScale(float ratio) const;

  bool NeedClone = true;
  bool flipFlying = false;  // turned round, with its end at the caster
  bool forceGround = false;
  StretchMode stretch = StretchMode::Stretch_Z;
  scenix::Vector3 sourcePoint{0};  // the flight as it was authored
  scenix::Vector3 destPoint{0, 0, 5};
  std::string StartBone;   // of the caster; the flight follows it in each frame
  bool overrideY = false;  // stays level
  scenix::Ref<scenix::Transform> FixTarget;
  scenix::Vector3 MirrorFix{0};
  bool PreviewTrack = false;  // for the authors' tools

  // Its place as it was made.
  scenix::Vector3 oriPos{0};
  scenix::Quaternion oriQuat = scenix::kNoRotation;
  scenix::Vector3 oriScale{1};
  scenix::Matrix4 oriWorld2LocalMat{1};
};

}  // namespace Druv::Battle
