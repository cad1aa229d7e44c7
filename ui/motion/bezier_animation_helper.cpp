/*
 * Flies objects, and copies of them, along quadratic curves. A request goes through
 * AddBezierPathInner, which checks it and makes one info for each flight, and then once through
 * DealNativeInner, which lays the finished group out in arrays. Groups wait in the static
 * BezierAnimationGroups under their id. From there the one active instance advances them in
 * FixedUpdate: DoUpdate ends flights whose time is up, works out the progress of the others and
 * has ScheduleBezierJob move the objects. When a group's last flight ends, its callback runs and
 * the group is removed.
 */
#include "ui/motion/bezier_animation_helper.h"

#include <algorithm>
#include <utility>

#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/frame/jobs.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Common_Util {

using Helper = BezierAnimationHelper;
using scenix::Log;
using scenix::Vector3;

namespace {

constexpr int32_t kLengthSteps = 1000;
// Serves both as the batch size for the workers and as the largest group that is worked out
// without them.
constexpr int kJobBatch = 256;

// Shares the flight's time between the halves of its path by their lengths.
void SplitByLength(BezierAnimationInfo& info) {
  const auto length = [&p = info.paths](float from, float to) {
    return Helper::CalculateBezierLengthUsingSimpson(p[0], p[1], p[2], from, to, kLengthSteps);
  };
  const float first = length(0, 0.5f);
  const float whole = first + length(0.5f, 1);
  // Halves of length 3 and 1 with a duration of 2 give shares of 0.75 and 0.25 and times of 1.5
  // and 0.5. If all points coincide the length is 0, and an even split avoids dividing by it.
  info.bezierRatio1 = whole > 0 ? first / whole : 0.5f;
  info.bezierRatio2 = 1 - info.bezierRatio1;
  info.bezierRatio1Time = info.bezierRatio1 * info.duration;
  info.bezierRatio2Time = info.bezierRatio2 * info.duration;
}

// The copy gets the same parent, and its place is then set to match the original.
Helper::Target CopyOf(const scenix::Transform& target) {
  const Helper::Target copy =
      scenix::SceneObject::Instantiate(target.GetSceneObject(), target.GetParent())->GetTransform();
  copy->SetPosition(target.GetPosition());
  copy->SetRotation(target.GetRotation());
  copy->SetLocalScale(target.GetLocalScale());
  return copy;
}

void Place(scenix::Transform& object, const Vector3& position, bool isLocal) {
  isLocal ? object.SetLocalPosition(position) : object.SetPosition(position);
}

}  // namespace

void Helper::AddBezierPath(Target target, const Points& points, float duration,
                           const Speed& speedCurve1, const Speed& speedCurve2, int32_t spawnCount,
                           float interval, const Radii& randRadius, const Callback& callback,
                           bool isLocalPos, float delay) {
  // A refused request yields no group, which DealNativeInner passes over.
  DealNativeInner(AddBezierPathInner(nullptr, target, points, duration, speedCurve1, speedCurve2,
                                     spawnCount, interval, randRadius, callback, isLocalPos,
                                     delay));
}

void Helper::AddAnimByMulGoBezierPath(const Targets& targets, const Points& points, float duration,
                                      const Speed& speedCurve1, const Speed& speedCurve2,
                                      int32_t spawnCount, float interval, const Radii& randRadius,
                                      const Callback& callback, bool isLocalPos, float delay) {
  if (!targets) throw scenix::NullReference("there are no objects to fly");
  Group group;
  // The group is handed from one target to the next, so all of them share one id and one callback,
  // which waits for the last flight. Three targets with a spawnCount of 2 make six flights,
  // numbered 0 to 5, and the delays begin anew with each target.
  for (const Target& target : scenix::Walk(*targets))
    group = AddBezierPathInner(group, target, points, duration, speedCurve1, speedCurve2,
                               spawnCount, interval, randRadius, callback, isLocalPos, delay);
  // Called once, after the loop, because it appends all infos of the group. Called after each of
  // two single flights, it would leave three entries for two flights.
  DealNativeInner(group);
}

void Helper::AddAnimByMulGoMulBezierPath(const Targets& targets, const Points& startPoints,
                                         const Points& endPoints, float duration,
                                         const Speed& speedCurve1, const Speed& speedCurve2,
                                         const Counts& spawnCountArray, float interval,
                                         const Radii& randRadius, const Callback& callback,
                                         bool isLocalPos, float delay) {
  if (!targets || !startPoints || !endPoints) return Log::Error("传入的控制物体数和路线为null！");
  const size_t count = targets->size();
  // Without counts each object flies once, with no copies.
  const std::vector<int32_t> copies = spawnCountArray.value_or(std::vector<int32_t>(count, 1));
  if (count == 0 || startPoints->size() != count || endPoints->size() != count ||
      copies.size() != count) {
    return Log::Error("需要控制的物体数量和路线条数不一致！或者为0");
  }
  Group group;
  for (size_t i = 0; i < count; ++i) {
    // The control point is the origin, unless randRadius holds two values; AddBezierPathInner then
    // replaces it for each flight.
    const Points points = std::vector{(*startPoints)[i], Vector3(0), (*endPoints)[i]};
    group = AddBezierPathInner(group, (*targets)[i], points, duration, speedCurve1, speedCurve2,
                               copies[i], interval, randRadius, callback, isLocalPos, delay);
  }
  DealNativeInner(group);
}

// Returns no curves if there is no instance, if its two lists differ in length or if the type is
// not accepted. GetProgress then advances evenly over the duration.
std::pair<Helper::Speed, Helper::Speed> Helper::SpeedsOf(int32_t speedCurveType) {
  if (!instance || instance->speedCurves1.size() != instance->speedCurves2.size()) return {};
  if (speedCurveType < 0 || speedCurveType >= std::ssize(instance->speedCurves1) - 1) return {};
  const auto type = static_cast<size_t>(speedCurveType);
  return {instance->speedCurves1[type], instance->speedCurves2[type]};
}

void Helper::AddBezierPathAndCurveType(Target target, const Points& points, float duration,
                                       int32_t speedCurveType, int32_t spawnCount, float interval,
                                       const Radii& randRadius, const Callback& callback,
                                       bool isLocalPos, float delay) {
  // The lookup happens at the request, so an instance that awakes later does not give its curves
  // to flights already under way.
  const auto [first, second] = SpeedsOf(speedCurveType);
  AddBezierPath(target, points, duration, first, second, spawnCount, interval, randRadius, callback,
                isLocalPos, delay);
}

void Helper::AddAnimByMulGoBezierPathAndCurveType(const Targets& targets, const Points& points,
                                                  float duration, int32_t speedCurveType,
                                                  int32_t spawnCount, float interval,
                                                  const Radii& randRadius, const Callback& callback,
                                                  bool isLocalPos, float delay) {
  const auto [first, second] = SpeedsOf(speedCurveType);
  AddAnimByMulGoBezierPath(targets, points, duration, first, second, spawnCount, interval,
                           randRadius, callback, isLocalPos, delay);
}

void Helper::AddAnimByMulGoMulBezierPathAndCurveType(
    const Targets& targets, const Points& startPoints, const Points& endPoints, float duration,
    int32_t speedCurveType, const Counts& spawnCountArray, float interval, const Radii& randRadius,
    const Callback& callback, bool isLocalPos, float delay) {
  const auto [first, second] = SpeedsOf(speedCurveType);
  AddAnimByMulGoMulBezierPath(targets, startPoints, endPoints, duration, first, second,
                              spawnCountArray, interval, randRadius, callback, isLocalPos, delay);
}

Helper::Group Helper::AddBezierPathInner(Group group, Target target, const Points& points,
                                         float duration, const Speed& speedCurve1,
                                         const Speed& speedCurve2, int32_t spawnCount,
                                         float interval, const Radii& randRadius,
                                         const Callback& callback, bool isLocalPos, float delay) {
  // The negated comparison also refuses a duration that is not a number. The group comes back
  // unchanged, so in a request for several objects a bad entry is left out and the others still
  // fly.
  if (!target || spawnCount < 1 || !(duration > 0) || !points || points->size() != 3) {
    Log::Error("参数错误！检测路径点是否是3个点，动画时间是否大于0");
    return group;
  }
  if (!group) {
    group = std::make_shared<BezierAnimationGroup>();
    group->groupId = GenerateId();
  }
  // These are overwritten with each target of a group, while spawnCount adds up over them.
  group->isLocalPos = isLocalPos;
  group->finishCallBack = callback;
  group->spawnCount += spawnCount;

  BezierAnimationInfo model;
  model.groupId = group->groupId;
  model.paths = *points;
  model.speedCurve1 = speedCurve1;
  model.speedCurve2 = speedCurve2;
  model.duration = duration;
  const bool bends = randRadius.size() == 2;
  // With a fixed control point the lengths are the same for all flights, so they are worked out
  // once here and copied with the model. With a random one each flight needs its own split, below.
  if (!bends) SplitByLength(model);

  for (int32_t i = 0; i < spawnCount; ++i) {
    const auto info = std::make_shared<BezierAnimationInfo>(model);
    // The index keeps counting across the targets of a group and must match the order of
    // bezierAnimationInfos, since DealNativeInner builds the arrays in that order.
    info->spawnIndex = group->curSpawnIndex++;
    // With an interval of 0.5 and a delay of 1, the flights begin at 1, 1.5 and 2.
    info->delayStartTime = static_cast<float>(i) * interval + delay;
    // The first flight uses the target itself, the rest use copies, which Finish and Dispose
    // destroy.
    info->isClone = i > 0;
    info->selfTransform = info->isClone ? CopyOf(*target) : target;
    // Hidden until its turn comes; DoUpdate shows it again once the delay has passed.
    if (info->delayStartTime > 0) info->selfTransform->GetSceneObject()->SetActive(false);
    if (bends) {
      const Radii& ring = randRadius;
      info->paths[1] = info->paths[0] + Vector3(GetRandomPointInCircle(ring[0], ring[1]), 0);
      SplitByLength(*info);
    }
    // The object must be put at its start here, because BezierJob::Moves leaves it alone while its
    // progress is 0.
    Place(*info->selfTransform, info->paths[0], isLocalPos);
    group->bezierAnimationInfos.push_back(info);
  }
  BezierAnimationGroups.Set(group->groupId, group);
  return group;
}

// Has to run before any flight of the group ends, while entry i still belongs to the info whose
// spawnIndex is i. The new progress entries are 0, so nothing moves before DoUpdate has filled
// them.
void Helper::DealNativeInner(const Group& group) {
  if (!group) return;
  for (const auto& info : group->bezierAnimationInfos) {
    group->transformAccessArray.push_back(info->selfTransform);
    group->pNativeArray1.push_back(info->paths[0]);
    group->pNativeArray2.push_back(info->paths[1]);
    group->pNativeArray3.push_back(info->paths[2]);
  }
  group->tNativeArray.resize(group->transformAccessArray.size());
  group->positions.resize(group->transformAccessArray.size());
}

int64_t Helper::GenerateId() {
  // Going back to 0 on reaching the largest value keeps the next increment from overflowing.
  if (++s_InstanceId == INT64_MAX) s_InstanceId = 0;
  return s_InstanceId;
}

void Helper::DoUpdate(float deltaTime) {
  // Finish erases from the very lists walked here, so the ended flights are gathered first and
  // finished afterwards.
  std::vector<scenix::SharedRef<BezierAnimationInfo>> waitDeleteList;
  for (const auto& [id, group] : scenix::Walk(BezierAnimationGroups)) {
    for (const auto& info : scenix::Walk(group->bezierAnimationInfos)) {
      if (info->IsFinished()) waitDeleteList.push_back(info);
    }
  }
  for (const auto& info : waitDeleteList) Finish(info);

  // An object that is shown may ask for further flights, or end them all.
  std::vector<Group> groups;
  for (const auto& [id, group] : BezierAnimationGroups) groups.push_back(group);
  for (const Group& group : groups) {
    for (const auto& info : scenix::Walk(group->bezierAnimationInfos)) {
      const auto index = static_cast<size_t>(info->spawnIndex);
      // A group that has been disposed of, or not yet laid out, has no entry to write to. Progress
      // is taken before the clock advances, so a flight's first step is at time 0. With a duration
      // of 0.05, no delay or speed curves and steps of 0.02 it goes through 0, 0.4 and 0.8; the
      // clock then stands at 0.06 and the next call ends the flight.
      if (index < group->tNativeArray.size()) group->tNativeArray[index] = info->GetProgress();
      info->curTime += deltaTime;
      if (info->IsFlying() && info->selfTransform)
        info->selfTransform->GetSceneObject()->SetActive(true);
    }
    // Runs after the loop, when the progress of the whole group is up to date.
    ScheduleBezierJob(group);
    group->groupExeTime += deltaTime;
  }
}

void Helper::Finish(const scenix::SharedRef<BezierAnimationInfo>& info) {
  const Group* found = BezierAnimationGroups.Find(info->groupId);
  if (found == nullptr) return Log::Error("未找到对应的动画组{0}", info->groupId);
  // Holds the group by a reference of its own, because the callback may empty
  // BezierAnimationGroups and leave `found` pointing nowhere.
  const Group group = *found;
  if (info->selfTransform) {
    const auto object = info->selfTransform->GetSceneObject();
    // A copy is destroyed, while the caller's own object is only hidden.
    info->isClone ? Destroy(object) : object->SetActive(false);
  }
  // The argument must not refer to an element of this list, since std::erase moves elements while
  // it compares; DoUpdate passes those of waitDeleteList. The arrays keep their entry, so the
  // indices of the remaining flights stay valid.
  std::erase(group->bezierAnimationInfos, info);
  if (!group->bezierAnimationInfos.empty()) return;
  // The group is still registered while its callback runs. A flight requested from there gets a
  // group with a new id and is not touched by the removal below.
  if (group->finishCallBack) scenix::Guard(group->finishCallBack);
  group->Dispose();
  BezierAnimationGroups.Erase(info->groupId);
}

void Helper::ScheduleBezierJob(const Group& flights) {
  BezierAnimationGroup& group = *flights;
  const BezierJob job{group.pNativeArray1, group.pNativeArray2, group.pNativeArray3,
                      group.tNativeArray, group.isLocalPos};
  const auto work = [&](int begin, int end) {
    for (auto i = static_cast<size_t>(begin); i < static_cast<size_t>(end); ++i)
      job.Execute(i, group.positions[i]);
  };
  const int count = static_cast<int>(group.positions.size());
  if (count <= kJobBatch)
    work(0, count);  // sooner done than a worker wakes
  else
    scenix::Jobs::ScheduleParallel(count, kJobBatch, work).Complete();
  for (size_t i = 0; i < group.positions.size(); ++i) {
    const Target& object = group.transformAccessArray[i];
    // The object may be gone, as a copy is once its flight has ended.
    if (object && job.Moves(i)) Place(*object, group.positions[i], job.isLocalPos);
  }
}

// The first helper to awake becomes the instance; a later one just warns and stays idle.
void Helper::Awake() {
  if (instance)
    Log::Warning("\"{0}\" moves no flights: \"{1}\" does so already", GetName(),
                 instance->GetName());
  else
    instance = this;
}

void Helper::FixedUpdate() {
  // The groups are shared, so a second helper advancing them as well would make the flights run at
  // double speed.
  if (instance.Get() == this) DoUpdate(scenix::Time::FixedDelta());
}

void Helper::OnDestroy() {
  if (instance.Get() != this) return;
  instance = nullptr;
  // The map is emptied before the groups are disposed of, so the loop runs over a list that
  // nothing else can reach. The finish callbacks are not called.
  for (const auto& [id, group] : std::exchange(BezierAnimationGroups, {})) group->Dispose();
}

namespace {

// Hands the map out as const, so that the property registered below can be read but not replaced.
const scenix::OrderedMap<int64_t, Helper::Group>& Groups() {
  return Helper::BezierAnimationGroups;
}

const auto kHelper = scenix::Register<Helper, scenix::Component>()
                         .Field<&Helper::instance>()
                         .Property<&Groups>("BezierAnimationGroups")
                         .Field<&Helper::speedCurves1>()
                         .Field<&Helper::speedCurves2>()
                         .Method<&Helper::AddBezierPath>()
                         .Method<&Helper::AddBezierPathAndCurveType>()
                         .Method<&Helper::AddAnimByMulGoBezierPath>()
                         .Method<&Helper::AddAnimByMulGoBezierPathAndCurveType>()
                         .Method<&Helper::AddAnimByMulGoMulBezierPath>()
                         .Method<&Helper::AddAnimByMulGoMulBezierPathAndCurveType>()
                         .Method<&Helper::GenerateId>()
                         .Method<&Helper::FixedUpdate>();

}  // namespace

const bool BezierAnimationHelper::kSteps = scenix::Extend<BezierAnimationHelper>()
                                               .Step<&BezierAnimationHelper::AddBezierPathInner>()
                                               .Step<&BezierAnimationHelper::DealNativeInner>()
                                               .Step<&BezierAnimationHelper::DoUpdate>()
                                               .Step<&BezierAnimationHelper::ScheduleBezierJob>();

}  // namespace Common_Util
