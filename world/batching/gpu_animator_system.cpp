/*
 * Advances the animation in each used slot of the store's animation chunk and writes the shader
 * parameters that result. ScheduleUpdate starts a parallel job behind the chunk's former one and
 * hands it to LuaBarrierSystem, which sees to its completion. The dependency passed in goes back
 * unchanged, so systems that run later don't wait for this work.
 */
#include "world/batching/gpu_animator_system.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "world/animation/playback.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/store/entity_manager.h"

namespace Entities {

namespace {

constexpr int kBatchSize = 128;

struct GpuAnimatorSystemJob {
  GpuAnimatorChunk* chunk;
  float deltaTime;

  // Reads and writes only the slots from `begin` up to but without `end`, so batches can run side
  // by side.
  void operator()(int begin, int end) const noexcept {
    for (int slot = begin; slot < end; ++slot) {
      const auto table = chunk->gpuAnimationDataArray.StatesOf(chunk->animationDataIndexArr[slot]);
      const auto parameter = PlayFrame(table, chunk->animatorControlArr[slot],
                                       chunk->animationStateArr[slot], deltaTime);
      // Without a value from PlayFrame the slot keeps its last shader parameter.
      if (parameter) chunk->shaderParamArr[slot] = *parameter;
    }
  }
};

}  // namespace

scenix::JobHandle GpuAnimatorSystem::ScheduleUpdate(const scenix::JobHandle& dependon) {
  GpuAnimatorChunk& chunk = GetEntityManager()->animationChunk;
  if (chunk.count == 0) return dependon;
  // chunk.job is both what the new job waits for and where its handle is kept, so this update
  // can't overlap with the one before.
  chunk.job = scenix::Jobs::ScheduleParallel(
      chunk.count, kBatchSize, GpuAnimatorSystemJob{&chunk, scenix::Time::Delta()}, chunk.job);
  LuaBarrierSystem::HandOver(chunk.job);
  return dependon;
}

void GpuAnimatorSystem::OnDestroy() {
  ForgetInstance();
}

namespace {
using System = GpuAnimatorSystem;
const auto kGpuAnimatorSystem =
    scenix::Register<System, SystemBase>()
        .Constructor<>()
        .Property<&System::GetInstance, &System::SetInstance>("Instacne")
        .Method<&System::ScheduleUpdate>()
        .Method<&System::OnDestroy>();
}  // namespace

}  // namespace Entities
