// The preloader's bundles: loading with dependencies, new tries, references and unloading.
#include <algorithm>
#include <cstdint>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "core/crypto/algorithm_utils.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/scene/scene_object.h"
#include "engine/web/bundle_download.h"
#include "minigames/host/preloader.h"

namespace MiniGame::Preload {

using namespace scenix;
using Druv::Base::AssetBundleManager;
using Druv::Base::LoadedAssetBundle;
using Record = MiniGameAssetBundleManager::Record;

namespace {

// Loads bundles with their dependencies, tries failed downloads again, counts references and
// unloads. Begin makes a record, asks for its dependencies first, then borrows the bundle from the
// main manager, starts a download or queues the record. Update does the rest: it settles what has
// arrived, fills free slots and ends what nobody holds. Callbacks can run inside a load and can
// load, unload or end the preloader themselves, so the lists and counts are brought up to date
// before they are called.
constexpr int32_t kMostRetries = 3;
// An MD5 digest has 16 bytes, which makes 32 hex digits.
constexpr size_t kDigestLength = 32;

// All of it is there, or never will be.
bool IsSettled(const AssetBundleRecord& record) {
  // Done includes failed. Without a request the answer is no, which passes over a record that was
  // disposed of after UpdateLoad had noted it.
  return record.dependLoadingCount == 0 && record.request && record.request->IsDone();
}

// At any depth.
bool Needs(const AssetBundleRecord& dependant, const Record& record) {
  // Compares records, not names: a bundle begun anew after a failure is another record. The
  // recursion relies on dependencies that form no cycle.
  return std::ranges::any_of(dependant.depends, [&](const Record& dependency) {
    return dependency == record || Needs(*dependency, record);
  });
}

// Opening a bundle reads its index only. What is damaged behind that would be missing as long as
// the bundle is kept.
bool IsWhole(const Bytes& content) {
  try {
    const auto file = BundleFile::Open(ByteSource::FromMemory(content));
    for (const BundleFile::Entry& entry : file->GetEntries()) file->Read(entry);
    return true;
  } catch (const Error&) {
    return false;
  }
}

}  // namespace

void AssetBundleRecord::Dispose() {
  request = nullptr;
}

void MiniGameAssetBundleManager::LoadAsync(const std::string& assetBundleName,
                                           AssetBundleLoadCallBack callFun) {
  LoadAssetBundleAsync(assetBundleName, std::move(callFun));
}

Record MiniGameAssetBundleManager::LoadAssetBundleAsync(const std::string& assetBundleName,
                                                        AssetBundleLoadCallBack callFun) {
  const Record record = Find(assetBundleName);
  if (record == nullptr) return Begin(assetBundleName, std::move(callFun));
  // A first request is counted in Begin, a later one here. If A needs B, two loads of A give both
  // a count of 2, and a load of B itself then makes B 3.
  DoDependsRef(record);
  if (!m_loadedABList.Contains(assetBundleName))
    record->callFunList.push_back(std::move(callFun));
  else if (callFun)
    callFun(record->ab);
  return record;
}

Record MiniGameAssetBundleManager::Find(const std::string& name) const {
  for (const Records* records : {&m_loadedABList, &m_loadingABList, &m_readyABList}) {
    if (const Record* record = records->Find(name)) return *record;
  }
  return nullptr;
}

Record MiniGameAssetBundleManager::Begin(const std::string& name, AssetBundleLoadCallBack callFun) {
  if (!assetBundleManifest || !assetBundleManifest->versionhashs.Contains(name)) {
    Log::Error("the mini-game's manifest has no bundle {0}", name);
    if (callFun) callFun(nullptr);
    return nullptr;
  }
  const auto record = std::make_shared<AssetBundleRecord>();
  record->assetBundleName = name;
  record->callFunList.push_back(std::move(callFun));

  if (const auto* needed = assetBundleManifest->dependencies.Find(name)) {
    // Set before the loop, because a dependency that is loaded or unknown answers inside the call
    // and takes one off at once.
    record->dependLoadingCount = static_cast<int32_t>(needed->size());
    // The dependency keeps this callback and the record keeps the dependency, so a strong pointer
    // here would close a ring until the answer came.
    const AssetBundleLoadCallBack arrived = [self = Ref<MiniGameAssetBundleManager>(this),
                                             weak = std::weak_ptr(record)](Ref<AssetBundle>) {
      if (const Record dependant = weak.lock(); dependant && self) {
        self->OnDependencyArrived(dependant);
      }
    };
    // Walks a copy, as callbacks run inside these calls and could reload the manifest, which
    // clears the list.
    for (const std::string& other : std::vector(*needed)) {
      // A name that the manifest lacks gives null and is left out. It has been answered already,
      // so the dependant does not wait for it.
      if (Record held = LoadAssetBundleAsync(other, arrived)) record->depends.push_back(held);
    }
  }

  // Comes after the dependencies, since a bundle is borrowed only when they all are. They have
  // arrived then, so the record can be finished within this call.
  Borrow(record);
  if (record->borrowed)
    DoLoadedCallFun(record, false);
  else if (HasFreeSlot())
    StartLoading(record);
  else
    m_readyABList.Set(name, record);
  return record;
}

// One that only waits for its dependencies takes no slot: they may need it for a new try.
bool MiniGameAssetBundleManager::HasFreeSlot() const {
  // With 12 records loading, 3 of them downloaded and waiting for dependencies, 9 count and one
  // slot is free.
  return std::ranges::count_if(m_loadingABList, [](const auto& entry) {
           return entry.second->request && !entry.second->request->IsDone();
         }) < MAX_LOADING_COUNT;
}

void MiniGameAssetBundleManager::StartLoading(const Record& record) {
  m_loadingABList.Set(record->assetBundleName, record);
  DoLoad(record);
}

void MiniGameAssetBundleManager::DoLoad(const Record& record) {
  const std::string& name = record->assetBundleName;
  bool isWXAssetBundle = false;
  record->request = AssetBundleManager::GetAssetBundleRequest(GetABPath(name), isWXAssetBundle, 0);
  const std::string hash = ToLower(GetHash(name));
  // The check runs after this function has returned, so it holds a copy of the hash, in lower case
  // because digests are compared as text. With a hash of another length, or none, the file's
  // entries are read instead.
  record->request->SetCheck([hash](const Bytes& file) {
    return hash.size() == kDigestLength ? Druv::Common::AlgorithmUtils::HashMD5(file) == hash
                                        : IsWhole(file);
  });
}

void MiniGameAssetBundleManager::OnDependencyArrived(const Record& record) {
  if (record->dependLoadingCount < 1) {
    return Log::Error("LoadAssetbundle depend error ! assetBundleName:{0}",
                      record->assetBundleName);
  }
  --record->dependLoadingCount;
  // While the download still runs, UpdateLoad settles the record later. If it was done first, the
  // last arrival goes on from here.
  if (!IsSettled(*record)) return;
  if (record->request->GetResult() != WebResult::ConnectionError) return Settle(record);
  // One new download is free, as it does not raise reDownloadCount. Once that is used, the record
  // stays in m_loadingABList and UpdateLoad counts the failure as usual.
  if (std::exchange(record->isWebAsset, true)) return;
  Log::Info("Not Exist Local Asset:" + record->assetBundleName);
  DoLoad(record);
}

void MiniGameAssetBundleManager::Settle(const Record& record) {
  const WebResult result = record->request->GetResult();
  // A DataError is not tried again. If no bundle comes of it, DoLoadedCallFun drops the record and
  // answers null.
  if (result == WebResult::Success || result == WebResult::DataError)
    return DoLoadedCallFun(record, true);
  Log::Error("Download AssetBundle Error Code:{0} url:{1}",
             record->request->GetError().value_or(""), record->request->GetUrl());
  ReDoLoad(record);
}

void MiniGameAssetBundleManager::DoLoadedCallFun(const Record& record, bool) {
  if (record->request) record->ab = AssetBundleManager::GetAssetBundle(record->request);
  record->Dispose();
  m_loadingABList.Erase(record->assetBundleName);
  // Filed before the callbacks run, so one that asks for the same name finds the loaded record or,
  // after a failure, begins anew.
  if (record->ab)
    m_loadedABList.Set(record->assetBundleName, record);
  else
    Drop(record);
  for (const AssetBundleLoadCallBack& callFun : std::exchange(record->callFunList, {})) {
    if (callFun) Guard([&] { callFun(record->ab); }, this);
  }
}

// Gives back what the users of a bundle that failed held of its dependencies.
void MiniGameAssetBundleManager::Drop(const Record& record) {
  while (record->refCount > 0) Release(record);
  record->depends.clear();
  // Release has queued it at zero, or an Unload did so while it was on its way, but there is no
  // bundle to unload.
  m_unloadABList.Erase(record->assetBundleName);
}

void MiniGameAssetBundleManager::ReDoLoad(const Record& record) {
  if (!record->request) return Log::Error("request is null !!! Not ReLoad !!!");
  // The count is 0, 1 and 2 at the first three failures, which lead to new tries. At the fourth it
  // is 3 and the object ends.
  if (record->reDownloadCount >= kMostRetries) {
    Log::Error("Preload MiniGame Error !!! load ab fail assetName:{0} url:{1}",
               record->assetBundleName, record->request->GetUrl());
    Destroy(GetSceneObject());
  }
  // Becomes 4 after the last failure and goes no higher. UpdateReady starts nothing more when it
  // meets that value.
  record->reDownloadCount = std::min(record->reDownloadCount, kMostRetries) + 1;
  record->Dispose();
  m_loadingABList.Erase(record->assetBundleName);
  // Callbacks, references and dependencies stay with the record, so its users notice nothing of
  // the new try.
  m_readyABList.Set(record->assetBundleName, record);
}

// Counts along every path: if A needs B and C, and both need D, another load of A adds two to D.
// Release goes the same way down.
void MiniGameAssetBundleManager::DoDependsRef(const Record& record) {
  if (record->refCount < INT32_MAX) ++record->refCount;
  for (const Record& dependency : Walk(record->depends)) DoDependsRef(dependency);
}

void MiniGameAssetBundleManager::Unload(const std::string& assetBundleName) {
  UnloadAssetBundleAsync(assetBundleName);
}

void MiniGameAssetBundleManager::UnloadAssetBundleAsync(const std::string& assetBundleName) {
  if (const Record record = Find(assetBundleName))
    Release(record);
  else
    Log::Error("UnLoadAssetbundle error ! assetBundleName:{0}", assetBundleName);
}

void MiniGameAssetBundleManager::Release(const Record& record) {
  // One Unload too many stops here, before it can take other users' references from the
  // dependencies.
  if (record->refCount <= 0) {
    return Log::Error("UnLoadAssetbundle refCount error ! assetBundleName:{0}",
                      record->assetBundleName);
  }
  --record->refCount;
  for (const Record& dependency : Walk(record->depends)) {
    // After a failure the name may stand for a newer record, whose count is not this one's to
    // lower.
    if (Find(dependency->assetBundleName) == dependency) Release(dependency);  // unless it failed
  }
  // Only queued: a load before the next UpdateUnLoad raises the count again and keeps the bundle.
  if (record->refCount == 0) m_unloadABList.Set(record->assetBundleName, record);
}

void MiniGameAssetBundleManager::DoUnload(const Record& record) {
  m_loadedABList.Erase(record->assetBundleName);
  const Ref<AssetBundle> bundle = std::exchange(record->ab, nullptr);
  if (record->borrowed)
    GiveBack(*record);
  else if (bundle)
    bundle->Unload(true);
}

// Takes a bundle of this version that an earlier play has left, with all that it depends on.
void MiniGameAssetBundleManager::Borrow(const Record& record) const {
  const std::string& name = record->assetBundleName;
  const SharedRef<LoadedAssetBundle> left = AssetBundleManager::GetLoadState(name);
  const std::string hash = GetHash(name);
  if (!left || !left->m_AssetBundle || hash.empty()) return;
  std::string& version = left->m_cachedAssetBundle.hash;
  if (version != hash) return;
  const auto isBorrowed = [](const Record& dependency) { return dependency->borrowed != nullptr; };
  // One dependency that was not borrowed is enough, since the kept assets were made with an
  // earlier copy of it. Clearing the version keeps later plays from borrowing this bundle too, and
  // what depends on it then fails the same test. Without dependencies the test is passed.
  if (!std::ranges::all_of(record->depends, isBorrowed)) {
    version.clear();  // its assets have lost their parts
    return;
  }
  AssetBundleManager::LoadAssetBundleInternal(name, false, "");  // counts
  record->borrowed = left;
  record->ab = left->m_AssetBundle;
}

void MiniGameAssetBundleManager::GiveBack(AssetBundleRecord& record) {
  // Emptied first, so that a second call does nothing.
  const auto borrowed = std::exchange(record.borrowed, nullptr);
  if (!borrowed || !borrowed->m_AssetBundle) return;  // a restart has ended it
  AssetBundleManager::UnloadAssetBundleInternal(record.assetBundleName, false, true);
}

// Whether the main manager has all that the bundle's assets were made with.
bool MiniGameAssetBundleManager::IsKeptWhole(const AssetBundleRecord& record) const {
  // Compares the bundle itself and its version, not just the name. It counts on the dependencies
  // having been left first, which the order in OnDestroy provides.
  return std::ranges::all_of(record.depends, [this](const Record& dependency) {
    const auto kept = AssetBundleManager::GetLoadState(dependency->assetBundleName);
    return kept && kept->m_AssetBundle && kept->m_AssetBundle == dependency->ab &&
           kept->m_cachedAssetBundle.hash == GetHash(dependency->assetBundleName);
  });
}

void MiniGameAssetBundleManager::Leave(const AssetBundleRecord& record) const {
  const std::string& name = record.assetBundleName;
  if (!record.ab) return;
  if (IsKeptWhole(record)) AssetBundleManager::AddLoadedAssetBundle(name, GetHash(name), record.ab);
  // Asked anew, to see whether the bundle now has its place. If not, it is closed here and its
  // assets stay.
  const auto kept = AssetBundleManager::GetLoadState(name);
  // Without a place there, which another of its name may have, nobody could close it.
  if (!kept || kept->m_AssetBundle != record.ab) record.ab->Unload(false);
}

// Loading comes first, because finished downloads free slots that UpdateReady fills in the same
// frame. Unloading comes last, so a callback of this frame can still ask for a bundle that was
// about to go.
void MiniGameAssetBundleManager::Update() {
  UpdateLoad();
  UpdateReady();
  UpdateUnLoad();
}

void MiniGameAssetBundleManager::UpdateLoad() {
  // Collected first, because Settle takes records out of the map that is walked here.
  for (const auto& [name, record] : m_loadingABList) {
    if (IsSettled(*record)) m_tempLoadeds.push_back(record);
  }
  for (const Record& record : m_tempLoadeds) {
    if (IsSettled(*record)) Settle(record);  // unless a callback has ended the preloader
  }
  m_tempLoadeds.clear();
}

void MiniGameAssetBundleManager::UpdateReady() {
  while (!m_readyABList.Empty() && HasFreeSlot()) {
    // This copy keeps the record alive when its entry is erased.
    const Record record = m_readyABList.begin()->second;
    if (record->reDownloadCount > kMostRetries) return;  // the preloader is about to end
    m_readyABList.Erase(m_readyABList.begin());
    StartLoading(record);
  }
}

// A bundle that is on its way can be asked for again, and counts on its dependencies then.
bool MiniGameAssetBundleManager::IsAwaited(const Record& record) const {
  // If A was unloaded while loading, it and its loaded dependency B may both stand at 0. B then
  // stays until A has arrived, since a new load of A would rely on it.
  const auto awaits = [&](const auto& entry) {
    return entry.second == record || Needs(*entry.second, record);
  };
  return std::ranges::any_of(m_loadingABList, awaits) || std::ranges::any_of(m_readyABList, awaits);
}

void MiniGameAssetBundleManager::UpdateUnLoad() {
  if (m_unloadABList.Empty()) return;
  // Emptied before the walk, as awaited records are put back into the same map.
  for (const auto& [name, record] : std::exchange(m_unloadABList, {})) {
    // It was asked for again in the meantime; the next fall to zero queues it anew.
    if (record->refCount != 0) continue;
    if (IsAwaited(record))
      m_unloadABList.Set(name, record);
    else
      DoUnload(record);
  }
}

}  // namespace MiniGame::Preload
