#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "assets/bundles/encrypt_resource_worker.h"
#include "engine/asset/asset_bundle.h"
#include "engine/object/value.h"
#include "engine/scene/scenes.h"
#include "engine/web/web_request.h"

namespace global {

// One request for what is in a bundle.
struct LoadConfig {
  static constexpr int32_t ALL = 0;          // all assets, as a list
  static constexpr int32_t SINGLE = 1;       // the first asset
  static constexpr int32_t LEVEL = 2;        // a scene, which a level operation loads
  static constexpr int32_t SINGLE_TYPE = 3;  // the first asset, as a type
  // What a request for a scene is answered with.
  static const scenix::Value& LEVEL_OBJ();

  using Callback = scenix::Delegate<void(const scenix::Value& asset)>;

  Callback callback;
  int32_t loadType = SINGLE;
  const scenix::Class* objectType = nullptr;

  std::shared_ptr<scenix::BundleAssetRequest> Load(scenix::AssetBundle& bundle,
                                                   const std::string& assetName) const;
  scenix::Value LoadImmediate(scenix::AssetBundle& bundle, const std::string& assetName) const;
  void Call(const scenix::Value& o) const;
  // Whether the asset or the list that another request brought is what this one asks for.
  bool IsServedBy(const scenix::Value& asset) const;
  // None while the request runs, and for an asset that isn't there.
  scenix::Value GetAsset(const std::shared_ptr<scenix::BundleAssetRequest>& request) const;
};

// An answer that is ready to be handed over.
struct CallBackConfig {
  LoadConfig::Callback callback;
  scenix::Value obj;
};

}  // namespace global

namespace Druv::Base {

using global::CallBackConfig;
using global::LoadConfig;

// What the bundle manager knows of one bundle: who is loading it, the bundle once it is there, and
// how many users hold it. A record outlives its bundle and serves the next load. Main thread.
class LoadedAssetBundle {
 public:
  // The bundle's name, and its content hash by the remote list.
  struct CachedAssetBundle {
    std::string name;
    std::string hash;
  };

  LoadedAssetBundle(CachedAssetBundle identity, bool isLoadingAssetBundleManifest);

  std::shared_ptr<EncryptResourceLoader> m_WWW;  // a read by the worker
  std::shared_ptr<scenix::WebRequest> m_cWWW;    // a download of the stored file
  CachedAssetBundle m_cachedAssetBundle;
  int32_t retryTime = 1;
  uint32_t m_bgId = 0;  // the background download; 0: none
  bool m_IsLoadingAssetBundleManifest = false;
  bool isWXAssetBundle = false;
  int32_t m_ReferencedCount = 1;
  scenix::Ref<scenix::AssetBundle> m_AssetBundle;
  std::shared_ptr<scenix::BundleCreateRequest> m_AssetBundleRequest;
  std::shared_ptr<scenix::BundleAssetRequest> m_LoadAssetRequest;
  scenix::Value allAssets;  // these two are for scripts
  scenix::Value asset;

  // Hosts that said, one after the other, that they don't have the file. Any other outcome sets it
  // to 0 again.
  int32_t refusals = 0;
  bool isGivenUp = false;  // it can't be had; only a new request tries again
  // When m_cWWW, which failed, is to be repeated; in real seconds since start, 0: it didn't fail.
  double refetchAt = 0;
  // When the next try is due after that; 0: none is waiting.
  double retryAt = 0;
  std::string retryReason;

  const std::string& GetName() const noexcept { return m_cachedAssetBundle.name; }
  // The first asset's name; empty when there is none, and until the bundle was there.
  const std::string& AssetName();

  bool IsMem() const { return static_cast<bool>(m_AssetBundle); }
  bool IsResValid() const { return IsMem() || m_AssetBundleRequest; }
  bool IsDispose() const { return m_ReferencedCount == 0; }
  // Nothing is loading it and it isn't there.
  bool IsIdle() const;
  // Somebody waits for it, but nothing is loading it.
  bool MissOperate() const {
    return m_ReferencedCount >= 1 && !isGivenUp && retryAt == 0 && IsIdle();
  }

  // Starts loading the asset at the first call; true once that is over.
  bool LoadAsset(const LoadConfig& config);

  void ClearLoadState();
  // Unloads the bundle with everything loaded from it.
  void Dispose();

 private:
  bool HasLivingAssets() const;

  std::string m_AssetName;
  int32_t assetLoadType_ = LoadConfig::SINGLE;  // of m_LoadAssetRequest
  const scenix::Class* assetType_ = nullptr;
  bool assetWasThere_ = false;
};

// A scene on its way out of a bundle. The manager advances it until Update is false.
class AssetBundleLoadOperation : public scenix::AsyncOperation {
 public:
  virtual float progress() const { return 0; }
  virtual bool Update() = 0;
};

class AssetBundleLoadLevelSimulationOperation final : public AssetBundleLoadOperation {
 public:
  float progress() const override { return 1; }
  bool Update() override { return false; }
  bool IsDone() const override { return true; }
};

class AssetBundleLoadLevelOperation final : public AssetBundleLoadOperation {
 public:
  AssetBundleLoadLevelOperation(std::string bundleName, std::string levelName, bool isAdditive);

  float progress() const override;
  bool Update() override;
  bool IsDone() const override;
  // Ends the operation with an error: its bundle can't be had.
  void Fail(std::string error) { m_DownloadingError = std::move(error); }

  const std::string& GetBundleName() const noexcept { return m_AssetBundleName; }

 private:
  std::string m_AssetBundleName;
  std::string m_LevelName;
  bool m_IsAdditive;
  std::string m_DownloadingError;
  bool failed_ = false;  // there is no such scene
  std::shared_ptr<scenix::SceneLoad> m_Request;
};

}  // namespace Druv::Base
