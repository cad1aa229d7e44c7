#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/ordered_map.h"
#include "minigames/casualgame/pools/tulm_object_pool.h"
#include "minigames/casualgame/root/tulm_behv.h"

namespace CasualGame::lib_Pelvar::TulmG {

class TulmReferSo;

struct TulmPooledObject {
  scenix::Ref<scenix::Object> go;  // the template
  std::string prefabName;          // of its pool
};

// What the two managers of a scene's pools have in common. A pool holds copies of one template
// under a name. The scene's start-up waits for them.
class PoolManager : public TulmBehvSingleton {
 public:
  using ObjectRef = scenix::Ref<scenix::Object>;
  using Parent = scenix::Ref<scenix::Transform>;
  static constexpr int32_t kWarmCount = 10;  // for each entry of poolRefer

  scenix::Ref<TulmReferSo> poolRefer;  // the templates that have pools from the start
  bool logStatus = false;
  Parent root;               // of new copies, and of those handed out without a parent
  Parent poolDefaultParent;  // of those that came back
  std::vector<TulmPooledObject> poolOjectList;

  // Nothing for a name that has a pool, or an absent template.
  virtual void warmPool(const std::string& poolName, ObjectRef prefab, int32_t size) = 0;
  void AddObjectPool(const std::string& key, scenix::Ref<scenix::SceneObject> newGo, int32_t size);
  bool InPool(const std::string& poolName) const;

  // Frees the slot of a copy that is handed out. With a poolDefaultParent, `reparent` moves it
  // there as it is; else it is deactivated. Any other object is destroyed, and so is one that isn't
  // to return to its pool.
  virtual void releaseObject(ObjectRef clone, bool returnToPool = true, bool reparent = true);
  // Tells the uses of an object apart: how often it has come back. Nothing while it lies in its
  // pool after that.
  std::optional<int64_t> GetUse(ObjectRef clone) const;

  void PrintStatus() const;
  scenix::Routine WaitAllLoaded();

  bool needAysncInit() const override;
  void Update() override;
  void OnDestroy() override;

 protected:
  using Slots = PoolSlots<ObjectRef>;

  // The rest of Awake, once poolOjectList is filled.
  void WarmListedPools();
  // `root`. Throws Error when that lies in the template, which would double with each copy.
  Parent GetRootFor(const ObjectRef& prefab) const;
  void AddPool(const std::string& poolName, scenix::SharedRef<Slots> pool);
  // Null after a log line when there is none.
  Slots* FindPool(const std::string& poolName) const;
  struct Placement {
    scenix::Vector3 position;
    scenix::Quaternion rotation;
  };
  // Puts the item's object in its place and activates it. Without a placement it stays where it is.
  void HandOut(Slots& pool, const ObjectRef& item, Parent parent, const Placement* placement);

 private:
  // One that was ever handed out.
  struct Copy {
    Slots* pool = nullptr;  // null once it is back
    ObjectRef item;
    int64_t returns = 0;
  };

  bool isAwake_ = false;
  bool dirty = false;  // since the last status
  size_t nextSweep_ = kWarmCount;
  std::unordered_map<scenix::Ref<scenix::SceneObject>, Copy> instanceLookup;
  scenix::OrderedMap<std::string, scenix::SharedRef<Slots>> prefabLookup;
};

}  // namespace CasualGame::lib_Pelvar::TulmG
