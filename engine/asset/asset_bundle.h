#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/asset/asset_store.h"
#include "engine/asset/bundle_manifest.h"
#include "engine/frame/routine.h"

namespace scenix {

class AssetBundle;
class Class;

// Loading of a bundle in the background. The bundle stays absent when its file is missing, damaged
// or fails its checksum; one log line then names the file and the reason.
class BundleCreateRequest : public AsyncOperation {
 public:
  virtual Ref<AssetBundle> GetBundle() const = 0;
};

// Loading of assets out of a bundle in the background. Stays readable after it is done.
class BundleAssetRequest : public AsyncOperation {
 public:
  virtual Ref<Object> GetAsset() const = 0;  // absent when the bundle has no such asset
  // Of LoadAllAssetsAsync; empty for a request of one asset.
  virtual const std::vector<Ref<Object>>& GetAllAssets() const = 0;
};

// A loaded container of assets and scenes. Main thread; the reading is done by workers, and no
// request is ever done inside the call that starts it. One that nobody holds any more brings
// nothing.
//
// An asset is made once and is then the same at every load. In stored texts a reference is the name
// of an asset in the same bundle, or the name of another bundle, which means its first asset, or
// "bundle:asset". Other bundles must be loaded by then.
class AssetBundle final : public Object {
 public:
  // `path`: also a "file://" address or that of a packaged file. `crc`: what the whole content is
  // checked against; 0: unchecked. `offset`: where the container begins in the file, which must
  // stay in its place while the bundle is loaded.
  static SharedRef<BundleCreateRequest> LoadFromFileAsync(std::string_view path, uint32_t crc = 0,
                                                          uint64_t offset = 0);
  static SharedRef<BundleCreateRequest> LoadFromMemoryAsync(Bytes content, uint32_t crc = 0);

  // The same inside the call.
  static Ref<AssetBundle> LoadFromFile(std::string_view path, uint32_t crc = 0,
                                       uint64_t offset = 0);
  static Ref<AssetBundle> LoadFromMemory(Bytes content, uint32_t crc = 0);

  // In the order of packing. For scene bundles the scene paths are the content.
  const std::vector<std::string>& GetAssetNames() const noexcept { return assetNames_; }
  const std::vector<std::string>& GetScenePaths() const noexcept { return scenePaths_; }

  // A null type takes any asset.
  Ref<Object> LoadAsset(std::string_view name, const Class* type = nullptr);
  std::vector<Ref<Object>> LoadAllAssets();
  SharedRef<BundleAssetRequest> LoadAssetAsync(std::string_view name, const Class* type = nullptr);
  SharedRef<BundleAssetRequest> LoadAllAssetsAsync();

  // Ends the bundle, with `allObjects` also every asset loaded from it, at once. Copies stay.
  void Unload(bool allObjects);
  static void UnloadAll(bool allObjects);
  static std::vector<Ref<AssetBundle>> AllLoaded();

 protected:
  void OnEnd() override;

 private:
  friend class CreateRequest;
  friend class AssetRequest;
  template <class T, class... A>
  friend T* Create(A&&... arguments);

  AssetBundle(SharedRef<const BundleFile> file, std::vector<BundleFile::Scene> scenes);

  struct Place {
    AssetBundle* bundle;
    size_t index;  // in the file's index
  };
  // Where an asset lies that this bundle refers to.
  std::optional<Place> Locate(std::string_view reference);
  std::optional<Place> FindByName(std::string_view name);
  Ref<Object> Resolve(std::string_view reference);

  AssetStore store_;
  std::vector<std::string> assetNames_;
  std::vector<std::string> scenePaths_;
};

}  // namespace scenix
