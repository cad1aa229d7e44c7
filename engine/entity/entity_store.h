#pragma once

#include <map>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "engine/entity/entity_chunk.h"

namespace scenix {

// Things that are too many to be scene objects: plain values, kept so that systems walk dense
// memory. A change of an entity that is gone does nothing. Pointers to values are good until an
// entity is made, destroyed, or gains or loses a component. Main thread.
//
//   const Entity tree = store.Create(ArchetypeOf<LocalTransform, LocalToWorld>());
//   store.Set(tree, LocalTransform{.Position = {1, 0, 2}});
//   store.ForEachChunk<LocalTransform>([](EntityChunk& chunk) { ... chunk.Write<LocalTransform>()
//   });
class EntityStore {
 public:
  EntityStore() = default;
  EntityStore(const EntityStore&) = delete;

  Entity Create(Archetype archetype);
  // A copy, with copies of its linked entities. None for one that is gone.
  Entity Instantiate(Entity source);
  void Instantiate(Entity source, std::span<Entity> copies);
  void Destroy(Entity entity);  // with its linked entities
  void Destroy(std::span<const Entity> entities);

  bool Exists(Entity entity) const noexcept;
  size_t GetCount() const noexcept { return places_.size() - free_.size(); }

  // Null when it is gone or has none.
  template <class T>
  const T* Find(Entity entity) const {
    const Place* place = PlaceOf(entity);
    return place != nullptr && place->chunk->Has<T>() ? &place->chunk->Read<T>()[place->row]
                                                      : nullptr;
  }
  template <class T>
  T* FindToWrite(Entity entity) {
    const Place* place = PlaceOf(entity);
    return place != nullptr && place->chunk->Has<T>() ? &place->chunk->Write<T>()[place->row]
                                                      : nullptr;
  }
  template <class T>
  bool Has(Entity entity) const {
    return Find<T>(entity) != nullptr;
  }
  // Adds the component when the entity lacks it.
  template <class T>
  void Set(Entity entity, T value) {
    Reshape(entity, ArchetypeOf<T>(), 0);
    if (T* place = FindToWrite<T>(entity)) *place = std::move(value);
  }
  template <class T>
  void Remove(Entity entity) {
    Reshape(entity, 0, ArchetypeOf<T>());
  }

  // The linked entities but itself.
  std::span<const Entity> GetChildren(Entity entity) const;
  void SetEnabled(Entity entity, bool isEnabled);  // with its linked entities

  // Entities of different sections share no chunk. They begin in 0, copies in that of their source.
  void SetSection(Entity entity, int section);
  EntityChunk* FindChunk(Entity entity) const noexcept;

  // Calls `visit` with each chunk whose entities have all of T, unless it is empty or they have one
  // of `without`. No entity may come, go or change its types meanwhile.
  template <class... T, class Visit>
  void ForEachChunk(const Visit& visit, Archetype without = ArchetypeOf<Prefab, Disabled>()) const {
    const Archetype with = ArchetypeOf<T...>();
    for (const auto& chunk : chunks_) {
      if ((chunk->archetype_ & (with | without)) == with && chunk->Size() > 0) visit(*chunk);
    }
  }
  // Their entities, for work that changes them.
  template <class... T>
  std::vector<Entity> Collect(Archetype without = ArchetypeOf<Prefab, Disabled>()) const {
    std::vector<Entity> found;
    const auto add = [&](const EntityChunk& chunk) {
      found.insert(found.end(), chunk.entities_.begin(), chunk.entities_.end());
    };
    ForEachChunk<T...>(add, without);
    return found;
  }

  // A time before all changes that follow; see EntityChunk::HasChanged.
  uint64_t Tick() noexcept { return clock_++; }

 private:
  struct Place {
    EntityChunk* chunk = nullptr;  // null while the index is free
    size_t row = 0;
    int32_t version = 0;
  };

  const Place* PlaceOf(Entity entity) const noexcept {
    const auto index = static_cast<size_t>(entity.index);
    if (index >= places_.size()) return nullptr;
    const Place& place = places_[index];
    return place.version == entity.version && place.chunk != nullptr ? &place : nullptr;
  }
  EntityChunk& ChunkFor(Archetype archetype, int section);
  Entity Append(EntityChunk& chunk, const EntityChunk* source, size_t row);
  Entity CopyOne(Entity source);
  void DestroyOne(Entity entity);
  void Reshape(Entity entity, Archetype added, Archetype removed);
  void MoveTo(Entity entity, EntityChunk* chunk);

  std::vector<Place> places_;  // by index
  std::vector<int32_t> free_;
  std::vector<std::unique_ptr<EntityChunk>> chunks_;
  std::map<std::pair<Archetype, int>, EntityChunk*> chunkByKind_;
  uint64_t clock_ = 1;
};

}  // namespace scenix
