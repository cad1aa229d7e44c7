#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/scene/component.h"
#include "minigames/host/manifest.h"

namespace scenix {
class AssetBundle;
class BundleDownload;
}  // namespace scenix

namespace Druv::Base {
class LoadedAssetBundle;
}

namespace MiniGame::Preload {

// With the bundle, which is absent when it couldn't be had.
using AssetBundleLoadCallBack = scenix::Delegate<void(scenix::Ref<scenix::AssetBundle>)>;

// What the preloader knows of one bundle.
struct AssetBundleRecord {
  std::string assetBundleName;
  int32_t refCount = 1;  // of callers and of dependants, along every path
  bool isWebAsset = false;
  std::vector<AssetBundleLoadCallBack> callFunList;
  scenix::SharedRef<scenix::BundleDownload> request;
  scenix::Ref<scenix::AssetBundle> ab;
  int32_t reDownloadCount = 0;
  int32_t dependLoadingCount = 0;
  std::vector<scenix::SharedRef<AssetBundleRecord>> depends;
  // The main manager's, when `ab` is out of an earlier play. This one counts as a user of it.
  scenix::SharedRef<Druv::Base::LoadedAssetBundle> borrowed;

  void Dispose();  // lets go of the download
};

// Brings the bundles of one mini-game from the content server into memory. It fetches the manifest
// when it is made and then loads bundles by name, each with its dependencies. When the manifest
// can't be had, or a bundle's download fails for the fourth time, it ends its own object. At its
// end the main bundle manager gets the bundles that are still loaded; their assets stay, and later
// plays borrow there what is of their version and whole. Main thread.
//
// Bundles hold scripts, so they come from proven servers (assets/download/proven_server.h), and a
// version hash that has the form of an MD5 digest must be the file's.
class MiniGameAssetBundleManager : public scenix::Component {
 public:
  using Record = scenix::SharedRef<AssetBundleRecord>;
  using TextCallback = scenix::Delegate<void(const std::string&)>;

  static constexpr int32_t MAX_LOADING_COUNT = 10;
  static constexpr std::string_view AssetBundleRootPathFormatString = "{0}/{1}/Data";

  static inline scenix::Ref<MiniGameAssetBundleManager> Instance;  // the one made last
  static inline scenix::Delegate<void()> loadManifestFinishCb;     // of the Instance's manifest
  static inline std::string miniGameVersionHash;

  std::string CDN_URL;  // to be set before its object is active
  std::string AB_CDN_URL;
  scenix::SharedRef<MiniGameManifest> assetBundleManifest;  // null until it is there

  // Each load is paired with one Unload. A loaded bundle is given inside the call, and so is the
  // answer for a name that the manifest lacks, whose record is null.
  void LoadAsync(const std::string& assetBundleName, AssetBundleLoadCallBack callFun);
  Record LoadAssetBundleAsync(const std::string& assetBundleName, AssetBundleLoadCallBack callFun);
  // With the last reference the bundle ends in the next update, with all that was loaded from it.
  // One that is still on its way ends when it has arrived, and its dependencies no sooner.
  void Unload(const std::string& assetBundleName);
  void UnloadAssetBundleAsync(const std::string& assetBundleName);

  // The Instance, but for one that ends with this frame.
  static scenix::Ref<MiniGameAssetBundleManager> FindLasting();

  // Whether the manifest lists dependencies for it.
  bool IsABExist(const std::string& assetBundleName) const;
  std::string GetABPath(const std::string& assetBundleName) const;
  static std::string GetAssetBundleRootPathExternal();
  static std::string GetAssetBundleRootPathInternal();

  // A failure is treated as one of the manifest.
  void LoadWebText(const std::string& url, TextCallback cb);
  void LoadMainfest();
  void LoadMainfestFinish(const std::string& manifestJson);

  void Awake() override;
  void Update() override;
  void OnDestroy() override;

 private:
  using Records = scenix::OrderedMap<std::string, Record>;

  scenix::Routine FetchText(std::string url, TextCallback cb);
  void FailManifest(const std::string& error, const std::string& url);
  std::string GetManifestUrl() const;
  std::string GetHash(const std::string& name) const;  // empty when the manifest has none
  bool IsKeptWhole(const AssetBundleRecord& record) const;
  void Leave(const AssetBundleRecord& record) const;
  void Borrow(const Record& record) const;
  static void GiveBack(AssetBundleRecord& record);

  Record Find(const std::string& name) const;
  Record Begin(const std::string& name, AssetBundleLoadCallBack callFun);
  void OnDependencyArrived(const Record& record);
  bool HasFreeSlot() const;
  void StartLoading(const Record& record);
  void DoLoad(const Record& record);
  void Settle(const Record& record);
  void DoLoadedCallFun(const Record& record, bool isAsync);
  void ReDoLoad(const Record& record);
  void Drop(const Record& record);
  void DoDependsRef(const Record& record);
  void Release(const Record& record);
  bool IsAwaited(const Record& record) const;
  void DoUnload(const Record& record);

  void UpdateLoad();
  void UpdateReady();
  void UpdateUnLoad();

  static const bool kSteps;

  // A record is in one of the first three, and may be in the last as well.
  Records m_readyABList;  // waits for a slot
  Records m_loadingABList;
  Records m_loadedABList;
  Records m_unloadABList;
  std::vector<Record> m_tempLoadeds;
};

}  // namespace MiniGame::Preload
