/*
 * Holds the per-flight arithmetic and the clean-up for groups of objects flying along quadratic
 * curves. GetProgress turns a flight's clock into a curve parameter, which is kept in the group's
 * tNativeArray, and BezierJob::Execute turns that into a position.
 */
#include "ui/motion/bezier_animation_group.h"

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "ui/motion/bezier_animation_helper.h"

namespace Common_Util {

// Each half of the path is decided on its own: with its speed curve it is eased within its share,
// without one it follows the plain share of the duration. With bezierRatio1 = 0.25 and a duration
// of 4, the first half takes 1; at time 2.5 the second is 1.5 / 3 = 0.5 through, and a straight
// curve gives 0.25 + 0.5 * 0.75 = 0.625, the same as 2.5 / 4.
float BezierAnimationInfo::GetProgress() const {
  using scenix::InverseLerp;
  const float time = curTime - delayStartTime;
  if (time <= bezierRatio1Time && speedCurve1) {
    return speedCurve1->Evaluate(InverseLerp(0, bezierRatio1Time, time)) * bezierRatio1;
  }
  if (time > bezierRatio1Time && speedCurve2) {
    const float share = InverseLerp(0, bezierRatio2Time, time - bezierRatio1Time);
    return bezierRatio1 + speedCurve2->Evaluate(share) * bezierRatio2;
  }
  return InverseLerp(0, duration, time);
}

void BezierAnimationGroup::Dispose() {
  for (const auto& info : bezierAnimationInfos) {
    // Originals belong to the caller and are left alone; a copy may already have been destroyed
    // elsewhere, hence the second test.
    if (info->isClone && info->selfTransform) Destroy(info->selfTransform->GetSceneObject());
  }
  transformAccessArray.clear();
  tNativeArray.clear();
  for (auto* points : {&pNativeArray1, &pNativeArray2, &pNativeArray3, &positions}) points->clear();
}

void BezierJob::Execute(size_t index, scenix::Vector3& position) const {
  // Reads one index from all four arrays, which must be equally long, and writes to nothing but
  // the given position, so different indices can run on different threads.
  position = QuadraticPoint(tArray[index], pathArray1[index], pathArray2[index], pathArray3[index]);
}

namespace {

using Info = BezierAnimationInfo;
using Group = BezierAnimationGroup;

const auto kInfo = scenix::Register<Info>()
                       .Field<&Info::groupId>()
                       .Field<&Info::spawnIndex>()
                       .Field<&Info::selfTransform>()
                       .Field<&Info::isClone>()
                       .Field<&Info::paths>()
                       .Field<&Info::speedCurve1>()
                       .Field<&Info::speedCurve2>()
                       .Field<&Info::bezierRatio1>()
                       .Field<&Info::bezierRatio2>()
                       .Field<&Info::bezierRatio1Time>()
                       .Field<&Info::bezierRatio2Time>()
                       .Field<&Info::duration>()
                       .Field<&Info::delayStartTime>()
                       .Field<&Info::curTime>();

const auto kGroup = scenix::Register<Group>()
                        .Field<&Group::groupId>()
                        .Field<&Group::spawnCount>()
                        .Field<&Group::curSpawnIndex>()
                        .Field<&Group::isLocalPos>()
                        .Property<&Group::GetInfos>("bezierAnimationInfos")
                        .Field<&Group::groupExeTime>()
                        .Field<&Group::finishCallBack>()
                        .Method<&Group::Dispose>();

}  // namespace

}  // namespace Common_Util
