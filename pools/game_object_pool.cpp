/*
 * Lends out objects loaded from asset bundles and takes them back. GetAsync finds or makes the
 * pool of an asset and queues the callback, Update answers it once the pool has loaded, and
 * Release finds the way back through ms_Object2Pools, which knows the pool of each lent object.
 * This state is static: Initialize has to come first, and can come again only after
 * CleanupStaticVariables. Battle copies and cached objects are passed on to their own pools.
 * Callbacks may call back into all of this, so loops and lookups here expect the tables to change.
 */
#include "pools/game_object_pool.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "core/config/utility_tool.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "pools/auto_release_to_pool.h"
#include "pools/io_system_loader.h"

namespace Druv::Base {

using scenix::Log;
using scenix::SceneObject;

namespace {

// Null for anything that is not a scene object, which then skips the work on transforms and
// activity.
SceneObject* AsSceneObject(const GameObjectPool::Object& object) {
  return dynamic_cast<SceneObject*>(object.Get());
}

}  // namespace

void GameObjectPool::Initialize() {
  // A second call throws before it touches anything, so the running pools keep their state.
  if (ms_PoolRootTrans) {
    PrintError("GameObjectPool Init multiply times!");
    throw scenix::Error("GameObjectPool Init multiply times!");
  }
  // What the last game asked for after its clean-up waits for a loader that is gone, and what it
  // got then has ended.
  ms_Pools.clear();
  ms_Object2Pools.clear();
  m_LoadNodes.clear();
  const auto object = SceneObject::Create("GameObjectPool");
  const auto pool = object->AddComponent<GameObjectPool>();
  object->KeepAcrossScenes();
  const auto root = SceneObject::Create("Pool");
  root->KeepAcrossScenes();
  // The root is inactive, so whatever hangs below it is inactive in the hierarchy as well.
  root->SetActive(false);
  ms_PoolRootTrans = root->GetTransform();
  cachedPool->Initialize();
  BattleObjectPool::Initialize();
  StaticVariableCleanupManager::RegisterCleanupTarget(pool.Get());
}

// Ends the battle pool only. The asset pools go with Clear or CleanupStaticVariables.
void GameObjectPool::Destroy() {
  BattleObjectPool::DisposePool();
}

scenix::SharedRef<BattleObjectPool::Pool> GameObjectPool::GetPrefabPool() {
  return BattleObjectPool::GetPrefabPool();
}
BattleObjectPool::Info GameObjectPool::GetPrefabPoolGameObject(
    const scenix::Ref<SceneObject>& prefab, PoolType poolType,
    const scenix::Ref<scenix::Transform>& parent, bool instantiateInWorldSpace) {
  return BattleObjectPool::GetPrefabPoolGameObject(prefab, poolType, parent,
                                                   instantiateInWorldSpace);
}
void GameObjectPool::ReleasePrefabPoolGameObject(PoolType poolType,
                                                 const BattleObjectPool::Info& obj) {
  BattleObjectPool::ReleasePrefabPoolGameObject(poolType, obj);
}
void GameObjectPool::GetAsyncWithCache(const std::string& cacheType,
                                       const std::string& assetBundleName,
                                       const std::string& assetName,
                                       const ObjectPool::Callback& callback, bool autoRelease) {
  cachedPool->GetAsyncWithCache(cacheType, assetBundleName, assetName, callback, autoRelease);
}
void GameObjectPool::ReleaseWithCache(const std::string& cacheType, const Object& obj) {
  cachedPool->Release(cacheType, obj);
}
void GameObjectPool::ClearAllCachePool() {
  cachedPool->Clear();
}

// Makes the pool and starts its load, but doesn't enter it in ms_Pools; that is up to the caller.
// The actions tie the pool to the tables and the root here.
GameObjectPool::Pool GameObjectPool::MakePool(const std::string& assetBundleName,
                                              const std::string& assetName, bool autoRelease) {
  // An element can't become active in the hierarchy while it is below the hidden root.
  const auto toRoot = [](const Object& element) {
    if (SceneObject* object = AsSceneObject(element)) object->GetTransform()->SetParent({}, false);
  };
  const auto hide = [](const Object& element) {
    SceneObject* object = AsSceneObject(element);
    if (object == nullptr) return;
    // Cancelled first, so that a pending automatic release can't hit the object while it is idle
    // or with its next user.
    AutoReleaseToPool::Cancel(*object);
    object->SetActive(false);  // which may end it
    // A callback of SetActive may also run the clean-up, which ends the root.
    if (element && ms_PoolRootTrans) object->GetTransform()->SetParent(ms_PoolRootTrans, false);
  };
  // Each loan gets a new number, so a holder can tell its own loan from a later one of the same
  // object.
  const auto enter = [](const Object& element, const Pool& pool) {
    ms_Object2Pools[element] = {pool, ++lastLoan};
  };
  const auto leave = [](const Object& element, const Pool&) {
    ms_Object2Pools.erase(element);
    CheckRef(element);
  };
  const auto pool = std::make_shared<ObjectPool>(assetBundleName, assetName,
                                                 ObjectPool::Actions{toRoot, hide, enter, leave});
  pool->StartLoad(autoRelease);
  return pool;
}

// The callback always waits for Update, even when the pool has already loaded. autoRelease matters
// only if the pool is made here; a pool that exists keeps what it was made with.
void GameObjectPool::GetAsync(const std::string& assetBundleName, const std::string& assetName,
                              const ObjectPool::Callback& callback, bool autoRelease) {
  const auto& known = ms_Pools[assetBundleName];
  const auto found = known.find(assetName);
  Pool pool = found == known.end() ? nullptr : found->second;
  if (!pool || pool->IsOver()) {
    pool = MakePool(assetBundleName, assetName, autoRelease);  // nothing is entered when it fails
    // Looked up again, not through the reference from above, since making a pool may have changed
    // the map.
    ms_Pools[assetBundleName][assetName] = pool;
  }
  pool->Touch();
  m_LoadNodes.push_back({callback, pool});
}

// Puts a new pool in the place of one whose template was destroyed, for all who wait for it.
void GameObjectPool::Renew(const Pool& pool) {
  Log::Error("缓存池损坏 AssetBundleName: {0}, AssetName: {1}", pool->GetBundleName(),
             pool->GetAssetName());
  pool->ClearCorrupted(true);
  const Pool fresh = MakePool(pool->GetBundleName(), pool->GetAssetName(), false);
  ms_Pools[pool->GetBundleName()][pool->GetAssetName()] = fresh;
  // Nodes that Update has already emptied have no pool and are passed over. The others keep their
  // callbacks and their places in the queue.
  for (size_t i = 0; i < m_LoadNodes.size(); ++i) {
    if (m_LoadNodes[i].pool != pool) continue;
    m_LoadNodes[i].pool = fresh;
    fresh->Touch();
  }
}

// An answer may ask for more, which waits for the next frame. Whatever is called may end all that
// is here.
void GameObjectPool::Update() {
  // If three requests wait and the first answer adds two, the loop still ends after three, and the
  // new ones stay for the next frame. If an answer empties the list, the smaller size ends the
  // loop.
  const size_t count = m_LoadNodes.size();
  for (size_t i = 0; i < std::min(count, m_LoadNodes.size()); ++i) {
    // A copy, which keeps the pool alive even if a call below clears the tables.
    const Pool pool = m_LoadNodes[i].pool;
    if (pool->IsCorrupted()) {
      Renew(pool);
      continue;
    }
    const LoadState state = pool->GetLoadState();
    if (state == LoadState::NONE || state == LoadState::LOADING) continue;
    // The calls on the pool may have changed the list, so the node at this place must still be the
    // same request.
    if (i >= m_LoadNodes.size() || m_LoadNodes[i].pool != pool) continue;
    // Emptied before the callback runs, so a request is answered once even if the callback throws.
    // The empty node keeps the places of the others until the loop is over.
    const LoadNode node = std::exchange(m_LoadNodes[i], {});
    // The request is dropped and its callback isn't called.
    if (state == LoadState::STOP) continue;
    try {
      node.pool->Process(node.callback);
    } catch (const std::exception& error) {
      // Logged here so that one failing callback doesn't keep the requests behind it from their
      // answers.
      Log::Exception(error, this);
    }
  }
  std::erase_if(m_LoadNodes, [](const LoadNode& node) { return !node.pool; });
}

// Null and objects that are not on loan are reported and otherwise ignored.
void GameObjectPool::Release(const Object& obj) {
  if (!obj) {
    PrintError("Release obj is null! ");
    return;
  }
  const auto found = ms_Object2Pools.find(obj);
  if (found == ms_Object2Pools.end()) {
    PrintError(scenix::Format("object pool not found, object name: {0}! ", obj->GetName()));
    return;
  }
  // Copied, because the release erases the entry that found points to.
  const Pool pool = found->second.pool;
  CheckRef(obj);
  pool->Release(obj);
}

// Zero means that the object is not on loan.
uint64_t GameObjectPool::GetLoan(const Object& obj) {
  const auto found = ms_Object2Pools.find(obj);
  return found == ms_Object2Pools.end() ? 0 : found->second.number;
}

std::optional<std::string> GameObjectPool::GetABNameViaObj(const Object& obj) {
  if (!obj) {
    PrintError("Release obj is null! ");
    return std::nullopt;
  }
  const auto found = ms_Object2Pools.find(obj);
  if (found != ms_Object2Pools.end()) return found->second.pool->GetBundleName();
  PrintError(scenix::Format("object pool not found, object name: {0}! ", obj->GetName()));
  return std::nullopt;
}

// A pool whose Clear returns false stays in the table.
void GameObjectPool::Clear(bool bDestroy) {
  for (const auto& [bundle, pools] : scenix::Walk(ms_Pools)) {
    for (const auto& [asset, pool] : pools) {
      if (!pool->Clear(bDestroy)) continue;
      // Compared by pool and not by asset name: if clearing led to a new pool for the same asset,
      // that one stays.
      std::erase_if(ms_Pools[bundle], [&](const auto& entry) { return entry.second == pool; });
    }
  }
  // Also removes bundles that were entered by a lookup alone, as GetAsync does before its pool is
  // made.
  std::erase_if(ms_Pools, [](const auto& entry) { return entry.second.empty(); });
}

// Only reports, and only in the editor. If a lent sword hangs below a hero that is given back, the
// sword would be hidden or destroyed along with it, though somebody still uses it. Inactive
// children are searched, too.
void GameObjectPool::CheckRef(const Object& obj) {
  if (!scenix::Device::Profile().isEditor) return;
  if (!obj) {
    PrintError("CheckRef:null");
    return;
  }
  const SceneObject* object = AsSceneObject(obj);
  if (object == nullptr) return;
  for (const auto& inner :
       object->GetComponentsInChildren<scenix::Transform>(scenix::Include::Inactive)) {
    const Object owner = inner->GetSceneObject();
    if (owner == obj || !ms_Object2Pools.contains(owner)) continue;
    PrintError("Try to destroy [" + UtilityTool::CopyPathTo(object->GetTransform(), nullptr) +
               "] that contain another obj: [" + UtilityTool::CopyPathTo(inner, nullptr) + "]");
  }
}

// Names the bundle of each lent object that has ended without being given back. A bundle with two
// such objects is listed twice.
std::vector<std::string> GameObjectPool::CorruptedObjectPools() {
  std::vector<std::string> names;
  for (const auto& [object, loan] : scenix::Walk(ms_Object2Pools)) {
    if (!object) names.push_back(loan.pool->GetBundleName());
  }
  return names;
}

void GameObjectPool::ShowPoolLog() {
  for (const auto& [bundle, pools] : scenix::Walk(ms_Pools)) {
    for (const auto& [asset, pool] : pools) {
      Log::Error("pool log {0} {1}  {2}", bundle, pool->countActive,
                 pool->prefab ? pool->prefab->GetName() : "");
    }
  }
}

scenix::Ref<SceneObject> GameObjectPool::GetAssetPrefab(const std::string& assetbundle) {
  const auto found = assetPrefabPool.find(assetbundle);
  // The template added last. back() needs a list that isn't empty, which holds because
  // AddAssetPrefab ends with a push. The template may have ended since.
  return found == assetPrefabPool.end() ? nullptr : found->second.back();
}

void GameObjectPool::AddAssetPrefab(const std::string& assetbundle,
                                    const scenix::Ref<SceneObject>& prefab) {
  if (!prefab) return;
  // Each step of each battle adds its template again.
  auto& templates = assetPrefabPool[assetbundle];
  // Adding A to {A, B} gives {B, A}: no duplicates, and A is the one that GetAssetPrefab returns.
  // Ended templates go at the same time.
  std::erase_if(templates, [&](const auto& known) { return !known || known == prefab; });
  templates.push_back(prefab);
}

void GameObjectPool::ClearAssetPrefab() {
  // One unload for each bundle, however many templates it had. The table is empty before the first
  // of them.
  for (const auto& [bundle, templates] : std::exchange(assetPrefabPool, {})) {
    IOSystem_Loader::Instance()->UnloadAssetBundle(bundle, "ObjectPool", false);
  }
}

void GameObjectPool::OnDestroy() {
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

// Returns the static state to what Initialize expects. The pools are cleared while the tables and
// the root still exist, since their actions use both; the root goes after them, and setting it to
// null is what lets Initialize run again.
void GameObjectPool::CleanupStaticVariables() {
  cachedPool->Clear();  // while it is still known where its objects came from
  for (const auto& [bundle, pools] : scenix::Walk(ms_Pools)) {
    for (const auto& [asset, pool] : pools) pool->Clear(false);
  }
  ms_Pools.clear();
  ms_Object2Pools.clear();
  m_LoadNodes.clear();
  assetPrefabPool.clear();
  if (ms_PoolRootTrans) scenix::DestroyImmediate(ms_PoolRootTrans->GetSceneObject());
  ms_PoolRootTrans = nullptr;
  m_TimeDelayCheckClear = 2.0f;
  PrintTraceBack = nullptr;
}

int GameObjectPool::GetCleanupPriority() {
  return 200;
}

std::string GameObjectPool::GetCleanupTargetName() {
  return "GameObjectPool(AssetPool)";
}

namespace {
// What scripts can reach. GetLoan and Update are not among it.
const auto kGameObjectPool = scenix::Register<GameObjectPool, scenix::Component>()
                                 .Method<&GameObjectPool::Initialize>()
                                 .Method<&GameObjectPool::Destroy>()
                                 .Method<&GameObjectPool::GetAsync>(false)
                                 .Method<&GameObjectPool::Release>()
                                 .Method<&GameObjectPool::GetABNameViaObj>()
                                 .Method<&GameObjectPool::Clear>()
                                 .Method<&GameObjectPool::CheckRef>()
                                 .Method<&GameObjectPool::CorruptedObjectPools>()
                                 .Method<&GameObjectPool::ShowPoolLog>()
                                 .Method<&GameObjectPool::GetAssetPrefab>()
                                 .Method<&GameObjectPool::AddAssetPrefab>()
                                 .Method<&GameObjectPool::ClearAssetPrefab>()
                                 .Method<&GameObjectPool::GetPrefabPool>()
                                 .Method<&GameObjectPool::GetPrefabPoolGameObject>()
                                 .Method<&GameObjectPool::ReleasePrefabPoolGameObject>()
                                 .Method<&GameObjectPool::GetAsyncWithCache>(false)
                                 .Method<&GameObjectPool::ReleaseWithCache>()
                                 .Method<&GameObjectPool::ClearAllCachePool>()
                                 .Method<&GameObjectPool::PrintError>()
                                 .Method<&GameObjectPool::PrintWarning>()
                                 .Method<&GameObjectPool::PrintLog>()
                                 .Method<&GameObjectPool::CleanupStaticVariables>()
                                 .Method<&GameObjectPool::GetCleanupPriority>()
                                 .Method<&GameObjectPool::GetCleanupTargetName>()
                                 .Field<&GameObjectPool::PrintTraceBack>()
                                 .Field<&GameObjectPool::cachedPool>()
                                 .Field<&GameObjectPool::m_TimeDelayCheckClear>();
}  // namespace

}  // namespace Druv::Base
