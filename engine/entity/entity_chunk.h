#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/entity/column.h"
#include "engine/entity/entity.h"
#include "engine/math/shapes.h"

namespace scenix {

// All entities of a store that have the same types of components and lie in the same section, with
// the values of each type side by side. It lives as long as its store.
class EntityChunk {
 public:
  EntityChunk(Archetype archetype, int section, const uint64_t& clock);

  Archetype GetArchetype() const noexcept { return archetype_; }
  int GetSection() const noexcept { return section_; }
  std::span<const Entity> GetEntities() const noexcept { return entities_; }
  size_t Size() const noexcept { return entities_.size(); }

  template <class... T>
  bool Has() const {
    return (archetype_ & ArchetypeOf<T...>()) == ArchetypeOf<T...>();
  }

  // These three are for types that it has. The values are good until an entity comes or goes.
  template <class T>
  std::span<const T> Read() const {
    return Find<T>().values;
  }
  template <class T>
  std::span<T> Write() {
    Find<T>().changedAt = clock_;
    return Find<T>().values;
  }
  // Whether one was written, or entities came or went, after that EntityStore::Tick.
  template <class... T>
  bool HasChanged(uint64_t since) const {
    return ((Find<T>().changedAt > since) || ...);
  }

  void WriteShaderValues(PropertyBlock& block, size_t row) const;

  // What EntityRenderer goes by.
  struct Drawing {
    bool isPrepared = false;  // until a system has said so, it isn't drawn
    bool isHidden = false;
    Bounds worldBounds;  // around all its entities
    // Drawn only while this is the renderer's level, and then without a test of each entity.
    std::optional<int> simpleLod;
  } drawing;

 private:
  friend class EntityStore;

  template <class T>
  ColumnOf<T>& Find() const {
    return static_cast<ColumnOf<T>&>(*columns_[static_cast<size_t>(ComponentTypes::IdOf<T>())]);
  }

  // With the values that `source` has in `row`, and the defaults of the others.
  void Append(Entity entity, const EntityChunk* source, size_t row);
  void RemoveAtSwapBack(size_t row);

  Archetype archetype_;
  int section_;
  const uint64_t& clock_;
  std::vector<Entity> entities_;
  std::array<std::unique_ptr<Column>, 64> columns_;  // by type
};

}  // namespace scenix
