#pragma once

#include <unordered_set>

#include "minigames/casualgame/pools/pool_manager.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Pools whose copies are made over the following frames, of scene objects only. poolRefer counts
// only where the preference "sw_instantiate_async" is 1. The manager is ready at once.
class TulmAsyncPoolMgr : public TulmManager<TulmAsyncPoolMgr, PoolManager> {
 public:
  using Arrived = scenix::Delegate<void(ObjectRef)>;

  void warmPool(const std::string& poolName, ObjectRef prefab, int32_t size) override;
  void AddToPoolObjectList(scenix::Ref<TulmReferSo> tulmRefer);

  // `callback` gets an active copy: inside the call when one is free, else when a new one is made.
  // It isn't called, after a log line, when there is no such pool.
  void spawnObjectAsync(const std::string& poolName, Arrived callback,
                        const scenix::Vector3& position, const scenix::Quaternion& rotation,
                        Parent parent = {}, bool normalize = true);
  // Far out of sight.
  void spawnObjectAsync(const std::string& poolName, Arrived callback, Parent parent = {},
                        bool normalize = true);
  // Nothing for a component.
  void releaseObject(ObjectRef clone, bool returnToPool = true, bool reparent = true) override;

  void Awake() override;
  void OnDestroy() override;

 private:
  void MakeCopy(ObjectRef prefab, std::function<void(ObjectRef)> created);

  std::unordered_set<scenix::SharedRef<scenix::AsyncCopy>> m_asyncOpDic;  // under way
};

}  // namespace CasualGame::lib_Pelvar::TulmG
