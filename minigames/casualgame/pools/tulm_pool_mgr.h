#pragma once

#include "minigames/casualgame/pools/pool_manager.h"

namespace CasualGame::lib_Pelvar::TulmG {

// Pools whose copies are made inside the call. A template is a scene object or a component.
class TulmPoolMgr : public TulmManager<TulmPoolMgr, PoolManager> {
 public:
  // The first copies are inactive. Throws Error for a template that is an asset.
  void warmPool(const std::string& poolName, ObjectRef prefab, int32_t size) override;

  // An active copy, or with a `type` its component of that class. Absent after a log line when
  // there is no such pool; throws NullReference when a copy is needed of a template that has ended.
  // The copy of a component is put in its place even without `normalize`.
  ObjectRef spawnObject(const std::string& poolName, const scenix::Vector3& position,
                        const scenix::Quaternion& rotation, Parent parent = {},
                        bool normalize = true, const scenix::Class* type = nullptr);
  // At the world's origin.
  ObjectRef spawnObject(const std::string& poolName, Parent parent = {}, bool normalize = true,
                        const scenix::Class* type = nullptr);

  ObjectRef InstantiatePrefab(ObjectRef prefab);

  void Awake() override;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
