#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"

namespace scenix {
class AssetBundle;
}

namespace Druv::Base {

// Opens one bundle past the bundle manager: out of the download cache or the package, without what
// it depends on, and uncounted. The caller unloads it. A failure is logged and gives nothing.
// Scripts find all this in Druv.Script.Utility. Main thread.
class DirectBundles {
 public:
  using Asset = scenix::Ref<scenix::Object>;
  using Bundle = scenix::Ref<scenix::AssetBundle>;
  using AssetCallback = scenix::Delegate<void(Asset asset, const std::string& path, Bundle bundle)>;
  using AssetsCallback = scenix::Delegate<void(std::optional<std::vector<Asset>> assets,
                                               const std::string& path, Bundle bundle)>;

  // A "file:///" address in the download cache, else a path below the root of shipped bundles.
  static std::string GetAssetPath(const std::string& assetBundleName);

  static void LoadStreamingAssets(const std::string& assetBundlePath, Bundle& bundle,
                                  const std::string& assetBundleName);
  // Calls back inside the call, and only in a package whose bundles begin with filler.
  static void LoadStreamingAssetsByWWW(const std::string& assetBundlePath,
                                       const scenix::Delegate<void(Bundle)>& cb,
                                       const std::string& assetBundleName);

  static Asset LoadAssetFile(const std::string& assetBundleName, const std::string& assetName,
                             const scenix::Class* type, std::string& path, Bundle& bundle);
  // These two end with their callback, whatever the outcome.
  static scenix::Routine LoadAssetFileAsync(std::string assetBundleName, std::string assetName,
                                            AssetCallback callback);
  static scenix::Routine LoadAllAssetAsync(std::string assetBundleName, AssetsCallback callback,
                                           const scenix::Class* assetType);

  // The package's root as its reader knows it, and that with the "/" after it; set at first use.
  static inline std::string m_StreamingAssetsPath;
  static inline int32_t m_StreamingPathLength = 0;
  static inline bool initAndroidAssetLoader = false;

 private:
  static scenix::Routine Open(std::string name, std::string path, scenix::SharedRef<Bundle> bundle);
};

}  // namespace Druv::Base
