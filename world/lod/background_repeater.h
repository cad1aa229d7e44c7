#pragma once

#include <vector>

#include "engine/draw/renderer.h"
#include "engine/scene/scene_object.h"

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
  void LayTiles();
  void UpdateBg(float x, float y, float z);
  void UpdateMatParam();
  void FollowAlong(int axis, float distance);
  void WrapEdge(int axis, bool isForward);

  // The grid's two axes are numbered 0 for x and 1 for z.
  glm::ivec2 counts_{0};
  scenix::Vector2 tileSize_{0};
  std::vector<scenix::Ref<scenix::Transform>> tiles_;  // row by row, from the lowest x and z
  std::vector<scenix::Ref<scenix::MeshRenderer>> renderers_;
  scenix::Vector2 lastCenter_{0};
  scenix::Vector2 remainder_{0};  // of the view's way, less than a tile
  float lastFactor_ = 0;
};

}  // namespace global
