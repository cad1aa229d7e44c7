/*
 * Connects a scene's cameras, canvases and particle effects to TulmGame. CameraMgr hands its
 * cameras over in Awake; UIMgr waits for the async init and then gives the main camera to its
 * canvases, so the camera has to be known by then. TulmVfxMgr works apart from these two: it takes
 * effects from the game's pools and runs a routine for each that gives it back.
 */
#include "minigames/casualgame/managers/view_managers.h"

#include "engine/draw/camera.h"
#include "engine/effects/particle_system.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rectangle.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using TulmG::TulmGame;

void CameraMgr::Awake() {
  if (TulmGame::Instance) {
    TulmGame::Instance->SetMainCam(mainCam);
    TulmGame::Instance->uiCam = uiCam;
  }
  // Without a mainCam both positions keep their zero defaults.
  if (mainCam) initPos = targetPos = mainCam->GetTransform()->GetPosition();
}

Routine UIMgr::OnGameRun() {
  co_await NextFrame();
}

Routine UIMgr::OnGameLoaded() {
  co_await NextFrame();
}

void UIMgr::OnGameEndRun(bool) {}

void UIMgr::Start() {
  TulmGame::RegisterOnAsyncInited([self = Ref<UIMgr>(this)] {
    // GiveCamera uses the Instance without a test of its own, so it is checked here, along with
    // whether this manager still exists.
    if (self && TulmGame::Instance) self->GiveCamera();
  });
}

void UIMgr::GiveCamera() const {
  TulmGame::GetMgr<CameraMgr>();  // registers one that was inactive at the start
  // Each canvas is optional. All that are set get the main camera, the screen and overlay ones
  // included; uiCam isn't used here.
  for (const auto& canvas : {worldCanvas, worldCanvasOverlay, screenCanvas, overlayCanvas}) {
    if (canvas) canvas->SetCamera(TulmGame::Instance->mainCam());
  }
}

Ref<ParticleSystem> TulmVfxMgr::PlayVfxForAWhile(const std::string& vfxName, float duration,
                                                 const Vector3& pos, std::optional<Quaternion> qua,
                                                 std::optional<Vector3> scaler) {
  // The effect's name is also the pool's name. Without a `qua` the copy is placed with no
  // rotation, and this manager's transform becomes its parent.
  const Ref<ParticleSystem> effect =
      static_cast<ParticleSystem*>(TulmGame::PoolObject(ClassOf<ParticleSystem>(), vfxName, pos,
                                                        qua.value_or(kNoRotation), GetTransform())
                                       .Get());
  if (!effect) return nullptr;
  effect->Play();
  // Without a scaler this leaves the copy's scale as it finds it.
  if (scaler) effect->GetTransform()->SetLocalScale(*scaler);
  StartRoutine(TulmGame::ReturnObjectAfter(effect, duration));
  return effect;
}

void TulmVfxMgr::OnDisable() {
  // Also ends the pending returns started by PlayVfxForAWhile, so effects still out at this moment
  // are no longer given back by this manager.
  StopAllRoutines();
}

namespace {

const auto kCameras = Register<CameraMgr, TulmG::TulmBehvSingleton>()
                          .Property<&CameraMgr::_Instance>()
                          .Field<&CameraMgr::mainCam>()
                          .Field<&CameraMgr::uiCam>()
                          .Field<&CameraMgr::initPos>()
                          .Field<&CameraMgr::targetPos>();

const auto kCanvases = Register<UIMgr, TulmG::TulmBehvSingleton>()
                           .Property<&UIMgr::_Instance>()
                           .Field<&UIMgr::worldCanvas>()
                           .Field<&UIMgr::worldCanvasOverlay>()
                           .Field<&UIMgr::screenCanvas>()
                           .Field<&UIMgr::overlayCanvas>()
                           .Field<&UIMgr::worldCanvasUI3DParent>()
                           .Field<&UIMgr::screenCanvasParent>()
                           .Method<&UIMgr::OnGameRun>()
                           .Method<&UIMgr::OnGameLoaded>()
                           .Method<&UIMgr::OnGameEndRun>();

// The two empty values stand for `qua` and `scaler` when a call through the registration leaves
// them out.
const auto kEffects = Register<TulmVfxMgr, TulmG::TulmBehvSingleton>()
                          .Property<&TulmVfxMgr::_Instance>()
                          .Method<&TulmVfxMgr::PlayVfxForAWhile>(Value(), Value());

}  // namespace

}  // namespace CasualGame::lib_Pelvar
