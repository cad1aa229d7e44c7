/*
 * Places the triangles of a mesh in the world once, joins those that share an edge, and answers
 * questions about the nearest point and the shortest way from the result. The constructor fills
 * triangles and boxes, then joins edges, then numbers islands; each step reads what the one before
 * left, so the order matters. A way is found in two stages: a search from centre to centre picks
 * the edges to cross, and a string pulled through those edges gives the corners.
 */
#include "engine/physics/ground.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <limits>
#include <numeric>
#include <queue>
#include <utility>

namespace scenix {

namespace {

// Compares bits, not values, so a NaN in a list equals itself and doesn't force a rebuilding at
// each question.
template <class T>
bool HaveSameBits(const std::vector<T>& a, const std::vector<T>& b) noexcept {
  // `data()` of an empty vector may be null, which memcmp must not be given.
  return a.size() == b.size() &&
         (a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(T)) == 0);
}

// The corner at which an edge ends, numbered as edges are.
uint32_t EndOfEdge(uint32_t edge) noexcept {
  // Edges 3, 4 and 5 belong to triangle 1: edge 3 ends at corner 4, and edge 5 wraps round to
  // corner 3.
  return edge % 3 == 2 ? edge - 2 : edge + 1;
}

// Finds the nearest point on the border, and along the way whether the point lies over the inside;
// only then is it dropped straight onto the plane instead. A triangle without area has a zero
// normal and is answered by its edges alone.
Vector3 ClosestInTriangle(const std::array<Vector3, 3>& corners, const Vector3& point) {
  const Vector3 normal = glm::cross(corners[1] - corners[0], corners[2] - corners[0]);
  bool isAbove = normal != Vector3(0);
  Vector3 onEdge = corners[0];
  for (size_t i = 0; i < 3; ++i) {
    const Vector3 edge = corners[(i + 1) % 3] - corners[i];
    // Skipping an edge without length avoids 0 / 0 below. If all three are such, `corners[0]` is
    // the answer.
    if (edge == Vector3(0)) continue;
    if (glm::dot(glm::cross(edge, point - corners[i]), normal) < 0) isAbove = false;
    const float share = glm::dot(point - corners[i], edge) / glm::dot(edge, edge);
    const Vector3 candidate = corners[i] + edge * std::clamp(share, 0.0f, 1.0f);
    if (glm::distance(candidate, point) < glm::distance(onEdge, point)) onEdge = candidate;
  }
  if (!isAbove) return onEdge;
  // The normal isn't of unit length; dividing by its squared length makes up for that.
  return point - normal * (glm::dot(point - corners[0], normal) / glm::dot(normal, normal));
}

// Above 0 when, seen from above and from `from`, `b` lies to the left of `a`.
float Turn(const Vector3& from, const Vector3& a, const Vector3& b) {
  // Height plays no part. From the origin, with `a` at (0, 0, 1) and `b` at (-1, 0, 0), the result
  // is 1: left.
  return (a.x - from.x) * (b.z - from.z) - (a.z - from.z) * (b.x - from.x);
}

// An edge that a way crosses, as the walker sees it.
struct Gate {
  Vector3 left, right;
};

// Pulls a string through the gates, the last of which is the goal. The view from the latest corner
// narrows with each gate; where it closes, the string bends around the side that closed it.
std::vector<Vector3> PullString(Vector3 corner, const std::vector<Gate>& gates) {
  std::vector<Vector3> path;
  for (size_t first = 0; first < gates.size();) {
    // `left` and `right` are the gates whose ends bound the view at present; they may be different
    // gates.
    size_t left = first, right = first, next = first + 1;
    Vector3 bend = gates.back().left;
    size_t bentAt = gates.size() - 1;
    for (; next < gates.size(); ++next) {
      if (Turn(corner, gates[left].left, gates[next].right) > 0) {
        bend = gates[bentAt = left].left;
        break;
      }
      if (Turn(corner, gates[right].right, gates[next].left) < 0) {
        bend = gates[bentAt = right].right;
        break;
      }
      // A side moves only if that doesn't widen the view. Equality counts, so a side that
      // coincides with the corner, whose turn is 0, gives way to the next gate.
      if (Turn(corner, gates[right].right, gates[next].right) >= 0) right = next;
      if (Turn(corner, gates[left].left, gates[next].left) <= 0) left = next;
    }
    // The first bend is kept even if it equals the start, so a way is never empty; later repeats
    // are dropped.
    if (path.empty() || bend != corner) path.push_back(corner = bend);
    // Goes on behind the gate of the bend, not where the view closed: the gates between are looked
    // at again from the new corner.
    first = bentAt + 1;
  }
  return path;
}

}  // namespace

Ground::Ground(const std::vector<Vector3>& vertices, const std::vector<int32_t>& indices,
               const Matrix4& toWorld)
    : vertices_(vertices), indices_(indices), toWorld_(toWorld) {
  const auto isVertex = [&](int32_t index) { return index >= 0 && index < std::ssize(vertices); };
  std::vector<int32_t> used;
  std::vector<Bounds> boxes;
  for (size_t first = 0; first + 3 <= indices.size(); first += 3) {
    const auto own = std::span(indices).subspan(first, 3);
    // A triangle with a bad index is left out, and so are one or two indices left over at the end.
    if (!std::ranges::all_of(own, isVertex)) continue;
    const auto place = [&](size_t corner) -> Vector3 {
      return toWorld * Vector4(vertices[static_cast<size_t>(own[corner])], 1);
    };
    const Vector3 a = place(0), b = place(1), c = place(2), center = (a + b + c) / 3.0f;
    const Bounds box = Bounds::Between(glm::min(a, glm::min(b, c)), glm::max(a, glm::max(b, c)));
    if (!BoxTree::IsFinite({center, box.extents})) continue;
    // The three lists grow together. So a box's place in the tree is its triangle's number, and
    // edge `e` belongs to triangle `e / 3`, even after some have been skipped.
    triangles_.push_back({{a, b, c}, center});
    boxes.push_back(box);
    used.insert(used.end(), own.begin(), own.end());
  }
  tree_ = BoxTree(boxes);
  JoinEdges(used);
  NumberIslands();
}

bool Ground::IsOf(const std::vector<Vector3>& vertices, const std::vector<int32_t>& indices,
                  const Matrix4& toWorld) const noexcept {
  return toWorld == toWorld_ && HaveSameBits(vertices, vertices_) &&
         HaveSameBits(indices, indices_);
}

void Ground::JoinEdges(std::span<const int32_t> corners) {
  const auto verticesOf = [&](Edge edge) -> std::pair<int32_t, int32_t> {
    // The lower index comes first, so neighbours that run along an edge in opposite directions
    // still match. Vertices at the same position with different indices don't.
    return std::minmax(corners[edge], corners[EndOfEdge(edge)]);
  };
  twins_.resize(corners.size());
  std::iota(twins_.begin(), twins_.end(), 0);
  std::vector<Edge> sorted = twins_;
  std::ranges::stable_sort(sorted, {}, verticesOf);
  for (size_t i = 1; i < sorted.size(); ++i) {
    if (verticesOf(sorted[i - 1]) == verticesOf(sorted[i])) {
      // Each edge starts as a ring of one, and swapping successors merges two rings. For edges 1,
      // 5 and 9 on the same vertices, two swaps give 1 → 5 → 9 → 1.
      std::swap(twins_[sorted[i - 1]], twins_[sorted[i]]);
    }
  }
}

template <class Visit>
void Ground::VisitNeighbours(uint32_t triangle, const Visit& visit) const {
  for (Edge edge = 3 * triangle; edge < 3 * triangle + 3; ++edge) {
    // A triangle that names a vertex twice can meet itself here. Both callers pass over triangles
    // that are already marked, so they must mark before they visit.
    for (Edge twin = twins_[edge]; twin != edge; twin = twins_[twin]) visit(edge, twin / 3);
  }
}

void Ground::NumberIslands() {
  std::vector<uint32_t> open;
  for (uint32_t first = 0; first < triangles_.size(); ++first) {
    const auto reach = [&](Edge, uint32_t triangle) {
      if (triangles_[triangle].island != 0) return;
      // One more than the first triangle's number, so 0 can mean "not reached yet". If 0 and 1 are
      // joined and 2 is alone, the islands are 1, 1 and 3.
      triangles_[triangle].island = first + 1;
      open.push_back(triangle);
    };
    for (reach(0, first); !open.empty();) {
      const uint32_t triangle = open.back();
      open.pop_back();
      VisitNeighbours(triangle, reach);
    }
  }
}

std::optional<Ground::Place> Ground::FindNearest(const Vector3& point, float maxDistance) const {
  return FindNearest(point, maxDistance, std::nullopt);
}

std::optional<Ground::Place> Ground::FindNearest(const Vector3& point, float maxDistance,
                                                 std::optional<uint32_t> island) const {
  std::optional<Place> nearest;
  // An endless search still gets a finite limit, so a distance that overflows to infinity isn't
  // taken as equal to it.
  float limit = std::min(maxDistance, std::numeric_limits<float>::max());
  tree_.SearchNear(point, limit, [&](uint32_t triangle) {
    if (island && triangles_[triangle].island != *island) return;
    const Vector3 closest = ClosestInTriangle(triangles_[triangle].corners, point);
    const float distance = glm::distance(closest, point);
    // Equality lets in a point at exactly `maxDistance`, and settles ties by number, whatever
    // order the tree visits in.
    if (distance < limit || (distance == limit && (!nearest || triangle < nearest->triangle))) {
      nearest = Place{triangle, closest, limit = distance};
    }
  });
  return nearest;
}

// Triangles are taken by the length of the shortest way that might lead over them.
std::vector<Ground::Edge> Ground::FindCrossings(uint32_t start, uint32_t goal) const {
  struct Approach {
    double length = std::numeric_limits<double>::infinity();
    Edge over = 0;  // of the triangle before
    bool isFinal = false;
  };
  const auto between = [this](uint32_t a, uint32_t b) {
    return glm::distance(glm::dvec3(triangles_[a].center), glm::dvec3(triangles_[b].center));
  };
  std::vector<Approach> approaches(triangles_.size());
  using Open = std::pair<double, uint32_t>;
  std::priority_queue<Open, std::vector<Open>, std::greater<>> open;
  open.emplace(approaches[start].length = 0, start);
  // The queue would run empty if the goal could not be reached, so callers must pass two triangles
  // of one island.
  while (open.top().second != goal) {  // which is on the island of the start
    const uint32_t at = open.top().second;
    open.pop();
    // A triangle is queued again when a shorter way to it turns up; its older entries are dropped
    // here.
    if (std::exchange(approaches[at].isFinal, true)) continue;
    VisitNeighbours(at, [&](Edge edge, uint32_t next) {
      const double length = approaches[at].length + between(at, next);
      if (approaches[next].isFinal || length >= approaches[next].length) return;
      approaches[next] = {length, edge};
      // The straight line to the goal is never longer than the way that remains, so the first time
      // the goal comes up its way is the shortest.
      open.emplace(length + between(next, goal), next);
    });
  }

  std::vector<Edge> crossings;
  // `over` is an edge of the triangle before, so dividing by 3 steps back along the way. Start and
  // goal in one triangle give no crossings.
  for (uint32_t at = goal; at != start; at = crossings.back() / 3) {
    crossings.push_back(approaches[at].over);
  }
  std::ranges::reverse(crossings);
  return crossings;
}

std::vector<Vector3> Ground::FindPath(const Place& start, const Vector3& to) const {
  // The start lies on the same island, so nothing further from `to` than it is can be the nearest.
  // Should rounding leave no triangle within that distance, the way ends at the start.
  const Place goal =
      FindNearest(to, glm::distance(start.point, to), triangles_[start.triangle].island)
          .value_or(start);
  std::vector<Gate> gates;
  for (const Edge edge : FindCrossings(start.triangle, goal.triangle)) {
    const Triangle& behind = triangles_[edge / 3];
    Gate gate{behind.corners[edge % 3], behind.corners[EndOfEdge(edge) % 3]};
    // Sides are judged from the centre of the triangle being left, so the winding of the mesh
    // doesn't matter.
    if (Turn(behind.center, gate.right, gate.left) < 0) std::swap(gate.left, gate.right);
    gates.push_back(gate);
  }
  // The goal is a gate without width, which ends the string and keeps the list from being empty.
  gates.push_back({goal.point, goal.point});
  return PullString(start.point, gates);
}

}  // namespace scenix
