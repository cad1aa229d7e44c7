#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/math/shapes.h"

namespace scenix {

// Finds, among many boxes that don't move, the few that matter to a question. Boxes are known by
// their place in the list that it was made from. They are taken a little larger than they are, so
// that rounding loses none.
class BoxTree {
 public:
  BoxTree() = default;
  explicit BoxTree(std::span<const Bounds> boxes);  // all of them finite

  static bool IsFinite(const Bounds& box) noexcept;
  static Bounds Padded(const Bounds& box) noexcept;

  // Calls `visit` with the number of each box that `reaches` holds for, in no order. It must also
  // hold for any box around such a one.
  template <class Reaches, class Visit>
  void Search(const Reaches& reaches, const Visit& visit) const {
    for (uint32_t at = 0; at < nodes_.size();) {
      const Node& node = nodes_[at];
      const bool isReached = reaches(node.box);
      if (isReached && IsLeaf(at)) visit(node.number);
      at = isReached ? at + 1 : node.end;
    }
  }

  // The same for the boxes within `limit` of a point, near ones early. `visit` may lower the limit.
  template <class Visit>
  void SearchNear(const Vector3& point, const float& limit, const Visit& visit) const {
    if (!nodes_.empty()) SearchNear(0, point, limit, visit);
  }

 private:
  // Its first half follows it, and the second follows all of the first.
  struct Node {
    Bounds box;
    uint32_t end;     // the first node that isn't below it
    uint32_t number;  // of a leaf's box
  };

  void Add(std::span<const Bounds> boxes, std::span<uint32_t> numbers);
  bool IsLeaf(uint32_t at) const noexcept { return nodes_[at].end == at + 1; }
  float DistanceTo(uint32_t at, const Vector3& point) const noexcept;

  template <class Visit>
  void SearchNear(uint32_t at, const Vector3& point, const float& limit, const Visit& visit) const {
    if (IsLeaf(at)) return visit(nodes_[at].number);
    const uint32_t halves[] = {at + 1, nodes_[at + 1].end};
    const float distances[] = {DistanceTo(halves[0], point), DistanceTo(halves[1], point)};
    const int nearer = distances[1] < distances[0] ? 1 : 0;
    for (const int half : {nearer, 1 - nearer}) {
      if (distances[half] <= limit) SearchNear(halves[half], point, limit, visit);
    }
  }

  std::vector<Node> nodes_;
};

}  // namespace scenix
