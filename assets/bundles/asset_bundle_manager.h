#pragma once

#include <cstdint>
#include <deque>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "assets/bundles/debug_secret.h"
#include "assets/bundles/encrypt_resource_worker.h"
#include "assets/bundles/loaded_asset_bundle.h"
#include "assets/bundles/retry_rounds.h"
#include "assets/versions/hash_check.h"
#include "core/runtime/count_dictionary.h"
#include "core/runtime/static_cleanup.h"
#include "core/runtime/static_group.h"
#include "engine/asset/bundle_manifest.h"
#include "engine/base/event.h"
#include "engine/base/ordered_map.h"
#include "engine/frame/routine.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"
#include "engine/web/bundle_download.h"

namespace Druv::Base {

using global::CountDictionary;

class UpdateInfo;

// Loads, counts and unloads the game's asset bundles, wherever each one comes from: the download
// cache, the shipped package, the persistent folder or the network.
//
// The road of a request: LoadAssetAsync takes a reference on the bundle and on everything it
// depends on and queues the request (bundle_requests.cpp); the source is the first list that has
// the version of the remote list (hash_lists.h), which loads it (bundle_sources.cpp); the frame
// step advances what is on its way (bundle_loading.cpp) and answers the requests whose bundles are
// complete (bundle_callbacks.cpp). Failed loads are tried again on the next host
// (bundle_retries.cpp); what can never succeed is answered with none. UnloadAssetBundle gives the
// references back (bundle_unload.cpp).
//
// Scripts also find the members of BundlePaths, HashLists, BundleAddresses and Analytics here;
// trackEvent passes the name and the JSON of each analytics event. C++ that needs no more than
// those includes their headers.
//
// Nearly everything is static and open to the scripts. The first value of each variable, and
// whether it lasts through a restart, stand in one place (bundle_state.cpp). Main thread, but for
// what says otherwise.
class AssetBundleManager : public scenix::Component, public IStaticCleanup {
 public:
  using Record = scenix::SharedRef<LoadedAssetBundle>;
  using List = scenix::SharedRef<hashCheck>;
  using Names = std::vector<std::string>;
  template <class T>
  using NameMap = std::unordered_map<std::string, T>;

  // --- Requests. Answers come on a later frame, never inside the call; none for what can't be had.
  // Each call is paired with one UnloadAssetBundle of the same name. A bundle has one main asset:
  // `assetName` is not looked at.
  static void LoadAssetAsync(const std::string& name, const std::string& assetName,
                             const scenix::Class* type, const LoadConfig::Callback& callback,
                             bool isManifest = false, int32_t loadType = LoadConfig::SINGLE);
  static void LoadAssetBundleLoadAllAssetsAsync(const std::string& name,
                                                const LoadConfig::Callback& callback);
  static scenix::SharedRef<AssetBundleLoadOperation> LoadLevelAsync(const std::string& name,
                                                                    const std::string& levelName,
                                                                    bool isAdditive);
  static bool LoadAssetBundle(const std::string& name, bool isLoadingAssetBundleManifest);
  static std::string RemapVariantName(const std::string& name);
  static bool LoadAssetBundleInternal(const std::string& name, bool isManifest,
                                      const std::string& parentAbName);
  static bool LoadDependencies(const std::string& name);
  static scenix::SharedRef<scenix::BundleCreateRequest> LoadFromMemoryAsync(const Record& record,
                                                                            scenix::Bytes bytes,
                                                                            uint32_t crc);
  static scenix::SharedRef<scenix::BundleCreateRequest> LoadFromFileAsync(const Record& record,
                                                                          const std::string& path,
                                                                          uint32_t crc,
                                                                          uint64_t offset);
  // The id of the download; 0 when there is none. The lists say where from and what is expected:
  // `url`, `cachedBundle` and `crc` are not looked at.
  static uint32_t LoadBackground(const Record& record, const std::string& url,
                                 const LoadedAssetBundle::CachedAssetBundle& cachedBundle,
                                 uint32_t crc, bool forceRemote);
  static scenix::SharedRef<scenix::WebRequest> makeWWW(const std::string& url, int32_t timeout);
  static scenix::SharedRef<scenix::WebRequest> makeWWWPure(const std::string& url, int32_t timeout);
  // A bundle straight from an address. `crc` counts only with ENABLE_ASSETBUNDLE_CRC.
  static scenix::SharedRef<scenix::BundleDownload> GetAssetBundleRequest(const std::string& url,
                                                                         bool& isWXAssetBundle,
                                                                         uint32_t crc);
  // What the finished request brought; null after a log line when that is no bundle.
  static scenix::Ref<scenix::AssetBundle> GetAssetBundle(
      const scenix::SharedRef<scenix::BundleDownload>& request);
  // Takes over a bundle that somebody loaded himself.
  static void AddLoadedAssetBundle(const std::string& name, const std::string& hashText,
                                   scenix::Ref<scenix::AssetBundle> bundle);
  static void SimulateLoadBundle(const std::string& name);
  static void SimulateUnloadBundle(const std::string& name);

  // What a bundle was loaded for, kept for later requests; with `asset` it is stored first.
  static scenix::Value GetAssets(const std::string& name, const scenix::Value& asset = {},
                                 const std::string& assetName = {});
  static Names CheckLoadDependencies(const std::string& name);
  static Record GetLoadState(const std::string& name);
  // Has the bundle's requests looked at in the next callback stage.
  static void TriggerCheckLoaded(const std::string& name);
  // The record once the bundle and all it depends on have one, with `checkAB` also their bundles.
  static Record GetLoadedAssetBundle(const std::string& name, std::string& error, bool checkAB);
  static bool IsIdle();  // no bundle is on its way
  static int32_t Count();

  // --- Releasing.
  static void UnloadAssetBundle(const std::string& name, bool unloadAllLoadedObjects);
  static void UnloadAssetBundleInternal(const std::string& name, bool unloadAllLoadedObjects,
                                        bool isMajor);
  static void UnloadDependencies(const Names& dependencies, bool unloadAllLoadedObjects);
  static void UnloadAllUnusedBundle(int32_t percent);
  static void UnloadOneBundle(const Record& record);
  static void UnloadMainBundle(const Record& record);
  static void AddNextUnloadOp(const std::string& name);
  static void TriggerUnLoaded(const std::string& name);
  static void TrimBundleToUnLoad();
  static int32_t GetToUnLoadAbCount();
  static bool IsLowMem();
  static int32_t GetAvailMemory();  // megabytes
  static void ClearMGRCollection();
  void ClearHashCheckData(const List& list);

  // --- Sources.
  static void InitHashCheck();
  static int32_t GetResSize(const std::string& name);
  static std::string LocalPath(const std::string& name, bool isManifest);

  static bool AddNeedCopyStreamingassetSets(const std::string& path);
  static std::optional<std::string> SetNeedCopyStreamingasset(const std::string& path);
  static void CopyStreamingassetToNewCaching();
  static int32_t p_copy_streamingasset_out();
  static bool p_enable_error_clean_cached_infos();

  static void SetLoadABType(int32_t loadAbType);
  static bool IsInLoadAbSynSet(const std::string& abName);
  static void AddLoadAbSynSet(const std::string& abName);
  static void RemoveLoadAbSynSet(const std::string& abName);
  static void ClearLoadAbSynSet();

  // --- Saved files. Any thread.
  // Keeps a downloaded bundle for later starts.
  static void CheckSaveFile(const std::string& path, const scenix::Bytes& bytes,
                            const std::string& name);
  static void CleanCachedLocalVirtualFiles();
  static void CleanCachedSplitServerInfos(const std::string& reason,
                                          const std::string& updatejsonNames);
  static void CleanCachedLocalUpdateConfig();
  static void CleanCachedLocalUpdateJsonAndVirtualFiles();

  // --- Downloads and new tries.
  static void ReWWW(const Record& la, const std::string& error, const std::string& param);
  // Through the engine's own bundle cache. `la` is not looked at.
  static scenix::SharedRef<scenix::BundleDownload> LoadFromCacheOrDownload(
      const Record& la, const std::string& url,
      const LoadedAssetBundle::CachedAssetBundle& cachedBundle, uint32_t crc);
  static void RegisterDownLoadFunc();
  static void OnFinishDownLoadFunc(const std::string& assetBundleName);
  static void OnErrorEventHandler(const std::string& abname, const std::string& url, int errcode,
                                  const std::string& errorDes);
  static void OnCancelDownLoadFunc(const std::string& assetBundleName);

  // --- Start-up.
  static scenix::Routine Initialize(std::string manifestAssetBundleName);
  static scenix::Routine PrepareHashCheck(std::string fileUrl);
  static scenix::Routine InitHashStreamingCheck();
  static scenix::Routine InitHashStreamingCheckFiles2(
      scenix::Delegate<void(const std::string& text)> File2Callback);
  static List InitHashCachingCheck();
  static scenix::Routine PreABCheck();
  static scenix::Routine SetNewCachingPath();
  static void InitThreadCheckSumResDownloaded();
  static void ShowConfirm(bool show);
  static void OnEvent(const std::string& mark, const scenix::Value& args);
  static bool IsHashLocalFileEmpty();                  // never
  static bool UseAotObjectContainerInEditor();         // never
  static void SetUseAotObjectContainerInEditor(bool);  // without effect

  // --- State that scripts read and set.
  static scenix::Event<> OnDestroyAction;
  static scenix::Delegate<void(const std::string& name)> OnTryLoad;
  static scenix::Delegate<void(const std::string& name, const scenix::Value& asset)> CheckCallback;
  static scenix::Delegate<void(const std::string& mark, const scenix::Value& args)> on_event;

  static bool isManifestDone;  // the request for the manifest was answered
  static bool isManifestLate;  // it wasn't in time, though the manifest is on the phone
  static bool IsNeedCopyStreamingasset;
  static Names m_Variants;
  static scenix::Ref<scenix::BundleManifest> m_AssetBundleManifest;
  static float loadTimeThreshold;
  static int32_t loadAbType;
  static std::unordered_set<std::string> loadAbSynSet;
  static std::unordered_set<std::string> needCopyStreamingasset;  // folders of the cache

  // How each kind of list loads a bundle: out of a file, out of a shipped file that begins with
  // filler, in the way that the package asks for, and from a server.
  static HashCheckLoadFunc loadFuncLocal;
  static HashCheckLoadFunc loadFuncLocalSteamingOffset;
  static HashCheckLoadFunc loadFuncLocalSteaming;
  static HashCheckLoadFunc remoteLoadFunc;  // set by InitHashCheck

  static constexpr int32_t MAX_REWWW_URL_TIMES = 2;
  static int32_t ReWWW_Count;
  static constexpr int32_t CONST_MAX_TIME_OUT = 40;
  static bool ENABLE_ASSETBUNDLE_CRC;
  static bool ENABLE_WX_ASSETBUNDLE;

  static bool isOpenCheckRemoveBundle;
  static bool MAJOR_UNLOAD_TYPE;
  static int32_t MEM_UNLOAD_SIZE;
  static int32_t MEM_UNLOAD_COUNT;
  static int32_t DEFAULT_UNLOAD_PERCENT;
  static int32_t TRIM_UNLOAD_COUNT_MIN;
  static int32_t TRIM_UNLOAD_COUNT;
  static constexpr double TRIM_UNLOAD_COUNT_SCALE = 1.5;

  static int32_t UPDATE_NUM;
  static int32_t CHECK_FAKE_AB_SEC;
  static constexpr float DELAY_RECALL_TIME = 3;
  static bool isFramimgProcessingAvailable;
  static float perFrameTime;
  static float frameWaitMax;
  static float frameWaitCount;
  static bool IsFrameFlowContinue();

  // --- The component: one frame step after the other.
  void Awake() override;
  void Update() override;
  void OnDestroy() override;
  void CleanupStaticVariables() override;  // everything is reset at the component's end
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  friend class LoadedAssetBundle;

  // Loading of one frame step.
  void _Update();
  void CheckBundleToLoad();
  static void BundleToLoadingAdd(const Record& record);
  void BundleToLoadingRemove(const Record& record);
  void Advance(const Record& record);
  void Settle(const Record& record);
  void Finish(const Record& record);
  static void TakeFetch(const Record& record);
  void TakeWorkerRead(const Record& record);
  void TakeBundle(const Record& record);
  static void EndPause(const Record& record);
  void FinishRecords();
  void AdvanceLevels();
  void CheckBundleToCallBack();
  void CheckListToCallBack();
  void CheckRemoveBundle();
  void CheckFakeBundle();
  void CheckFakeBundleBatch(int32_t batchSize);
  void SaveDirtyList();
  void DumpState();
  static std::string DescribeHeldBundles();
  static bool IsAsListed(const std::string& name, const scenix::Bytes& content);
  static void RecallMissed(const Record& record);
  static Names UnloadWithDependencies(const Record& record);
  static void UnloadOwnersInTurn(Names owners);

  static void StartLoad(const Record& record, bool isManifest);
  static void StartProtectedLoad(const List& list, const Record& record, bool isManifest);
  enum class Stage { Waiting, Ready, Over };  // Over: nobody asks, or another event asks again
  static Stage FindAnswer(const std::string& name, scenix::Value& asset);
  // Whoever waits for the bundle, or for one that depends on it, is answered with none at the next
  // callback stage. A later request tries anew.
  static void GiveUp(const std::string& name, const std::string& reason);
  static void AnswerGivenUp();
  // For a start that begins again: unloads everything, then answers all who still wait with none.
  static void DropEarlierRun();
  static void Answer(const std::string& name, const scenix::Value& asset);
  static uint32_t RemoteEngineCrc(const std::string& name);
  static std::string RemoteHash(const std::string& name);
  static const std::unordered_set<std::string>& VariantNames();
  static void NoteRefusal(LoadedAssetBundle& record, int64_t status);
  static void Fetch(const Record& record, const std::string& url);
  static void Download(const Record& record, const std::string& url, bool forceRemote);
  static void FetchAgain(const Record& la, const std::string& error);
  static void ReportRetry(const LoadedAssetBundle& la, const std::string& error,
                          const std::string& url, const List& source);

  static void LoadLocal(const List& hc, const std::string& name, const Record& record,
                        bool isManifest, bool isEnc);
  static void LoadShipped(const List& hc, const std::string& name, const Record& record,
                          bool isManifest, bool isEnc);
  static void LoadRemote(const List& hc, const std::string& name, const Record& record,
                         bool isManifest, bool isEnc);
  static void LoadBehindFiller(const List& hc, const std::string& name, const Record& record,
                               bool isManifest, bool isEnc);
  static void LoadFile(const List& hc, const std::string& name, const Record& record,
                       uint64_t offset);

  static void EnsureComponent();
  static std::optional<std::string> ReadLocalUpdate(const std::string& path, std::string& trail);
  static scenix::SharedRef<UpdateInfo> TakeLocalUpdate(std::string& trail);
  static scenix::Routine FetchServerUpdate(scenix::SharedRef<UpdateInfo> local,
                                           scenix::SharedRef<std::string> trail);
  static void TakeServerUpdate(const std::string& platform,
                               const scenix::SharedRef<UpdateInfo>& local);
  static void ReadBuildParameters();
  static scenix::Routine LoadManifest(std::string name);
  static scenix::Routine FetchRemoteList(std::string url);
  static void SaveLists();

  static const bool kSteps;
  static StaticGroup loads;

  static scenix::SharedRef<EncryptResourceWorker> m_EncryptResourceWorker;
  static scenix::Ref<scenix::SceneObject> mConfirmUI;

  static NameMap<Record> m_LoadedAssetBundles;
  static NameMap<Names> m_Dependencies;
  static NameMap<Names> m_DependencyToOwnerDic;
  static NameMap<CountDictionary<std::string>> m_abDependenciesStateDic;
  static NameMap<std::vector<LoadConfig>> m_abCallbackDic;
  using Awaited = std::weak_ptr<const scenix::AsyncOperation>;  // not before it is done
  static scenix::OrderedMap<std::string, Awaited> m_BundleToCallback;
  static std::deque<CallBackConfig> m_ListToCallback;
  // All that wait, the newest last.
  static scenix::OrderedMap<const LoadedAssetBundle*, Record> m_BundleToLoading;
  static std::vector<scenix::SharedRef<AssetBundleLoadOperation>> m_InProgressOperations;
  static NameMap<scenix::SharedRef<scenix::BundleCreateRequest>> abBundleDic;
  static NameMap<std::string> m_DownloadingErrors;  // by file path
  static NameMap<scenix::Value> inMemAssetDic;
  static NameMap<bool> inMemDic;
  static scenix::OrderedMap<std::string, std::string> m_givenUp;  // with the reason

  static RetryRounds retries;

  static std::list<Record> m_BundleToUnLoad;  // the latest released first
  static std::unordered_set<std::string> secondUnloadSet;

  static NameMap<int32_t> m_AssetBundleName2Size;
  static std::unordered_set<std::string> variantNames;  // of bundles that have variants
  static scenix::Ref<scenix::BundleManifest> variantNamesOf;
  static int32_t isReport;  // the stored switch for an event at each load; -1: not read

  // What other threads use too.

  std::vector<Record> m_BundleToRemove;
  Names m_remoteList;
  int32_t m_checkIndex = 0;
  int32_t m_batchSize = 100;
  double lastTime = 0;
  double lastCheckFakeTime = 0;
  double nextSave = 0;  // after a failed one
  DebugSecret secret{{3, 3, 2, 2, 3, 2, 3, 3}};
};

}  // namespace Druv::Base
