#pragma once

#include <optional>
#include <vector>

#include "engine/scene/transform_list.h"
#include "world/batching/store/chunk.h"
#include "world/ecs/components.h"
#include "world/ecs/systems/barrier_system.h"

namespace Scenix::Entities {

// Transforms with the entities that follow them. A handle that is none, or stale, changes nothing.
class TransformAccessChunk final : public ::Entities::Chunk {
 public:
  struct Follower {
    scenix::Entity entity;
    std::optional<scenix::LocalTransform> written;  // last
    bool hasChanged = false;                        // in this frame
  };

  TransformAccessChunk() noexcept : Chunk(128) {}

  TransformAccessEntity AddTransformEntity(scenix::Ref<scenix::Transform> transform,
                                           scenix::Entity entity);
  void SetDirty(TransformAccessEntity handle);
  void RemoveTransformEntity(TransformAccessEntity handle);

  scenix::TransformList transforms;
  std::vector<Follower> followers;

 private:
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;

  ::Entities::EntityIndexer indexer_;
};

// Gives entities the places of the transforms that they follow, when those have changed: it looks
// after the late updates, and the barrier writes at the beginning of the next frame.
class SyncTransformSystem : public LuaEntitySystemBase {
 public:
  TransformAccessEntity AddSyncTransform(Entity entity, scenix::Ref<scenix::Transform> transform);
  void SetSyncTransformDirty(TransformAccessEntity handle);  // writes it again, changed or not
  void RemoveSyncTransform(TransformAccessEntity handle);

  Place GetPlace() const override;
  scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) override;

 private:
  TransformAccessChunk chunk_;
};

}  // namespace Scenix::Entities
