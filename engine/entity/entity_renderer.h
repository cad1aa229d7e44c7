#pragma once

#include <limits>
#include <memory>
#include <vector>

#include "engine/draw/drawing.h"
#include "engine/entity/entity_store.h"

namespace scenix {

// Gives a camera the draws of the entities that it sees. It goes by their matrices and world
// bounds, and by the `drawing` of their chunks; keeping those current is for systems.
class EntityRenderer {
 public:
  void Collect(const EntityStore& store, const Camera& camera, std::vector<Draw>& draws);

  int simpleLod = -1;  // the level of the chunks that are drawn, of those that have one
  float planarShadowDistance = std::numeric_limits<float>::infinity();

 private:
  struct View;

  void CollectChunk(const EntityChunk& chunk, const View& view, std::vector<Draw>& draws);
  SharedRef<PropertyBlock> TakeBlock();

  // For shader values. A block serves again once no draw holds it, oldest first.
  std::vector<SharedRef<PropertyBlock>> blocks_;
  size_t nextBlock_ = 0;
};

}  // namespace scenix
