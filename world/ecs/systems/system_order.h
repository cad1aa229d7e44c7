#pragma once

#include "engine/entity/entity_system.h"

namespace Scenix::Entities {

// The game's systems of entities in the order in which a frame runs them. A default world makes
// them in this order too, and ends them from the last to the first.
enum class Turn {
  // Before the scripts' updates.
  Barrier = 1,
  OpenCommands,
  // After them.
  PlayUpdateCommands,
  CollectMaterials,
  ReleaseLabels,
  RemoveVegetation,
  CullVegetation,
  LocalToWorld,
  // After the late updates. Each pass over the scripts' arrays works on what the one before wrote.
  PlayLateCommands,
  PointCloud,
  Movement,
  Culling,
  Placement,
  StructuralChanges,
  PrepareChunks,
  // After the placement: it has moved transforms that entities follow, and of two writes to one
  // entity the later holds.
  SyncTransforms,
  Presentation,
  RenderBounds,
  Skins,
};

template <class Group>
scenix::EntitySystem::Place PlaceIn(Turn turn) noexcept {
  return {&scenix::ClassOf<Group>(), static_cast<int>(turn)};
}

}  // namespace Scenix::Entities
