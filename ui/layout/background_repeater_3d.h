#pragma once

#include <vector>

#include "engine/rig/camera_panner.h"
#include "engine/scene/scene_object.h"
#include "ui/layout/tile_grid.h"

namespace scenix {
class Camera;
}

namespace global {

// An endless background: a grid of copies of one sprite that follows the camera by whole tiles.
class BackgroundRepeater3D : public scenix::Component {
 public:
  float GetBackgroundWidth() const;
  float GetBackgroundHeight() const;
  void UpdateBg(scenix::Vector3 pos);  // looks itself where the camera is

  // The tiles at one edge go to the other; the distance's sign tells which.
  void RepositionBackgroundsHorizontally(float cameraMoveDistanceX);
  void RepositionBackgroundsVertically(float cameraMoveDistanceY);
  // All tiles jump: sideways by `mul` times as many tiles as there are rows, and the other way
  // round.
  void RepositionBackgroundsHorizontallyAll(float cameraMoveDistanceX, int mul);
  void RepositionBackgroundsVerticallyAll(float cameraMoveDistanceY, int mul);

  void Start() override;
  void OnDestroy() override;

  scenix::Ref<scenix::SceneObject> backgroundPrefab;  // with a sprite renderer
  int numberOfRows = 3;
  int numberOfColumns = 4;
  scenix::Ref<scenix::CameraPanner> CameraOperationSmooth;

 private:
  static const bool kSteps;

  scenix::Vector3 GetViewCenter() const;
  void ShiftLeft(int row);
  void ShiftRight(int row);
  void ShiftDown(int col);
  void ShiftUp(int col);

  TileGrid backgrounds;  // from the lower left corner
  scenix::Vector2 tileSize_{0};
  scenix::Ref<scenix::Camera> mainCamera;
  scenix::Vector2 remindPos{0};  // the camera's way that came to no whole tile yet
  scenix::Vector3 startWorldPos{0};
};

}  // namespace global
