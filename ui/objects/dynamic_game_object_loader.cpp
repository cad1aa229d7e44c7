/*
 * Loads one object per bundle name and gives them all back together. Load lets one call through
 * until Unload, LoadAssets pairs names with loaders by index, and LoadAbAsset starts a load whose
 * completion keeps or discards the result. That completion can come after Unload or after the
 * component's end, so it checks both before it hands the object on.
 */
#include "ui/objects/dynamic_game_object_loader.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"
#include "ui/util/item_at.h"

namespace Druv::UI {

using namespace scenix;
using Loader = Base::BaseLoadGameObject_Loader;

void DynamicGameObjectLoader::Load() {
  if (!std::exchange(isInit, true)) LoadAssets();
}

void DynamicGameObjectLoader::LoadAssets() {
  for (int i = 0; i < std::ssize(abnames); ++i) {
    // Indices are filled in ascending order, so a new loader lands exactly at i; one that is
    // already there is used again.
    if (!HasItemAt(LoadGameObject_Loaders, i)) {
      LoadGameObject_Loaders.push_back(std::make_shared<Loader>());
    }
    LoadAbAsset(i,
                Bind<&DynamicGameObjectLoader::OnAbGoLoaded>(Ref<DynamicGameObjectLoader>(this)));
  }
}

void DynamicGameObjectLoader::LoadAbAsset(int index, const Loaded& loadedCallback) {
  // Loaders are made in LoadAssets alone, so a direct call before it ends here, with a log line
  // and without the callback.
  if (!HasItemAt(abnames, index) || !HasItemAt(LoadGameObject_Loaders, index)) {
    return Log::Error("加载特效 index 与实际数量不对应");
  }
  const SharedRef<Loader> loader = LoadGameObject_Loaders[index];
  const std::string name = abnames[index];
  // The component and the loader may be gone by the time this runs, so neither is held alive by
  // it. The name is a copy because the list may have changed.
  const auto complete = [self = Ref<DynamicGameObjectLoader>(this), holder = std::weak_ptr(loader),
                         name, loadedCallback](const Ref<Object>& loaded) {
    const Ref<SceneObject> object = dynamic_cast<SceneObject*>(loaded.Get());
    // A missing component counts as wanted, so its late object is disposed of without an error.
    // The error is for a load that brought no object or that Unload has overtaken.
    const bool isWanted = object && (!self || self->isInit);
    if (isWanted && self && loadedCallback) return loadedCallback(name, object);
    if (const auto loader = holder.lock()) loader->Dispose();
    if (!isWanted) Log::Error("异步ab资源卸载！res=" + name);
  };
  loader->LoadResource(name, "", complete, GetTransform(), "DynamicGameObjectLoader", true);
}

void DynamicGameObjectLoader::OnAbGoLoaded(const std::string&,
                                           const Ref<SceneObject>& targetObject) {
  if (flowParentLayer) SetLayer(targetObject, GetSceneObject()->GetLayer());
}

void DynamicGameObjectLoader::Unload() {
  // Cleared first, so that a completion that arrives during or after the disposal finds its object
  // unwanted.
  isInit = false;
  UnloadAbAndClearGos();
}

void DynamicGameObjectLoader::UnloadAbAndClearGos() {
  // The list is emptied before the first Dispose, so the next LoadAssets begins with new loaders.
  for (const auto& loader : std::exchange(LoadGameObject_Loaders, {})) loader->Dispose();
}

void DynamicGameObjectLoader::SetLayer(const Ref<SceneObject>& go, int layer) {
  Script::Utility::SetLayer(go, layer);
}

namespace {
const auto kDynamicGameObjectLoader = Register<DynamicGameObjectLoader, Component>()
                                          .Field<&DynamicGameObjectLoader::abnames>()
                                          .Field<&DynamicGameObjectLoader::delayLoadTime>()
                                          .Field<&DynamicGameObjectLoader::delayTickerId>()
                                          .Field<&DynamicGameObjectLoader::flowParentLayer>()
                                          .Field<&DynamicGameObjectLoader::isInit>()
                                          .NotStored()
                                          .Method<&DynamicGameObjectLoader::Load>()
                                          .Method<&DynamicGameObjectLoader::LoadAssets>()
                                          .Method<&DynamicGameObjectLoader::LoadAbAsset>()
                                          .Method<&DynamicGameObjectLoader::OnAbGoLoaded>()
                                          .Method<&DynamicGameObjectLoader::Unload>()
                                          .Method<&DynamicGameObjectLoader::UnloadAbAndClearGos>()
                                          .Method<&DynamicGameObjectLoader::SetLayer>();
}  // namespace

}  // namespace Druv::UI
