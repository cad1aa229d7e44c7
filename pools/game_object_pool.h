#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/logging/trace_log.h"
#include "core/runtime/static_cleanup.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "pools/battle_object_pool.h"
#include "pools/cached_game_object_pool.h"
#include "pools/object_pool.h"

namespace Druv::Base {

// The pool of game objects made from bundles. Whoever got an object gives it back with Release and
// never ends it himself. Main thread.
//
//   GameObjectPool.GetAsync("heroes/knight", "", function(knight) ... end, false)       -- in Lua
//   GameObjectPool.Release(knight)
class GameObjectPool : public scenix::Component, public IStaticCleanup, public TraceLog {
 public:
  using Object = scenix::Ref<scenix::Object>;

  // Makes the pool's objects. Throws Error when they are there already.
  static void Initialize();
  static void Destroy();  // ends the battle pool

  // Answered on a later frame: an object at the scene's root that the caller activates, or none
  // when it can't be had.
  static void GetAsync(const std::string& assetBundleName, const std::string& assetName,
                       const ObjectPool::Callback& callback, bool autoRelease);
  static void Release(const Object& obj);
  // Tells one time that an object is out from the next; 0 while it isn't out. For those who keep
  // objects for others.
  static uint64_t GetLoan(const Object& obj);
  // None for one that isn't out.
  static std::optional<std::string> GetABNameViaObj(const Object& obj);

  // Ends idle objects; with `bDestroy` also the pools whose objects are out.
  static void Clear(bool bDestroy);
  // In the editor: reports pooled objects that lie inside of one that is about to be hidden.
  static void CheckRef(const Object& obj);
  static std::vector<std::string> CorruptedObjectPools();
  static void ShowPoolLog();

  // The battle pool and the cached pool; see there.
  static scenix::SharedRef<BattleObjectPool::Pool> GetPrefabPool();
  static BattleObjectPool::Info GetPrefabPoolGameObject(
      const scenix::Ref<scenix::SceneObject>& prefab, PoolType poolType,
      const scenix::Ref<scenix::Transform>& parent, bool instantiateInWorldSpace);
  static void ReleasePrefabPoolGameObject(PoolType poolType, const BattleObjectPool::Info& obj);
  static void GetAsyncWithCache(const std::string& cacheType, const std::string& assetBundleName,
                                const std::string& assetName, const ObjectPool::Callback& callback,
                                bool autoRelease);
  static void ReleaseWithCache(const std::string& cacheType, const Object& obj);
  static void ClearAllCachePool();

  // Templates that battle episodes share, by bundle: the last one added counts.
  static scenix::Ref<scenix::SceneObject> GetAssetPrefab(const std::string& assetbundle);
  static void AddAssetPrefab(const std::string& assetbundle,
                             const scenix::Ref<scenix::SceneObject>& prefab);
  static void ClearAssetPrefab();

  static inline const auto cachedPool = std::make_shared<CachedGameObjectPool>();
  static inline float m_TimeDelayCheckClear = 2.0f;

  void Update() override;
  void OnDestroy() override;
  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  using Pool = scenix::SharedRef<ObjectPool>;
  struct Loan {
    Pool pool;
    uint64_t number = 0;
  };
  struct LoadNode {
    ObjectPool::Callback callback;
    Pool pool;
  };

  static Pool MakePool(const std::string& assetBundleName, const std::string& assetName,
                       bool autoRelease);
  static void Renew(const Pool& pool);

  static inline scenix::Ref<scenix::Transform> ms_PoolRootTrans;  // hides what is idle
  static inline std::map<std::string, std::map<std::string, Pool>> ms_Pools;
  static inline std::unordered_map<Object, Loan> ms_Object2Pools;  // of the objects that are out
  static inline uint64_t lastLoan = 0;
  static inline std::vector<LoadNode> m_LoadNodes;  // in order of arrival
  static inline std::unordered_map<std::string, std::vector<scenix::Ref<scenix::SceneObject>>>
      assetPrefabPool;
};

}  // namespace Druv::Base
