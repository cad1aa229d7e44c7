#pragma once

#include <cstdint>
#include <vector>

namespace scenix {

// A thing of an EntityStore: no more than a name for its components. It tells when what it stood
// for is gone. The default one is none.
struct Entity {
  int32_t index = 0;
  int32_t version = 0;

  static const Entity Null;
  explicit operator bool() const noexcept { return version != 0; }
  friend bool operator==(const Entity&, const Entity&) = default;
};
inline constexpr Entity Entity::Null{};

// The components that the store itself gives a meaning.

// Marks what is only copied from. Copies lack it, and queries pass it over.
struct Prefab {};
// Queries pass it over.
struct Disabled {};
// What is left of a destroyed entity that has components with `kOutlivesEntity`. It is gone once
// those are removed; copies lack them.
struct Destroyed {};
// Entities that are copied, switched and destroyed together. The first is the one that has this.
struct LinkedEntities {
  std::vector<Entity> entities;
};
// In a copy of a group it names the copy of the parent.
struct Parent {
  Entity Value;
};

// Room for entities that scripts can hand over to be filled.
class EntityArray {
 public:
  explicit EntityArray(int length);

  int GetLength() const noexcept { return static_cast<int>(entities.size()); }
  Entity Get(int index) const;  // from 0; throws Error outside the array

  std::vector<Entity> entities;
};

}  // namespace scenix
