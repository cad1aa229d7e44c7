#pragma once

#include <string>
#include <vector>

#include "engine/math/shapes.h"
#include "world/lod/level_detail_manager.h"

namespace Druv::Script {

// For the scripts of the world map. Main thread.
class ClientUtils {
 public:
  static scenix::Ref<LevelDetailManager> GetLodManager();  // `lodManager`; made when there is none
  static float GetLodDistance();
  static void ClearCore();

  // The middle of a tile. Tiles are counted toward zero, so those on both sides of an axis are one.
  static scenix::Vector2 GetCenterByPos(const scenix::Vector2& pos, float tile_width);
  static bool RectLeftBottomContains(const scenix::Rect& rect, const scenix::Vector2& point);
  // Where the view's corners meet the plane, from the lower left one counter-clockwise: behind the
  // camera for one that looks away from it, at the origin for one that looks along it.
  static std::vector<scenix::Vector3> GetCameraCornors(scenix::Ref<scenix::Camera> camera,
                                                       const scenix::Plane& plane);

  static void Print(const scenix::Value& obj, const std::string& name);  // as JSON
};

}  // namespace Druv::Script
