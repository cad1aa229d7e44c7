#pragma once

#include <cstdint>
#include <vector>

namespace Entities {

// A handle that tells when what it stood for is gone. Live versions are odd, so the default one,
// Null, is never valid.
struct Entity {
  int32_t index = 0;
  int32_t version = 0;

  static const Entity Null;
  friend bool operator==(const Entity&, const Entity&) = default;
};
inline constexpr Entity Entity::Null{};

// Hands out entities and knows where the data of each lies. All in constant time; an index that
// was given back is the next to be used.
class EntityIndexer {
 public:
  struct EntityItem {
    int32_t arrayIndex;  // the slot in its chunk; of a free item, the next free one or -1
    int32_t version;
    int32_t chunkIndex;
    int16_t archetype;
  };

  // After `versionLimit`, an even number, the versions of an index begin again.
  explicit EntityIndexer(int32_t versionLimit = 1 << 30) noexcept : versionLimit_(versionLimit) {}

  Entity CreateEntity(int arrayIndex, int chunkIndex, int archetype);
  bool IsValid(Entity entity) const noexcept;

  // These take valid entities only.
  void DestroyEntity(Entity entity) noexcept;
  const EntityItem& GetItem(Entity entity) const noexcept { return items_[entity.index]; }
  void UpdateIndex(Entity entity, int newArrayIndex) noexcept {
    items_[entity.index].arrayIndex = newArrayIndex;
  }

  void Clear() noexcept;

 private:
  std::vector<EntityItem> items_;
  int32_t nextFree_ = -1;
  int32_t versionLimit_;
};

}  // namespace Entities
