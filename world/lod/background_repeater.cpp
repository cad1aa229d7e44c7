/*
 * Lays a grid of background tiles at Start and then moves those same tiles so that they keep
 * surrounding a moving view. UpdateBg takes the view's new centre, turns the way since the last
 * call into whole tiles and carries the rest over in `remainder_`. Long ways move the grid as a
 * block; what is left wraps one edge at a time, with a shift after each wrap to keep `tiles_` in
 * the order of position. UpdateMatParam, a handler of the detail manager, sets the blend factor
 * from the zoom.
 */
#include "world/lod/background_repeater.h"

#include <algorithm>
#include <cmath>

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "world/camera/world_camera.h"
#include "world/lod/client_utils.h"
#include "world/lod/level_detail.h"

namespace global {

using Druv::Script::ClientUtils;
using scenix::Bind;
using scenix::Ref;
using scenix::Vector3;
using Repeater = BackgroundRepeater3DNew;

void Repeater::Start() {
  // Comes before the view is followed, because UpdateBg divides by the tile size and by the counts
  // of rows and columns. If it throws, no handler is added.
  LayTiles();
  if (!worldCamera) return;
  worldCamera->AddViewChange(Bind<&Repeater::UpdateBg>(Ref(this)));
  ClientUtils::GetLodManager()->AddHandler(Bind<&Repeater::UpdateMatParam>(Ref(this)));
}

void Repeater::OnDestroy() {
  // Binds the same method and object as in Start, by which the handler is found again.
  if (worldCamera) worldCamera->RemoveViewChange(Bind<&Repeater::UpdateBg>(Ref(this)));
  if (const auto manager = Druv::Script::LevelDetailManager::Existing()) {
    manager->RemoveHandler(Bind<&Repeater::UpdateMatParam>(Ref(this)));
  }
}

void Repeater::LayTiles() {
  const Vector3 size =
      backgroundPrefab->GetComponent<scenix::MeshFilter>()->sharedMesh->bounds.Size();
  if (numberOfRows < 1 || numberOfColumns < 1 || size.x <= 0 || size.z <= 0) {
    throw scenix::Error(scenix::Format("can't lay {0} by {1} background tiles of {2} by {3}",
                                       numberOfColumns, numberOfRows, size.x, size.z));
  }
  const glm::ivec2 counts(numberOfColumns, numberOfRows);
  tileSize_ = {size.x, size.z};
  const Ref<scenix::Transform> parent = backgroundPrefab->GetTransform()->GetParent();
  for (int row = 0; row < numberOfRows; ++row) {
    tiles_.AddRow();
    for (int column = 0; column < numberOfColumns; ++column) {
      const auto tile = scenix::SceneObject::Instantiate(backgroundPrefab, parent);
      // The integer division puts the odd tile on the positive side: 4 columns lie at -1, 0, 1 and
      // 2 tile widths, 3 rows at -1, 0 and 1.
      const auto place = tileSize_ * scenix::Vector2(glm::ivec2(column, row) - (counts - 1) / 2);
      tile->GetTransform()->SetPosition({place.x, 0, place.y});
      tiles_.Add(tile->GetTransform());
      renderers_.push_back(tile->GetComponent<scenix::MeshRenderer>());
    }
  }
}

// A long way moves the whole grid by blocks of tiles; what is left, its edges one by one. Any block
// size comes to the same places.
void Repeater::UpdateBg(float x, float y, float) {
  const scenix::Vector2 way = scenix::Vector2(x, y) - lastCenter_ + remainder_;
  const scenix::Vector2 whole = glm::floor(glm::abs(way) / tileSize_);
  lastCenter_ = {x, y};
  // Keeps the sign of the way. With tiles of 10, a way of 25 gives 2 tiles and leaves 5; 7 more
  // make 12, so 1 tile and 2 left. A way of -25 leaves -5.
  remainder_ = way - glm::sign(way) * whole * tileSize_;

  const int across = scenix::TruncateToInt(whole.x), up = scenix::TruncateToInt(whole.y);
  const int rows = tiles_.Count(TileGrid::kRow), columns = tiles_.Count(TileGrid::kColumn);
  // With 3 rows, 7 tiles across become a block move of 2 times 3, and the loop below wraps the one
  // that is left.
  if (across >= rows) RepositionBackgroundsHorizontallyAll(way.x, across / rows);
  if (up >= columns) RepositionBackgroundsVerticallyAll(way.y, up / columns);
  for (int i = across % rows; i > 0; --i) RepositionBackgroundsHorizontally(way.x);
  for (int i = up % columns; i > 0; --i) RepositionBackgroundsVertically(way.y);
}

void Repeater::RepositionBackgroundsHorizontally(float cameraMoveDistanceX) {
  // Zero has no direction, and the tests below would take it for a move to the negative side.
  if (cameraMoveDistanceX == 0) return;
  for (int row = 0; row < tiles_.Count(TileGrid::kRow); ++row) {
    // With columns at -10, 0, 10 and 20 and a move to the right, the tile at -10 goes to 30. The
    // shift then makes it the last of its row, so the row again starts at the lowest x for the
    // next wrap.
    tiles_.Wrap(TileGrid::kRow, row, cameraMoveDistanceX > 0, {tileSize_.x, 0, 0});
    cameraMoveDistanceX > 0 ? ShiftLeft(row) : ShiftRight(row);
  }
}

void Repeater::RepositionBackgroundsHorizontallyAll(float cameraMoveDistanceX, int mul) {
  // No shift is needed, since the tiles keep their order when they move together.
  tiles_.MoveAll(Vector3(tileSize_.x, 0, 0) *
                 (glm::sign(cameraMoveDistanceX) * mul * tiles_.Count(TileGrid::kRow)));
}

void Repeater::RepositionBackgroundsVertically(float cameraMoveDistanceY) {
  if (cameraMoveDistanceY == 0) return;
  for (int col = 0; col < tiles_.Count(TileGrid::kColumn); ++col) {
    tiles_.Wrap(TileGrid::kColumn, col, cameraMoveDistanceY > 0, {0, 0, tileSize_.y});
    cameraMoveDistanceY > 0 ? ShiftDown(col) : ShiftUp(col);
  }
}

void Repeater::RepositionBackgroundsVerticallyAll(float cameraMoveDistanceY, int mul) {
  tiles_.MoveAll(Vector3(0, 0, tileSize_.y) *
                 (glm::sign(cameraMoveDistanceY) * mul * tiles_.Count(TileGrid::kColumn)));
}

void Repeater::ShiftLeft(int row) {
  // Left means the order within the row and not the world: the first entry becomes the last, after
  // the view went to the right.
  tiles_.Rotate(TileGrid::kRow, row, true);
}

void Repeater::ShiftRight(int row) {
  tiles_.Rotate(TileGrid::kRow, row, false);
}

void Repeater::ShiftDown(int col) {
  tiles_.Rotate(TileGrid::kColumn, col, true);
}

void Repeater::ShiftUp(int col) {
  tiles_.Rotate(TileGrid::kColumn, col, false);
}

void Repeater::UpdateMatParam() {
  static const scenix::ShaderProperty kBlendFactor("_BlendFactor");
  // With 450 and 1200, a distance of 825 gives 0.5, and the default factors then give 0.25. The
  // two ends must differ, as their difference divides.
  const float part = (ClientUtils::GetLodDistance() - static_cast<float>(fromDxf)) /
                     (static_cast<float>(endDxf) - static_cast<float>(fromDxf));
  // Holds the factor at the ends: a distance of 300 would give 0.6 and stays at 0.5, one of 1500
  // would give -0.2 and stays at 0. This needs `fromFactor` to be no greater than `endFactor`.
  const float factor =
      std::max(fromFactor, std::min(endFactor, endFactor - (endFactor - fromFactor) * part));
  // Beyond either end the factor stays the same, so zooming there doesn't touch the renderers.
  if (factor == lastFactor_) return;
  lastFactor_ = factor;
  for (const auto& renderer : renderers_)
    renderer->EditPropertyBlock().SetFloat(kBlendFactor, factor);
}

namespace {
const auto kRepeater = scenix::Register<Repeater, scenix::Component>()
                           .Field<&Repeater::backgroundPrefab>()
                           .Field<&Repeater::numberOfRows>()
                           .Field<&Repeater::numberOfColumns>()
                           .Field<&Repeater::fromDxf>()
                           .Field<&Repeater::endDxf>()
                           .Field<&Repeater::fromFactor>()
                           .Field<&Repeater::endFactor>()
                           .Field<&Repeater::worldCamera>()
                           .Field<&Repeater::levelDetailCamera>();
}

// These methods are private, so they are named in a static member's initialiser, which has access
// to them, and not beside `kRepeater`.
const bool BackgroundRepeater3DNew::kSteps =
    scenix::Extend<BackgroundRepeater3DNew>()
        .Step<&BackgroundRepeater3DNew::UpdateBg>()
        .Step<&BackgroundRepeater3DNew::UpdateMatParam>()
        .Step<&BackgroundRepeater3DNew::RepositionBackgroundsHorizontallyAll>()
        .Step<&BackgroundRepeater3DNew::RepositionBackgroundsVerticallyAll>()
        .Step<&BackgroundRepeater3DNew::RepositionBackgroundsHorizontally>()
        .Step<&BackgroundRepeater3DNew::RepositionBackgroundsVertically>()
        .Step<&BackgroundRepeater3DNew::ShiftLeft>()
        .Step<&BackgroundRepeater3DNew::ShiftRight>()
        .Step<&BackgroundRepeater3DNew::ShiftDown>()
        .Step<&BackgroundRepeater3DNew::ShiftUp>();

}  // namespace global
