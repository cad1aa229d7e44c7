/*
 * Checks the polygon tests, the segment and vector helpers and the list hash on small shapes whose
 * answers can be worked out by hand. The tables pair each input with its expected result and name
 * the failing case in the message. The tests share no state, so their order doesn't matter.
 */
#include <cstdint>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "core/util/int_array_comparer.h"
#include "core/util/math_util.h"
#include "core/util/vector_extension.h"
#include "engine/base/error.h"

namespace {

using Common::MathUtil;
using global::Vector2Extension;
using scenix::Vector2;

TEST(MathUtil, PointsInsideConvexPolygons) {
  // A hexagon, both ways round.
  const std::vector<Vector2> left = {{1, 0}, {3, 0}, {4, 2}, {3, 4}, {1, 4}, {0, 2}};
  // Reversing the corners turns the counter-clockwise hexagon into a clockwise one.
  const std::vector<Vector2> right(left.rbegin(), left.rend());
  EXPECT_TRUE(MathUtil::IsConvexCCW(left));
  EXPECT_FALSE(MathUtil::IsConvexCCW(right));
  EXPECT_FALSE(MathUtil::IsConvexCCW({{0, 0}, {1, 1}}));

  // Some points lie close to a slanted edge: at y = 0.5 the left side is at x = 0.75, so (0.4,
  // 0.5) is outside though within the bounding box.
  const std::pair<Vector2, bool> cases[] = {
      {{2, 2}, true},       {{1.1f, 0.1f}, true},  {{3.9f, 2.1f}, true},  {{0.2f, 2}, true},
      {{2.9f, 3.9f}, true}, {{0.2f, 3.5f}, false}, {{3.9f, 0.5f}, false}, {{2, 4.1f}, false},
      {{2, -0.1f}, false},  {{-1, 2}, false},      {{0.4f, 0.5f}, false}, {{5, 2}, false},
      {{-1, 4}, false}};  // on the line through the first and the last corner
  for (const auto& [point, inside] : cases) {
    EXPECT_EQ(MathUtil::IsInConvex(point, left), inside) << point.x << " " << point.y;
    EXPECT_EQ(MathUtil::IsInConvex(point, right), inside) << point.x << " " << point.y;
  }
  EXPECT_THROW(MathUtil::IsInConvex({0, 0}, {{0, 0}, {1, 1}}), scenix::Error);
}

TEST(Vector2Extension, SegmentsCross) {
  struct Case {
    const char* name;
    Vector2 a1, a2, b1, b2;
    bool crosses;
    Vector2 at;
  };
  // Misses list {} as their point, so the distance check below expects (0, 0) for them too.
  const Case cases[] = {
      {"diagonals", {0, 0}, {2, 2}, {0, 2}, {2, 0}, true, {1, 1}},
      {"short ones apart", {0, 0}, {0.5f, 0}, {-0.2f, -0.3f}, {-0.2f, 0.3f}, false, {}},
      {"tiny ones", {0, 0}, {0.002f, 0.002f}, {0, 0.002f}, {0.002f, 0}, true, {0.001f, 0.001f}},
      {"an end on the other", {0, 0}, {2, 0}, {1, 0}, {1, 1}, true, {1, 0}},
      {"a shared end", {0, 0}, {1, 1}, {1, 1}, {2, 0}, false, {}},
      {"parallel", {0, 0}, {1, 1}, {0, 1}, {1, 2}, false, {}},
      {"behind the start", {0, 0}, {1, 0}, {-1, -1}, {-1, 1}, false, {}}};
  for (const Case& c : cases) {
    Vector2 at;
    EXPECT_EQ(Vector2Extension::Intersects(c.a1, c.a2, c.b1, c.b2, at), c.crosses) << c.name;
    EXPECT_NEAR(glm::distance(at, c.at), 0, 1e-6) << c.name;
  }
}

TEST(Vector2Extension, CrossIsCutToWholeNumbers) {
  // The product is 1.9 * -1 = -1.9. Cut toward zero it is -1; rounding down would give -2.
  EXPECT_EQ(Vector2Extension::GetCross({0, 0}, {1.9f, 0}, {0, -1}), -1);
  // 1e18 doesn't fit into 32 bits, and the largest value is expected instead of a wrapped one.
  EXPECT_EQ(Vector2Extension::GetCross({0, 0}, {1e9f, 0}, {0, 1e9f}), INT32_MAX);
  const Vector2 turned = Vector2Extension::Rotate({1, 0}, 90);
  EXPECT_NEAR(turned.y, 1, 1e-6);
  // Opposite vectors share a line but not a direction.
  EXPECT_TRUE(Vector2Extension::SameLine({1, 1}, {-2, -2}));
  EXPECT_FALSE(Vector2Extension::SameDirection({1, 1}, {-2, -2}));
}

TEST(IntArrayComparer, HashesByPlace) {
  const Druv::Common::IntArrayComparer comparer;
  EXPECT_EQ(comparer.GetHashCode({}), 17);
  // 17 * 23 + 1 = 392; an empty list keeps the starting 17.
  EXPECT_EQ(comparer.GetHashCode({1}), 392);
  EXPECT_NE(comparer.GetHashCode({1, 2}), comparer.GetHashCode({2, 1}));
  EXPECT_FALSE(comparer.Equals({1, 2}, {2, 1}));
  EXPECT_TRUE(comparer.Equals({}, {}));
}

}  // namespace
