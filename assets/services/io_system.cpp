/*
 * Passes each call on to AssetLoader with its arguments unchanged and in the same order, and keeps
 * no state of its own. The loading calls return nothing; their outcome reaches the caller through
 * the callback handed along.
 */
#include "assets/services/io_system.h"

#include "assets/bundles/asset_loader.h"
#include "engine/object/register.h"

namespace Druv::Script {

using Base::AssetLoader;

void IOSystem::LoadAssetAsync(const std::string& assetBundleName, const std::string& assetName,
                              const scenix::Delegate<void(const scenix::Value& asset)>& callback) {
  AssetLoader::LoadAssetAsync(assetBundleName, assetName, callback);
}

void IOSystem::LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                              bool isAdditive, const scenix::Delegate<void()>& callback) {
  AssetLoader::LoadLevelAsync(assetBundleName, levelName, isAdditive, callback);
}

// The callback takes a single Value that stands for all the assets, not one call for each asset.
void IOSystem::LoadAssetBundleAllObjects(
    const std::string& assetBundleName,
    const scenix::Delegate<void(const scenix::Value& assets)>& callback) {
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(assetBundleName, callback);
}

void IOSystem::UnloadAssetBundle(const std::string& assetBundleName, bool unloadAllLoadedObjects) {
  AssetLoader::UnloadAssetBundle(assetBundleName, unloadAllLoadedObjects);
}

namespace {
// Runs while the program's static objects are set up. A method added to the class has to be listed
// here as well to be registered.
const auto kIOSystem = scenix::Register<IOSystem>()
                           .Method<&IOSystem::LoadAssetAsync>()
                           .Method<&IOSystem::LoadLevelAsync>()
                           .Method<&IOSystem::LoadAssetBundleAllObjects>()
                           .Method<&IOSystem::UnloadAssetBundle>();
}

}  // namespace Druv::Script
