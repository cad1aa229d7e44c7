#include "assets/bundles/direct_bundles.h"

#include <exception>
#include <filesystem>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/base_loader.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/shipped_bundles.h"
#include "assets/download/bg_download_file_mgr.h"
#include "engine/asset/asset_bundle.h"
#include "engine/asset/package_reader.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/device.h"

namespace Druv::Base {

using scenix::AssetBundle;
using scenix::Bytes;
using scenix::Log;
using scenix::PackageReader;

namespace {

constexpr std::string_view kFileScheme = "file:///";
constexpr std::string_view kLoadFailed = "LoadStreamingAssets bundle at path[{0}] error! {1}";

DirectBundles::Bundle LoadBehindFiller(const ShippedBundles& shipped, const std::string& path,
                                       const std::string& name) {
  return AssetBundle::LoadFromFile(path, 0, shipped.GetFillerOf(name));
}

std::string StoredPath(const ShippedBundles& shipped, const std::string& path) {
  return shipped.FindStored(path, BaseLoader::GetStreamingAssetsPath()).value_or(path);
}

bool IsShipped(const std::string& path) {
  return path.find(BaseLoader::GetStreamingAssetsPath()) != std::string::npos;
}

void SetUpPackageReader() try {
  DirectBundles::initAndroidAssetLoader = true;
  if (std::string& root = DirectBundles::m_StreamingAssetsPath; root.empty()) {
    root = scenix::Device::StreamingAssetsPath();
    DirectBundles::m_StreamingPathLength = static_cast<int32_t>(root.size() + 1);
  }
  if (PackageReader::GetRoot().empty()) PackageReader::SetUp(scenix::Device::DataPath());
} catch (const std::exception& error) {
  Log::Warning("LoadStreamingAssets::{0}", error.what());
}

Bytes ReadWhole(const ShippedBundles& shipped, const std::string& path) {
  const std::string& root = DirectBundles::m_StreamingAssetsPath;
  if (!path.starts_with(root)) return scenix::ReadFile(path);
  return shipped.Read(shipped.FindStored(path, root + "/").value_or(path));
}

DirectBundles::Bundle LoadThroughMemory(const ShippedBundles& shipped, const std::string& path) {
  std::optional<Bytes> content;
  try {
    content = ReadWhole(shipped, path);
  } catch (const std::exception& error) {
    Log::Error(kLoadFailed, path, error.what());
  }
  try {
    if (!content) throw scenix::Error("it has no content");
    return AssetBundle::LoadFromMemory(std::move(*content));
  } catch (const std::exception& error) {
    Log::Error("LoadStreamingAssets2 bundle at path[{0}] error! {1}", path, error.what());
    return {};
  }
}

}  // namespace

std::string DirectBundles::GetAssetPath(const std::string& assetBundleName) {
  if (!HashLists::GetHashCaching()) AssetBundleManager::InitHashCachingCheck();
  const std::string cached = BgDownloadFileMgr::GetCurNewCachingDataPath(assetBundleName);
  if (std::error_code ignored; std::filesystem::is_regular_file(cached, ignored)) {
    return cached.find(kFileScheme) == cached.npos ? std::string(kFileScheme) + cached : cached;
  }
  return BaseLoader::GetStreamingAssetsPath() + assetBundleName;
}

void DirectBundles::LoadStreamingAssets(const std::string& assetBundlePath, Bundle& bundle,
                                        const std::string& assetBundleName) {
  const ShippedBundles shipped = ShippedBundles::OfThisPackage();
  const std::string path = StoredPath(shipped, assetBundlePath);
  try {
    if (shipped.HasFiller()) {
      bundle = LoadBehindFiller(shipped, path, assetBundleName);
      return;
    }
  } catch (const std::exception& error) {
    Log::Error(kLoadFailed, path, error.what());
  }
  if (!initAndroidAssetLoader) SetUpPackageReader();
  bundle = LoadThroughMemory(shipped, path);
}

void DirectBundles::LoadStreamingAssetsByWWW(const std::string& assetBundlePath,
                                             const scenix::Delegate<void(Bundle)>& cb,
                                             const std::string& assetBundleName) {
  const ShippedBundles shipped = ShippedBundles::OfThisPackage();
  const std::string path = StoredPath(shipped, assetBundlePath);
  try {
    Log::Info("abBaseOffset :[{0}] abNameMod: {1}", shipped.baseOffset, shipped.nameMod);
    if (!shipped.HasFiller()) return;
    const Bundle bundle = LoadBehindFiller(shipped, path, assetBundleName);
    if (cb) cb(bundle);
  } catch (const std::exception& error) {
    Log::Error(kLoadFailed, path, error.what());
  }
}

DirectBundles::Asset DirectBundles::LoadAssetFile(const std::string& assetBundleName,
                                                  const std::string& assetName,
                                                  const scenix::Class* type, std::string& path,
                                                  Bundle& bundle) {
  path = GetAssetPath(assetBundleName);
  if (IsShipped(path))
    LoadStreamingAssets(path, bundle, assetBundleName);
  else
    bundle = AssetBundle::LoadFromFile(path);
  if (bundle) return bundle->LoadAsset(assetName, type);
  Log::Error("Load File failed:" + path);
  return {};
}

scenix::Routine DirectBundles::Open(std::string name, std::string path,
                                    scenix::SharedRef<Bundle> bundle) {
  if (IsShipped(path)) {
    LoadStreamingAssets(path, *bundle, name);
    co_return;
  }
  const auto creation = AssetBundle::LoadFromFileAsync(path);
  co_await creation;
  *bundle = creation->GetBundle();
}

scenix::Routine DirectBundles::LoadAssetFileAsync(std::string assetBundleName,
                                                  std::string assetName, AssetCallback callback) {
  const std::string path = GetAssetPath(assetBundleName);
  const auto opened = std::make_shared<Bundle>();
  co_await Open(assetBundleName, path, opened);
  const Bundle bundle = *opened;
  const Asset asset = bundle ? bundle->LoadAsset(assetName) : nullptr;
  if (callback) callback(asset, path, bundle);
}

scenix::Routine DirectBundles::LoadAllAssetAsync(std::string assetBundleName,
                                                 AssetsCallback callback, const scenix::Class*) {
  const std::string path = GetAssetPath(assetBundleName);
  const auto opened = std::make_shared<Bundle>();
  co_await Open(assetBundleName, path, opened);
  const Bundle bundle = *opened;
  std::optional<std::vector<Asset>> assets;
  if (bundle) assets = bundle->LoadAllAssets();
  if (callback) callback(assets, path, bundle);
}

}  // namespace Druv::Base
