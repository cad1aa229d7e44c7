/*
 * Splits a polygon into triangles by cutting off one corner at a time. EarClippingTriangulation
 * keeps the indices that aren't cut yet and asks IsEar about each corner in turn, which in turn
 * uses IsPointInTriangle to see that no other vertex lies inside. DecomposeIntoConvexPolygons only
 * turns the indices into points, so its pieces are the same triangles, unmerged.
 */
#include "tools/baking/polygon_decomposer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

namespace {

// By an angle that a float's cosine can tell from none.
bool TurnsLeft(const Vector2& a, const Vector2& b) {
  // The product of both lengths; near 0, as between duplicate points, it is refused before the
  // division. (1, 0) then (0, 1) has cosine 0 and cross product 1 and passes; (1, 0) then (2, 0)
  // has cosine 1 and doesn't.
  const float lengths = std::sqrt(glm::dot(a, a) * glm::dot(b, b));
  return lengths >= 1e-15f && glm::dot(a, b) / lengths < 1 && a.x * b.y - a.y * b.x >= 0;
}

}  // namespace

std::vector<int> PolygonDecomposer::EarClippingTriangulation(const Polygon& vertices) const {
  std::vector<int> triangles;
  if (vertices.size() < 3) return triangles;
  std::vector<int> remaining(vertices.size());
  std::iota(remaining.begin(), remaining.end(), 0);
  for (size_t k = 0; remaining.size() > 3;) {
    const size_t count = remaining.size();
    // A whole round found no ear, and another would find none either.
    if (k == count) {
      Log::Error(
          "Ear clipping failed; possibly due to a non-simple polygon or degenerate vertices.");
      return triangles;
    }
    // Adding count first keeps the unsigned sum from wrapping at k = 0. A square's first ear is 3,
    // 0, 1, which leaves 1, 2, 3 for the end.
    const int prev = remaining[(k + count - 1) % count];
    const int next = remaining[(k + 1) % count];
    if (IsEar(vertices, prev, remaining[k], next, remaining)) {
      triangles.insert(triangles.end(), {prev, remaining[k], next});
      remaining.erase(remaining.begin() + static_cast<ptrdiff_t>(k));
      // The cut gave two corners new neighbours, so one that was refused may be an ear now.
      k = 0;
    } else {
      ++k;
    }
  }
  triangles.insert(triangles.end(), remaining.begin(), remaining.end());
  return triangles;
}

std::vector<PolygonDecomposer::Polygon> PolygonDecomposer::DecomposeIntoConvexPolygons(
    const Polygon& vertices) const {
  std::vector<Polygon> polygons;
  for (const int index : EarClippingTriangulation(vertices)) {
    if (polygons.empty() || polygons.back().size() == 3) polygons.emplace_back();
    polygons.back().push_back(vertices[static_cast<size_t>(index)]);
  }
  return polygons;
}

bool PolygonDecomposer::IsEar(const Polygon& vertices, int vPrev, int vCurr, int vNext,
                              const std::vector<int>& remainingIndices) const {
  // An index outside the polygon, a negative one too, throws here.
  const auto at = [&](int index) { return vertices.at(static_cast<size_t>(index)); };
  if (!TurnsLeft(at(vCurr) - at(vPrev), at(vNext) - at(vCurr))) return false;
  return std::ranges::none_of(remainingIndices, [&](int other) {
    return other != vPrev && other != vCurr && other != vNext &&
           IsPointInTriangle(at(other), at(vPrev), at(vCurr), at(vNext));
  });
}

bool PolygonDecomposer::IsPointInTriangle(Point p, Point a, Point b, Point c) const {
  // Signed, so that s and t are the weights of b and c for either winding. With a (0, 0), b (1, 0)
  // and c (0, 1), the point (0.25, 0.25) is inside, while (0.5, 0.5) sums to 1 and isn't.
  const float twiceArea = b.x * c.y + a.x * (b.y - c.y) + a.y * (c.x - b.x) - b.y * c.x;
  if (twiceArea == 0) return false;
  const float s = (a.y * c.x - a.x * c.y + (c.y - a.y) * p.x + (a.x - c.x) * p.y) / twiceArea;
  const float t = (a.x * b.y - a.y * b.x + (a.y - b.y) * p.x + (b.x - a.x) * p.y) / twiceArea;
  return s > 0 && t > 0 && s + t < 1;
}

namespace {
const auto kPolygonDecomposer = Register<PolygonDecomposer>()
                                    .Field<&PolygonDecomposer::vertices>()
                                    .Method<&PolygonDecomposer::EarClippingTriangulation>()
                                    .Method<&PolygonDecomposer::DecomposeIntoConvexPolygons>()
                                    .Method<&PolygonDecomposer::IsEar>()
                                    .Method<&PolygonDecomposer::IsPointInTriangle>();
}  // namespace

}  // namespace global
