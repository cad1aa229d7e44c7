/*
 * Gives a model's object a Card when it wakes, and turns the model's authored points into offsets
 * along the world's axes. ResetCurScale writes turned copies of the points, and SetCurScale
 * multiplies those copies in place. The authored points are never written here, so a reset can
 * start from them again. After the model turns, the offsets are stale until the next reset.
 */
#include "battle/playback/actors/card_config.h"

#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_mesh_simplify.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {
constexpr float kDefaultAttackRange = 3;
}

void CardConfig::Awake() {
  // A Card that is already on the object is kept, so waking doesn't add a second one.
  if (!GetSceneObject()->GetComponent<Card>()) GetSceneObject()->AddComponent<Card>();
}

float CardConfig::AttackRange() const {
  // Exactly -1 stands for the default of 3. Any other value is returned as it is, 0 included.
  return AttackRangeFixed == -1 ? kDefaultAttackRange : AttackRangeFixed;
}

// Pitch and roll are ignored, so heights stay as authored: half a turn takes (1, 1, 2) to (-1, 1,
// -2). Without a scene object the result is zero.
Vector3 CardConfig::SetupAngle(const Vector3& pos) const {
  if (!GetSceneObject()) return Vector3(0);
  return AngleAxis(GetTransform()->GetEulerAngles().y, {0, 1, 0}) * pos;
}

void CardConfig::ResetCurScale() {
  // Without this check SetupAngle would answer zero for each point and wipe the present offsets.
  if (!GetSceneObject()) return;
  oriAnchor = SetupAngle(anchor);
  oriShifaPoint = SetupAngle(shifaPoint);
  oriShoujiPoint = SetupAngle(shoujiPoint);
  oriBuffHeadPoint = SetupAngle(buffHeadPoint);
  oriBuffCenterPoint = SetupAngle(buffCenterPoint);
}

// Factors add up: an offset of (0, 1, 0) scaled by 2 and then by 3 ends at (0, 6, 0). For a scale
// relative to the authored size, call ResetCurScale first.
void CardConfig::SetCurScale(float scale) {
  oriAnchor *= scale;
  oriShifaPoint *= scale;
  oriShoujiPoint *= scale;
  oriBuffHeadPoint *= scale;
  oriBuffCenterPoint *= scale;
}

namespace {
const bool kAlignments = RegisterEnum<CardConfig::Alignment, CardConfig::Alignment::Model_3D>();
// The computed AttackRange is registered as a property, beside the AttackRangeFixed field it is
// derived from.
const auto kCardConfig = Register<CardConfig, Component>()
                             .Method<&CardConfig::Awake>()
                             .Property<&CardConfig::AttackRange>()
                             .Method<&CardConfig::SetupAngle>()
                             .Method<&CardConfig::ResetCurScale>()
                             .Method<&CardConfig::SetCurScale>()
                             .Field<&CardConfig::anchor>()
                             .Field<&CardConfig::center>()
                             .Field<&CardConfig::AttackRangeFixed>()
                             .Field<&CardConfig::size>()
                             .Field<&CardConfig::shifaPoint>()
                             .Field<&CardConfig::shoujiPoint>()
                             .Field<&CardConfig::buffHeadPoint>()
                             .Field<&CardConfig::buffCenterPoint>()
                             .Field<&CardConfig::frontPosition>()
                             .Field<&CardConfig::standEffectPath>()
                             .Field<&CardConfig::oriAnchor>()
                             .Field<&CardConfig::oriShifaPoint>()
                             .Field<&CardConfig::oriShoujiPoint>()
                             .Field<&CardConfig::oriBuffHeadPoint>()
                             .Field<&CardConfig::oriBuffCenterPoint>()
                             .Field<&CardConfig::oriFrontPosition>()
                             .Field<&CardConfig::aligment>()
                             .Field<&CardConfig::cardMeshSimplifys>();
const auto kRelate = Register<CardRelate>()
                         .Field<&CardRelate::heroID>()
                         .Field<&CardRelate::heroName>()
                         .Field<&CardRelate::card>()
                         .Field<&CardRelate::config>();
const auto kCatalogue =
    Register<CardConfigAssets, DataAsset>().Field<&CardConfigAssets::RelateList>();
}  // namespace

}  // namespace Druv::Battle
