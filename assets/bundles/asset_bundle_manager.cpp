/*
 * Starts and ends the life of the bundle manager and publishes its members to scripts. Awake
 * installs a callback and registers for cleanup; OnDestroy stops the work, tells subscribers,
 * saves the lists of downloaded bundles and only then unloads bundles and disposes of the lists.
 * The rest is constants whose initialisers register members as the program loads, in the order
 * they are written, so Register comes before the Extend calls. Functions and fields of
 * BundlePaths, HashLists, BundleAddresses and Analytics are added to the manager's own class, so
 * scripts find them there although the C++ state is spread over several classes. Where no name is
 * given the C++ name is the one scripts use, so renaming such a member breaks them.
 */
#include "assets/bundles/asset_bundle_manager.h"

#include <exception>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/bundle_state.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/fs_mgr.h"
#include "core/logging/string_ex.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

void AssetBundleManager::Awake() {
  // Published for scripts; it only tells whether what an asset stands on is still there.
  CheckCallback = [](const std::string& name, const scenix::Value&) {
    // The lambda captures nothing, so what it reads here is static and it keeps no pointer to this
    // manager. If "a" depends on "b" and "c", a call with "a" asks the records of both; a
    // dependency without a record is passed over, and an unknown name ends the call.
    const auto known = m_Dependencies.find(name);
    if (known == m_Dependencies.end()) return;
    for (const std::string& dependency : Names(known->second)) {
      if (const Record record = GetLoadState(dependency)) record->IsResValid();
    }
  };
  // Hands over a plain pointer to this object, which OnDestroy has to take back before the object
  // goes.
  StaticVariableCleanupManager::RegisterCleanupTarget(this);
}

// The order matters: the worker and the collections go first, subscribers run while the lists
// still exist, and the lists are saved before they are forgotten and disposed of.
void AssetBundleManager::OnDestroy() {
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
  // The worker may be null, and is closed before the reference to it is dropped.
  if (m_EncryptResourceWorker) m_EncryptResourceWorker->Close();
  m_EncryptResourceWorker = nullptr;
  ClearMGRCollection();
  FSMgr::Instance()->Dispose();
  if (const auto subscribers = OnDestroyAction.Listeners()) {
    for (const auto& subscriber : *subscribers) {
      // The try is inside the loop, so a subscriber that throws a standard exception keeps neither
      // the other subscribers nor the saving and unloading below from running.
      try {
        subscriber();
      } catch (const std::exception& error) {
        StringEx::PrintError("", {error.what()});
      }
    }
  }
  // Has to come before ForgetLists, as it finds the lists through HashLists. Coming after the
  // subscribers, it also saves what they changed.
  SaveLists();
  scenix::AssetBundle::UnloadAll(true);
  scenix::Resources::ReleaseUnused();
  // Taken before ForgetLists, because HashLists no longer leads to these lists afterwards; the
  // loop below reaches them through this array. Entries may be null, which ClearHashCheckData
  // accepts.
  const List used[] = {HashLists::GetHashRemote(),     HashLists::GetHashCaching(),
                       HashLists::hashStreamingAssets, HashLists::hashStreamingAssetsFiles2,
                       HashLists::hashPersistent,      HashLists::hashLocal};
  HashLists::ForgetLists();  // first: a thread that saves a list must not take an emptied one for
                             // the current
  for (const List& list : used) ClearHashCheckData(list);
  BundleState::perStart.Reset();
  Analytics::ForgetUserUniformProperties();
}

// What was downloaded last is known at the next start.
void AssetBundleManager::SaveLists() {
  // A failed write is logged and goes no further, so OnDestroy can carry on with unloading.
  try {
    // A list may be null if it was never set up. One without changes isn't written again.
    if (HashLists::hashLocal && HashLists::hashLocal->IsDirty()) HashLists::UpdateFileTxt();
    // Fetched once, so that the null check and IsDirty are about the same list.
    const List caching = HashLists::GetHashCaching();
    if (caching && caching->IsDirty()) HashLists::UpdateCachingFileTxt();
  } catch (const std::exception& error) {
    scenix::Log::Error("can't save the lists of downloaded bundles: {0}", error.what());
  }
}

// Disposes of the list itself but leaves the variables in HashLists as they are, so a caller that
// passes a current list must first make HashLists forget it, as OnDestroy does. Null is ignored.
void AssetBundleManager::ClearHashCheckData(const List& list) {
  if (list) list->Dispose();
}

// Has nothing to do, since OnDestroy already drops the lists and the state kept per start.
void AssetBundleManager::CleanupStaticVariables() {}

int AssetBundleManager::GetCleanupPriority() {
  return 200;
}

std::string AssetBundleManager::GetCleanupTargetName() {
  return "AssetBundleManager";
}

namespace {

using M = AssetBundleManager;

// The constant matters only for its initialiser, which registers the enum. An enumerator added to
// JsonModule has to be added here too for scripts to see it.
const bool kJsonModule =
    scenix::RegisterEnum<JsonModule, JsonModule::Compact, JsonModule::Indented>();

// The one Register call for the manager, which also names its base class; the groups below use
// Extend. Values in parentheses are defaults for the last parameters: a script that calls
// LoadAssetAsync without its last two arguments gets false and SINGLE. They are written with the
// exact type, hence int32_t{...} around the enumerator.
const auto kManager = scenix::Register<M, scenix::Component>()
                          .Method<&M::LoadAssetAsync>(false, int32_t{LoadConfig::SINGLE})
                          .Method<&M::LoadAssetBundleLoadAllAssetsAsync>()
                          .Method<&M::LoadLevelAsync>()
                          .Method<&M::LoadAssetBundle>()
                          .Method<&M::LoadAssetBundleInternal>(false, std::string())
                          .Method<&M::LoadDependencies>()
                          .Method<&M::LoadFromMemoryAsync>()
                          .Method<&M::LoadFromFileAsync>()
                          .Method<&M::LoadBackground>()
                          .Method<&M::makeWWW>()
                          .Method<&M::makeWWWPure>()
                          .Method<&M::GetAssetBundleRequest>()
                          .Method<&M::GetAssetBundle>()
                          .Method<&M::RemapVariantName>()
                          .Method<&M::AddLoadedAssetBundle>()
                          .Method<&M::SimulateLoadBundle>()
                          .Method<&M::SimulateUnloadBundle>()
                          .Method<&M::GetAssets>(scenix::Value(), std::string())
                          .Method<&M::CheckLoadDependencies>()
                          .Method<&M::GetLoadState>()
                          .Method<&M::GetLoadedAssetBundle>()
                          .Method<&M::TriggerCheckLoaded>()
                          .Method<&M::IsIdle>()
                          .Property<&M::Count>()
                          .Field<&M::loadAbType>()
                          .Field<&BundlePaths::m_workparam>()
                          .Field<&BundlePaths::m_abBaseOffset>()
                          .Field<&BundlePaths::m_abNameMod>()
                          .Field<&M::ENABLE_ASSETBUNDLE_CRC>()
                          .Field<&M::ENABLE_WX_ASSETBUNDLE>()
                          .Method<&M::CleanupStaticVariables>()
                          .Method<&M::GetCleanupPriority>()
                          .Method<&M::GetCleanupTargetName>()
                          .Constant<&M::CONST_MAX_TIME_OUT>();

// ClearMGRCollection and ClearHashCheckData are called by OnDestroy as well, so a change made for
// scripts also changes how the manager shuts down.
const auto kUnloading = scenix::Extend<M>()
                            .Method<&M::UnloadAssetBundle>()
                            .Method<&M::UnloadAssetBundleInternal>()
                            .Method<&M::UnloadDependencies>()
                            .Method<&M::UnloadAllUnusedBundle>()
                            .Method<&M::UnloadOneBundle>()
                            .Method<&M::UnloadMainBundle>()
                            .Method<&M::AddNextUnloadOp>()
                            .Method<&M::TriggerUnLoaded>()
                            .Method<&M::TrimBundleToUnLoad>()
                            .Method<&M::ClearMGRCollection>()
                            .Method<&M::ClearHashCheckData>()
                            .Method<&M::GetToUnLoadAbCount>()
                            .Method<&M::IsLowMem>()
                            .Method<&M::GetAvailMemory>();

// hashRemote and hashCaching are properties, so a script that assigns one goes through the setter,
// while the other lists are plain fields. Keep it that way: C++ code here also reads these two
// through their getters. Properties with a single function, such as p_copy_streamingasset_out,
// have no setter.
const auto kSources =
    scenix::Extend<M>()
        .Method<&HashLists::GetHashCheck>()
        .Method<&HashLists::IsLocalFile>()
        .Method<&HashLists::IsRemote>()
        .Method<&HashLists::IsInRemote>()
        .Method<&HashLists::IsInCaching>()
        .Method<&HashLists::IsNewCaching>()
        .Method<&HashLists::GetDiffList>()
        .Method<&M::GetResSize>()
        .Method<&BundlePaths::SetEncryptSets>()
        .Method<&BundlePaths::IsEncryptType>()
        .Method<&BundlePaths::GetEncryPath>()
        .Method<&BundlePaths::GetEncryAssetBundleName>()
        .Method<&M::LocalPath>()
        .Method<&BundlePaths::LocalPathNoVer>()
        .Method<&BundlePaths::GetMixedRealABPath>()
        .Method<&BundlePaths::GetABOffset>()
        .Property<&HashLists::GetHashRemote, &HashLists::SetHashRemote>("hashRemote")
        .Property<&HashLists::GetHashCaching, &HashLists::SetHashCaching>("hashCaching")
        .Field<&HashLists::hashPersistent>()
        .Field<&HashLists::hashLocal>()
        .Field<&HashLists::hashStreamingAssets>()
        .Field<&HashLists::hashStreamingAssetsFiles2>()
        .Field<&HashLists::mCacheList>()
        .Field<&M::loadFuncLocal>()
        .Field<&M::loadFuncLocalSteamingOffset>()
        .Field<&M::loadFuncLocalSteaming>()
        .Field<&M::remoteLoadFunc>()
        .Field<&M::loadAbSynSet>()
        .Field<&M::needCopyStreamingasset>()
        .Method<&M::InitHashCheck>()
        .Property<&M::p_copy_streamingasset_out>()
        .Property<&M::p_enable_error_clean_cached_infos>()
        .Method<&M::CopyStreamingassetToNewCaching>()
        .Method<&M::AddNeedCopyStreamingassetSets>()
        .Method<&M::SetNeedCopyStreamingasset>()
        .Method<&M::SetLoadABType>()
        .Method<&M::IsInLoadAbSynSet>()
        .Method<&M::AddLoadAbSynSet>()
        .Method<&M::RemoveLoadAbSynSet>()
        .Method<&M::ClearLoadAbSynSet>();

// UpdateFileTxt and UpdateCachingFileTxt are what SaveLists calls. It does so only for a list that
// exists and is dirty; a script that calls them directly bypasses those two checks.
const auto kFiles = scenix::Extend<M>()
                        .Method<&HashLists::SaveFile>()
                        .Method<&M::CheckSaveFile>()
                        .Method<&HashLists::ReadLocalFile>()
                        .Method<&HashLists::CheckDir>()
                        .Method<&HashLists::UpdateFileTxt>()
                        .Method<&HashLists::SaveLocalHash>()
                        .Method<&HashLists::SaveCachingHash>()
                        .Method<&HashLists::UpdateCachingFileTxt>()
                        .Method<&HashLists::CheckLocalHash>()
                        .Method<&HashLists::GetFileSum>()
                        .Method<&M::CleanCachedLocalVirtualFiles>()
                        .Method<&M::CleanCachedSplitServerInfos>()
                        .Method<&M::CleanCachedLocalUpdateConfig>()
                        .Method<&M::CleanCachedLocalUpdateJsonAndVirtualFiles>();

// Members given with Field are open to scripts without a setter in between, so C++ code must
// expect them to change. MAX_REWWW_URL_TIMES is a Constant and stays fixed, unlike the ReWWW_Count
// beside it.
const auto kHosts = scenix::Extend<M>()
                        .Method<&BundleAddresses::InitResUrls>()
                        .Method<&BundleAddresses::GetDNS>()
                        .Method<&BundleAddresses::NEXT_DNS>()
                        .Method<&BundleAddresses::GetResUrl>()
                        .Method<&BundleAddresses::GetResUrlOffset>()
                        .Method<&BundleAddresses::GetWXResUrlOffset>()
                        .Method<&BundleAddresses::GetWXResAudioPath>()
                        .Method<&BundleAddresses::GetABNameWitchHash>()
                        .Method<&BundleAddresses::GetTimeout>()
                        .Method<&BundleAddresses::RetryTimes>()
                        .Method<&M::ReWWW>()
                        .Method<&M::LoadFromCacheOrDownload>()
                        .Method<&M::RegisterDownLoadFunc>()
                        .Method<&M::OnFinishDownLoadFunc>()
                        .Method<&M::OnErrorEventHandler>()
                        .Method<&M::OnCancelDownLoadFunc>()
                        .Field<&BundleAddresses::resource_url>()
                        .Field<&BundleAddresses::resource_urls>()
                        .Field<&BundleAddresses::DNS_IND>()
                        .Field<&BundleAddresses::DNS_LIST>()
                        .Field<&BundleAddresses::URL_LENGTH>()
                        .Field<&BundleAddresses::time_list>()
                        .Field<&BundleAddresses::cacheRetryTimesDic>()
                        .Field<&BundleAddresses::s_IsEnableHttpsocket2Rewww>()
                        .Field<&BundleAddresses::ENABLE_RETRY_ADD_TIMESTAMP>()
                        .Field<&BundleAddresses::RETRY_ADD_TIMESTAMP_THRESHOLD>()
                        .Field<&BundleAddresses::ENABLE_TEXTURE_DXT>()
                        .Field<&BundleAddresses::DXT_FOLDER>()
                        .Field<&M::ReWWW_Count>()
                        .Constant<&M::MAX_REWWW_URL_TIMES>();

using Identity = LoadedAssetBundle::CachedAssetBundle;
// A type of its own, nested in LoadedAssetBundle, so it needs its own Register rather than an
// Extend of the manager.
const auto kIdentity =
    scenix::Register<Identity>().Field<&Identity::name>().Field<&Identity::hash>();

// m_Variants and m_AssetBundleManifest are each registered twice, under the C++ name and under a
// second one. Both names lead to the same variable, so what is set through "Variants" is also seen
// through "m_Variants". The properties with a text name drop the Get and Set of their functions:
// scripts read and write BaseInternalPath, for instance, but can only read BaseDownloadingPath.
const auto kStartUp =
    scenix::Extend<M>()
        .Method<&M::Initialize>()
        .Method<&M::PrepareHashCheck>()
        .Method<&M::InitHashStreamingCheck>()
        .Method<&M::InitHashStreamingCheckFiles2>()
        .Method<&M::InitHashCachingCheck>()
        .Method<&M::PreABCheck>()
        .Method<&M::SetNewCachingPath>()
        .Method<&M::InitThreadCheckSumResDownloaded>()
        .Property<&M::IsHashLocalFileEmpty>()
        .Property<&M::UseAotObjectContainerInEditor, &M::SetUseAotObjectContainerInEditor>()
        .Method<&M::ShowConfirm>()
        .Method<&BundleAddresses::GetRemoteUpdateJson>()
        .Property<&BundleAddresses::IsEnableDATA_CDN>()
        .Property<&BundleAddresses::UpdateConfigEncryptKey>()
        .Method<&M::OnEvent>()
        .Property<&BundlePaths::GetBaseDownloadingURL, &BundlePaths::SetBaseDownloadingURL>(
            "BaseDownloadingURL")
        .Property<&BundlePaths::GetBaseDownloadingPath>("BaseDownloadingPath")
        .Property<&BundlePaths::GetBaseInternalPath, &BundlePaths::SetBaseInternalPath>(
            "BaseInternalPath")
        .Property<&BundlePaths::GetHttpDownloadingPath>("HttpDownloadingPath")
        .Property<&BundlePaths::GetPersistentCachingPath>("PersistentCachingPath")
        .Field<&BundleAddresses::UPDATE_CONFIG>()
        .Field<&BundleAddresses::serverUpdateJson>()
        .Field<&BundleAddresses::DATA_CDN>()
        .Field<&BundlePaths::basePersistentPath>()
        .Field<&BundleAddresses::file_url>()
        .Field<&HashLists::res_key>()
        .Field<&HashLists::ch_res_key>()
        .Field<&HashLists::isLocal>()
        .Field<&M::isManifestDone>()
        .Field<&BundleAddresses::s_IsReviewing>()
        .Field<&HashLists::s_IsLocalReviewing>()
        .Field<&M::IsNeedCopyStreamingasset>()
        .Field<&M::m_Variants>()
        .Field<&M::m_Variants>("Variants")
        .Field<&M::m_AssetBundleManifest>()
        .Field<&M::m_AssetBundleManifest>("AssetBundleManifestObject")
        .Field<&M::loadTimeThreshold>();

// Subscribers of OnDestroyAction run after the collections are cleared and before the lists are
// saved, so they can't count on loaded bundles being listed. Awake assigns CheckCallback, which
// replaces what a script put there earlier.
const auto kEvents = scenix::Extend<M>()
                         .Field<&M::OnDestroyAction>()
                         .Field<&M::OnTryLoad>()
                         .Field<&M::CheckCallback>()
                         .Field<&M::on_event>();

// Scripts can tune the fields while the game runs, but not the two constants.
// isFramimgProcessingAvailable has a second name that differs only in its first letter; both lead
// to one variable.
const auto kThresholds =
    scenix::Extend<M>()
        .Field<&M::isOpenCheckRemoveBundle>()
        .Field<&M::MAJOR_UNLOAD_TYPE>()
        .Field<&M::MEM_UNLOAD_SIZE>()
        .Field<&M::MEM_UNLOAD_COUNT>()
        .Field<&M::DEFAULT_UNLOAD_PERCENT>()
        .Field<&M::TRIM_UNLOAD_COUNT_MIN>()
        .Field<&M::TRIM_UNLOAD_COUNT>()
        .Constant<&M::TRIM_UNLOAD_COUNT_SCALE>()
        .Field<&M::UPDATE_NUM>()
        .Field<&M::CHECK_FAKE_AB_SEC>()
        .Constant<&M::DELAY_RECALL_TIME>()
        .Field<&M::isFramimgProcessingAvailable>()
        .Field<&M::isFramimgProcessingAvailable>("IsFramimgProcessingAvailable")
        .Field<&M::perFrameTime>()
        .Field<&M::frameWaitMax>()
        .Field<&M::frameWaitCount>()
        .Method<&M::IsFrameFlowContinue>();

}  // namespace

// A static member of the class rather than a constant in the unnamed namespace above, so its
// initialiser may name private members. "Dependencies" is the same map that the callback from
// Awake searches, so entries that a script changes there change what the callback asks.
const bool M::kSteps = scenix::Extend<M>()
                           .Field<&M::m_Dependencies>("Dependencies")
                           .Step<&M::_Update>()
                           .Step<&M::CheckBundleToLoad>()
                           .Step<&M::BundleToLoadingRemove>()
                           .Step<&M::CheckBundleToCallBack>()
                           .Step<&M::CheckListToCallBack>()
                           .Step<&M::CheckRemoveBundle>()
                           .Step<&M::CheckFakeBundle>()
                           .Step<&M::CheckFakeBundleBatch>();

// Belongs to Analytics, which gives it access to private members there, yet extends the manager.
// Overload picks one TrackEvent by its signature, as the bare name would be ambiguous; its
// defaults make a call with just a name pass an empty map reference and 1. AnyThread goes by
// published names, so a renamed method must be renamed in that list as well; ToObj isn't in it.
// Locked applies to the field just before it: userUniformProperties and eventLogIgnoreFilter share
// eventLock, while trackEvent has no lock, so keep these pairs together when adding fields.
const bool Analytics::kMembers =
    scenix::Extend<M>()
        .Method<scenix::Overload<void(const std::string&,
                                      const scenix::SharedRef<scenix::ValueMap>&, int32_t)>(
            &Analytics::TrackEvent)>(scenix::SharedRef<scenix::ValueMap>(), int32_t{1})
        .Method<&Analytics::ToJson>(int32_t{1})
        .MethodNamed<&Analytics::ToObj<scenix::Value>>("ToObj")
        .Method<&Analytics::SetUserUniformProperty>()
        .Method<&Analytics::AddEventLogEgnoreFilter>()
        .Method<&Analytics::GetTimeStamp>()
        .Method<&Analytics::GetFirstTimeStamp>()
        .Method<&Analytics::GetUserRandomClassify>()
        .AnyThread({"TrackEvent", "ToJson", "SetUserUniformProperty", "AddEventLogEgnoreFilter",
                    "GetTimeStamp", "GetFirstTimeStamp", "GetUserRandomClassify"})
        .Field<&Analytics::trackEvent>()
        .Field<&Analytics::userUniformProperties>()
        .Locked<&Analytics::eventLock>()
        .Field<&Analytics::eventLogIgnoreFilter>()
        .Locked<&Analytics::eventLock>();

}  // namespace Druv::Base
