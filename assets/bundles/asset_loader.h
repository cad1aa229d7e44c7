#pragma once

#include <optional>
#include <string>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/loaded_asset_bundle.h"
#include "core/runtime/static_cleanup.h"
#include "engine/asset/background.h"
#include "engine/base/event.h"

namespace Druv::Base {

// The one way to an asset, for everybody:
//
//   AssetLoader.LoadAssetAsync("ui/shop", "", function(asset) ... end)       -- in Lua
//   AssetLoader.UnloadAssetBundle("ui/shop", false)
//
// An answer comes on a later frame, never inside the call, and is none for what can't be had. A
// bundle has one main asset, so the asset's name isn't looked at. Main thread.
//
// Each load is paired with one UnloadAssetBundle, once nothing shows the asset any more: what
// nobody holds is dropped when memory runs low, with all assets of the bundle and of those it
// needs.
class AssetLoader : public BaseLoader, public IStaticCleanup {
 public:
  using Callback = LoadConfig::Callback;

  static bool IsReady();  // requests made earlier may be lost
  static bool PrintAB();

  static void LoadAssetAsync(const std::string& assetBundleName, const std::string& assetName,
                             const Callback& callback);
  static void LoadAssetAsyncByType(const std::string& assetBundleName, const std::string& assetName,
                                   const scenix::Class* type, const Callback& callback);
  // Answered with the list of all assets.
  static void LoadAssetBundleLoadAllAssetsAsync(const std::string& assetBundleName,
                                                const Callback& callback);
  // Without a level's name: the bundle's first scene. One that is given back before it came isn't
  // loaded, and calls nobody.
  static void LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                             bool isAdditive, const scenix::Delegate<void()>& callback);
  scenix::Routine LoadLevelProxy(std::string assetBundleName, std::string levelName,
                                 bool isAdditive, scenix::Delegate<void()> callback);
  static void UnloadAssetBundle(const std::string& assetBundleName, bool unloadAllLoadedObjects);

  // Straight from an address, past lists and counts. None when it can't be had.
  using BundleCallback = scenix::Delegate<void(scenix::Ref<scenix::AssetBundle> bundle)>;
  using BytesCallback = scenix::Delegate<void(const std::optional<scenix::Bytes>& bytes)>;
  static void LoadAssetBundleWebRes(const std::string& url, const BundleCallback& cb);
  static void LoadAssetBundleWebByte(const std::string& url, const BytesCallback& cb);
  static scenix::Routine LoadAssetBundleWebRequest(std::string url, BundleCallback cb);
  static scenix::Routine LoadByteWebRequest(std::string url, BytesCallback cb);

  // Raised once, when the manifest has come: "abm_initialize_end". All other analytics events are
  // those of AssetBundleManager::trackEvent.
  static inline scenix::EventOf<void(const std::string& name, const std::string& json)> trackEvent;
  static inline scenix::Ref<AssetLoader> ms_Instance;

  // How much of a frame the loading in the background may take.
  scenix::LoadingPriority m_BackgroundLoadingPriority = scenix::LoadingPriority::Normal;

  void Awake() override;
  void Start() override;
  void OnDestroy() override;
  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  scenix::Routine StartUp();

  static inline bool isReady = false;
};

}  // namespace Druv::Base
