/*
 * Adds and removes entities in a chunk's parallel arrays and keeps the indexer's slots in step, so
 * that the used slots stay dense.
 */
#include "world/batching/store/chunk.h"

namespace Entities {

Entity Chunk::Add(EntityIndexer& indexer, int chunkIndex, int archetype) {
  const int slot = count;
  if (slot == capacity) SetCapacity(std::max(firstCapacity_, 2 * capacity));
  Push();
  return entities[slot] = indexer.CreateEntity(slot, chunkIndex, archetype);
}

void Chunk::Remove(EntityIndexer& indexer, Entity entity) {
  // Read first, because DestroyEntity reuses `arrayIndex` as a link of the free list.
  const int slot = indexer.GetItem(entity).arrayIndex;
  indexer.DestroyEntity(entity);
  // Must come before the swap, while `count - 1` still names the last entity.
  if (slot + 1 != count) indexer.UpdateIndex(entities[count - 1], slot);
  RemoveAtSwapBack(slot);
}

void Chunk::Push() {
  ++count;
}

void Chunk::RemoveAtSwapBack(int index) {
  MoveLastTo(index, entities);
  --count;
}

void Chunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, entities);
  capacity = newCapacity;
}

}  // namespace Entities
