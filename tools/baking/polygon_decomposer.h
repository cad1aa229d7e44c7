#pragma once

#include <vector>

#include "engine/math/math.h"

namespace global {

// Cuts a simple polygon that winds counter-clockwise into triangles. With any other it logs an
// error and gives those that it found until then.
class PolygonDecomposer {
 public:
  using Point = scenix::Vector2;
  using Polygon = std::vector<Point>;

  std::vector<int> EarClippingTriangulation(const Polygon& vertices) const;  // three for each
  std::vector<Polygon> DecomposeIntoConvexPolygons(const Polygon& vertices) const;

  // Whether the corner turns left and has none of the remaining vertices inside.
  bool IsEar(const Polygon& vertices, int vPrev, int vCurr, int vNext,
             const std::vector<int>& remainingIndices) const;
  bool IsPointInTriangle(Point p, Point a, Point b, Point c) const;  // its edges are outside

  Polygon vertices;  // for the caller
};

}  // namespace global
