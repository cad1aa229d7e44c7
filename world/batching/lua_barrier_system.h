#pragma once

#include "engine/scene/component.h"
#include "world/batching/sync_point.h"

namespace Entities {

// Completes the jobs of the last frame before any other Update. From then until the world schedules
// again, after LateUpdate, the pinned arrays are the scripts'.
class LuaBarrierSystem : public scenix::Component {
 public:
  static inline scenix::Ref<LuaBarrierSystem> Instance;  // while one is enabled

  // To the barrier. Without one nobody would wait for the job, so it is completed here.
  static void HandOver(const scenix::JobHandle& job);
  static void SyncNow();  // when there is a barrier

  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

  void AddJobHandle(const scenix::JobHandle& job);
  void AddFeedback(scenix::Delegate<void()> feedback);  // runs once, after the jobs
  void SyncPointCall();

 private:
  SyncPoint pending_;
};

}  // namespace Entities
