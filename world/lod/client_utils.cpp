/*
 * Offers the map's scripts static helpers around the zoom distance and the camera's view. The
 * LevelDetailManager is fetched at first use into a reference shared by the functions here, and
 * stays there until ClearCore drops it, which the manager calls in its OnDestroy. The rest keeps
 * no state and works from its arguments alone.
 */
#include "world/lod/client_utils.h"

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Script {

using scenix::Vector2;
using scenix::Vector3;

namespace {

scenix::Ref<LevelDetailManager> lodManager;

// Tries the ray first and then its opposite, so a line that slants away from the plane still gives
// a point, behind the ray's origin. A line that meets the plane in neither direction falls through
// to the zero vector.
Vector3 WhereLineMeets(const scenix::Ray& ray, const scenix::Plane& plane) {
  for (const scenix::Ray& way : {ray, scenix::Ray{ray.origin, -ray.direction}}) {
    if (const auto distance = plane.Raycast(way)) return way.GetPoint(*distance);
  }
  return Vector3(0);
}

}  // namespace

scenix::Ref<LevelDetailManager> ClientUtils::GetLodManager() {
  if (!lodManager) lodManager = LevelDetailManager::Instance();
  return lodManager;
}

float ClientUtils::GetLodDistance() {
  return GetLodManager()->GetLodDistance();
}

void ClientUtils::ClearCore() {
  lodManager = nullptr;
}

Vector2 ClientUtils::GetCenterByPos(const Vector2& pos, float tile_width) {
  // With tiles of 100, (250, -50) is divided to (2.5, -0.5) and cut to (2, 0), which gives the
  // middle (250, 50).
  return tile_width * 0.5f + glm::trunc(pos / tile_width) * tile_width;
}

bool ClientUtils::RectLeftBottomContains(const scenix::Rect& rect, const Vector2& point) {
  return rect.Contains(point);
}

std::vector<Vector3> ClientUtils::GetCameraCornors(scenix::Ref<scenix::Camera> camera,
                                                   const scenix::Plane& plane) {
  std::vector<Vector3> corners;
  for (const Vector2 corner : {Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1)}) {
    corners.push_back(WhereLineMeets(camera->ViewportToRay(corner), plane));
  }
  return corners;
}

void ClientUtils::Print(const scenix::Value& obj, const std::string& name) {
  if (!obj.IsAbsent()) scenix::Log::Info("{0}  {1}", name, scenix::WriteJson(obj));
}

namespace {
const auto kUtils = scenix::Register<ClientUtils>()
                        .Property<&ClientUtils::GetLodManager>("lodManager")
                        .Method<&ClientUtils::GetLodDistance>()
                        .Method<&ClientUtils::ClearCore>()
                        .Method<&ClientUtils::GetCenterByPos>()
                        .Method<&ClientUtils::RectLeftBottomContains>()
                        .Method<&ClientUtils::GetCameraCornors>()
                        .Method<&ClientUtils::Print>();
}

}  // namespace Druv::Script
