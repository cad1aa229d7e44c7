/*
 * Keeps a handle on one bundle's asset and pays each load back with one unload. Load asks
 * IOSystem_Loader and sends a Request along with the callback; the handle itself refers to that
 * Request only weakly. TakeAsset accepts an answer only if its Request is still the current one,
 * so resetting `request_` is enough to call a load off.
 */
#include "pools/asset_loader_loader.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "pools/io_system_loader.h"

namespace Druv::Base {

AssetLoader_Loader::AssetLoader_Loader(std::string abName, std::string tag)
    : assetPath(std::move(abName)), tag(std::move(tag)) {}

void AssetLoader_Loader::GiveBack() {
  asset = {};
  request_.reset();
  // Emptied before the unload, so that a path is given back once. When the lender no longer
  // exists, nothing is unloaded.
  const std::string held = std::exchange(_assetPath, {});
  const auto lender = lender_.lock();
  if (!held.empty() && lender) lender->UnloadAssetBundle(held, tag, true);
}

void AssetLoader_Loader::Load(const Callback& cb) {
  hasDispose = false;
  if (_assetPath != assetPath) {
    if (!_assetPath.empty()) {
      scenix::Log::Warning("AssetLoader_Loader UnloadAssetBundle pre {0}   {1}", assetPath,
                           _assetPath);
    }
    GiveBack();
  }
  if (!asset.IsAbsent()) {
    // The copy lives through the call even if the callback destroys the one that was passed in.
    if (const Callback call = cb) call(shared_from_this());
    return;
  }
  if (const auto request = request_.lock()) {
    request->callback = cb;
    return;
  }
  GiveBack();  // the last load got nothing, or its asset was destroyed
  _assetPath = assetPath;
  const auto request = std::make_shared<Request>(Request{shared_from_this(), cb});
  request_ = request;
  const auto lender = IOSystem_Loader::Instance();
  lender_ = lender;
  lender->LoadAssetAsync(
      assetPath, "", [request](const scenix::Value& delivered) { TakeAsset(request, delivered); },
      tag);
}

void AssetLoader_Loader::TakeAsset(const scenix::SharedRef<Request>& request,
                                   const scenix::Value& delivered) {
  const Handle loader = request->loader;
  if (loader->request_.lock() != request) return;  // it was disposed, or wants another asset now
  // Reset before the callback, so that a Load made inside of it after a failure starts afresh and
  // doesn't join the finished request.
  loader->request_.reset();
  loader->asset = delivered;
  if (request->callback) request->callback(loader);
}

bool AssetLoader_Loader::HasReady() const {
  return !hasDispose && !asset.IsAbsent();
}

bool AssetLoader_Loader::LoaderDisposeState() const {
  return hasDispose;
}

void AssetLoader_Loader::Dispose() {
  // `hasDispose` starts out true, so a Dispose before the first Load does nothing.
  if (hasDispose) return;
  hasDispose = true;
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
