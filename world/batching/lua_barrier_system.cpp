/*
 * Gathers job handles and callbacks, and at the sync point completes the jobs before it runs the
 * callbacks. Systems reach it through the static HandOver and SyncNow, which also work while no
 * barrier is enabled.
 */
#include "world/batching/lua_barrier_system.h"

#include <utility>

#include "engine/object/register.h"

namespace Entities {

void LuaBarrierSystem::HandOver(const scenix::JobHandle& job) {
  if (Instance)
    Instance->AddJobHandle(job);
  else
    job.Complete();
}

void LuaBarrierSystem::SyncNow() {
  if (Instance) Instance->SyncPointCall();
}

void LuaBarrierSystem::OnEnable() {
  Instance = this;
}

void LuaBarrierSystem::OnDisable() {
  // Jobs that were handed over before are still waited for, though no further Update of this
  // barrier may come.
  SyncPointCall();
  // Another barrier may have been enabled since, and then Instance isn't this one's to clear.
  if (Instance.Get() == this) Instance = nullptr;
}

void LuaBarrierSystem::Update() {
  SyncPointCall();
}

void LuaBarrierSystem::AddJobHandle(const scenix::JobHandle& job) {
  pending_.AddJob(job);
}

void LuaBarrierSystem::AddFeedback(scenix::Delegate<void()> feedback) {
  pending_.AddCallback(std::move(feedback));
}

void LuaBarrierSystem::SyncPointCall() {
  // Callbacks may read what the jobs have written, as luaSyncPoint does, so the jobs come first.
  pending_.CompleteJobs();
  pending_.RunCallbacks();
}

namespace {
const auto kBarrier = scenix::Register<LuaBarrierSystem, scenix::Component>()
                          .Rank(-1000)
                          .Field<&LuaBarrierSystem::Instance>()
                          .Method<&LuaBarrierSystem::AddJobHandle>()
                          .Method<&LuaBarrierSystem::AddFeedback>()
                          .Method<&LuaBarrierSystem::SyncPointCall>();
}

}  // namespace Entities
