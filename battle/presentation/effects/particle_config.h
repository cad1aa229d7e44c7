#pragma once

#include <array>
#include <string>
#include <utility>

#include "battle/presentation/effects/effect_placement.h"
#include "engine/base/ordered_map.h"
#include "engine/math/rotation.h"

namespace Druv::Battle {

// The older form of SkillEffectConfig, with a field for each kind of part; any may be absent. Its
// holder calls Reset, Initialize and Tweak for each use.
class ParticleConfig : public EffectPlacement {
 public:
  enum class EffectTypeFlag {
    Source = 1,
    SourceRow = 2,
    SourceArea = 4,
    Flying = 8,
    Dest = 16,
    DestRow = 32,
    DestArea = 64,
    Center = 128,
    CenterFliped = 256,
    Body = 512
  };
  // The axes of the flight that grow with the distance. Default: y; None: the scale is 1.
  enum class StretchMode {
    Stretch_Default = 0,
    Stretch_XYZ = 1,
    Stretch_X = 2,
    Stretch_Y = 3,
    Stretch_Z = 4,
    Stretch_None = 5
  };
  struct TransformInfo {
    Vector3 localPosition{0};
    scenix::Quaternion localRotation = scenix::kNoRotation;
    Vector3 localScale{1};
  };

  void Awake() override;
  void Update() override;

  void Reset();
  // A copy that isn't the main one shows only the parts of `cloneFlag`.
  void Initialize(bool isMain, Node node);
  void Tweak(Node source, Node dest);

  void StretchFlyingEffect(const Vector3& shifaPos, const Vector3& shoujiPos);
  void StretchFlyingEffect(Node source, Node dest);
  void FlipCenterEffect(Node source, Node dest, const Vector3& center);
  // Of the card that stands in for the node's own, if there is one.
  Vector3 GetShifaPosClamped(Node node) const;   // the cast point; without a card, the node's place
  Vector3 GetShoujiPosClamped(Node node) const;  // the hit point; without a card, zero

  void ActiveEffect(Effect go, int32_t flag) const;  // hides it unless copies show it
  void CombineVisibleFlag(Effect obj, EffectTypeFlag flag);
  void ResetVisible(Effect obj, EffectTypeFlag flag) const;
  void ResetTransform(const std::string& effectName, Effect go) const;
  void ResetFlyingEffect(Effect go) const;
  void DebugEffectPos(const std::string& tag, Effect effect, const std::string& pos) const;

  Effect bodyEffect;
  Effect sourceEffect;
  Effect sourceRowEffect;
  Effect sourceAreaEffect;
  Effect flyingEffect;
  bool flipFlying = false;  // turned about z, with its end at the caster
  Effect destEffect;
  Effect destRowEffect;
  Effect destAreaEffect;
  Effect centerEffect;
  Effect centerFlipedEffect;  // upside down when the caster stands above the target
  int32_t cloneFlag =
      static_cast<int32_t>(EffectTypeFlag::Flying) | static_cast<int32_t>(EffectTypeFlag::Dest);
  Vector3 sourcePoint{0};  // the flight as it was authored
  Vector3 destPoint{0};
  StretchMode stretch = StretchMode::Stretch_Default;
  bool overrideSourcePoint = false;  // these three: the node's place instead of the card's point
  bool overrideDestPoint = false;
  bool forceDestGround = false;

  // As it was made.
  int32_t visibleFlag = 0;
  scenix::OrderedMap<std::string, TransformInfo> effectTransformSet;
  Vector3 oriPos{0};  // these four: of the flight
  scenix::Quaternion oriQuat = scenix::kNoRotation;
  Vector3 oriScale{1};
  scenix::Matrix4 oriWorld2LocalMat{1};

  scenix::Ref<scenix::Transform> bodyTrans;  // what `bodyEffect` follows
  bool isBodyRevert = false;
  float bodyScale = 0;
  scenix::Quaternion tempRote = scenix::kNoRotation;

 private:
  std::array<std::pair<Effect, EffectTypeFlag>, 10> GetParts() const;
  Vector3 StretchedScale(float ratio) const;
};

}  // namespace Druv::Battle
