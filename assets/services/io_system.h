/*
 * Declares a stateless set of static calls for loading assets, scenes and whole bundles by name,
 * and for unloading a bundle.
 */
#pragma once

#include <string>

#include "engine/base/delegate.h"
#include "engine/object/value.h"

namespace Druv::Script {

// The scripts' way to assets and scenes; see AssetLoader.
class IOSystem {
 public:
  static void LoadAssetAsync(const std::string& assetBundleName, const std::string& assetName,
                             const scenix::Delegate<void(const scenix::Value& asset)>& callback);
  // Unlike the asset calls, the callback gets no argument: it can tell that the call is done, but
  // carries no scene.
  static void LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                             bool isAdditive, const scenix::Delegate<void()>& callback);
  static void LoadAssetBundleAllObjects(
      const std::string& assetBundleName,
      const scenix::Delegate<void(const scenix::Value& assets)>& callback);
  static void UnloadAssetBundle(const std::string& assetBundleName, bool unloadAllLoadedObjects);
};

}  // namespace Druv::Script
