#pragma once

#include <cstdint>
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
  // with the object under `parentTrans`, and not at all when it can't be had. A later call takes
  // the place of one that waits.
  void LoadResource(const std::string& assetBundleName, const std::string& assetName,
                    const Callback& cb, const scenix::Ref<scenix::Transform>& parentTrans,
                    const std::string& tag, bool uIO);
  void Dispose();
  bool HasDispose() const;

  // The two steps of a delivery: takes what the pool gives, and calls back with the object.
  void LoadIngCallback(const std::string& assetBundleName,
                       const scenix::Ref<scenix::Transform>& parentTrans, const Object& go,
                       bool bCached);
  void OnLoadComplete(const Callback& cb) const;

  scenix::Ref<scenix::SceneObject> gameObject;

 private:
  using Parent = scenix::Ref<scenix::Transform>;

  void LoadOwn(const std::string& bundle, const Parent& parent, const std::string& tag);
  void LoadPooled(const std::string& bundle, const std::string& assetName, const Parent& parent);
  void CopyAsset(const scenix::Value& asset, const Parent& parent);
  void Deliver(const Parent& parent);
  void GiveBackObject();
  void GiveBackAsset();

  std::string loadingAssetBundleName;  // of the pooled object that is on its way
  std::string goAssetBundleName;       // of the pooled object that it holds
  bool hasDispose = false;
  bool useIO = false;   // what was asked for last is a copy of its own
  bool isOwn_ = false;  // gameObject is one
  // Calls of LoadResource and Dispose. What objects do when they come or go may make one, which
  // then has the last word.
  int32_t requests_ = 0;
  Callback callback;
  scenix::SharedRef<AssetLoader_Loader> io_loader;
};

}  // namespace Druv::Base
