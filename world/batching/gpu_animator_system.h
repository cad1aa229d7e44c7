#pragma once

#include "world/batching/system_base.h"

namespace Entities {

// Plays the baked animations of the store's animator entities, in a job beside those of the other
// systems. Scripts find it as `Instacne`.
class GpuAnimatorSystem : public KnownSystem<GpuAnimatorSystem> {
 public:
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
  void OnDestroy() override;
};

}  // namespace Entities
