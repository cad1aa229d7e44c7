/*
 * Gives systems their defaults: no wishes about order, hooks that do nothing and an update without
 * jobs. A subclass overrides what it needs, and reaches the store through GetEntityManager.
 */
#include "world/batching/system_base.h"

#include "engine/object/register.h"
#include "world/batching/store/entity_manager.h"
#include "world/batching/world.h"

namespace Entities {

SystemOrder SystemBase::GetOrder() const {
  return {};
}

void SystemBase::Dispose() {}
void SystemBase::Start() {}
void SystemBase::OnEnable() {}
void SystemBase::OnDisable() {}
void SystemBase::OnDestroy() {}

scenix::JobHandle SystemBase::ScheduleUpdate(const scenix::JobHandle&) {
  return {};
}

scenix::SharedRef<EntityManager> SystemBase::GetEntityManager() const {
  // World::Awake makes the manager. The caller gets a share in it, so the object outlives the
  // world for as long as that is held, though World::OnDestroy ends its entities.
  if (auto manager = World::Instance->entityManager) return manager;
  throw scenix::NullReference("the batching world has no entity manager");
}

namespace {
const auto kSystemBase = scenix::Register<SystemBase>()
                             .Method<&SystemBase::Dispose>()
                             .Method<&SystemBase::Start>()
                             .Method<&SystemBase::OnEnable>()
                             .Method<&SystemBase::OnDisable>()
                             .Method<&SystemBase::ScheduleUpdate>()
                             .Method<&SystemBase::OnDestroy>()
                             .Method<&SystemBase::GetEntityManager>();
}

}  // namespace Entities
