/*
 * Ties the jobs of one frame to the start of the next. Systems derived from LuaEntitySystemBase
 * run as a chain, each given the handle that the one before it returned, and hand their jobs to
 * the barrier. The barrier's next update completes those jobs, plays back the recorded commands
 * and runs the callbacks.
 */
#include "world/ecs/systems/barrier_system.h"

#include <utility>

#include "engine/entity/entity_world.h"
#include "engine/object/register.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

PreUpdateBarrierSystem::Place PreUpdateBarrierSystem::GetPlace() const {
  return PlaceIn<scenix::InitializationGroup>(Turn::Barrier);
}

// There is nothing to do at the systems' creation, but scripts may do something.
void PreUpdateBarrierSystem::OnCreate() {}
void LuaEntitySystemBase::OnCreate() {}

void PreUpdateBarrierSystem::OnUpdate() {
  // The order matters: a job may still be using the entities that the playback changes, and
  // callbacks expect finished jobs and changes already made.
  SyncJob();
  commands_.Playback(GetStore());
  pending_.RunCallbacks();
}

void PreUpdateBarrierSystem::OnDestroy() {
  // Only the jobs are completed here; commands and callbacks still waiting are not run.
  SyncJob();
}

void PreUpdateBarrierSystem::AddBarrierJob(const scenix::JobHandle& job) {
  pending_.AddJob(job);
}

void PreUpdateBarrierSystem::AddSyncCallback(scenix::Delegate<void()> action) {
  pending_.AddCallback(std::move(action));
}

void PreUpdateBarrierSystem::SyncJob() {
  pending_.CompleteJobs();
}

void LuaEntitySystemBase::TakeTurn() {
  // The handle is static, so the chain runs through all systems of this kind, whatever their type.
  s_LastDependency = OnUpdate(s_LastDependency);
}

scenix::SharedRef<PreUpdateBarrierSystem> LuaEntitySystemBase::FindBarrier() const {
  return GetWorld().Find<PreUpdateBarrierSystem>();
}

void LuaEntitySystemBase::HandOver(const scenix::JobHandle& job) const {
  if (const auto barrier = FindBarrier())
    barrier->AddBarrierJob(job);
  else
    job.Complete();
}

namespace {

const auto kBarrier = scenix::Register<PreUpdateBarrierSystem, scenix::EntitySystem>()
                          .Constructor<>()
                          .Method<&PreUpdateBarrierSystem::AddBarrierJob>()
                          .Method<&PreUpdateBarrierSystem::AddSyncCallback>()
                          .Method<&PreUpdateBarrierSystem::SyncJob>();

const auto kBase = scenix::Register<LuaEntitySystemBase, scenix::EntitySystem>()
                       .Step<scenix::Overload<scenix::JobHandle(const scenix::JobHandle&)>(
                           &LuaEntitySystemBase::OnUpdate)>();

}  // namespace

}  // namespace Scenix::Entities
