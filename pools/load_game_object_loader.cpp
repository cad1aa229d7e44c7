#include "pools/load_game_object_loader.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

using scenix::Log;
using scenix::SceneObject;
using Parent = scenix::Ref<scenix::Transform>;

void BaseLoadGameObject_Loader::LoadResource(const std::string& assetBundleName,
                                             const std::string& assetName, const Callback& cb,
                                             const Parent& parentTrans, const std::string& tag,
                                             bool uIO) {
  if (assetBundleName.empty()) {
    Log::Error("BaseLoadGameObject assetBundleName is nil");
    return;
  }
  hasDispose = false;
  callback = cb;
  if (uIO)
    LoadOwn(assetBundleName, parentTrans, tag);
  else
    LoadPooled(assetBundleName, assetName, parentTrans);
}

void BaseLoadGameObject_Loader::LoadOwn(const std::string& bundle, const Parent& parent,
                                        const std::string& tag) {
  loadingAssetBundleName.clear();
  if (!io_loader) io_loader = std::make_shared<AssetLoader_Loader>(bundle, tag);
  io_loader->assetPath = bundle;
  const std::weak_ptr<BaseLoadGameObject_Loader> self = weak_from_this();
  io_loader->Load([self, parent](const AssetLoader_Loader::Handle& loader) {
    const auto holder = self.lock();
    if (!holder || holder->hasDispose) return;
    const auto* asset = loader->asset.As<Object>();
    auto* original = asset == nullptr ? nullptr : dynamic_cast<SceneObject*>(asset->Get());
    if (original == nullptr) return;
    holder->GiveBackObject();
    holder->gameObject = SceneObject::Instantiate(original, parent);
    holder->isOwn_ = true;
    if (!parent) holder->gameObject->KeepAcrossScenes();
    holder->OnLoadComplete();
  });
}

void BaseLoadGameObject_Loader::LoadPooled(const std::string& bundle, const std::string& assetName,
                                           const Parent& parent) {
  if (bundle == loadingAssetBundleName) {
    Log::Error("BaseLoadGameObject loading_assetBundleName exist: wait to callback  " + bundle);
    return;
  }
  loadingAssetBundleName.clear();
  if (!gameObject) goAssetBundleName.clear();
  if (bundle == goAssetBundleName) {
    Place(parent);
    OnLoadComplete();
    return;
  }
  loadingAssetBundleName = bundle;
  const std::weak_ptr<BaseLoadGameObject_Loader> self = weak_from_this();
  const auto take = [self, bundle, parent](const Object& go, bool) {
    if (const auto holder = self.lock())
      holder->TakePooled(bundle, parent, go);
    else if (go)
      GameObjectPool::Release(go);
  };
  GameObjectPool::GetAsync(bundle, assetName, take, false);
}

void BaseLoadGameObject_Loader::TakePooled(const std::string& bundle, const Parent& parent,
                                           const Object& go) {
  if (!go) {
    if (bundle == loadingAssetBundleName) loadingAssetBundleName.clear();
    return;
  }
  if (hasDispose || bundle != loadingAssetBundleName) {  // given up, or overtaken by another
    GameObjectPool::Release(go);
    return;
  }
  if (gameObject) {
    Log::Error("BaseLoadGameObject gameObject reset   {0}   {1}", goAssetBundleName, bundle);
    GiveBackObject();
  }
  gameObject = dynamic_cast<SceneObject*>(go.Get());
  isOwn_ = false;
  loadingAssetBundleName.clear();
  goAssetBundleName = bundle;
  Place(parent);
  OnLoadComplete();
}

void BaseLoadGameObject_Loader::Place(const Parent& parent) {
  if (parent) {
    gameObject->GetTransform()->SetParent(parent, false);
    gameObject->SetActive(true);
  } else {
    gameObject->KeepAcrossScenes();
  }
}

void BaseLoadGameObject_Loader::OnLoadComplete() {
  const Callback call = callback;  // it may load something else
  if (call && gameObject) call(gameObject);
}

void BaseLoadGameObject_Loader::GiveBackObject() {
  const auto held = std::exchange(gameObject, nullptr);
  goAssetBundleName.clear();
  if (!held) return;
  if (isOwn_)
    scenix::DestroyImmediate(held);
  else
    GameObjectPool::Release(held);
}

void BaseLoadGameObject_Loader::Dispose() {
  if (hasDispose) return;
  hasDispose = true;
  GiveBackObject();
  if (io_loader) io_loader->Dispose();
  io_loader = nullptr;
  loadingAssetBundleName.clear();
  callback = nullptr;
}

// An object that goes back earlier is deactivated there, and that ends the wait.
void AutoReleaseToPool::OnEnable() {
  StartRoutine(Wait());
}

scenix::Routine AutoReleaseToPool::Wait() {
  co_await scenix::Seconds(m_Delay);
  AutoRelease();
}

void AutoReleaseToPool::AutoRelease() {
  GameObjectPool::Release(GetSceneObject());
}

namespace {
const auto kHolder = scenix::Register<BaseLoadGameObject_Loader>()
                         .Method<&BaseLoadGameObject_Loader::LoadResource>()
                         .Method<&BaseLoadGameObject_Loader::Dispose>()
                         .Method<&BaseLoadGameObject_Loader::HasDispose>()
                         .Field<&BaseLoadGameObject_Loader::gameObject>();
const auto kAutoRelease = scenix::Register<AutoReleaseToPool, scenix::Component>()
                              .Field<&AutoReleaseToPool::m_Delay>()
                              .Method<&AutoReleaseToPool::AutoRelease>();
}  // namespace

}  // namespace Druv::Base
