/*
 * Builds a binary tree of boxes in one flat array, depth first: a node's first child follows it
 * directly, and the second starts where the first one's subtree ends.
 */
#include "engine/physics/box_tree.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace scenix {

BoxTree::BoxTree(std::span<const Bounds> boxes) {
  std::vector<uint32_t> numbers(boxes.size());
  std::iota(numbers.begin(), numbers.end(), 0);
  nodes_.reserve(2 * boxes.size());
  if (!boxes.empty()) Add(boxes, numbers);
}

// So that sums of its numbers are finite, too.
bool BoxTree::IsFinite(const Bounds& box) noexcept {
  // One infinite or NaN number is enough to make the sum not finite.
  const Vector3 reach = glm::abs(box.center) + box.extents;
  return std::isfinite(4 * (reach.x + reach.y + reach.z));
}

Bounds BoxTree::Padded(const Bounds& box) noexcept {
  // The margin grows with the coordinates, as float rounding does: centre 1000 with extent 1 gives
  // about 1.011.
  return {box.center, box.extents + (glm::abs(box.center) + box.extents) * 1e-5f + 1e-3f};
}

// Halves the boxes along the axis on which their centres lie furthest apart.
void BoxTree::Add(std::span<const Bounds> boxes, std::span<uint32_t> numbers) {
  const Bounds& first = boxes[numbers.front()];
  Vector3 low = first.Min(), high = first.Max();
  Vector3 lowCenter = first.center, highCenter = first.center;
  for (const uint32_t number : numbers) {
    low = glm::min(low, boxes[number].Min());
    high = glm::max(high, boxes[number].Max());
    lowCenter = glm::min(lowCenter, boxes[number].center);
    highCenter = glm::max(highCenter, boxes[number].center);
  }
  // A subtree of n boxes takes 2n - 1 nodes: three boxes from node 0 end at 5, their halves at 2
  // and 5.
  const auto end = static_cast<uint32_t>(nodes_.size() + 2 * numbers.size() - 1);
  nodes_.push_back({Padded(Bounds::Between(low, high)), end, numbers.front()});
  if (numbers.size() == 1) return;

  const Vector3 spread = highCenter - lowCenter;
  const int axis = spread.x >= std::max(spread.y, spread.z) ? 0 : spread.y >= spread.z ? 1 : 2;
  const size_t half = numbers.size() / 2;
  // Splitting by count leaves neither half empty, even when all centres coincide, so the recursion
  // ends.
  std::nth_element(
      numbers.begin(), numbers.begin() + static_cast<std::ptrdiff_t>(half), numbers.end(),
      [&](uint32_t a, uint32_t b) { return boxes[a].center[axis] < boxes[b].center[axis]; });
  Add(boxes, numbers.first(half));
  Add(boxes, numbers.subspan(half));
}

float BoxTree::DistanceTo(uint32_t at, const Vector3& point) const noexcept {
  const Bounds& box = nodes_[at].box;
  // Axes on which the point lies within the box count as 0, so a point inside has distance 0.
  return glm::length(glm::max(glm::abs(point - box.center) - box.extents, Vector3(0)));
}

}  // namespace scenix
