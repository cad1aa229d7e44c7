#pragma once

#include <string>
#include <string_view>

#include "engine/base/error.h"
#include "engine/frame/routine.h"
#include "engine/scene/component.h"

namespace Druv::Base {

class LevelGivenBack : public scenix::Error {
 public:
  using Error::Error;
};

// Knows the two places that bundles lie in on the device, and runs the bundle manager's start-up.
class BaseLoader : public scenix::Component {
 public:
  static constexpr std::string_view kAssetBundlesPath = "/AssetBundles/";

  // Of the running platform, or of the one named.
  static std::string GetPlatformFolderForAssetBundles();
  static std::string GetPlatformFolderForAssetBundles(const std::string& platform);

  static std::string GetPersistentRelativeUrl();
  static std::string GetBasePersistentUrl();  // of saved bundles; ends in "/"
  static std::string GetStreamAssetRelativePath();
  static std::string GetStreamingAssetsPath();  // of shipped bundles; ends in "/"
  static std::string GetStreamingAssetsExtern();
  static std::string GetStreamingAssetsFullPath(const std::string& fileRelativePath);

  void Start() override;
  // One try to get the manager going. Its success shows in the manager's manifest.
  scenix::Routine Initialize();
  // Throws LevelGivenBack when the bundle was given back before its scene came.
  scenix::Routine LoadLevel(std::string bundleName, std::string levelName, bool isAdditive);

  float loadTimeThreshold = 0.01f;
  bool bPrintAB = false;  // log every load; in the editor only
};

}  // namespace Druv::Base
