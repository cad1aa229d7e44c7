#pragma once

#include <cstdint>
#include <memory>

#include "core/util/random_core.h"
#include "engine/math/math.h"
#include "engine/object/shared_ref.h"

namespace Druv::Common {

// Samplers over a generator. How many numbers each one draws, and in which order, is part of what
// callers rely on: it never changes. An absent generator throws NullReference.
class Random {
 public:
  using Core = scenix::SharedRef<RandomCore>;

  static float RangedRandom(const Core& core, float min, float max);
  // From min on, without max. With min above max: from min down, without max. Equal: no number is
  // drawn.
  static int32_t RangedRandom(const Core& core, int32_t min, int32_t max);
  static float Random01(const Core& core);

  static scenix::Vector3 RandomUnitVector(const Core& core);
  static scenix::Vector3 RandomUnitVector2(const Core& core);  // in the x-y plane

  static scenix::Quaternion RandomQuaternion(const Core& core);
  static scenix::Quaternion RandomQuaternionUniformDistribution(const Core& core);

  static scenix::Vector3 RandomPointInsideCube(const Core& core, const scenix::Vector3& extents);
  // Each component lies in (min, max] or in [-max, -min].
  static scenix::Vector3 RandomPointBetweenCubes(const Core& core, const scenix::Vector3& min,
                                                 const scenix::Vector3& max);
  static scenix::Vector3 RandomPointInsideUnitSphere(const Core& core);
  static scenix::Vector3 RanomPointInsideEllipsoid(const Core& core,
                                                   const scenix::Vector3& extents);
  static scenix::Vector3 RandomPointBetweenSphere(const Core& core, float minRadius,
                                                  float maxRadius);
  static scenix::Vector3 RandomPointBetweenEllipsoid(const Core& core,
                                                     const scenix::Vector3& maxExtents,
                                                     float minRange);
  static scenix::Vector2 RandomPointInsideUnitCircle(const Core& core);
  static scenix::Vector3 RandomBarycentricCoord(const Core& core);
};

}  // namespace Druv::Common
