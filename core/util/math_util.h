#pragma once

#include <vector>

#include "engine/math/math.h"

namespace Common {

// Tests on convex polygons, given by their corners in order. Any thread.
class MathUtil {
 public:
  // Whether the corners run counter-clockwise with y pointing up. False for fewer than three.
  static bool IsConvexCCW(const std::vector<scenix::Vector2>& convex);
  // Whether the point lies inside; the corners may run either way. Throws Error for fewer than
  // three.
  static bool IsInConvex(const scenix::Vector2& point, const std::vector<scenix::Vector2>& convex);
};

}  // namespace Common
