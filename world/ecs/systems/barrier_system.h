#pragma once

#include "engine/entity/entity_commands.h"
#include "engine/entity/entity_system.h"
#include "world/batching/sync_point.h"

namespace Scenix::Entities {

// At the beginning of a frame, before scripts run: completes the jobs of the last frame, makes the
// changes that were left with it, and then runs its callbacks, each once.
class PreUpdateBarrierSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnDestroy() override;

  void AddBarrierJob(const scenix::JobHandle& job);
  void AddSyncCallback(scenix::Delegate<void()> action);
  void SyncJob();  // completes the jobs now
  scenix::EntityCommands& GetCommands() noexcept { return commands_; }

 private:
  ::Entities::SyncPoint pending_;
  scenix::EntityCommands commands_;
};

// A system whose jobs come after those of the last such system that ran.
class LuaEntitySystemBase : public scenix::EntitySystem {
 public:
  void OnCreate() override;
  void TakeTurn() final;
  using EntitySystem::OnUpdate;
  // Gives what the next one is to wait for.
  virtual scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) = 0;

 protected:
  scenix::SharedRef<PreUpdateBarrierSystem> FindBarrier() const;  // null when the world has none
  // To the barrier. Without one nobody would wait for the job, so it is completed here.
  void HandOver(const scenix::JobHandle& job) const;

 private:
  static inline scenix::JobHandle s_LastDependency;
};

}  // namespace Scenix::Entities
