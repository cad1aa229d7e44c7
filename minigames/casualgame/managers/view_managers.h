#pragma once

#include <optional>
#include <string>

#include "engine/math/math.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace scenix {
class Camera;
class ParticleSystem;
class UICanvas;
class UIRectangle;
}  // namespace scenix

// The managers of what a casual game shows.
namespace CasualGame::lib_Pelvar {

// Hands the scene's cameras to the root.
class CameraMgr : public TulmG::TulmManager<CameraMgr> {
 public:
  scenix::Ref<scenix::Camera> mainCam, uiCam;
  scenix::Vector3 initPos{0}, targetPos{0};  // at first both where mainCam is

  void Awake() override;
};

// Gives the scene's canvases the root's main camera once the scene is inited.
class UIMgr : public TulmG::TulmManager<UIMgr> {
 public:
  scenix::Ref<scenix::UICanvas> worldCanvas, worldCanvasOverlay, screenCanvas, overlayCanvas;
  scenix::Ref<scenix::UIRectangle> worldCanvasUI3DParent, screenCanvasParent;

  // For scripts to replace: the first two wait a frame, the third does nothing.
  scenix::Routine OnGameRun();
  scenix::Routine OnGameLoaded();
  void OnGameEndRun(bool isWin);

  void Start() override;

 private:
  void GiveCamera() const;
};

class TulmVfxMgr : public TulmG::TulmManager<TulmVfxMgr> {
 public:
  // Plays an effect out of the pool of that name, and returns it after `duration` of game time if
  // the manager still runs. Absent when there is no such pool.
  scenix::Ref<scenix::ParticleSystem> PlayVfxForAWhile(const std::string& vfxName, float duration,
                                                       const scenix::Vector3& pos,
                                                       std::optional<scenix::Quaternion> qua = {},
                                                       std::optional<scenix::Vector3> scaler = {});

  void OnDisable() override;
};

}  // namespace CasualGame::lib_Pelvar
