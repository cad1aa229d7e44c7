#pragma once

#include <string>

#include "engine/base/delegate.h"

namespace global {

// The scripts' way to a scene in a bundle: one of the launcher's bundles when the client was
// started by it, which stay loaded, else one of the asset loader's. Main thread.
class SceneLoadMgr {
 public:
  static void LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                             bool isAdditive, const scenix::Delegate<void()>& callback);
  static void UnloadAssetBundle(const std::string& assetBundleName, bool unloadAllLoadedObjects);
};

}  // namespace global
