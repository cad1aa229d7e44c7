// Giving bundles back, and freeing them when memory runs low.

#include <algorithm>
#include <cstdint>
#include <string>
#include <unordered_set>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "core/logging/trace_log.h"
#include "core/util/meminfo.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"

namespace Druv::Base {

using scenix::Log;

// Gives back one reference on the bundle and one on each of its direct dependencies, even if the
// bundle itself is still in use. Calls therefore have to match the loads one for one. Nothing is
// freed here; the sweep does that later.
void AssetBundleManager::UnloadAssetBundle(const std::string& asked, bool unloadAllLoadedObjects) {
  if (asked.empty()) {
    TraceLog::PrintError("UnloadAssetBundle null assetBundleName");
    return;
  }
  const std::string name = RemapVariantName(asked);
  UnloadAssetBundleInternal(name, unloadAllLoadedObjects, true);
  if (const auto known = m_Dependencies.find(name); known != m_Dependencies.end()) {
    // The names are copied, so the walk doesn't depend on the map's entry staying as it is.
    UnloadDependencies(Names(known->second), unloadAllLoadedObjects);
  }
}

void AssetBundleManager::UnloadDependencies(const Names& dependencies,
                                            bool unloadAllLoadedObjects) {
  for (const std::string& dependency : dependencies) {
    UnloadAssetBundleInternal(dependency, unloadAllLoadedObjects, false);
  }
}

// Only the last reference gets past the early returns: from 2 the count goes to 1 and nothing else
// happens. One release too many gives -1, which is logged and set back to 0, so that the next load
// counts from zero again.
void AssetBundleManager::UnloadAssetBundleInternal(const std::string& name, bool, bool isMajor) {
  const Record record = GetLoadState(name);
  if (!record) return;
  if (--record->m_ReferencedCount > 0) return;
  if (record->m_ReferencedCount < 0) {
    TraceLog::PrintError("Error-m_ReferencedCount:" + name);
    record->m_ReferencedCount = 0;
  }
  // A level operation in progress for this bundle has to give back what it holds as well.
  for (const auto& operation : scenix::Walk(m_InProgressOperations)) {
    auto* level = dynamic_cast<AssetBundleLoadLevelOperation*>(operation.get());
    if (level != nullptr && level->GetBundleName() == name) level->GiveBack();
  }
  if (const auto inMemory = inMemDic.find(name); inMemory != inMemDic.end()) {
    inMemory->second = false;
  }
  // Dependencies leave memory together with the bundles that were asked for.
  if (isMajor || !MAJOR_UNLOAD_TYPE) m_BundleToUnLoad.push_front(record);
}

// Does its work at most once in about two seconds, however often it is called.
void AssetBundleManager::CheckRemoveBundle() {
  const double now = scenix::Time::SinceStartup();
  if (now - lastTime <= 2) return;
  lastTime = now;
  if (isOpenCheckRemoveBundle && !m_BundleToUnLoad.empty() && IsLowMem()) {
    UnloadAllUnusedBundle(DEFAULT_UNLOAD_PERCENT);
  }
  // Releases pile up also while bundles stay in memory.
  if (GetToUnLoadAbCount() > TRIM_UNLOAD_COUNT) TrimBundleToUnLoad();
}

int32_t AssetBundleManager::GetToUnLoadAbCount() {
  return static_cast<int32_t>(m_BundleToUnLoad.size());
}

// Both conditions must hold: a device reporting 4500 megabytes is never low, however little is
// available.
bool AssetBundleManager::IsLowMem() {
  return scenix::Device::Profile().memoryMegabytes <= 4499 && GetAvailMemory() < MEM_UNLOAD_SIZE;
}

// A failed reading gives 0, which IsLowMem takes for low memory as long as the limit is above 0.
int32_t AssetBundleManager::GetAvailMemory() {
  return meminfo::getMemInfo(false) ? meminfo::getAvailableMem() : 0;
}

// With MAJOR_UNLOAD_TYPE off, all queued bundles that are unused go at once. With it on, the queue
// is walked from the newest release until the percentage is passed, and owners of lost
// dependencies follow afterwards.
void AssetBundleManager::UnloadAllUnusedBundle(int32_t percent) {
  if (!MAJOR_UNLOAD_TYPE) {
    // The queue is emptied before the walk, so a release made meanwhile lands in the new queue and
    // doesn't disturb this one. A bundle in use loses its place and gets a new one at its next
    // last release.
    for (const Record& record : std::exchange(m_BundleToUnLoad, {})) {
      const std::string name = record->GetName();
      // One that was released several times has several places, and goes at the first.
      if (record->m_ReferencedCount > 0 || GetLoadState(name) != record) continue;
      m_LoadedAssetBundles.erase(name);
      inMemAssetDic.erase(name);
      record->Dispose();
      TriggerUnLoaded(name);
    }
    return;
  }

  const int32_t total = GetToUnLoadAbCount();
  secondUnloadSet.clear();
  if (total < MEM_UNLOAD_COUNT) return;
  int32_t dropped = 0;
  int32_t visited = 0;
  for (auto node = m_BundleToUnLoad.begin(); node != m_BundleToUnLoad.end() && visited < total;
       ++visited) {
    // Entries dropped without unloading count too, because the share is taken from the queue's
    // length. The cast keeps the division from being rounded down to 0.
    if (static_cast<double>(total - GetToUnLoadAbCount()) / total > percent / 100.0) break;
    const Record record = *node;
    const bool isUsed = record->m_ReferencedCount >= 1;
    const bool isGone = record->GetName().empty() || !record->IsResValid();
    // A bundle in use again, or one already gone, only loses its place in the queue.
    if (!isUsed && !isGone) {
      const auto owners = m_DependencyToOwnerDic.find(record->GetName());
      if (owners != m_DependencyToOwnerDic.end() && !owners->second.empty()) {
        // Bundles that others depend on stay queued; they leave memory through their owners.
        ++node;
        continue;
      }
      for (const std::string& dependency : UnloadWithDependencies(record))
        AddNextUnloadOp(dependency);
    }
    node = m_BundleToUnLoad.erase(node);
    ++dropped;
  }
  Names owners(secondUnloadSet.begin(), secondUnloadSet.end());
  // Bundles without owners go first; the second pass takes the remaining ones even if they have
  // owners.
  for (const std::string& name : owners) UnloadMainBundle(GetLoadState(name));
  UnloadOwnersInTurn(std::move(owners));
  Log::Info("Major1,{0},{1} {2}", dropped, visited, secondUnloadSet.size());
  TrimBundleToUnLoad();
}

// Answers the dependencies that went with it.
AssetBundleManager::Names AssetBundleManager::UnloadWithDependencies(const Record& record) {
  const auto known = m_Dependencies.find(record->GetName());
  // This has to be a copy: the names are moved into the answer below, which would empty them in
  // m_Dependencies.
  Names dependencies = known == m_Dependencies.end() ? Names() : known->second;
  UnloadOneBundle(record);
  Names unloaded;
  for (std::string& dependency : dependencies) {
    const Record other = GetLoadState(dependency);
    // Of many bundles that share it, only the first takes it along.
    if (!other || other->m_ReferencedCount > 0 || !other->HasContent()) continue;
    UnloadOneBundle(other);
    unloaded.push_back(std::move(dependency));
  }
  return unloaded;
}

// A bundle whose dependency is gone would serve the next request with assets that have lost their
// parts. So it goes too, with its own dependencies, and with their owners in turn.
void AssetBundleManager::UnloadOwnersInTurn(Names owners) {
  // The vector serves as a stack, and a name may be pushed more than once. The checks pass over
  // bundles that are in use or already gone. If A and B share D and A takes D along, B is pushed
  // and goes next.
  while (!owners.empty()) {
    const Record record = GetLoadState(owners.back());
    owners.pop_back();
    if (!record || record->m_ReferencedCount > 0 || !record->IsResValid()) continue;
    for (const std::string& dependency : UnloadWithDependencies(record)) {
      const auto others = m_DependencyToOwnerDic.find(dependency);
      if (others == m_DependencyToOwnerDic.end()) continue;
      owners.insert(owners.end(), others->second.begin(), others->second.end());
    }
  }
}

void AssetBundleManager::UnloadOneBundle(const Record& record) {
  // The name is copied before Dispose, since TriggerUnLoaded still needs it. The entry in
  // m_LoadedAssetBundles isn't erased here, unlike in the sweep with MAJOR_UNLOAD_TYPE off.
  const std::string name = record->GetName();
  if (name.empty()) return;
  inMemAssetDic.erase(name);
  m_abCallbackDic.erase(name);
  record->Dispose();
  TriggerUnLoaded(name);
}

void AssetBundleManager::TriggerUnLoaded(const std::string& name) {
  const auto owners = m_DependencyToOwnerDic.find(name);
  if (owners == m_DependencyToOwnerDic.end()) return;
  // Owners that stay must not go on counting this bundle among their loaded dependencies.
  for (const std::string& owner : owners->second) {
    const auto loaded = m_abDependenciesStateDic.find(owner);
    if (loaded != m_abDependenciesStateDic.end()) loaded->second.Remove(name);
  }
}

void AssetBundleManager::AddNextUnloadOp(const std::string& name) {
  const auto owners = m_DependencyToOwnerDic.find(name);
  if (owners == m_DependencyToOwnerDic.end()) return;
  // Being a set, it takes an owner of several lost dependencies only once.
  secondUnloadSet.insert(owners->second.begin(), owners->second.end());
}

// Accepts a null record, as the name may have no load state by now. A bundle with owners is left
// to the caller's second pass.
void AssetBundleManager::UnloadMainBundle(const Record& record) {
  if (!record || record->m_ReferencedCount > 0 || record->GetName().empty() ||
      !record->IsResValid()) {
    return;
  }
  const auto owners = m_DependencyToOwnerDic.find(record->GetName());
  if (owners != m_DependencyToOwnerDic.end() && !owners->second.empty()) return;
  UnloadOwnersInTurn({record->GetName()});
}

// Leaves one place per name. From front to back, "a b a" becomes "b a": the rear "a" is met first
// and kept, the front one is erased.
void AssetBundleManager::TrimBundleToUnLoad() {
  const int32_t before = GetToUnLoadAbCount();
  if (before == 0) return;
  std::unordered_set<std::string> seen;
  int32_t dropped = 0;
  for (auto node = m_BundleToUnLoad.end(); node != m_BundleToUnLoad.begin();) {
    --node;  // from the oldest on, so that each bundle keeps its oldest place
    if (seen.insert((*node)->GetName()).second) continue;
    // The erased node's successor comes back, and the next step moves from there to the one
    // before. If the first node was erased, that is begin() and the loop ends.
    node = m_BundleToUnLoad.erase(node);
    ++dropped;
  }
  // Short queues count as the minimum, so with the default 10 entries are scaled as if they were
  // 50, and the limit doesn't shrink to nothing.
  TRIM_UNLOAD_COUNT = static_cast<int32_t>(std::max(GetToUnLoadAbCount(), TRIM_UNLOAD_COUNT_MIN) *
                                           TRIM_UNLOAD_COUNT_SCALE);
  if (dropped >= 51) {
    Log::Info("TrimBundleToUnLoad-total:{0} deal:{1} now:{2} TRIM_UNLOAD_COUNT:{3}", before,
              dropped, GetToUnLoadAbCount(), TRIM_UNLOAD_COUNT);
  }
}

void AssetBundleManager::ClearMGRCollection() {
  // The map is emptied before the records are disposed of, and this happens whatever their
  // reference counts. It has to come before the reset of the group, which holds the map too.
  for (const auto& [name, record] : std::exchange(m_LoadedAssetBundles, {})) record->Dispose();
  loads.Reset();
}

}  // namespace Druv::Base
