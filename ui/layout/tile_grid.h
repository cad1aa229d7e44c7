#pragma once

#include <vector>

#include "engine/scene/transform.h"

namespace global {

// The tiles of an endless background, in the order in which they lie.
class TileGrid {
 public:
  enum Line { kRow, kColumn };

  void AddRow() { rows_.emplace_back(); }
  void Add(scenix::Ref<scenix::Transform> tile) { rows_.back().push_back(tile); }
  int Count(Line line) const noexcept;

  void MoveAll(const scenix::Vector3& way) const;
  // Puts the first tile of a line one step beyond its last; backward, the last one step before its
  // first. The order stays until the line is rotated.
  void Wrap(Line line, int number, bool isForward, const scenix::Vector3& step);
  // Forward, the first becomes the last.
  void Rotate(Line line, int number, bool isForward);

 private:
  // Throws std::out_of_range outside of the grid.
  scenix::Ref<scenix::Transform>& At(Line line, int number, int place, bool isForward);
  int LengthOf(Line line) const noexcept { return Count(line == kRow ? kColumn : kRow); }

  std::vector<std::vector<scenix::Ref<scenix::Transform>>> rows_;
};

}  // namespace global
