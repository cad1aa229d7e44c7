#pragma once

#include <algorithm>
#include <vector>

#include "world/batching/store/entity_indexer.h"

namespace Entities {

// The data of entities of one kind in parallel arrays, so that jobs walk dense memory. The first
// `count` slots are in use. A derived class has its own arrays follow in SetCapacity and
// RemoveAtSwapBack.
class Chunk {
 public:
  virtual ~Chunk() = default;

  // A new entity in the slot behind the last, which is `count - 1` then. A full chunk doubles.
  Entity Add(EntityIndexer& indexer, int chunkIndex, int archetype);
  // Of a valid entity of this chunk. The entity of the last slot moves into its place.
  void Remove(EntityIndexer& indexer, Entity entity);

  std::vector<Entity> entities;
  int count = 0;
  int capacity = 0;

 protected:
  explicit Chunk(int firstCapacity = 8) noexcept : firstCapacity_(firstCapacity) {}

  virtual void Push();
  virtual void RemoveAtSwapBack(int index);
  virtual void SetCapacity(int newCapacity);

  template <class... Array>
  static void ResizeArrays(int newCapacity, Array&... arrays) {
    (arrays.resize(static_cast<size_t>(newCapacity)), ...);
  }
  template <class... Array>
  void MoveLastTo(int index, Array&... arrays) const {
    ((arrays[index] = arrays[count - 1]), ...);
  }

 private:
  int firstCapacity_;
};

}  // namespace Entities
