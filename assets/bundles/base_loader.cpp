/*
 * Works out where bundles lie on the device, both the saved and the shipped ones, and starts the
 * bundle manager with those places. The address getters build on one another: a root for the
 * platform, then kAssetBundlesPath, then the platform's folder and a slash. Start runs Initialize
 * as a routine, which hands both places to BundlePaths before it awaits the manager. LoadLevel
 * comes after that and follows one of the manager's operations frame by frame. The registration at
 * the end makes the fields and methods known to the engine.
 */
#include "assets/bundles/base_loader.h"

#include <filesystem>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "core/util/platform_folder.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {

using scenix::Device;
namespace fs = std::filesystem;

std::string BaseLoader::GetPlatformFolderForAssetBundles() {
  return GetPlatformFolderForAssetBundles(Device::Profile().platform);
}
std::string BaseLoader::GetPlatformFolderForAssetBundles(const std::string& platform) {
  return std::string(GetPlatformFolder(platform));
}

std::string BaseLoader::GetPersistentRelativeUrl() {
  if (Device::Profile().isEditor) return "file://" + fs::current_path().string();
  if (Device::Profile().platform != "Windows") return "file://" + Device::PersistentDataPath();
  const fs::path data = fs::path(Device::StreamingAssetsPath()).parent_path();
  return "file://" + data.string() + "/PersistentAssets";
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
// The base ends in "/" and the path is appended as it is, so it should not begin with a slash.
std::string BaseLoader::GetStreamingAssetsFullPath(const std::string& fileRelativePath) {
  return GetStreamingAssetsExtern() + fileRelativePath;
}

void BaseLoader::Start() {
  StartRoutine(Initialize());
}

scenix::Routine BaseLoader::Initialize() {
  GetSceneObject()->KeepAcrossScenes();
  BundlePaths::SetBaseDownloadingURL(GetBasePersistentUrl());
  BundlePaths::SetBaseInternalPath(GetStreamingAssetsPath());
  AssetBundleManager::loadTimeThreshold = loadTimeThreshold;
  co_await AssetBundleManager::Initialize(GetPlatformFolderForAssetBundles());
}

// The names are taken by value because the routine is suspended between frames, and bundleName is
// still read after the wait. A reference could outlive the caller's string.
scenix::Routine BaseLoader::LoadLevel(std::string bundleName, std::string levelName,
                                      bool isAdditive) {
  const auto operation = AssetBundleManager::LoadLevelAsync(bundleName, levelName, isAdditive);
  while (!operation->IsDone()) co_await scenix::NextFrame();
  // An operation of another kind gives null here and counts as finished normally.
  const auto* level = dynamic_cast<const AssetBundleLoadLevelOperation*>(operation.get());
  if (level != nullptr && level->IsGivenBack()) {
    throw LevelGivenBack("the scene of " + bundleName + " was given back before it came");
  }
}

namespace {
// The constant exists for the side effect of its initialisation. Overload picks a signature where
// the method's name alone would be ambiguous.
const auto kBaseLoader =
    scenix::Register<BaseLoader, scenix::Component>()
        .Field<&BaseLoader::loadTimeThreshold>()
        .Field<&BaseLoader::bPrintAB>()
        .Constant<&BaseLoader::kAssetBundlesPath>()
        .Method<scenix::Overload<std::string()>(&BaseLoader::GetPlatformFolderForAssetBundles)>()
        .Method<scenix::Overload<std::string(const std::string&)>(
            &BaseLoader::GetPlatformFolderForAssetBundles)>()
        .Method<&BaseLoader::GetPersistentRelativeUrl>()
        .Method<&BaseLoader::GetBasePersistentUrl>()
        .Method<&BaseLoader::GetStreamAssetRelativePath>()
        .Method<&BaseLoader::GetStreamingAssetsPath>()
        .Method<&BaseLoader::GetStreamingAssetsExtern>()
        .Method<&BaseLoader::GetStreamingAssetsFullPath>()
        .Method<&BaseLoader::Initialize>()
        .Method<&BaseLoader::LoadLevel>();
}  // namespace

}  // namespace Druv::Base
