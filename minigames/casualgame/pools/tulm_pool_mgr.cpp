/*
 * Hands out copies that are made on the spot when none is free. Awake lists the templates and
 * warms their pools; spawnObject then takes an item from the pool, which calls InstantiatePrefab
 * if it has to, lets HandOut place it, and narrows the result to the class asked for.
 */
#include "minigames/casualgame/pools/tulm_pool_mgr.h"

#include "engine/base/log.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_refers.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;
using ObjectPool = TulmObjectPool<Ref<Object>>;

void TulmPoolMgr::Awake() {
  if (poolRefer) {
    for (const TulmReferCollectionData& entry : poolRefer->data) {
      // A key listed twice gets in twice here; warmPool passes over the second, as the pool exists
      // by then.
      if (SceneObjectOf(entry.gameObject)) poolOjectList.push_back({entry.gameObject, entry.key});
    }
  }
  WarmListedPools();
}

void TulmPoolMgr::warmPool(const std::string& poolName, ObjectRef prefab, int32_t size) {
  if (!prefab || InPool(poolName)) return;
  auto pool =
      std::make_shared<ObjectPool>([this, prefab] { return InstantiatePrefab(prefab); }, size);
  // Copies made later go straight to a caller, so just the first ones are switched off. The name
  // is added last: if a copy fails, no pool is registered under it.
  for (const auto& slot : pool->GetSlots()) {
    if (const Ref<SceneObject> object = SceneObjectOf(slot.Item)) object->SetActive(false);
  }
  AddPool(poolName, std::move(pool));
}

Ref<Object> TulmPoolMgr::InstantiatePrefab(ObjectRef prefab) {
  return InstantiateObjectOf(prefab, GetRootFor(prefab), true);
}

Ref<Object> TulmPoolMgr::spawnObject(const std::string& poolName, const Vector3& position,
                                     const Quaternion& rotation, Parent parent, bool normalize,
                                     const Class* type) {
  auto* pool = static_cast<ObjectPool*>(FindPool(poolName));
  if (pool == nullptr) return nullptr;
  const ObjectRef item = pool->GetItem();
  const Ref<SceneObject> object = SceneObjectOf(item);
  if (!object) {
    Log::Error("clone [{0}] is not go or comp", item ? item->GetName() : "");
    return nullptr;
  }
  const Placement placement{position, rotation};
  // A component is never equal to its scene object, so it is placed even without normalize: asked
  // for x 4, it lands there, while a scene object keeps its position.
  HandOut(*pool, item, parent, normalize || item != object ? &placement : nullptr);
  // The item itself is tried first, then its scene object, then that object's components. A pooled
  // scene object asked for as TulmLevel fails both class checks and gives its component.
  if (type == nullptr || !item || item->GetClass()->IsA(*type)) return item;
  if (object->GetClass()->IsA(*type)) return object;
  return object->GetComponent(*type);
}

Ref<Object> TulmPoolMgr::spawnObject(const std::string& poolName, Parent parent, bool normalize,
                                     const Class* type) {
  const ObjectRef result = spawnObject(poolName, Vector3(0), kNoRotation, parent, normalize, type);
  if (const Ref<SceneObject> object = SceneObjectOf(result)) object->SetActive(true);
  return result;
}

namespace {

using Placed = Ref<Object>(const std::string&, const Vector3&, const Quaternion&, Ref<Transform>,
                           bool, const Class*);
using AtOrigin = Ref<Object>(const std::string&, Ref<Transform>, bool, const Class*);

// Scripts may leave out trailing arguments: size is then 1, normalize true.
const auto kTulmPoolMgr =
    Register<TulmPoolMgr, PoolManager>()
        .Property<&TulmPoolMgr::_Instance>()
        .Method<&TulmPoolMgr::warmPool>(1)
        .Method<Overload<Placed>(&TulmPoolMgr::spawnObject)>(Value(), true, Value())
        .Method<Overload<AtOrigin>(&TulmPoolMgr::spawnObject)>(Value(), true, Value())
        .Method<&TulmPoolMgr::InstantiatePrefab>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
