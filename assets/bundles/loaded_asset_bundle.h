#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>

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

  scenix::SharedRef<scenix::BundleAssetRequest> Load(const scenix::Ref<scenix::AssetBundle>& bundle,
                                                     const std::string& assetName) const;
  scenix::Value LoadImmediate(const scenix::Ref<scenix::AssetBundle>& bundle,
                              const std::string& assetName) const;
  void Call(const scenix::Value& o) const;
  // Whether the asset or the list that another request brought is what this one asks for.
  bool IsServedBy(const scenix::Value& asset) const;
  // None while the request runs, and for an asset that isn't there.
  scenix::Value GetAsset(const scenix::SharedRef<scenix::BundleAssetRequest>& request) const;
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

class RetryRounds;
struct Task;

// The creation is over, and its bundle never came or has been unloaded.
bool BroughtNothing(const scenix::BundleCreateRequest& creation);

// What the bundle manager knows of one bundle: who is loading it, the bundle once it is there, and
// how many users hold it. A record outlives its bundle and serves the next load. Main thread.
class LoadedAssetBundle {
 public:
  // The bundle's name, and its content hash by the remote list.
  struct CachedAssetBundle {
    std::string name;
    std::string hash;
  };

  // What the bundle's arrival depends on now.
  enum class Wait {
    Nothing,        // it is there, or nothing is loading it
    Download,       // the background downloader
    Fetch,          // m_cWWW
    Worker,         // m_WWW
    Creation,       // m_AssetBundleRequest
    Pause,          // the time of the next try
    ScriptRequest,  // m_webWWW
    NewRequest      // it can't be had: only a new request tries again
  };
  // Between a failure and the next try.
  struct Pause {
    double until = 0;  // real seconds since start
    std::string reason;
    std::optional<int32_t> round = {};  // of RetryRounds; the failure has been counted as a retry
  };

  LoadedAssetBundle(CachedAssetBundle identity, bool isLoadingAssetBundleManifest);
  // With a load that has begun.
  LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                    scenix::SharedRef<EncryptResourceLoader> read);
  LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                    scenix::SharedRef<scenix::WebRequest> fetch);
  LoadedAssetBundle(CachedAssetBundle identity, bool isManifest, uint32_t bgId);
  LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                    scenix::SharedRef<scenix::BundleCreateRequest> creation);

  scenix::SharedRef<EncryptResourceLoader> m_WWW;      // a read by the worker
  scenix::SharedRef<scenix::WebRequest> m_cWWW;        // a download of the stored file
  scenix::SharedRef<scenix::AsyncOperation> m_webWWW;  // these two are only set by scripts
  bool isSendRequest = false;
  CachedAssetBundle m_cachedAssetBundle;
  int32_t retryTime = 1;
  uint32_t m_bgId = 0;  // the background download; 0: none
  bool m_IsLoadingAssetBundleManifest = false;
  bool isWXAssetBundle = false;
  int32_t m_ReferencedCount = 1;
  scenix::Ref<scenix::AssetBundle> m_AssetBundle;
  scenix::SharedRef<scenix::BundleCreateRequest> m_AssetBundleRequest;
  scenix::SharedRef<scenix::BundleAssetRequest> m_LoadAssetRequest;
  scenix::Value allAssets;  // these two are for scripts
  scenix::Value asset;

  scenix::SharedRef<const Task> download;  // of m_bgId: it knows what the server answered
  // Hosts that said, one after the other, that they don't have the file. Any other outcome sets it
  // to 0 again.
  int32_t refusals = 0;
  int32_t failures = 0;  // of the present load, or the last
  bool isRetry = false;  // its failures are told with those of its round

  const std::string& GetName() const noexcept { return m_cachedAssetBundle.name; }
  // The first asset's name; empty when there is none, and until the bundle was there.
  const std::string& AssetName();

  // The one place that says whether the record waits, and for what. It asks whoever is waited for,
  // so a loader that ends without a word leaves no record waiting.
  Wait GetWait() const;
  bool IsOnItsWay() const;    // it waits for something that will end by itself
  bool IsOnThePhone() const;  // it is there, or is read without a failure so far
  void WaitForNextTry(Pause pause);
  std::optional<Pause> TakePauseIfOver(const RetryRounds& rounds);
  void WaitForNewRequest();

  bool IsMem() const;
  bool IsResValid() const;  // it is there, or being made
  bool IsDispose() const;
  // There is something that Dispose would end, which can't stop a creation that runs.
  bool HasContent() const;
  // Nothing is loading it and it isn't there.
  bool IsIdle() const;
  // Somebody waits for it, but nothing is loading it.
  bool MissOperate() const;

  // Starts loading the asset at the first call; true once that is over.
  bool LoadAsset(const LoadConfig& config);

  // Ends every wait but that for a download or a creation that still runs.
  void ClearLoadState();
  // Unloads the bundle with everything loaded from it.
  void Dispose();

 private:
  bool IsDownloading() const;
  bool HasLivingAssets() const;

  struct GivenUp {};
  std::variant<std::monostate, Pause, GivenUp> setback_;  // how the last try ended, when it failed
  std::string m_AssetName;
  int32_t assetLoadType_ = LoadConfig::SINGLE;  // of m_LoadAssetRequest
  const scenix::Class* assetType_ = nullptr;
  bool assetWasThere_ = false;
};

// A scene on its way out of a bundle. The manager advances it until Update is false.
class AssetBundleLoadOperation : public scenix::AsyncOperation {
 public:
  virtual float progress() const;
  virtual bool Update() = 0;
};

class AssetBundleLoadLevelSimulationOperation final : public AssetBundleLoadOperation {
 public:
  float progress() const override;
  bool Update() override;
  bool IsDone() const override;
};

class AssetBundleLoadLevelOperation final : public AssetBundleLoadOperation {
 public:
  AssetBundleLoadLevelOperation(std::string bundleName, std::string levelName, bool isAdditive);

  float progress() const override;
  bool Update() override;
  bool IsDone() const override;
  // Ends the operation with an error: its bundle can't be had.
  void Fail(std::string error) { m_DownloadingError = std::move(error); }
  // Ends it without its scene, unless that is already on its way in.
  void GiveBack() { isGivenBack_ = !m_Request; }
  bool IsGivenBack() const noexcept { return isGivenBack_; }

  const std::string& GetBundleName() const noexcept { return m_AssetBundleName; }

 private:
  std::string m_AssetBundleName;
  std::string m_LevelName;
  bool m_IsAdditive;
  std::string m_DownloadingError;
  bool failed_ = false;  // there is no such scene
  bool isGivenBack_ = false;
  scenix::SharedRef<scenix::SceneLoad> m_Request;
};

}  // namespace Druv::Base
