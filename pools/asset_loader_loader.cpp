#include "pools/asset_loader_loader.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "pools/io_system_loader.h"

namespace Druv::Base {

AssetLoader_Loader::AssetLoader_Loader(std::string abName, std::string tag)
    : assetPath(std::move(abName)), tag(std::move(tag)) {}

void AssetLoader_Loader::GiveBack() {
  if (_assetPath.empty()) return;
  IOSystem_Loader::Instance()->UnloadAssetBundle(std::exchange(_assetPath, {}), tag, true);
}

void AssetLoader_Loader::Load(const Callback& cb) {
  hasDispose = false;
  callback = cb;
  if (!_assetPath.empty() && _assetPath != assetPath) {
    scenix::Log::Warning("AssetLoader_Loader UnloadAssetBundle pre {0}   {1}", assetPath,
                         _assetPath);
    GiveBack();
    asset = {};
  }
  if (!_assetPath.empty()) {
    // The request that is under way calls the latest callback.
    if (callback && !asset.IsNone()) callback(shared_from_this());
    return;
  }
  _assetPath = assetPath;
  asset = {};
  const std::weak_ptr<AssetLoader_Loader> self = weak_from_this();
  const std::string path = assetPath;
  IOSystem_Loader::Instance()->LoadAssetAsync(
      path, "",
      [self, path](const scenix::Value& delivered) {
        const Handle loader = self.lock();
        if (!loader || loader->hasDispose || loader->_assetPath != path) return;
        loader->asset = delivered;
        if (const Callback call = loader->callback) call(loader);
      },
      tag);
}

void AssetLoader_Loader::Dispose() {
  if (hasDispose) return;
  hasDispose = true;
  asset = {};
  callback = nullptr;
  GiveBack();
}

namespace {
const auto kHandle = scenix::Register<AssetLoader_Loader>()
                         .Constructor<std::string, std::string>()
                         .Method<&AssetLoader_Loader::Load>()
                         .Method<&AssetLoader_Loader::Dispose>()
                         .Method<&AssetLoader_Loader::HasReady>()
                         .Method<&AssetLoader_Loader::LoaderDisposeState>()
                         .Field<&AssetLoader_Loader::assetPath>()
                         .Field<&AssetLoader_Loader::tag>()
                         .Field<&AssetLoader_Loader::asset>();
}  // namespace

}  // namespace Druv::Base
