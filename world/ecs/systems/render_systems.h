#pragma once

#include <cstdint>
#include <memory>

#include "engine/entity/entity_system.h"
#include "world/animation/gpu_animation_data_array.h"

// What keeps entities ready to be drawn. Chunks in which nothing has changed cost nothing.
namespace Scenix::Entities {

// Makes the matrices of local transforms. Linked entities stand relative to the first of them,
// whatever their parent is.
class LocalToWorldSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;

 private:
  void PlaceChildren();

  uint64_t lastRun_ = 0;
};

// Makes the bounds in the world, of each entity and of its chunk.
class RenderBoundsUpdateSystem : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;

 private:
  uint64_t lastRun_ = 0;
};

// Makes new chunks known to the renderer.
class UpdateHybridChunksStructure : public scenix::EntitySystem {
 public:
  Place GetPlace() const override;
  void OnUpdate() override;
};

// Owns the tables of the baked animations that entities play. While it is enabled, animated objects
// hand themselves over to entities.
class SkinMeshSystem : public scenix::EntitySystem {
 public:
  using Tables = GPUAnimationBaker::Engine::GpuAnimationDataArray;

  Place GetPlace() const override;
  void OnDestroy() override;

  const scenix::SharedRef<Tables> gpuAnimationDataArray = std::make_shared<Tables>();
};

}  // namespace Scenix::Entities
