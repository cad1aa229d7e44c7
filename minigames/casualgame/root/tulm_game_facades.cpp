// How scripts reach the pools and the event bus of the current scene.
#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "minigames/casualgame/pools/tulm_async_pool_mgr.h"
#include "minigames/casualgame/pools/tulm_pool_mgr.h"
#include "minigames/casualgame/root/delegate_mgr.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;
using Key = const std::optional<std::string>&;
using Name = const std::string&;
using Arrived = Delegate<void(Ref<Object>)>;

namespace {

// Without a clone or a TulmPoolMgr the result is 0, not an empty optional, so a Loan made then
// holds 0.
std::optional<int64_t> UseOf(const Ref<Object>& clone) {
  const Ref<TulmPoolMgr> pools = clone ? TulmGame::GetMgr<TulmPoolMgr>() : nullptr;
  return pools ? pools->GetUse(clone) : 0;
}

}  // namespace

void TulmGame::WarmPool(Name poolName, ObjectRef prefab, int32_t size) {
  if (ApplicationIsQuitting()) return;
  if (const auto pools = GetMgr<TulmPoolMgr>()) pools->warmPool(poolName, prefab, size);
}

void TulmGame::AddNewObjectPool(Name poolName, Ref<SceneObject> newGo, int32_t size) {
  if (const auto pools = GetMgr<TulmPoolMgr>()) pools->AddObjectPool(poolName, newGo, size);
}

void TulmGame::AddNewObjectAsyncPool(Name poolName, Ref<SceneObject> newGo, int32_t size) {
  if (const auto pools = GetMgr<TulmAsyncPoolMgr>()) pools->AddObjectPool(poolName, newGo, size);
}

Ref<Object> TulmGame::PoolObject(Name poolName, Parent parent, bool normalize) {
  const auto pools = GetMgr<TulmPoolMgr>();
  return pools ? pools->spawnObject(poolName, parent, normalize) : nullptr;
}

Ref<Object> TulmGame::PoolObject(Name poolName, const Vector3& position, const Quaternion& rotation,
                                 Parent parent) {
  const auto pools = GetMgr<TulmPoolMgr>();
  return pools ? pools->spawnObject(poolName, position, rotation, parent) : nullptr;
}

Ref<Object> TulmGame::PoolObject(const Class& t, Name poolName, Parent parent) {
  const auto pools = GetMgr<TulmPoolMgr>();
  // The caller can't choose normalize here: it is fixed to true, and t goes along as the class of
  // the component wanted.
  return pools ? pools->spawnObject(poolName, parent, true, &t) : nullptr;
}

Ref<Object> TulmGame::PoolObject(const Class& t, Name poolName, const Vector3& position,
                                 const Quaternion& rotation, Parent parent) {
  const auto pools = GetMgr<TulmPoolMgr>();
  return pools ? pools->spawnObject(poolName, position, rotation, parent, true, &t) : nullptr;
}

void TulmGame::PoolObjectAsync(Name poolName, Arrived callback, Parent parent, bool normalize) {
  // Without the manager the callback is dropped and never called, so a caller mustn't count on it
  // to go on.
  if (const auto pools = GetMgr<TulmAsyncPoolMgr>()) {
    pools->spawnObjectAsync(poolName, std::move(callback), parent, normalize);
  }
}

void TulmGame::PoolObjectAsync(Name poolName, const Vector3& position, const Quaternion& rotation,
                               Parent parent, Arrived callback) {
  if (const auto pools = GetMgr<TulmAsyncPoolMgr>()) {
    pools->spawnObjectAsync(poolName, std::move(callback), position, rotation, parent);
  }
}

void TulmGame::ReturnObject(ObjectRef clone, bool returnToPool, bool reparent) {
  // Returning while quitting would reach into a scene that is being taken down, so the clone is
  // left as it is.
  if (ApplicationIsQuitting() || !clone) return;
  if (const auto pools = GetMgr<TulmPoolMgr>()) pools->releaseObject(clone, returnToPool, reparent);
}

void TulmGame::ReturnObjectAsync(ObjectRef clone, bool returnToPool, bool reparent) {
  if (ApplicationIsQuitting() || !clone) return;
  if (const auto pools = GetMgr<TulmAsyncPoolMgr>()) {
    pools->releaseObject(clone, returnToPool, reparent);
  }
}

// Notes which use of the clone this is, so Return can tell later whether it is still the same one.
TulmGame::Loan::Loan(ObjectRef clone) : clone_(clone), use_(UseOf(clone)) {}

void TulmGame::Loan::Return(bool reparent) {
  // Taken out before anything else, so a second Return finds null and does nothing.
  const ObjectRef clone = std::exchange(clone_, nullptr);
  // If GetUse gave 7 when the Loan was made, the clone goes back only if it gives 7 now; with any
  // other answer it has gone back or been lent anew, and is left alone. With an empty use_ nothing
  // is returned.
  if (clone && use_ && UseOf(clone) == use_) ReturnObject(clone, true, reparent);
}

Routine TulmGame::ReturnObjectAfter(ObjectRef clone, float seconds) {
  // Made before the wait, so it holds the use from then. clone is taken by value because a
  // coroutine can outlive the call, and a reference could dangle.
  Loan loan(clone);
  co_await Seconds(seconds);
  loan.Return();
}

bool TulmGame::InPool(Name poolName) {
  const auto pools = GetMgr<TulmPoolMgr>();
  return pools && pools->InPool(poolName);
}

bool TulmGame::InAsyncPool(Name poolName) {
  const auto pools = GetMgr<TulmAsyncPoolMgr>();
  return pools && pools->InPool(poolName);
}

int32_t TulmGame::GetAsyncPoolVersion() {
  return 1;
}

Ref<DelegateMgr> TulmGame::FindEventBus() {
  if (!Instance) return nullptr;
  // The flag is raised before the search, so each root searches once, and even a null result is
  // kept. A DelegateMgr that appears after the first call isn't noticed here, so it must be in
  // place earlier. The warning comes with each call that lacks it, but not when there is no root.
  if (!std::exchange(Instance->triedGetDelegateMgr, true)) {
    Instance->delegateMgr = GetMgr<DelegateMgr>();
  }
  if (!Instance->delegateMgr) Log::Warning("no delegate Mgr ,Tried");
  return Instance->delegateMgr;
}

void TulmGame::SubAcion(Ref<TulmBehv> suber, Action action, Key key, ObjectRef targerId) {
  if (const auto bus = FindEventBus()) bus->SubAcion(suber, std::move(action), key, targerId);
}

void TulmGame::UnSubAction(Ref<TulmBehv> suber, Action action, Key key, ObjectRef targerId) {
  if (const auto bus = FindEventBus()) bus->UnSubAction(suber, action, key, targerId);
}

void TulmGame::FireAction(Key key, ObjectRef targerId) {
  if (const auto bus = FindEventBus()) bus->FireAction(key, targerId);
}

void TulmGame::UnSubAll(Ref<TulmBehv> suber) {
  if (const auto bus = FindEventBus()) bus->UnSubAll(suber);
}

namespace {

using Parent = TulmGame::Parent;
using Point = const Vector3&;
using Turn = const Quaternion&;

// Stands for an omitted object or callback in the registrations below. It must stay above
// kFacades, since such constants are initialised in the order they are defined.
const Value kNone;

// The arguments are the defaults for the last parameters. A function pointer carries no C++
// defaults, so these repeat the header's and must change with them: 2 for WarmPool's size, kNone
// and true for PoolObject's parent and normalize. Scripts may also leave out the parent in the
// overloads with a class, where the header demands it.
const auto kFacades =
    Extend<TulmGame>()
        .Method<&TulmGame::WarmPool>(2)
        .Method<&TulmGame::AddNewObjectPool>(1)
        .Method<&TulmGame::AddNewObjectAsyncPool>(1)
        .Method<Overload<Ref<Object>(Name, Parent, bool)>(&TulmGame::PoolObject)>(kNone, true)
        .Method<Overload<Ref<Object>(Name, Point, Turn, Parent)>(&TulmGame::PoolObject)>(kNone)
        .Method<Overload<Ref<Object>(const Class&, Name, Parent)>(&TulmGame::PoolObject)>(kNone)
        .Method<Overload<Ref<Object>(const Class&, Name, Point, Turn, Parent)>(
            &TulmGame::PoolObject)>(kNone)
        .Method<Overload<void(Name, Arrived, Parent, bool)>(&TulmGame::PoolObjectAsync)>(
            kNone, kNone, true)
        .Method<Overload<void(Name, Point, Turn, Parent, Arrived)>(&TulmGame::PoolObjectAsync)>(
            kNone, kNone)
        .Method<&TulmGame::ReturnObject>(true, true)
        .Method<&TulmGame::ReturnObjectAsync>(true, true)
        .Method<&TulmGame::InPool>()
        .Method<&TulmGame::InAsyncPool>()
        .Method<&TulmGame::GetAsyncPoolVersion>()
        .Method<&TulmGame::SubAcion>(kNone)
        .Method<&TulmGame::UnSubAction>(kNone)
        .Method<&TulmGame::FireAction>(kNone)
        .Method<&TulmGame::UnSubAll>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
