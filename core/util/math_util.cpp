/*
 * Answers questions about convex polygons from the signs of cross products. IsInConvex first
 * rejects points outside the angle at the first corner, then finds the one edge that matters by
 * binary search, so its cost grows with the logarithm of the corner count.
 */
#include "core/util/math_util.h"

#include "core/util/vector_extension.h"
#include "engine/base/error.h"
#include "engine/object/register.h"

namespace Common {

using global::Vector2Extension;
using scenix::Vector2;

// Takes convexity for granted: the first corner that turns left decides. Corners on a straight
// edge give 0 and are passed over.
bool MathUtil::IsConvexCCW(const std::vector<Vector2>& convex) {
  const size_t count = convex.size();
  if (count < 3) return false;
  for (size_t i = 0; i < count; ++i) {
    const Vector2 next = convex[(i + 1) % count] - convex[i];
    const Vector2 previous = convex[(count + i - 1) % count] - convex[i];
    if (Vector2Extension::Cross(next, previous) > 0) return true;
  }
  return false;
}

// The corners fan out from the first one: the point's place in the fan is searched for, then the
// edge there is tested.
bool MathUtil::IsInConvex(const Vector2& point, const std::vector<Vector2>& convex) {
  if (convex.size() < 3) {
    throw scenix::Error("Convex length must be equal or greater than 3!");
  }
  const auto cross = &Vector2Extension::Cross;
  const Vector2 origin = convex.front();
  const Vector2 toPoint = point - origin;
  const Vector2 first = convex[1] - origin;
  const Vector2 last = convex.back() - origin;
  const bool turnsLeft = cross(first, last) > 0;
  if ((cross(toPoint, first) > 0) == turnsLeft || (cross(toPoint, last) < 0) == turnsLeft) {
    return false;
  }

  size_t low = 2;
  size_t found = convex.size() - 1;  // also for a point on the line to the last corner
  // Finds the first corner past the point's direction. In the hexagon of the tests, (2, 2) lies in
  // line with corner 3, so the search moves on to corner 4, and the edge from 3 to 4 is tested.
  for (size_t high = convex.size(); low < high;) {
    const size_t middle = (low + high - 1) / 2;
    if (turnsLeft != (cross(toPoint, convex[middle] - origin) > 0)) {
      low = middle + 1;
    } else {
      high = middle;
      found = middle;
    }
  }
  const Vector2 from = convex[found - 1];
  return (cross(point - from, convex[found] - from) < 0) == turnsLeft;
}

static const auto kMathUtil = scenix::Register<MathUtil>()
                                  .AnyThread()
                                  .Method<&MathUtil::IsConvexCCW>()
                                  .Method<&MathUtil::IsInConvex>();

}  // namespace Common
