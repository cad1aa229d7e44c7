/*
 * Fetches one scene object for its holder by one of two ways and swaps it for the one held before.
 * LoadResource stores the callback and goes either through LoadOwn and CopyAsset, which copy a
 * loaded asset, or through LoadPooled and LoadIngCallback, which borrow from GameObjectPool. The
 * old object stays until the new one has arrived, and both ways end in OnLoadComplete. Creating,
 * moving or ending an object may call LoadResource or Dispose again, so the steps compare
 * `requests_` before and after and stop when it has changed.
 */
#include "pools/load_game_object_loader.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

using scenix::Log;
using scenix::SceneObject;

void BaseLoadGameObject_Loader::LoadResource(const std::string& assetBundleName,
                                             const std::string& assetName, const Callback& cb,
                                             const Parent& parentTrans, const std::string& tag,
                                             bool uIO) {
  if (assetBundleName.empty()) {
    Log::Error("BaseLoadGameObject assetBundleName is nil");
    return;
  }
  // Raised after the check for an empty name, so a refused call leaves a running request and its
  // callback as they are.
  ++requests_;
  hasDispose = false;
  useIO = uIO;
  callback = cb;
  if (uIO)
    LoadOwn(assetBundleName, parentTrans, tag);
  else
    LoadPooled(assetBundleName, assetName, parentTrans);
}

void BaseLoadGameObject_Loader::LoadOwn(const std::string& bundle, const Parent& parent,
                                        const std::string& tag) {
  // A pooled object still on its way no longer matches and goes back to the pool when it comes.
  loadingAssetBundleName.clear();
  if (!io_loader) io_loader = std::make_shared<AssetLoader_Loader>(bundle, tag);
  io_loader->assetPath = bundle;
  const auto self = shared_from_this();  // whoever asked may wait for the callback alone
  io_loader->Load([self, parent](const AssetLoader_Loader::Handle& loader) {
    self->CopyAsset(loader->asset, parent);
  });
}

void BaseLoadGameObject_Loader::CopyAsset(const scenix::Value& asset, const Parent& parent) {
  // The asset comes too late: the holder was disposed of, or asked for a pooled object since.
  if (hasDispose || !useIO) return;
  const auto* object = asset.As<Object>();
  auto* original = object == nullptr ? nullptr : dynamic_cast<SceneObject*>(object->Get());
  if (original == nullptr) return;
  const int32_t request = requests_;
  GiveBackObject();
  if (requests_ != request) return;
  const auto copy = SceneObject::Instantiate(original, parent);
  // Making the copy may have led to a newer request, whose result counts; this copy was handed to
  // nobody and ends here.
  if (requests_ != request || !copy) return scenix::DestroyImmediate(copy);
  gameObject = copy;
  isOwn_ = true;
  if (!parent) gameObject->KeepAcrossScenes();
  OnLoadComplete(callback);
}

void BaseLoadGameObject_Loader::LoadPooled(const std::string& bundle, const std::string& assetName,
                                           const Parent& parent) {
  // No second object is asked for. LoadResource has stored the new callback already, so the answer
  // on its way will call that one.
  if (bundle == loadingAssetBundleName) {
    Log::Error("BaseLoadGameObject loading_assetBundleName exist: wait to callback  " + bundle);
    return;
  }
  loadingAssetBundleName.clear();
  // The object may have gone without GiveBackObject; its name must not lead to Deliver below,
  // which needs an object.
  if (!gameObject) goAssetBundleName.clear();
  // Answered at once, before LoadResource returns. Say "a" is held, "b" is on its way and "a" is
  // asked for again: "a" is delivered here, and "b" later finds the loading name cleared and is
  // released.
  if (bundle == goAssetBundleName) return Deliver(parent);
  loadingAssetBundleName = bundle;
  const auto self = shared_from_this();
  const auto take = [self, bundle, parent](const Object& go, bool bCached) {
    self->LoadIngCallback(bundle, parent, go, bCached);
  };
  GameObjectPool::GetAsync(bundle, assetName, take, false);
}

// Takes over the loan of `go`: it is either kept in `gameObject` or released on the way out.
// Without an object the callback isn't called, and what was held stays.
void BaseLoadGameObject_Loader::LoadIngCallback(const std::string& assetBundleName,
                                                const Parent& parentTrans, const Object& go, bool) {
  if (!go) {
    if (assetBundleName == loadingAssetBundleName) loadingAssetBundleName.clear();
    return;
  }
  if (hasDispose || assetBundleName != loadingAssetBundleName) {  // given up, or overtaken
    GameObjectPool::Release(go);
    return;
  }
  if (dynamic_cast<SceneObject*>(go.Get()) == nullptr) {
    Log::Error("can't hold the asset of {0}: it is no scene object", assetBundleName);
    loadingAssetBundleName.clear();
    GameObjectPool::Release(go);
    return;
  }
  if (gameObject) {
    Log::Error("BaseLoadGameObject gameObject reset   {0}   {1}", goAssetBundleName,
               assetBundleName);
  }
  // Cleared before the old object goes, since its end may start a request that sets this name
  // anew.
  loadingAssetBundleName.clear();
  const int32_t request = requests_;
  GiveBackObject();
  if (requests_ != request) return GameObjectPool::Release(go);
  // An own copy has ended by now, so the asset it was made from can follow.
  GiveBackAsset();
  gameObject = dynamic_cast<SceneObject*>(go.Get());
  isOwn_ = false;
  goAssetBundleName = assetBundleName;
  Deliver(parentTrans);
}

// Under a parent the object is switched on here; without one it is passed on as it came.
void BaseLoadGameObject_Loader::Deliver(const Parent& parent) {
  const int32_t request = requests_;
  if (parent) {
    gameObject->GetTransform()->SetParent(parent, false);
    if (requests_ == request && gameObject) gameObject->SetActive(true);
  } else {
    gameObject->KeepAcrossScenes();
  }
  if (requests_ == request) OnLoadComplete(callback);
}

void BaseLoadGameObject_Loader::OnLoadComplete(const Callback& cb) const {
  const Callback call = cb;  // it may load something else
  if (call && gameObject) call(gameObject);
}

void BaseLoadGameObject_Loader::GiveBackObject() {
  // Taken out of the field first, so a call made by the object's end finds nothing held and can't
  // give it back twice.
  const auto held = std::exchange(gameObject, nullptr);
  goAssetBundleName.clear();
  if (!held) return;
  if (isOwn_)
    scenix::DestroyImmediate(held);
  else
    GameObjectPool::Release(held);
}

void BaseLoadGameObject_Loader::GiveBackAsset() {
  if (const auto loader = std::exchange(io_loader, nullptr)) loader->Dispose();
}

bool BaseLoadGameObject_Loader::HasDispose() const {
  return hasDispose;
}

void BaseLoadGameObject_Loader::Dispose() {
  if (hasDispose) return;
  ++requests_;
  hasDispose = true;
  loadingAssetBundleName.clear();
  callback = nullptr;
  // Taken out before the object ends: a request made by that end gets a loader of its own, which
  // the last line then leaves alone.
  const auto loader = std::exchange(io_loader, nullptr);
  GiveBackObject();  // whose end may load another one
  if (loader) loader->Dispose();
}

namespace {
const auto kHolder = scenix::Register<BaseLoadGameObject_Loader>()
                         .Method<&BaseLoadGameObject_Loader::LoadResource>()
                         .Method<&BaseLoadGameObject_Loader::LoadIngCallback>()
                         .Method<&BaseLoadGameObject_Loader::OnLoadComplete>()
                         .Method<&BaseLoadGameObject_Loader::Dispose>()
                         .Method<&BaseLoadGameObject_Loader::HasDispose>()
                         .Field<&BaseLoadGameObject_Loader::gameObject>();
}

}  // namespace Druv::Base
