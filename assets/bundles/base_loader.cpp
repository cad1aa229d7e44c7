#include "assets/bundles/base_loader.h"

#include "assets/bundles/asset_bundle_manager.h"
#include "core/util/platform_folder.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {

using scenix::Device;

std::string BaseLoader::GetPlatformFolderForAssetBundles() {
  return GetPlatformFolderForAssetBundles(Device::Profile().platform);
}
std::string BaseLoader::GetPlatformFolderForAssetBundles(const std::string& platform) {
  return std::string(GetPlatformFolder(platform));
}

std::string BaseLoader::GetPersistentRelativeUrl() {
  return "file://" + Device::PersistentDataPath();
}
std::string BaseLoader::GetBasePersistentUrl() {
  return GetPersistentRelativeUrl() + std::string(kAssetBundlesPath) +
         GetPlatformFolderForAssetBundles() + "/";
}
std::string BaseLoader::GetStreamAssetRelativePath() {
  return Device::StreamingAssetsPath();
}
std::string BaseLoader::GetStreamingAssetsPath() {
  return GetStreamAssetRelativePath() + std::string(kAssetBundlesPath) +
         GetPlatformFolderForAssetBundles() + "/";
}
std::string BaseLoader::GetStreamingAssetsExtern() {
  return GetStreamingAssetsPath();
}
std::string BaseLoader::GetStreamingAssetsFullPath(const std::string& fileRelativePath) {
  return GetStreamingAssetsExtern() + fileRelativePath;
}

scenix::Routine BaseLoader::Initialize() {
  GetSceneObject()->KeepAcrossScenes();
  AssetBundleManager::SetBaseDownloadingURL(GetBasePersistentUrl());
  AssetBundleManager::SetBaseInternalPath(GetStreamingAssetsPath());
  AssetBundleManager::loadTimeThreshold = loadTimeThreshold;
  co_await AssetBundleManager::Initialize(GetPlatformFolderForAssetBundles());
}

scenix::Routine BaseLoader::LoadLevel(std::string bundleName, std::string levelName,
                                      bool isAdditive) {
  const auto operation = AssetBundleManager::LoadLevelAsync(bundleName, levelName, isAdditive);
  while (!operation->IsDone()) co_await scenix::NextFrame();
}

namespace {
const auto kBaseLoader =
    scenix::Register<BaseLoader, scenix::Component>()
        .Field<&BaseLoader::loadTimeThreshold>()
        .Field<&BaseLoader::bPrintAB>()
        .Method<scenix::Overload<std::string()>(&BaseLoader::GetPlatformFolderForAssetBundles)>()
        .Method<scenix::Overload<std::string(const std::string&)>(
            &BaseLoader::GetPlatformFolderForAssetBundles)>()
        .Method<&BaseLoader::GetPersistentRelativeUrl>()
        .Method<&BaseLoader::GetBasePersistentUrl>()
        .Method<&BaseLoader::GetStreamAssetRelativePath>()
        .Method<&BaseLoader::GetStreamingAssetsPath>()
        .Method<&BaseLoader::GetStreamingAssetsExtern>()
        .Method<&BaseLoader::GetStreamingAssetsFullPath>();
}  // namespace

}  // namespace Druv::Base
