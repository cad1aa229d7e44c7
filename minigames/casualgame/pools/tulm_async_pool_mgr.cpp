/*
 * Fills pools with copies that the engine makes over later frames. warmPool gives the pool
 * MakeCopy as its factory; MakeCopy keeps the running operation in m_asyncOpDic until it
 * completes, then passes the copy on to a slot or to a waiting caller. The callbacks point back to
 * the manager and the pool, so OnDestroy cancels whatever is still under way.
 */
#include "minigames/casualgame/pools/tulm_async_pool_mgr.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/preferences.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_refers.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;
using AsyncPool = TulmObjectAsyncPool<Ref<Object>>;

namespace {

constexpr Vector3 kOutOfSight{1000, 1000, 1000};

bool IsSceneObject(const Ref<Object>& object) {
  return dynamic_cast<SceneObject*>(object.Get()) != nullptr;
}

}  // namespace

void TulmAsyncPoolMgr::Awake() {
  if (Preferences::GetInt("sw_instantiate_async") == 1 && poolRefer) AddToPoolObjectList(poolRefer);
  WarmListedPools();
}

void TulmAsyncPoolMgr::AddToPoolObjectList(Ref<TulmReferSo> tulmRefer) {
  for (const TulmReferCollectionData& entry : Walk(tulmRefer->data)) {
    if (!SceneObjectOf(entry.gameObject)) continue;
    // The first entry of a key wins: of bullet, bullet and one without an object, a single bullet
    // is listed and one warning logged.
    if (std::ranges::count(poolOjectList, entry.key, &TulmPooledObject::prefabName) > 0)
      Log::Warning("Tulm game init same pool object " + entry.key);
    else
      poolOjectList.push_back({entry.gameObject, entry.key});
  }
}

void TulmAsyncPoolMgr::warmPool(const std::string& poolName, ObjectRef prefab, int32_t size) {
  if (!prefab || InPool(poolName)) return;
  if (!IsSceneObject(prefab)) {
    return Log::Error("no pool {0} is made: its template {1} is no scene object", poolName,
                      prefab->GetName());
  }
  const auto factory = [this, prefab](auto created) { MakeCopy(prefab, std::move(created)); };
  // The constructor starts all copies, but the pool has no slots until they arrive. A request made
  // meanwhile starts one more: ten warm copies then end up as eleven slots.
  AddPool(poolName, std::make_shared<AsyncPool>(factory, size));
}

void TulmAsyncPoolMgr::MakeCopy(ObjectRef prefab, std::function<void(ObjectRef)> created) {
  const SharedRef<AsyncCopy> operation = AsyncCopy::Start(prefab, GetRootFor(prefab));
  m_asyncOpDic.insert(operation);
  // The operation holds this handler, so a strong pointer to itself in there would keep it alive
  // for good. The manager may have ended by the time the handler runs, and the pool behind
  // `created` with it, hence the check of self first.
  operation->completed.Add([self = Ref<TulmAsyncPoolMgr>(this), weak = std::weak_ptr(operation),
                            created = std::move(created)](ObjectRef copy) {
    if (!self) return;
    self->m_asyncOpDic.erase(weak.lock());
    if (!copy) return;
    SceneObjectOf(copy)->SetActive(false);
    created(copy);
  });
}

void TulmAsyncPoolMgr::spawnObjectAsync(const std::string& poolName, Arrived callback,
                                        const Vector3& position, const Quaternion& rotation,
                                        Parent parent, bool normalize) {
  auto* pool = static_cast<AsyncPool*>(FindPool(poolName));
  if (pool == nullptr) return;
  // This may run frames after the call has returned, so the arguments are captured by value, not
  // by reference.
  pool->GetItemAsync([=, this, placement = Placement{position, rotation}](ObjectRef item) {
    if (!item) return Log::Error("clone [] is not go");
    HandOut(*pool, item, parent, normalize ? &placement : nullptr);
    if (callback) callback(item);
  });
}

void TulmAsyncPoolMgr::spawnObjectAsync(const std::string& poolName, Arrived callback,
                                        Parent parent, bool normalize) {
  spawnObjectAsync(poolName, std::move(callback), kOutOfSight, kNoRotation, parent, normalize);
}

void TulmAsyncPoolMgr::releaseObject(ObjectRef clone, bool returnToPool, bool reparent) {
  // A component, such as the transform of a copy, is ignored and its copy stays in use.
  if (IsSceneObject(clone)) PoolManager::releaseObject(clone, returnToPool, reparent);
}

void TulmAsyncPoolMgr::OnDestroy() {
  Log::Warning("Async operation canceled: {0}", m_asyncOpDic.size());
  // The set is emptied before the loop, so a completion handler that erases its operation during
  // Cancel can't disturb the iteration.
  for (const auto& operation : std::exchange(m_asyncOpDic, {})) operation->Cancel();
  TulmManager::OnDestroy();
}

namespace {

using Manager = TulmAsyncPoolMgr;
using PlacedLater = void(const std::string&, Manager::Arrived, const Vector3&, const Quaternion&,
                         Ref<Transform>, bool);
using OutOfSight = void(const std::string&, Manager::Arrived, Ref<Transform>, bool);

const auto kTulmAsyncPoolMgr =
    Register<Manager, PoolManager>()
        .Property<&Manager::_Instance>()
        .Method<&Manager::warmPool>(2)
        .Method<&Manager::AddToPoolObjectList>()
        .Method<Overload<PlacedLater>(&Manager::spawnObjectAsync)>(Value(), true)
        .Method<Overload<OutOfSight>(&Manager::spawnObjectAsync)>(Value(), true);

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
