// Every static variable of the bundle manager, in the group that says when it is reset.

#include "assets/bundles/bundle_state.h"

#include <cstdint>
#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "assets/bundles/asset_bundle_manager.h"

namespace Druv::Base {

namespace {
using M = AssetBundleManager;
}

// What was asked for and loaded: reset by each run of the start-up, and at the end.
StaticGroup M::loads;
// A variable is handed to Add inside its own initializer, when it isn't constructed yet, so its
// value must not be read there. The group has to be defined above its variables, since those in
// one file are initialized from top to bottom.
M::NameMap<M::Record> M::m_LoadedAssetBundles = loads.Add(m_LoadedAssetBundles);
// Leads from a bundle to the bundles it needs. UnloadAssetBundle gives back one reference on each
// of them.
M::NameMap<M::Names> M::m_Dependencies = loads.Add(m_Dependencies);
// The reverse of m_Dependencies: from a dependency to the bundles that need it. With
// MAJOR_UNLOAD_TYPE on, a queued bundle that has owners here isn't unloaded on its own account.
M::NameMap<M::Names> M::m_DependencyToOwnerDic = loads.Add(m_DependencyToOwnerDic);
// Per owner, which of its dependencies are loaded; TriggerUnLoaded takes a name out when that
// bundle goes.
M::NameMap<CountDictionary<std::string>> M::m_abDependenciesStateDic =
    loads.Add(m_abDependenciesStateDic);
M::NameMap<std::vector<LoadConfig>> M::m_abCallbackDic = loads.Add(m_abCallbackDic);
scenix::OrderedMap<std::string, M::Awaited> M::m_BundleToCallback = loads.Add(m_BundleToCallback);
std::deque<CallBackConfig> M::m_ListToCallback = loads.Add(m_ListToCallback);
scenix::OrderedMap<const LoadedAssetBundle*, M::Record> M::m_BundleToLoading =
    loads.Add(m_BundleToLoading);
std::vector<scenix::SharedRef<AssetBundleLoadOperation>> M::m_InProgressOperations =
    loads.Add(m_InProgressOperations);
M::NameMap<scenix::SharedRef<scenix::BundleCreateRequest>> M::abBundleDic = loads.Add(abBundleDic);
M::NameMap<scenix::Value> M::inMemAssetDic = loads.Add(inMemAssetDic);
// Giving back the last reference sets the value to false but keeps the entry.
M::NameMap<bool> M::inMemDic = loads.Add(inMemDic);
scenix::OrderedMap<std::string, std::string> M::m_givenUp = loads.Add(m_givenUp);
RetryRounds M::retries = loads.Add(retries);
bool M::isManifestLate = loads.Add(isManifestLate, false);
// Released records, newest in front. A record can stand here several times, and may be in use
// again by the time it is visited, so the count has to be checked before unloading. Erasing from a
// list leaves iterators to other nodes valid.
std::list<M::Record> M::m_BundleToUnLoad = loads.Add(m_BundleToUnLoad);
// Owners of the dependencies that went during a sweep, gathered so that they can follow after it;
// emptied when the next sweep begins.
std::unordered_set<std::string> M::secondUnloadSet = loads.Add(secondUnloadSet);

// What else is reset at the component's end.
scenix::Event<> M::OnDestroyAction = BundleState::perStart.Add(OnDestroyAction);
M::Names M::m_Variants = BundleState::perStart.Add(m_Variants);
scenix::Ref<scenix::BundleManifest> M::m_AssetBundleManifest =
    BundleState::perStart.Add(m_AssetBundleManifest);
float M::loadTimeThreshold = BundleState::perStart.Add(loadTimeThreshold, 222);
std::unordered_set<std::string> M::loadAbSynSet = BundleState::perStart.Add(loadAbSynSet);
// While this is false, low memory frees nothing in CheckRemoveBundle; only the trimming of the
// queue goes on.
bool M::isOpenCheckRemoveBundle = BundleState::perStart.Add(isOpenCheckRemoveBundle, false);
// When true, only bundles asked for by name are queued, and their dependencies go with them. When
// false, dependencies are queued as well, and a sweep ignores the percentage.
bool M::MAJOR_UNLOAD_TYPE = BundleState::perStart.Add(MAJOR_UNLOAD_TYPE, true);
scenix::SharedRef<EncryptResourceWorker> M::m_EncryptResourceWorker =
    BundleState::perStart.Add(m_EncryptResourceWorker);
M::NameMap<std::string> M::m_DownloadingErrors = BundleState::perStart.Add(m_DownloadingErrors);
M::NameMap<int32_t> M::m_AssetBundleName2Size = BundleState::perStart.Add(m_AssetBundleName2Size);
std::unordered_set<std::string> M::variantNames = BundleState::perStart.Add(variantNames);
scenix::Ref<scenix::BundleManifest> M::variantNamesOf = BundleState::perStart.Add(variantNamesOf);

// What lasts through a restart.
scenix::Delegate<void(const std::string& name)> M::OnTryLoad =
    BundleState::perProcess.Add(OnTryLoad);
// Handlers set here last through a restart, whereas those of OnDestroyAction are in the group that
// is reset.
scenix::Delegate<void(const std::string& name, const scenix::Value& asset)> M::CheckCallback =
    BundleState::perProcess.Add(CheckCallback);
scenix::Delegate<void(const std::string& mark, const scenix::Value& args)> M::on_event =
    BundleState::perProcess.Add(on_event);
bool M::isManifestDone = BundleState::perProcess.Add(isManifestDone, false);
bool M::IsNeedCopyStreamingasset = BundleState::perProcess.Add(IsNeedCopyStreamingasset, true);
int32_t M::loadAbType = BundleState::perProcess.Add(loadAbType, 2);
std::unordered_set<std::string> M::needCopyStreamingasset =
    BundleState::perProcess.Add(needCopyStreamingasset);
HashCheckLoadFunc M::loadFuncLocal = BundleState::perProcess.Add(loadFuncLocal, &LoadLocal);
HashCheckLoadFunc M::loadFuncLocalSteamingOffset =
    BundleState::perProcess.Add(loadFuncLocalSteamingOffset, &LoadBehindFiller);
HashCheckLoadFunc M::loadFuncLocalSteaming =
    BundleState::perProcess.Add(loadFuncLocalSteaming, &LoadShipped);
// Unlike the three loaders above, it is given no default function here.
HashCheckLoadFunc M::remoteLoadFunc = BundleState::perProcess.Add(remoteLoadFunc);
int32_t M::ReWWW_Count = BundleState::perProcess.Add(ReWWW_Count, 0);
bool M::ENABLE_ASSETBUNDLE_CRC = BundleState::perProcess.Add(ENABLE_ASSETBUNDLE_CRC, false);
bool M::ENABLE_WX_ASSETBUNDLE = BundleState::perProcess.Add(ENABLE_WX_ASSETBUNDLE, false);
// Compared with the available memory by IsLowMem: 499 is low, 500 is not.
int32_t M::MEM_UNLOAD_SIZE = BundleState::perProcess.Add(MEM_UNLOAD_SIZE, 500);
// A sweep of the major kind does nothing with fewer entries than this, so 9 are left waiting and
// 10 are looked at.
int32_t M::MEM_UNLOAD_COUNT = BundleState::perProcess.Add(MEM_UNLOAD_COUNT, 10);
// The sweep stops once more than this share has left the queue: of 10 entries, after the sixth.
int32_t M::DEFAULT_UNLOAD_PERCENT = BundleState::perProcess.Add(DEFAULT_UNLOAD_PERCENT, 50);
int32_t M::TRIM_UNLOAD_COUNT_MIN = BundleState::perProcess.Add(TRIM_UNLOAD_COUNT_MIN, 50);
// Not a constant: each trim of a queue that isn't empty computes it anew. Until then
// CheckRemoveBundle starts trimming at 201 entries.
int32_t M::TRIM_UNLOAD_COUNT = BundleState::perProcess.Add(TRIM_UNLOAD_COUNT, 200);
int32_t M::UPDATE_NUM = BundleState::perProcess.Add(UPDATE_NUM, 1);
int32_t M::CHECK_FAKE_AB_SEC = BundleState::perProcess.Add(CHECK_FAKE_AB_SEC, 3);
bool M::isFramimgProcessingAvailable =
    BundleState::perProcess.Add(isFramimgProcessingAvailable, false);
float M::perFrameTime = BundleState::perProcess.Add(perFrameTime, 1.0f / 26);
float M::frameWaitMax = BundleState::perProcess.Add(frameWaitMax, 5);
float M::frameWaitCount = BundleState::perProcess.Add(frameWaitCount, 0);
scenix::Ref<scenix::SceneObject> M::mConfirmUI = BundleState::perProcess.Add(mConfirmUI);
int32_t M::isReport = BundleState::perProcess.Add(isReport, -1);

}  // namespace Druv::Base
