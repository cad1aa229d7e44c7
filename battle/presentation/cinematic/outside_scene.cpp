/*
 * Places a cinematic under the outside scene and hands its director and camera to whoever asked.
 * LoadSkill fetches a template by path and comes to SetInfo through TakeLoaded, while a caller
 * that has the template calls SetInfo directly. `loadStartTime` tells whether an answer is still
 * wanted, and `objectInfo` whether a pooled object stands in the scene. UnloadSkill resets both,
 * and SetInfo gives back the earlier object before it takes the next.
 */
#include "battle/presentation/cinematic/outside_scene.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "battle/presentation/effects/pooled_effect.h"
#include "engine/audio/audio_source.h"
#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/draw/render_target.h"
#include "engine/draw/renderer.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "pools/asset_loader_loader.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using Base::AssetLoader_Loader;
using Base::GameObjectPool;
using Base::PoolType;
using scenix::Include;
using scenix::Ref;

void BattleOutsideScene::Awake() {
  // OnDestroy doesn't reset this: a reference to a destroyed component reads as empty, and
  // CinematicPlayer checks for that.
  instance = this;
}

void BattleOutsideScene::OnDestroy() {
  DropLoader();
}

void BattleOutsideScene::LoadSkill(const std::string& res, const LoadedCallback& callback) {
  if (_Loader) {
    _Loader->Dispose();
    _Loader->assetPath = res;
  } else {
    _Loader = std::make_shared<AssetLoader_Loader>(res, "BattleOutsideScene");
  }
  resPath = res;
  // A clock that reads 0 is raised to the smallest normal positive double, because 0 means that no
  // load is wanted.
  loadStartTime = std::max(scenix::Time::SinceStartup(), std::numeric_limits<double>::min());
  // The scene may be destroyed before the answer comes, so `self` is checked before use.
  _Loader->Load([self = Ref(this), callback](const AssetLoader_Loader::Handle& loader) {
    if (self) self->TakeLoaded(*loader, callback);
  });
}

void BattleOutsideScene::TakeLoaded(const AssetLoader_Loader& loader,
                                    const LoadedCallback& callback) {
  // An unwanted or absent asset ends here without a message, and the callback isn't called. An
  // asset of another type is reported below instead.
  if (loadStartTime == 0 || loader.asset.IsAbsent()) return DropLoader();
  const auto* asset = loader.asset.As<Ref<scenix::Object>>();
  if (const auto* prefab =
          asset == nullptr ? nullptr : dynamic_cast<scenix::SceneObject*>(asset->Get()))
    SetInfo(prefab, callback);
  else
    scenix::Log::Error("场外大招资源加载失败！res={0}", resPath);
}

void BattleOutsideScene::SetInfo(Ref<scenix::SceneObject> obj, const LoadedCallback& callback) {
  // Also empties m_camera, so if no object can be taken below, the callback gets null for both and
  // not the camera of the cinematic before.
  GiveBackCinematic();
  objectInfo = TakeAsNew(obj, PoolType::OutsideSkill, GetTransform());
  if (objectInfo) targetObject = objectInfo->gameObject;
  Ref<scenix::Director> director;
  if (targetObject) {
    targetObject->GetTransform()->SetLocalPosition(scenix::Vector3(0));
    director = targetObject->GetComponent<scenix::Director>();
    // Keeps the film from running by itself; CinematicPlayer enables the director when it shows
    // it.
    if (director) director->SetEnabled(false);
    m_camera = targetObject->GetComponentInChildren<scenix::Camera>(Include::Inactive);
    // The template may have its camera switched off, and GiveBackCinematic switches it off on an
    // object that is used again. That is also why the search includes inactive ones.
    if (m_camera) m_camera->GetSceneObject()->SetActive(true);
    // The battle has the only ears.
    scenix::Destroy(targetObject->GetComponentInChildren<scenix::AudioListener>(Include::Inactive));
    for (const auto& model :
         targetObject->GetComponentsInChildren<scenix::SkinnedMeshRenderer>(Include::Inactive)) {
      if (const auto material = model->GetMaterial())
        material->SetRenderQueue(scenix::Shader::kTransparentQueue);
    }
  }
  if (callback) callback(director, m_camera);
}

void BattleOutsideScene::UnloadSkill() {
  // Read first, because GiveBackCinematic empties `objectInfo`.
  const bool wasPlaced = objectInfo != nullptr;
  loadStartTime = 0;
  GiveBackCinematic();
  if (wasPlaced) DropLoader();  // one that still loads is dropped when it answers
}

void BattleOutsideScene::GiveBackCinematic() {
  if (const auto camera = std::exchange(m_camera, nullptr)) {
    // The texture belongs to the player, so a pooled camera must not go on pointing to it.
    camera->target = nullptr;
    camera->GetSceneObject()->SetActive(false);  // or it films the screen until the frame's end
  }
  targetObject = nullptr;
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::OutsideSkill,
                                              std::exchange(objectInfo, nullptr));
}

void BattleOutsideScene::DropLoader() {
  if (const auto loader = std::exchange(_Loader, nullptr)) loader->Dispose();
}

namespace {
using Scene = BattleOutsideScene;
const auto kScene = scenix::Register<Scene, scenix::Component>()
                        .Field<&Scene::instance>()
                        .Field<&Scene::m_camera>()
                        .Field<&Scene::loadStartTime>()
                        .Field<&Scene::targetObject>()
                        .Field<&Scene::_Loader>()
                        .Field<&Scene::resPath>()
                        .Field<&Scene::objectInfo>()
                        .Method<&Scene::Awake>()
                        .Method<&Scene::LoadSkill>()
                        .Method<&Scene::SetInfo>()
                        .Method<&Scene::UnloadSkill>();
}  // namespace

}  // namespace Druv::Battle
