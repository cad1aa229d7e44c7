#pragma once

#include "engine/base/ordered_map.h"
#include "ui/motion/bezier_animation_group.h"

namespace Common_Util {

inline scenix::Vector3 QuadraticPoint(float t, const scenix::Vector3& p0, const scenix::Vector3& p1,
                                      const scenix::Vector3& p2) noexcept {
  return (1 - t) * (1 - t) * p0 + 2 * (1 - t) * t * p1 + t * t * p2;
}

// Flies objects along curves, as coins fly to the purse. One component, in a scene that stays,
// moves all flights at each physics step; they end with it, without their callbacks. Main thread.
//
// A target flies `spawnCount` times, `interval` apart: first itself, and it is hidden at its end,
// then copies, which are destroyed. With two numbers in `randRadius` each flight bends through a
// random point of that ring around the start, in place of the given middle one. The callback comes
// when the last flight of the request has ended. A request that makes no sense is logged.
class BezierAnimationHelper : public scenix::Component {
 public:
  using Vector3 = scenix::Vector3;
  using Target = scenix::Ref<scenix::Transform>;
  using Targets = std::optional<std::vector<Target>>;
  using Points = std::optional<std::vector<Vector3>>;
  using Counts = std::optional<std::vector<int32_t>>;
  using Speed = std::optional<scenix::Curve>;
  using Radii = std::vector<float>;
  using Callback = scenix::Delegate<void()>;
  using Group = scenix::SharedRef<BezierAnimationGroup>;

  static void AddBezierPath(Target target, const Points& points, float duration,
                            const Speed& speedCurve1, const Speed& speedCurve2, int32_t spawnCount,
                            float interval, const Radii& randRadius, const Callback& callback,
                            bool isLocalPos, float delay);
  // All targets on one path.
  static void AddAnimByMulGoBezierPath(const Targets& targets, const Points& points, float duration,
                                       const Speed& speedCurve1, const Speed& speedCurve2,
                                       int32_t spawnCount, float interval, const Radii& randRadius,
                                       const Callback& callback, bool isLocalPos, float delay);
  // Each on its own, whose middle point is the origin. Without counts each flies once.
  static void AddAnimByMulGoMulBezierPath(const Targets& targets, const Points& startPoints,
                                          const Points& endPoints, float duration,
                                          const Speed& speedCurve1, const Speed& speedCurve2,
                                          const Counts& spawnCountArray, float interval,
                                          const Radii& randRadius, const Callback& callback,
                                          bool isLocalPos, float delay);

  // The same with speeds out of the component's tables, whose last entries can't be chosen.
  static void AddBezierPathAndCurveType(Target target, const Points& points, float duration,
                                        int32_t speedCurveType, int32_t spawnCount, float interval,
                                        const Radii& randRadius, const Callback& callback,
                                        bool isLocalPos, float delay);
  static void AddAnimByMulGoBezierPathAndCurveType(const Targets& targets, const Points& points,
                                                   float duration, int32_t speedCurveType,
                                                   int32_t spawnCount, float interval,
                                                   const Radii& randRadius,
                                                   const Callback& callback, bool isLocalPos,
                                                   float delay);
  static void AddAnimByMulGoMulBezierPathAndCurveType(
      const Targets& targets, const Points& startPoints, const Points& endPoints, float duration,
      int32_t speedCurveType, const Counts& spawnCountArray, float interval,
      const Radii& randRadius, const Callback& callback, bool isLocalPos, float delay);

  static Vector3 CalculateBezierPoint(float t, const Vector3& p0, const Vector3& p1,
                                      const Vector3& p2);
  static Vector3 CalculateBezierPoint(float t, const std::vector<Vector3>& controlPoints);
  static float BinomialCoefficient(int32_t n, int32_t k);
  static float Factorial(int32_t n);
  static Vector3 BezierDerivative(float t, const Vector3& p0, const Vector3& p1, const Vector3& p2);
  static float LengthAtT(float t, const Vector3& p0, const Vector3& p1, const Vector3& p2);
  static float CalculateBezierLengthUsingSimpson(const Vector3& p0, const Vector3& p1,
                                                 const Vector3& p2, float tStart, float tEnd,
                                                 int32_t precisionSteps);
  static scenix::Vector2 GetRandomPointInCircle(float minRadius, float maxRadius);
  static int64_t GenerateId();

  void Awake() override;
  void FixedUpdate() override;
  void OnDestroy() override;

  static inline scenix::Ref<BezierAnimationHelper> instance;
  static inline scenix::OrderedMap<int64_t, Group> BezierAnimationGroups;

  std::vector<scenix::Curve> speedCurves1{2};  // of the first half of a path, by type
  std::vector<scenix::Curve> speedCurves2{2};

 private:
  static const bool kSteps;

  static std::pair<Speed, Speed> SpeedsOf(int32_t speedCurveType);
  static Group AddBezierPathInner(Group group, Target target, const Points& points, float duration,
                                  const Speed& speedCurve1, const Speed& speedCurve2,
                                  int32_t spawnCount, float interval, const Radii& randRadius,
                                  const Callback& callback, bool isLocalPos, float delay);
  static void DealNativeInner(const Group& group);
  static void DoUpdate(float deltaTime);
  static void Finish(const scenix::SharedRef<BezierAnimationInfo>& info);
  static void ScheduleBezierJob(const Group& flights);

  static inline int64_t s_InstanceId = 0;
};

}  // namespace Common_Util
