#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/math/curve.h"
#include "engine/scene/transform.h"

namespace Common_Util {

// One flying object. Its path is in two halves, before and after the curve's middle.
struct BezierAnimationInfo {
  float GetProgress() const;  // the curve's parameter at `curTime`
  bool IsFlying() const { return delayStartTime <= curTime && !IsFinished(); }
  bool IsFinished() const { return curTime > duration + delayStartTime; }

  int64_t groupId = 0;
  int32_t spawnIndex = 0;  // in its group's arrays
  scenix::Ref<scenix::Transform> selfTransform;
  bool isClone = false;                // made for this flight, and ended with it
  std::vector<scenix::Vector3> paths;  // start, control and end point
  std::optional<scenix::Curve> speedCurve1;
  std::optional<scenix::Curve> speedCurve2;
  float bezierRatio1 = 0;  // each half's share of the length, and of the time
  float bezierRatio2 = 0;
  float bezierRatio1Time = 0;
  float bezierRatio2Time = 0;
  float duration = 0;
  float delayStartTime = 0;
  float curTime = 0;  // since the request
};

// The flights of one request.
struct BezierAnimationGroup {
  void Dispose();  // ends the copies that are left
  const std::vector<scenix::SharedRef<BezierAnimationInfo>>& GetInfos() const {
    return bezierAnimationInfos;
  }

  int64_t groupId = 0;
  int32_t spawnCount = 0;
  int32_t curSpawnIndex = 0;
  bool isLocalPos = false;
  std::vector<scenix::SharedRef<BezierAnimationInfo>> bezierAnimationInfos;  // still flying
  float groupExeTime = 0;
  scenix::Delegate<void()> finishCallBack;

  // One entry for each flight, also after it has ended.
  std::vector<scenix::Ref<scenix::Transform>> transformAccessArray;
  std::vector<float> tNativeArray;
  std::vector<scenix::Vector3> pNativeArray1, pNativeArray2, pNativeArray3;
  std::vector<scenix::Vector3> positions;  // what the job works out
};

// Works out where each object of a group is. Workers run it, so it touches no transform.
struct BezierJob {
  // At either end of its curve an object is left where it is.
  bool Moves(size_t index) const { return tArray[index] > 0 && tArray[index] < 1; }
  void Execute(size_t index, scenix::Vector3& position) const;

  const std::vector<scenix::Vector3>& pathArray1;
  const std::vector<scenix::Vector3>& pathArray2;
  const std::vector<scenix::Vector3>& pathArray3;
  const std::vector<float>& tArray;
  bool isLocalPos;
};

}  // namespace Common_Util
