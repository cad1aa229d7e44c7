/*
 * Fills the view with a grid of sprite copies and keeps it around the camera by moving tiles
 * instead of making new ones. Start measures a tile, builds the grid and subscribes to the panner.
 * From then on UpdateBg turns each move of the view centre into whole tiles and a remainder that
 * it carries over. Large moves shift the entire grid in blocks, and what is left goes tile by
 * tile, from one edge to the other. The world positions and the order in the grid must change
 * together, because the next step picks its edge tiles by that order.
 */
#include "ui/layout/background_repeater_3d.h"

#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace global {

using namespace scenix;

namespace {
// One fixed depth for all view centres, so that the difference of two is the camera's own way.
constexpr float kViewDepth = 20;
}  // namespace

float BackgroundRepeater3D::GetBackgroundWidth() const {
  return backgroundPrefab->GetComponent<SpriteRenderer>()->GetBounds().Size().x;
}

float BackgroundRepeater3D::GetBackgroundHeight() const {
  return backgroundPrefab->GetComponent<SpriteRenderer>()->GetBounds().Size().y;
}

void BackgroundRepeater3D::Start() {
  // Measured once; a prefab scaled later doesn't change the spacing.
  tileSize_ = {GetBackgroundWidth(), GetBackgroundHeight()};
  // The test for columns keeps empty rows out of the grid.
  for (int row = 0; row < numberOfRows && numberOfColumns > 0; ++row) {
    backgrounds.AddRow();
    for (int column = 0; column < numberOfColumns; ++column) {
      // The division is on integers: 4 columns give cells -1, 0, 1, 2 and 3 rows give -1, 0, 1. An
      // even count thus reaches one tile further to the right or up. Cells are counted from the
      // world's origin, not from the prefab's position.
      const Vector2 cell(column - (numberOfColumns - 1) / 2, row - (numberOfRows - 1) / 2);
      const auto tile =
          SceneObject::Instantiate(backgroundPrefab, backgroundPrefab->GetTransform()->GetParent());
      tile->GetTransform()->SetPosition({cell * tileSize_, 0});
      backgrounds.Add(tile->GetTransform());
    }
  }
  // Without a panner the grid is still built, but stands still.
  if (!CameraOperationSmooth) return;
  mainCamera = CameraOperationSmooth->GetSceneObject()->GetComponent<Camera>();
  // Taken before subscribing, so that the first update measures from here and not from the world's
  // origin.
  startWorldPos = GetViewCenter();
  CameraOperationSmooth->positionChanged.Add(
      Bind<&BackgroundRepeater3D::UpdateBg>(Ref<BackgroundRepeater3D>(this)));
}

void BackgroundRepeater3D::OnDestroy() {
  if (!CameraOperationSmooth) return;
  // Names the same method and object as the binding added in Start.
  CameraOperationSmooth->positionChanged.Remove(
      Bind<&BackgroundRepeater3D::UpdateBg>(Ref<BackgroundRepeater3D>(this)));
}

Vector3 BackgroundRepeater3D::GetViewCenter() const {
  // Half the screen is rounded down to a whole pixel, 1921 to 960.
  return mainCamera->ScreenToWorld({glm::floor(Screen::GetSize() / 2.0f), kViewDepth});
}

void BackgroundRepeater3D::UpdateBg(Vector3) {
  // Rules out division by a tile size of zero and the remainder by zero rows or columns below.
  // Written as a negation, the size test also catches NaN.
  if (!(tileSize_.x > 0 && tileSize_.y > 0) || numberOfRows < 1 || numberOfColumns < 1) return;
  const Vector3 center = GetViewCenter();
  // The exchange yields the old centre and stores the new one in one go. With tiles 10 wide, a
  // remainder of 4 and a move of 27, the way is 31: 3 whole tiles, and 1 is carried over. A way of
  // -13 gives 1 tile and -3, because the count is taken from the absolute value and the sign comes
  // back afterwards.
  const Vector2 way = Vector2(center - std::exchange(startWorldPos, center)) + remindPos;
  const Vector2 whole = glm::floor(glm::abs(way) / tileSize_);
  remindPos = way - glm::sign(way) * whole * tileSize_;

  const int across = TruncateToInt(whole.x), up = TruncateToInt(whole.y);
  // With 3 rows and 7 tiles to go, all tiles jump 2 * 3 = 6 and one single step follows, 7 in
  // total. The block size only limits the number of single steps; the sum is the same for any.
  if (across >= numberOfRows) RepositionBackgroundsHorizontallyAll(way.x, across / numberOfRows);
  for (int i = across % numberOfRows; i > 0; --i) RepositionBackgroundsHorizontally(way.x);
  if (up >= numberOfColumns) RepositionBackgroundsVerticallyAll(way.y, up / numberOfColumns);
  for (int i = up % numberOfColumns; i > 0; --i) RepositionBackgroundsVertically(way.y);
}

void BackgroundRepeater3D::RepositionBackgroundsHorizontally(float cameraMoveDistanceX) {
  if (cameraMoveDistanceX == 0) return;
  for (int row = 0; row < backgrounds.Count(TileGrid::kRow); ++row) {
    // Wrap moves the edge tile in the world, and the shift then makes it the other end of the row.
    // Without the shift the next step would take the same tile again.
    backgrounds.Wrap(TileGrid::kRow, row, cameraMoveDistanceX > 0, {tileSize_.x, 0, 0});
    cameraMoveDistanceX > 0 ? ShiftLeft(row) : ShiftRight(row);
  }
}

void BackgroundRepeater3D::RepositionBackgroundsHorizontallyAll(float cameraMoveDistanceX,
                                                                int mul) {
  // All tiles move alike, so their order in the grid stays valid and no shift is needed. A
  // negative distance with mul 2 and 3 rows moves them 6 tiles to the left.
  backgrounds.MoveAll(Vector3(tileSize_.x, 0, 0) *
                      (glm::sign(cameraMoveDistanceX) * mul * numberOfRows));
}

void BackgroundRepeater3D::RepositionBackgroundsVertically(float cameraMoveDistanceY) {
  if (cameraMoveDistanceY == 0) return;
  for (int col = 0; col < backgrounds.Count(TileGrid::kColumn); ++col) {
    // The same per column: when the camera goes up, the lowest tile goes on top.
    backgrounds.Wrap(TileGrid::kColumn, col, cameraMoveDistanceY > 0, {0, tileSize_.y, 0});
    cameraMoveDistanceY > 0 ? ShiftDown(col) : ShiftUp(col);
  }
}

void BackgroundRepeater3D::RepositionBackgroundsVerticallyAll(float cameraMoveDistanceY, int mul) {
  backgrounds.MoveAll(Vector3(0, tileSize_.y, 0) *
                      (glm::sign(cameraMoveDistanceY) * mul * numberOfColumns));
}

void BackgroundRepeater3D::ShiftLeft(int row) {
  backgrounds.Rotate(TileGrid::kRow, row, true);
}

void BackgroundRepeater3D::ShiftRight(int row) {
  backgrounds.Rotate(TileGrid::kRow, row, false);
}

void BackgroundRepeater3D::ShiftDown(int col) {
  backgrounds.Rotate(TileGrid::kColumn, col, true);
}

void BackgroundRepeater3D::ShiftUp(int col) {
  backgrounds.Rotate(TileGrid::kColumn, col, false);
}

namespace {
const auto kBackgroundRepeater3D =
    Register<BackgroundRepeater3D, Component>()
        .Field<&BackgroundRepeater3D::backgroundPrefab>()
        .Field<&BackgroundRepeater3D::numberOfRows>()
        .Field<&BackgroundRepeater3D::numberOfColumns>()
        .Field<&BackgroundRepeater3D::CameraOperationSmooth>()
        .Method<&BackgroundRepeater3D::GetBackgroundWidth>()
        .Method<&BackgroundRepeater3D::GetBackgroundHeight>()
        .Method<&BackgroundRepeater3D::UpdateBg>()
        .Method<&BackgroundRepeater3D::RepositionBackgroundsHorizontally>()
        .Method<&BackgroundRepeater3D::RepositionBackgroundsVertically>()
        .Method<&BackgroundRepeater3D::RepositionBackgroundsHorizontallyAll>()
        .Method<&BackgroundRepeater3D::RepositionBackgroundsVerticallyAll>();
}  // namespace

// The shifts are private. The initializer of a static member may name them, which the registration
// above, outside the class, may not.
const bool BackgroundRepeater3D::kSteps = Extend<BackgroundRepeater3D>()
                                              .Step<&BackgroundRepeater3D::ShiftLeft>()
                                              .Step<&BackgroundRepeater3D::ShiftRight>()
                                              .Step<&BackgroundRepeater3D::ShiftDown>()
                                              .Step<&BackgroundRepeater3D::ShiftUp>();

}  // namespace global
