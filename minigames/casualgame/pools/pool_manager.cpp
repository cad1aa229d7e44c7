/*
 * Keeps the books for named pools of copies, while derived managers make the pools and choose the
 * items. WarmListedPools fills the listed pools and then reports the manager as inited. From then
 * on HandOut records each copy with its pool in instanceLookup, and releaseObject uses that record
 * to free the slot. prefabLookup owns the pools; the records hold bare pointers into them, so a
 * pool has to stay there while copies of it are out.
 */
#include "minigames/casualgame/pools/pool_manager.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game.h"
#include "minigames/casualgame/root/tulm_refers.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;

bool PoolManager::needAysncInit() const {
  return true;
}

void PoolManager::WarmListedPools() {
  // Comes before the warming, as AddObjectPool does nothing while this is false.
  isAwake_ = true;
  for (const TulmPooledObject& listed : Walk(poolOjectList)) {
    warmPool(listed.prefabName, listed.go, kWarmCount);
  }
  SetAysncInitBool(true);
}

void PoolManager::AddObjectPool(const std::string& key, Ref<SceneObject> newGo, int32_t size) {
  if (!isAwake_ || InPool(key)) return;
  poolOjectList.push_back({newGo, key});
  warmPool(key, newGo, size);
}

bool PoolManager::InPool(const std::string& poolName) const {
  return prefabLookup.Contains(poolName);
}

PoolManager::Parent PoolManager::GetRootFor(const ObjectRef& prefab) const {
  const Ref<SceneObject> original = SceneObjectOf(prefab);
  // Starts at root's own object and climbs through its parents. An absent root skips the loop and
  // is returned as null.
  for (auto above = root ? root->GetSceneObject() : nullptr; above; above = above->GetParent()) {
    if (above == original) {
      throw Error(Format("the pools' root lies in their template {0}", original->GetName()));
    }
  }
  return root;
}

void PoolManager::AddPool(const std::string& poolName, SharedRef<Slots> pool) {
  prefabLookup.Set(poolName, std::move(pool));
  dirty = true;
}

PoolManager::Slots* PoolManager::FindPool(const std::string& poolName) const {
  if (const auto* pool = prefabLookup.Find(poolName)) return pool->get();
  Log::Error("no pool : " + poolName);
  return nullptr;
}

void PoolManager::HandOut(Slots& pool, const ObjectRef& item, Parent parent,
                          const Placement* placement) {
  // Copies end without a word.
  if (instanceLookup.size() > nextSweep_) {
    std::erase_if(instanceLookup, [](const auto& entry) { return !entry.first; });
    // Doubling the threshold keeps sweeps rare as the map grows. It starts at 10, so the 11th
    // entry leads to the first sweep at the next hand-out; if 7 entries survive, the next comes
    // above 2 * 7 + 10 = 24.
    nextSweep_ = 2 * instanceLookup.size() + kWarmCount;
  }
  // Before any of its callbacks, which may give it back.
  const Ref<SceneObject> object = SceneObjectOf(item);
  Copy& copy = instanceLookup[object];
  // Carries the old count of returns over, so GetUse can tell this use from earlier ones. A new
  // entry starts at 0.
  copy = {&pool, item, copy.returns};
  dirty = true;

  const Ref<Transform> place = object->GetTransform();
  // The parent is set before the placement, so that a change of parent can't disturb the position
  // and rotation given.
  place->SetParent(parent ? parent : root);
  if (placement != nullptr) {
    place->SetPosition(placement->position);
    place->SetRotation(placement->rotation);
  }
  // Activated last, so callbacks that run now find the object in its final place.
  object->SetActive(true);
}

void PoolManager::releaseObject(ObjectRef clone, bool returnToPool, bool reparent) {
  const Ref<SceneObject> object = SceneObjectOf(clone);
  if (!object) return;
  const auto known = instanceLookup.find(object);
  const bool isHandedOut = known != instanceLookup.end() && known->second.pool != nullptr;
  if (isHandedOut) {
    // The record's pool is cleared before the slot is freed. A second release of the same copy
    // therefore counts as not handed out and goes on to DestroyTulm.
    std::exchange(known->second.pool, nullptr)->ReleaseItem(known->second.item);
    ++known->second.returns;
    dirty = true;
  }
  if (!isHandedOut || !returnToPool) return TulmGame::DestroyTulm(object);
  // Without a default parent the slot is free, but the object is neither moved nor deactivated
  // here.
  if (!poolDefaultParent) return;
  if (reparent)
    object->GetTransform()->SetParent(poolDefaultParent);
  else
    object->SetActive(false);
}

// A copy gives 0 in its first use, nothing once it is back, and 1 when it is out again. An object
// without a record gives 0 as well.
std::optional<int64_t> PoolManager::GetUse(ObjectRef clone) const {
  const auto found = instanceLookup.find(SceneObjectOf(clone));
  if (found == instanceLookup.end()) return 0;
  return found->second.pool == nullptr ? std::nullopt : std::optional(found->second.returns);
}

void PoolManager::PrintStatus() const {
  for (const auto& [name, pool] : Walk(prefabLookup)) {
    Log::Info("Object Pool for Prefab: {0} In Use: {1} Total {2}", name, pool->CountUsedItems(),
              pool->Count());
  }
}

Routine PoolManager::WaitAllLoaded() {
  co_await NextFrame();
}

void PoolManager::Update() {
  // `dirty` is cleared only while logStatus is on, so changes made before it is switched on still
  // lead to a printout then.
  if (logStatus && std::exchange(dirty, false)) PrintStatus();
}

void PoolManager::OnDestroy() {
  for (const auto& [name, pool] : Walk(prefabLookup)) pool->Dispose();
  TulmBehvSingleton::OnDestroy();
}

namespace {

const auto kListed = Register<TulmPooledObject>()
                         .Field<&TulmPooledObject::go>()
                         .Field<&TulmPooledObject::prefabName>();

// poolOjectList isn't stored, so it has to be filled again before WarmListedPools.
const auto kPoolManager = Register<PoolManager, TulmBehvSingleton>()
                              .Field<&PoolManager::poolRefer>()
                              .Field<&PoolManager::logStatus>()
                              .Field<&PoolManager::root>()
                              .Field<&PoolManager::poolDefaultParent>()
                              .Field<&PoolManager::poolOjectList>()
                              .NotStored()
                              .Method<&PoolManager::AddObjectPool>()
                              .Method<&PoolManager::InPool>()
                              .Method<&PoolManager::releaseObject>(true, true)
                              .Method<&PoolManager::PrintStatus>()
                              .Method<&PoolManager::WaitAllLoaded>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
