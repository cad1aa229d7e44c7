#pragma once

#include <cstdint>

#include "engine/physics/physics.h"

namespace Druv::Game {

// Ray casts for the scripts' handling of touches.
class PhysicsUtility {
 public:
  static bool Raycast(const scenix::Vector3& origin, const scenix::Vector3& direction,
                      float maxDistance, int32_t layerMask, scenix::RayHit& hitInfo);
  // -1 without a hit.
  static double RaycastDist(const scenix::Vector3& origin, const scenix::Vector3& direction,
                            float maxDistance, int32_t layerMask);
  static bool Linecast(const scenix::Vector3& start, const scenix::Vector3& end, int32_t layerMask);
  // What the main camera sees there on one layer; -1 is "Terrain". The origin when that is nothing.
  static scenix::Vector3 ScreenPosToWorldPos(float screenPosX, float screenPosY, int32_t layer);
};

}  // namespace Druv::Game
