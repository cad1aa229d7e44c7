/*
 * Gives out handles from a table whose free items form a linked list through `arrayIndex`, headed
 * by `nextFree_`. Creating and destroying each add one to an item's version, which makes older
 * handles to it invalid.
 */
#include "world/batching/store/entity_indexer.h"

#include <utility>

#include "engine/object/register.h"

namespace Entities {

Entity EntityIndexer::CreateEntity(int arrayIndex, int chunkIndex, int archetype) {
  if (nextFree_ < 0) {
    nextFree_ = static_cast<int32_t>(items_.size());
    items_.push_back({.arrayIndex = -1, .version = 0, .chunkIndex = 0, .archetype = 0});
  }
  EntityItem& item = items_[nextFree_];
  // Takes the head off the free list; the item's link becomes the new head.
  const int32_t index = std::exchange(nextFree_, item.arrayIndex);
  // Makes the even version odd: 0 becomes 1, and after a destroy 2 becomes 3. With a limit of 4,
  // version 4 wraps to 1.
  item = {arrayIndex, item.version % versionLimit_ + 1, chunkIndex,
          static_cast<int16_t>(archetype)};
  return {index, item.version};
}

// A negative index turns into a huge size_t and fails the bounds check.
bool EntityIndexer::IsValid(Entity entity) const noexcept {
  // Handles that scripts make up may carry the even version of a free item.
  return static_cast<size_t>(entity.index) < items_.size() && entity.version % 2 == 1 &&
         items_[entity.index].version == entity.version;
}

void EntityIndexer::DestroyEntity(Entity entity) noexcept {
  EntityItem& item = items_[entity.index];
  item.arrayIndex = std::exchange(nextFree_, entity.index);
  ++item.version;
}

// Versions start from 1 again, so handles from before must not be used afterwards.
void EntityIndexer::Clear() noexcept {
  items_.clear();
  nextFree_ = -1;
}

namespace {
const auto kEntity = scenix::Register<Entity>()
                         .Field<&Entity::index>()
                         .Field<&Entity::version>()
                         .Field<&Entity::Null>()
                         .Equality();
}

}  // namespace Entities
