/*
 * Keeps background tiles as rows of transforms and carries them from one end of a line to the
 * other. Wrap moves a tile in the scene and Rotate then updates the stored order; both leave the
 * backward case to At, which mirrors the place.
 */
#include "ui/layout/tile_grid.h"

#include <utility>

namespace global {

using namespace scenix;

int TileGrid::Count(Line line) const noexcept {
  return static_cast<int>(line == kRow || rows_.empty() ? rows_.size() : rows_[0].size());
}

void TileGrid::MoveAll(const Vector3& way) const {
  for (const auto& row : rows_) {
    for (const Ref<Transform>& tile : row) tile->SetPosition(tile->GetPosition() + way);
  }
}

void TileGrid::Wrap(Line line, int number, bool isForward, const Vector3& step) {
  Transform& tile = *At(line, number, 0, isForward);
  const Vector3 ahead =
      At(line, number, LengthOf(line) - 1, isForward)->GetPosition() + (isForward ? step : -step);
  // Only axes on which `step` isn't 0 change: with {2, 0, 0} the tile keeps its own y and z.
  tile.SetPosition(glm::mix(tile.GetPosition(), ahead, glm::notEqual(step, Vector3(0))));
}

void TileGrid::Rotate(Line line, int number, bool isForward) {
  // The first tile is handed along by swaps: A B C, B A C, B C A.
  for (int place = 1; place < LengthOf(line); ++place)
    std::swap(At(line, number, place - 1, isForward), At(line, number, place, isForward));
}

Ref<Transform>& TileGrid::At(Line line, int number, int place, bool isForward) {
  if (!isForward) place = LengthOf(line) - 1 - place;
  return line == kRow ? rows_.at(number).at(place) : rows_.at(place).at(number);
}

}  // namespace global
