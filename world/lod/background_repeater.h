#pragma once

#include <vector>

#include "engine/draw/renderer.h"
#include "engine/scene/scene_object.h"
#include "ui/layout/tile_grid.h"

namespace Druv::Script {
class LevelDetailCamera;
class WorldCamera;
}  // namespace Druv::Script

namespace global {

// Covers the ground under the world camera's view with a few copies of one tile, and carries them
// along, tile by tile, as the view moves. Their "_BlendFactor" goes from `endFactor` at the zoom
// `fromDxf` to `fromFactor` at `endDxf`. Columns lie along x, rows along z.
class BackgroundRepeater3DNew : public scenix::Component {
 public:
  scenix::Ref<scenix::SceneObject> backgroundPrefab;  // with a mesh and its renderer
  int numberOfRows = 3;
  int numberOfColumns = 4;
  int fromDxf = 450;
  int endDxf = 1200;
  float fromFactor = 0;
  float endFactor = 0.5f;
  scenix::Ref<Druv::Script::WorldCamera> worldCamera;  // without it the tiles stay as they are
  scenix::Ref<Druv::Script::LevelDetailCamera> levelDetailCamera;  // for the scripts

  void Start() override;  // throws Error without a tile that has a size, or without rows or columns
  void OnDestroy() override;

 private:
  static const bool kSteps;

  void LayTiles();
  void UpdateBg(float x, float y, float z);
  void UpdateMatParam();

  // Only the sign of a distance counts. All tiles jump, sideways by `mul` times as many tiles as
  // there are rows, and the other way round.
  void RepositionBackgroundsHorizontallyAll(float cameraMoveDistanceX, int mul);
  void RepositionBackgroundsVerticallyAll(float cameraMoveDistanceY, int mul);
  // The tiles at the trailing edge go ahead of the leading ones.
  void RepositionBackgroundsHorizontally(float cameraMoveDistanceX);
  void RepositionBackgroundsVertically(float cameraMoveDistanceY);
  void ShiftLeft(int row);
  void ShiftRight(int row);
  void ShiftDown(int col);
  void ShiftUp(int col);

  TileGrid tiles_;  // from the lowest x and z
  scenix::Vector2 tileSize_{0};
  std::vector<scenix::Ref<scenix::MeshRenderer>> renderers_;
  scenix::Vector2 lastCenter_{0};
  scenix::Vector2 remainder_{0};  // of the view's way, less than a tile
  float lastFactor_ = 0;
};

}  // namespace global
