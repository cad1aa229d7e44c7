#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/physics/box_tree.h"

namespace scenix {

// The triangles of a navigation mesh where they lie in the world, made ready for many questions.
class Ground {
 public:
  struct Place {
    uint32_t triangle;
    Vector3 point;
    float distance;  // from where it was looked for
  };

  Ground(const std::vector<Vector3>& vertices, const std::vector<int32_t>& indices,
         const Matrix4& toWorld);

  // Whether it was made from just these.
  bool IsOf(const std::vector<Vector3>& vertices, const std::vector<int32_t>& indices,
            const Matrix4& toWorld) const noexcept;

  std::optional<Place> FindNearest(const Vector3& point, float maxDistance) const;
  // The corners of a way, without the start. It ends as near to `to` as one can get.
  std::vector<Vector3> FindPath(const Place& start, const Vector3& to) const;

 private:
  struct Triangle {
    std::array<Vector3, 3> corners;
    Vector3 center;
    uint32_t island = 0;  // the same for all that can be reached from each other
  };
  // An edge of a triangle. Its number is three times the triangle's, and that of its first corner.
  using Edge = uint32_t;

  void JoinEdges(std::span<const int32_t> corners);
  void NumberIslands();
  // Calls `visit` with each of the triangle's edges, and each other triangle that has it too.
  template <class Visit>
  void VisitNeighbours(uint32_t triangle, const Visit& visit) const;
  // Of two that are equally near, on the earlier triangle. Any island without one.
  std::optional<Place> FindNearest(const Vector3& point, float maxDistance,
                                   std::optional<uint32_t> island) const;
  // The edges that the shortest way over the triangles' centres crosses, in its order.
  std::vector<Edge> FindCrossings(uint32_t start, uint32_t goal) const;

  std::vector<Vector3> vertices_;
  std::vector<int32_t> indices_;
  Matrix4 toWorld_;

  std::vector<Triangle> triangles_;
  std::vector<Edge> twins_;  // for each edge, the next in the ring of those with its two vertices
  BoxTree tree_;
};

}  // namespace scenix
