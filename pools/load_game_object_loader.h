#pragma once

#include <memory>
#include <string>

#include "engine/scene/scene_object.h"
#include "pools/asset_loader_loader.h"

namespace Druv::Base {

// Holds one game object made from a bundle, from LoadResource to Dispose: a copy of its own, or one
// on loan from GameObjectPool. Main thread.
class BaseLoadGameObject_Loader : public std::enable_shared_from_this<BaseLoadGameObject_Loader> {
 public:
  using Object = scenix::Ref<scenix::Object>;
  using Callback = scenix::Delegate<void(const Object& go)>;

  // With `uIO` a copy of its own, counted under `tag`; else a pooled object. The callback comes
  // with the object under `parentTrans`, and not at all when it can't be had.
  void LoadResource(const std::string& assetBundleName, const std::string& assetName,
                    const Callback& cb, const scenix::Ref<scenix::Transform>& parentTrans,
                    const std::string& tag, bool uIO);
  void Dispose();
  bool HasDispose() const { return hasDispose; }

  scenix::Ref<scenix::SceneObject> gameObject;

 private:
  void LoadOwn(const std::string& bundle, const scenix::Ref<scenix::Transform>& parent,
               const std::string& tag);
  void LoadPooled(const std::string& bundle, const std::string& assetName,
                  const scenix::Ref<scenix::Transform>& parent);
  void TakePooled(const std::string& bundle, const scenix::Ref<scenix::Transform>& parent,
                  const Object& go);
  void Place(const scenix::Ref<scenix::Transform>& parent);
  void GiveBackObject();
  void OnLoadComplete();

  std::string loadingAssetBundleName;  // of the pooled object that is on its way
  std::string goAssetBundleName;       // of the pooled object that it holds
  bool hasDispose = false;
  bool isOwn_ = false;  // gameObject is a copy, not on loan
  Callback callback;
  std::shared_ptr<AssetLoader_Loader> io_loader;
};

// On templates of pooled objects: hands the object back to the pool some time after it was
// activated.
class AutoReleaseToPool : public scenix::Component {
 public:
  float m_Delay = 0;

  void OnEnable() override;
  void AutoRelease();

 private:
  scenix::Routine Wait();
};

}  // namespace Druv::Base
