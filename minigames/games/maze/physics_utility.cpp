/*
 * Turns the engine's optional ray hits into forms that are easy for scripts to take: a flag with
 * an out parameter, a distance, a yes or no, or a point.
 */
#include "minigames/games/maze/physics_utility.h"

#include "engine/draw/camera.h"
#include "engine/object/register.h"

namespace Druv::Game {

using namespace scenix;

namespace {

constexpr float kSight = 100000;

}  // namespace

bool PhysicsUtility::Raycast(const Vector3& origin, const Vector3& direction, float maxDistance,
                             int32_t layerMask, RayHit& hitInfo) {
  const auto hit = Physics::Raycast({origin, direction}, maxDistance, layerMask);
  // A miss overwrites hitInfo with a default hit, so nothing of an earlier cast stays in it.
  hitInfo = hit.value_or(RayHit());
  return hit.has_value();
}

double PhysicsUtility::RaycastDist(const Vector3& origin, const Vector3& direction,
                                   float maxDistance, int32_t layerMask) {
  RayHit hit;
  return Raycast(origin, direction, maxDistance, layerMask, hit) ? hit.distance : -1;
}

bool PhysicsUtility::Linecast(const Vector3& start, const Vector3& end, int32_t layerMask) {
  return Physics::Linecast(start, end, layerMask).has_value();
}

Vector3 PhysicsUtility::ScreenPosToWorldPos(float screenPosX, float screenPosY, int32_t layer) {
  const Ref<Camera> camera = Camera::GetMain();
  if (!camera) return Vector3(0);
  // Here layer is the number of one layer, not a mask as in the casts above, so it is turned into
  // a mask first.
  const auto hit = Physics::Raycast(camera->ScreenToRay({screenPosX, screenPosY}), kSight,
                                    layer == -1 ? Layers::Mask("Terrain") : Layers::Bit(layer));
  // A miss, a missing camera and a hit exactly at the world's origin all give the same result.
  return hit ? hit->point : Vector3(0);
}

namespace {
const auto kUtility = Register<PhysicsUtility>()
                          .Method<&PhysicsUtility::Raycast>()
                          .Method<&PhysicsUtility::RaycastDist>()
                          .Method<&PhysicsUtility::Linecast>()
                          .Method<&PhysicsUtility::ScreenPosToWorldPos>(-1);
}

}  // namespace Druv::Game
