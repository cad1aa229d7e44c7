// Requests for assets: references, dependencies, and the start of each load.

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/bg_download_mgr.h"
#include "assets/download/proven_server.h"
#include "assets/versions/server_resources.h"
#include "core/logging/trace_log.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/base/nearest.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Value;

namespace {

constexpr char kNoManifest[] =
    "Please initialize AssetBundleManifest by calling AssetBundleManager.Initialize()";

// Gives "ui" for "ui.hd", and the whole name if there is no dot.
std::string_view BeforeDot(std::string_view name) {
  return name.substr(0, name.find('.'));
}

// The second part of a name that is parted by dots: its variant.
std::string_view VariantOf(std::string_view name) {
  // "ui.hd.x" gives "hd", and "ui" gives an empty view. The result points into the argument and
  // must not outlive it.
  const size_t dot = name.find('.');
  if (dot == std::string_view::npos) return {};
  name.remove_prefix(dot + 1);
  return name.substr(0, name.find('.'));
}

void ReportLoad(const std::string& name, bool isManifest, const std::string& parent) {
  // The level is stored per role, so the role's id has to be read first; both fall back to "0".
  const std::string role = scenix::Preferences::GetText("role_id_str", "0");
  Analytics::TrackEvent(
      "load_ab_internal_start",
      {{"asset_name", name},
       {"isLoadingAssetBundleManifest", isManifest},
       {"parent_ab_name", parent},
       {"role_level", scenix::Preferences::GetText("cur_role_level_" + role, "0")},
       {"use_semark", ServerResources::UseSeMark}});
}

// What the events of a load's start have in common.
scenix::ValueMap DescribeSource(const std::string& name, const hashCheck& list) {
  const HashLists::List remote = HashLists::GetHashRemote();
  // The remote list may not be there yet, and its name is then an empty value. The last field
  // compares addresses: it tells whether this is the same list object, not one of equal content.
  return {{"asset_name", name},
          {"hc_name", list.name},
          {"hashRemote_name", remote ? Value(remote->name) : Value()},
          {"hc_is_hashRemote", remote.get() == &list}};
}

// Helps whoever has misspelt the name in a script. A game that is out may ask for many that it can
// do without, and has no time for that: once each, a few in all, and of the same folder.
std::string DescribeMissing(const std::string& name) {
  constexpr char kReason[] = "no list has it";
  constexpr size_t kMostHelped = 10;
  static std::unordered_set<std::string> helped;
  const HashLists::List remote = HashLists::GetHashRemote();
  // The size is tested before the insert, so the set stops at ten names. A name that was helped
  // before fails the insert and gets the short answer.
  if (!remote || helped.size() == kMostHelped || !helped.insert(name).second) return kReason;
  std::vector<std::string> names = remote->GetListKeys();
  // Length of the folder part with its slash: 8 for "ui/shop/main". Without a slash, npos + 1
  // wraps to 0, and only names without a folder are compared.
  const size_t folder = name.rfind('/') + 1;
  std::erase_if(names, [&](const std::string& other) {
    return other.rfind('/') + 1 != folder || name.compare(0, folder, other, 0, folder) != 0;
  });
  const std::string nearest = scenix::FindNearest(name, names);
  return nearest.empty() ? kReason : scenix::Format("{0}; did you mean {1}?", kReason, nearest);
}

}  // namespace

// Serves a request from the assets in memory or puts it down until its bundles are there. When
// they aren't, FinishRecords triggers the check as they arrive.
void AssetBundleManager::LoadAssetAsync(const std::string& asked, const std::string&,
                                        const scenix::Class* type,
                                        const LoadConfig::Callback& callback, bool isManifest,
                                        int32_t loadType) {
  const std::string name = isManifest ? asked : RemapVariantName(asked);
  // Called before the look at the cached assets, so that a request served from memory holds its
  // references like any other.
  const bool ready = LoadAssetBundle(name, isManifest);
  // The type is kept only for SINGLE_TYPE requests; the other kinds ignore it.
  LoadConfig request{callback, loadType, loadType == LoadConfig::SINGLE_TYPE ? type : nullptr};
  Value cached = GetAssets(name);
  if (request.IsServedBy(cached)) {
    // Even a cached asset is queued and not handed over here, so the caller's callback doesn't run
    // inside its own request.
    m_ListToCallback.push_back({std::move(request.callback), std::move(cached)});
    return;
  }
  // Must be put down before the check below, which would otherwise find nobody waiting.
  m_abCallbackDic[name].push_back(std::move(request));
  if (ready) TriggerCheckLoaded(name);
}

void AssetBundleManager::LoadAssetBundleLoadAllAssetsAsync(const std::string& asked,
                                                           const LoadConfig::Callback& callback) {
  const std::string name = RemapVariantName(asked);
  m_abCallbackDic[name].push_back({callback, LoadConfig::ALL, nullptr});
  if (LoadAssetBundle(name, false)) {
    // The asset kept under this name is forgotten first, so that the check can't answer a request
    // for all assets with it.
    inMemAssetDic.erase(name);
    TriggerCheckLoaded(name);
  } else if (!GetLoadState(name)) {
    Log::Error("LoadAssetBundleLoadAllAssetsAsync error no GetLoadState:" + name);
  }
}

scenix::SharedRef<AssetBundleLoadOperation> AssetBundleManager::LoadLevelAsync(
    const std::string& asked, const std::string& levelName, bool isAdditive) {
  const std::string name = RemapVariantName(asked);
  // The result isn't needed: the operation is asked in every step by AdvanceLevels until it
  // reports its end.
  LoadAssetBundle(name, false);
  auto operation = std::make_shared<AssetBundleLoadLevelOperation>(name, levelName, isAdditive);
  m_InProgressOperations.push_back(operation);
  return operation;
}

// Takes one reference on the bundle and one on each of its dependencies, and is true only if all
// of them are in memory already. If A needs B and C, one call raises three counts.
bool AssetBundleManager::LoadAssetBundle(const std::string& name,
                                         bool isLoadingAssetBundleManifest) {
  if (name.empty()) GiveUp(name, "it has no name");
  // The manifest is loaded alone, since dependencies are read out of the manifest itself.
  if (isLoadingAssetBundleManifest) return LoadAssetBundleInternal(name, true, "");
  const std::string variant = RemapVariantName(name);
  const bool own = LoadAssetBundleInternal(variant, false, "");
  const bool dependencies = LoadDependencies(variant);  // takes references: always called
  return own && dependencies;
}

const std::unordered_set<std::string>& AssetBundleManager::VariantNames() {
  // The set is rebuilt only when the manifest is another object than the one it was made from,
  // which spares a rebuild on each request.
  if (variantNamesOf != m_AssetBundleManifest) {
    variantNamesOf = m_AssetBundleManifest;
    const Names names = variantNamesOf ? variantNamesOf->GetAllBundlesWithVariant() : Names();
    variantNames = {names.begin(), names.end()};
  }
  return variantNames;
}

// Picks, among the bundles that share the part before the first dot, the one whose variant stands
// earliest in m_Variants. With "hd" before "sd", a request for "ui.sd" gets "ui.hd" if the
// manifest has it.
std::string AssetBundleManager::RemapVariantName(const std::string& name) {
  // Names that aren't variants stay as they are, and so does everything while no variants are set.
  if (m_Variants.empty() || !VariantNames().contains(name)) return name;
  auto best = m_Variants.end();
  std::string chosen = name;
  for (const std::string& bundle : m_AssetBundleManifest->GetAllBundlesWithVariant()) {
    if (BeforeDot(bundle) != BeforeDot(name)) continue;
    const auto place = std::find(m_Variants.begin(), m_Variants.end(), VariantOf(bundle));
    // A variant that isn't in m_Variants is found at the end and is never less than best, so
    // without a match the asked name is returned.
    if (place < best) {
      best = place;
      chosen = bundle;
    }
  }
  return chosen;
}

std::string AssetBundleManager::RemoteHash(const std::string& name) {
  const List remote = HashLists::GetHashRemote();
  return BgDownloadFileMgr::GetHashFolder(remote ? remote->GetHash(name) : "");
}

uint32_t AssetBundleManager::RemoteEngineCrc(const std::string& name) {
  const List remote = HashLists::GetHashRemote();
  // Without a list it is 0, the same value GetAssetBundleRequest passes when the engine's check is
  // switched off.
  return remote ? static_cast<uint32_t>(remote->GetScenixCrc(name)) : 0;
}

// Takes a reference and starts the load if needed. True means that the bundle is in memory; false,
// that it is on its way or couldn't be started. An empty name takes no reference.
bool AssetBundleManager::LoadAssetBundleInternal(const std::string& name, bool isManifest,
                                                 const std::string& parentAbName) {
  if (name.empty()) return false;
  // -1 stands for not read yet, so the preference is normally read only at the first load.
  if (isReport == -1) {
    isReport = scenix::Preferences::GetInt("is_report_ab_load");
    Log::Info("is_report_ab_load: {0}", isReport);
  }
  if (isReport == 1) ReportLoad(name, isManifest, parentAbName);

  Record record = GetLoadState(name);
  if (record) {
    // The reference is counted before the state is looked at, so that somebody who joins a running
    // load holds the bundle too.
    ++record->m_ReferencedCount;
    if (record->IsMem()) return true;
    if (record->IsOnItsWay()) return false;
  }
  if (AssetLoader::PrintAB() && scenix::Device::Profile().isEditor) {
    Log::Warning("BaseLoad_Load_AB:{0}", name);
  }
  LoadedAssetBundle::CachedAssetBundle identity{name, RemoteHash(name)};
  // A known bundle that is neither loaded nor on its way is reused, so whoever has the record sees
  // the new load. It gets the present hash, and its old state and failures are cleared.
  if (record) {
    record->m_cachedAssetBundle = std::move(identity);
    record->ClearLoadState();
    record->failures = 0;
    record->m_LoadAssetRequest = nullptr;  // of a bundle that somebody else has unloaded
    TriggerUnLoaded(name);
  } else {
    record = std::make_shared<LoadedAssetBundle>(std::move(identity), isManifest);
    // Must be entered before StartLoad, since a load may be answered at once by name.
    m_LoadedAssetBundles[name] = record;
  }
  StartLoad(record, isManifest);
  return false;
}

// Chooses the list that is to provide the bundle and starts its way of loading. Protected bundles
// take another path because their content has to pass the worker first.
void AssetBundleManager::StartLoad(const Record& record, bool isManifest) {
  record->isRetry = false;
  const std::string& name = record->GetName();
  // An earlier request that brought nothing would be handed back by LoadFromMemoryAsync or
  // LoadFromFileAsync and end this load too.
  if (const auto last = abBundleDic.find(name);
      last != abBundleDic.end() && BroughtNothing(*last->second)) {
    abBundleDic.erase(last);
  }
  const List list = HashLists::GetHashCheck(name);
  if (!list) {
    Log::Error(name + " can not load");
    // Before the lists are there nobody can tell; the check of idle records comes back to it.
    if (HashLists::GetHashRemote() || HashLists::s_IsLocalReviewing) {
      GiveUp(name, DescribeMissing(name));
    }
    return;
  }
  if (BundlePaths::IsEncryptType(name)) return StartProtectedLoad(list, record, isManifest);
  // Of the plain bundles, only the one named like the platform folder is reported; protected ones
  // are all reported in StartProtectedLoad.
  if (name == BaseLoader::GetPlatformFolderForAssetBundles()) {
    scenix::ValueMap event = DescribeSource(name, *list);
    event.Set("abPath", list->pathFunc(name));
    Analytics::TrackEvent("asset_load_start", std::move(event));
  }
  list->loadFunc(list, name, record, isManifest, false);
}

// Sets up the worker's read of a protected bundle. A file at hand goes to the worker at once; one
// that has to come from the server is downloaded first, and TakeFetch passes its bytes on.
void AssetBundleManager::StartProtectedLoad(const List& list, const Record& record,
                                            bool isManifest) {
  const std::string& name = record->GetName();
  const List remote = HashLists::GetHashRemote();
  const bool isFromRemote = list == remote;
  std::string path = list->pathFunc(name);
  // An older version's list stands for all places, not only for the server.
  const bool isOlderFile = HashLists::IsOlderVersion(remote) && !path.starts_with("http");
  // For a download, the remote list's path is replaced by the place in the persistent folder, to
  // which TakeFetch saves the file.
  if (isFromRemote && remote != HashLists::hashStreamingAssets && !isOlderFile &&
      HashLists::hashPersistent) {
    path = HashLists::hashPersistent->pathFunc(name);  // where the download will be saved
  }
  // Has to be set before any download starts, as TakeFetch tells protected bundles from plain ones
  // by it.
  record->m_WWW = std::make_shared<EncryptResourceLoader>(name, path, true);
  if (list == HashLists::hashPersistent ||
      list == HashLists::GetHashCaching()) {  // may have been damaged since
    // The list has the checksum under the stored name with ".zip", not under the bundle's own.
    record->m_WWW->checkSum = list->GetCheckSum(BundlePaths::GetEncryAssetBundleName(name));
  }
  scenix::ValueMap event = DescribeSource(name, *list);
  event.Set("hashRemote_is_hashStream", remote == HashLists::hashStreamingAssets);
  event.Set("abPath", path);
  event.Set("isLocal", HashLists::isLocal);
  Analytics::TrackEvent("asset_load_start", std::move(event));
  if (HashLists::isLocal || !isFromRemote || isOlderFile) {
    // The worker doesn't report back by itself; the record must be queued so that the frame step
    // polls the read.
    BundleToLoadingAdd(record);
    m_EncryptResourceWorker->RequestLoad(record->m_WWW);
  } else {
    list->loadFunc(list, name, record, isManifest, true);
  }
}

// Takes a reference on every dependency at each call, but ties the bundle to them only once. True
// means that all are in memory; without a manifest it is false.
bool AssetBundleManager::LoadDependencies(const std::string& name) {
  if (!m_AssetBundleManifest) {
    Log::Error(kNoManifest);
    return false;
  }
  const auto known = m_Dependencies.find(name);
  // Settled before the emplace below, which may invalidate the iterator.
  const bool isNew = known == m_Dependencies.end();
  // A copy, as an answer in between may ask for more bundles.
  const Names dependencies =
      isNew ? m_AssetBundleManifest->GetAllDependencies(name) : known->second;
  if (isNew) {
    m_Dependencies.emplace(name, dependencies);
    for (const std::string& dependency : dependencies) {
      // Done only the first time a bundle is asked for, so an owner isn't entered again with each
      // request.
      m_DependencyToOwnerDic[dependency].push_back(name);
      const Record record = GetLoadState(dependency);
      const bool isThere = record && record->IsMem();
      // The entry is made even if the dependency isn't there yet, because FinishRecords adds
      // arrivals only to entries that exist.
      auto& loaded = m_abDependenciesStateDic[name];
      if (isThere) loaded.Add(dependency, true);
    }
  }
  bool ready = true;
  for (const std::string& dependency : dependencies) {
    // The call stands before "&& ready" on purpose: the other way round, the first missing
    // dependency would keep the rest from being requested.
    ready = LoadAssetBundleInternal(dependency, false, name) && ready;
  }
  return ready;
}

scenix::SharedRef<scenix::BundleCreateRequest> AssetBundleManager::LoadFromMemoryAsync(
    const Record& record, scenix::Bytes bytes, uint32_t crc) {
  // There is one request per bundle name. If one exists it is returned and the new bytes are
  // dropped, so whoever wants a fresh load must erase the entry first, as Settle and RecallMissed
  // do.
  auto& request = abBundleDic[record->GetName()];
  if (request) {
    Log::Error("LoadFromMemoryAsync exist:" + record->GetName());
  } else {
    request = scenix::AssetBundle::LoadFromMemoryAsync(std::move(bytes), crc);
  }
  return request;
}

scenix::SharedRef<scenix::BundleCreateRequest> AssetBundleManager::LoadFromFileAsync(
    const Record& record, const std::string& path, uint32_t crc, uint64_t offset) {
  // Shares the dictionary with LoadFromMemoryAsync, so a name has one request whichever way it was
  // started. The offset tells the engine where the bundle begins in the file.
  auto& request = abBundleDic[record->GetName()];
  if (request) {
    Log::Error("LoadFromFileAsync exist:" + record->GetName());
  } else {
    request = scenix::AssetBundle::LoadFromFileAsync(path, crc, offset);
  }
  return request;
}

// Gives the id of the download that will bring the bundle, or 0 if there is none.
uint32_t AssetBundleManager::LoadBackground(const Record& record, const std::string&,
                                            const LoadedAssetBundle::CachedAssetBundle&, uint32_t,
                                            bool forceRemote) {
  const std::string name = record->GetName();
  // A bundle that needn't come from the server counts as downloaded already, and its end is
  // announced before this returns.
  if (!forceRemote && !HashLists::IsRemote(name)) {
    OnFinishDownLoadFunc(name);
    return 0;
  }
  const auto downloader = BgDownloadMgr::Instance();
  // A second request joins the running download, so a file isn't fetched twice at the same time.
  if (const uint32_t running = downloader->GetTask(name)) return running;
  const auto download = downloader->RequestObj(name, forceRemote);
  if (!download) return 0;
  record->m_bgId = download->Taskid;
  // Like the errors in TakeFetch, a failure is logged for the first try only.
  download->isFailureLogged = !record->isRetry;
  download->Start();
  return download->Taskid;
}

// The record also waits for a download that somebody else has started.
void AssetBundleManager::Download(const Record& record, const std::string& url, bool forceRemote) {
  const uint32_t crc = RemoteEngineCrc(record->GetName());
  record->m_bgId = LoadBackground(record, url, record->m_cachedAssetBundle, crc, forceRemote);
  record->download = BgDownloadMgr::Instance()->FindTask(record->m_bgId);
}

scenix::SharedRef<scenix::BundleDownload> AssetBundleManager::GetAssetBundleRequest(
    const std::string& url, bool& isWXAssetBundle, uint32_t crc) {
  isWXAssetBundle = false;
  return scenix::BundleDownload::Send(
      {.web = {.url = OnlyProven(url)}, .crc = ENABLE_ASSETBUNDLE_CRC ? crc : 0});
}

scenix::Ref<scenix::AssetBundle> AssetBundleManager::GetAssetBundle(
    const scenix::SharedRef<scenix::BundleDownload>& request) {
  // The error is logged but not thrown, so the caller gets a null bundle and must check for it.
  if (!request->GetBundle()) {
    const auto& exchange = request->GetWebRequest();
    Log::Error("加载AB错误，url={0} size={1} hash={2}\n{3}", request->GetUrl(),
               exchange ? exchange->GetDownloadedBytes() : 0,
               std::hash<const void*>()(request.get()), request->GetError().value_or(""));
  }
  return request->GetBundle();
}

// The version is that of what is handed over, whatever the lists have by the same name.
void AssetBundleManager::AddLoadedAssetBundle(const std::string& name, const std::string& hashText,
                                              scenix::Ref<scenix::AssetBundle> bundle) {
  // Creates an empty entry if the name is new; it is filled a few lines below.
  Record& record = m_LoadedAssetBundles[name];
  // A bundle that is held or busy stays as it is, and the one handed over isn't taken.
  if (record && (record->m_ReferencedCount > 0 || !record->IsIdle())) return;
  const LoadedAssetBundle::CachedAssetBundle identity{name, hashText};
  if (!record) record = std::make_shared<LoadedAssetBundle>(identity, false);
  record->ClearLoadState();  // one that was unloaded serves again
  record->m_cachedAssetBundle = identity;
  // Set and not raised, as a record with references has been turned away above.
  record->m_ReferencedCount = 1;
  record->m_AssetBundle = bundle;
  record->isWXAssetBundle = ENABLE_WX_ASSETBUNDLE;
}

// Only keeps count of references; nothing is loaded.
void AssetBundleManager::SimulateLoadBundle(const std::string& name) {
  Record& record = m_LoadedAssetBundles[name];
  if (record) {
    ++record->m_ReferencedCount;
  } else {
    record = std::make_shared<LoadedAssetBundle>(
        LoadedAssetBundle::CachedAssetBundle{name, BgDownloadFileMgr::GetHashFolder("")}, false);
  }
}

void AssetBundleManager::SimulateUnloadBundle(const std::string& name) {
  if (name.empty() || m_LoadedAssetBundles.empty()) return;
  const auto found = m_LoadedAssetBundles.find(name);
  if (found == m_LoadedAssetBundles.end()) {
    TraceLog::PrintError("存在多次释放的隐患：" + name);
  } else if (--found->second->m_ReferencedCount == 0) {
    // The last reference removes the record, so releasing the bundle once more ends in the error
    // above.
    m_LoadedAssetBundles.erase(found);
  }
}

Value AssetBundleManager::GetAssets(const std::string& name, const Value& asset,
                                    const std::string& assetName) {
  // An asset named "icon" in "ui/main" is kept as "ui/main|icon", apart from the one kept under
  // the bundle's name alone.
  const std::string key = assetName.empty() ? name : name + "|" + assetName;
  // With an asset this stores it, replacing an earlier one; without, it only looks up.
  if (!asset.IsNone()) return inMemAssetDic[key] = asset;
  const auto stored = inMemAssetDic.find(key);
  if (stored == inMemAssetDic.end()) return {};
  if (stored->second.IsAbsent()) {  // destroyed by somebody: it is loaded again
    inMemAssetDic.erase(stored);
    return {};
  }
  return stored->second;
}

// Names the bundle itself and those recorded dependencies that aren't in memory yet. Unlike
// LoadDependencies it takes no references and starts no loads.
AssetBundleManager::Names AssetBundleManager::CheckLoadDependencies(const std::string& name) {
  if (!m_AssetBundleManifest) {
    Log::Error(kNoManifest);
    return {};
  }
  const Record record = GetLoadState(name);
  if (!record) return {};
  Names missing;
  if (!record->IsMem()) missing.push_back(name);
  const Names dependencies = m_AssetBundleManifest->GetAllDependencies(name);
  for (const std::string& dependency : dependencies) {
    const Record other = GetLoadState(dependency);
    if (other && !other->IsMem()) missing.push_back(dependency);
  }
  // Noted only for bundles that have dependencies.
  if (!dependencies.empty() && missing.empty()) inMemDic[name] = true;
  return missing;
}

bool AssetBundleManager::IsIdle() {
  return m_BundleToLoading.Empty();
}

int32_t AssetBundleManager::Count() {
  return static_cast<int32_t>(m_LoadedAssetBundles.size());
}

AssetBundleManager::Record AssetBundleManager::GetLoadState(const std::string& name) {
  // Uses find and not the index operator, which would enter an empty record for every name asked
  // about.
  const auto found = m_LoadedAssetBundles.find(name);
  return found == m_LoadedAssetBundles.end() ? nullptr : found->second;
}

AssetBundleManager::Record AssetBundleManager::GetLoadedAssetBundle(const std::string& name,
                                                                    std::string& error,
                                                                    bool checkAB) {
  error.clear();
  // A null answer has two meanings: with an error text the load failed, with an empty one the
  // bundle or a dependency isn't there yet.
  if (const auto failed = m_DownloadingErrors.find(name); failed != m_DownloadingErrors.end()) {
    error = failed->second;
    return nullptr;
  }
  const auto isThere = [checkAB](const Record& record) {
    // Without checkAB a record is enough, whether or not its bundle is in memory.
    return record && (!checkAB || record->IsMem());
  };
  const Record record = GetLoadState(name);
  if (!isThere(record)) return nullptr;
  if (const auto known = m_Dependencies.find(name); known != m_Dependencies.end()) {
    for (const std::string& dependency : Names(known->second)) {
      // Empty names are passed over, since LoadAssetBundleInternal makes no record for them and
      // the bundle would never count as complete.
      if (!dependency.empty() && !isThere(GetLoadState(dependency))) return nullptr;
    }
  }
  return record;
}

}  // namespace Druv::Base
