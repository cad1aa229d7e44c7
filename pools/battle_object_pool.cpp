/*
 * Lends battle objects from one shared PrefabObjPool, sorted by template and PoolType. Initialize
 * makes the pool and an inactive root object for it; from then on objects are taken and released
 * through the static functions until DisposePool destroys both. Initialize also registers a target
 * for the static cleanup, which ends in DisposePool, and after that it can build a new pool.
 */
#include "pools/battle_object_pool.h"

#include <string_view>
#include <utility>

#include "engine/base/log.h"
#include "engine/object/name_of.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::SceneObject;

namespace {
using enum PoolType;
const bool kTypes =
    scenix::RegisterEnum<PoolType, ParticleSystemDriver, BuffFx, BuffIcon, MpEffect, HudEffect,
                         IntroductionBubble, WinningStreak, OutsideSkill, Stay, SimpleShadow>();

std::string_view NameOf(PoolType type) {
  for (const scenix::Constant& constant : scenix::ClassOf<PoolType>().GetConstants()) {
    if (constant.value.ToInt() == static_cast<int>(type)) return constant.name;
  }
  return "?";
}
}  // namespace

void BattleObjectPool::Initialize() {
  // Does nothing while a pool exists, so objects on loan keep the pool they came from.
  if (prefabObjPool) return;
  battleObjectPool = SceneObject::Create("BattleObjectPool");
  battleObjectPool->SetActive(false);
  battleObjectPool->KeepAcrossScenes();
  prefabObjPool = std::make_shared<Pool>(battleObjectPool->GetTransform());
  // This instance has no state of its own; it only gives the cleanup manager an object whose
  // virtual methods lead to the statics.
  static const auto cleanup = std::make_shared<BattleObjectPool>();  // one for all restarts
  StaticVariableCleanupManager::RegisterCleanupTarget(cleanup);
}

scenix::SharedRef<BattleObjectPool::Pool> BattleObjectPool::GetPrefabPool() {
  return prefabObjPool;
}

BattleObjectPool::Info BattleObjectPool::GetPrefabPoolGameObject(
    const scenix::Ref<SceneObject>& prefab, PoolType poolType,
    const scenix::Ref<scenix::Transform>& parent, bool) {
  const auto pool = prefabObjPool;  // an object's own start may dispose of it
  if (!pool || !prefab) return nullptr;
  const Info element = pool->GetElement(prefab, poolType, prefab, nullptr, false);
  // The result may be null or carry an object that is gone. Either is logged and returned as it
  // is, so callers have to check for both.
  if (!element || !element->gameObject) {
    scenix::Log::Error("GetPrefabPoolGameObject{0}poolType={1}", prefab ? prefab->GetName() : "",
                       NameOf(poolType));
    return element;
  }
  const auto transform = element->gameObject->GetTransform();
  if (transform->GetParent() != parent) transform->SetParent(parent, true);
  return element;
}

void BattleObjectPool::ReleasePrefabPoolGameObject(PoolType poolType, const Info& obj) {
  if (!obj) return;
  // An object that outlives the pool has nowhere to go back to and is destroyed.
  if (const auto pool = prefabObjPool)
    pool->ReleaseElement(poolType, obj);
  else
    scenix::Destroy(obj->gameObject);
}

void BattleObjectPool::DisposePool() {
  // Both statics are emptied before anything is destroyed: code that runs during the destruction
  // finds no pool, and what it releases is destroyed, not pooled. The pool goes before the root it
  // was built on.
  const auto root = std::exchange(battleObjectPool, nullptr);
  if (const auto pool = std::exchange(prefabObjPool, nullptr)) pool->Destroy();
  scenix::DestroyImmediate(root);
}

void BattleObjectPool::CleanupStaticVariables() {
  DisposePool();
}

int BattleObjectPool::GetCleanupPriority() {
  return 200;
}

std::string BattleObjectPool::GetCleanupTargetName() {
  return "BattleObjectPool";
}

namespace {
const auto kPool = scenix::Register<BattleObjectPool::Pool>("GenericObjectPool.PrefabObjPool")
                       .Method<&BattleObjectPool::Pool::SetActive>()
                       .Method<&BattleObjectPool::Pool::SetMaxCachedCount>()
                       .Method<&BattleObjectPool::Pool::GetElement>()
                       .Method<&BattleObjectPool::Pool::ReleaseElement>()
                       .Method<&BattleObjectPool::Pool::DestroyGameObject>()
                       .Method<&BattleObjectPool::Pool::ClearPool>()
                       .Method<&BattleObjectPool::Pool::Destroy>();
const auto kBattlePool = scenix::Register<BattleObjectPool, IStaticCleanup>()
                             .Method<&BattleObjectPool::Initialize>()
                             .Method<&BattleObjectPool::GetPrefabPool>()
                             .Method<&BattleObjectPool::GetPrefabPoolGameObject>()
                             .Method<&BattleObjectPool::ReleasePrefabPoolGameObject>()
                             .Method<&BattleObjectPool::DisposePool>();
}  // namespace

}  // namespace Druv::Base
