#pragma once

#include <optional>
#include <vector>

#include "engine/entity/entity_store.h"
#include "world/batching/arrays/side_planes.h"
#include "world/vegetation/vegetation_data.h"

namespace Scenix::Entities {

// A square of the map at one level of the plants.
struct QuadNode {
  int FirstChild = -1;  // of four
  int LodIndex = 0;
  scenix::Bounds box{scenix::Vector3(0), {0, 0.01f, 0}};  // of its own plants' places
  std::optional<scenix::Bounds> reach;                    // of those below it too; none: no plants
  scenix::EntityChunk* chunk = nullptr;                   // that holds its plants, if it has any
  bool isShown = false;
};

// Plants as entities, in a section of the store for each node. The last level's nodes are the
// roots; each level before it has squares of half the side.
class QuadTree {
 public:
  // All sections begin hidden.
  QuadTree(scenix::EntityStore& store, const Vegetation::InstanceData& data,
           const scenix::Quaternion& rotation);

  // Decides which nodes to show at a level, and adds those that change to `changed`. Touches
  // nothing but the nodes, so any one thread may.
  void Cull(const ::Entities::SidePlanes& view, int level, std::vector<int>& changed) noexcept;

  std::vector<QuadNode> Nodes;
  int RootCount = 0;
  std::vector<scenix::Entity> entities;

 private:
  struct Builder;
  struct Culling;
};

}  // namespace Scenix::Entities
