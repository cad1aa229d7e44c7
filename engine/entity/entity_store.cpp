/*
 * Finds an entity's chunk and row through places_, and moves it between chunks as its types or
 * section change. Creating and copying end in Append, which takes an index and a new version;
 * changes of types go through Reshape to MoveTo. A destroyed entity leaves at once, or stays as
 * Destroyed until its outliving components are removed. One whose version no longer matches its
 * place counts as gone.
 */
#include "engine/entity/entity_store.h"

#include <algorithm>

namespace scenix {

Entity EntityStore::Create(Archetype archetype) {
  return Append(ChunkFor(archetype, 0), nullptr, 0);
}

Entity EntityStore::Instantiate(Entity source) {
  const Entity copy = CopyOne(source);
  const LinkedEntities* linked = Find<LinkedEntities>(copy);
  if (linked == nullptr) return copy;

  // A copy, since CopyOne may append to the column that holds the list and move it.
  const std::vector<Entity> sources = linked->entities;
  std::vector<Entity> copies;
  copies.reserve(sources.size());
  for (const Entity member : sources) copies.push_back(member == source ? copy : CopyOne(member));
  for (const Entity member : copies) {
    Parent* parent = FindToWrite<Parent>(member);
    if (parent == nullptr) continue;
    // A place in sources is the same place in copies: with sources 5, 6, 7 and copies 20, 21, 22,
    // a parent 6 becomes 21. A parent outside the group stays.
    const auto found = std::ranges::find(sources, parent->Value);
    if (found != sources.end()) parent->Value = copies[found - sources.begin()];
  }
  FindToWrite<LinkedEntities>(copy)->entities = std::move(copies);
  return copy;
}

void EntityStore::Instantiate(Entity source, std::span<Entity> copies) {
  for (Entity& copy : copies) copy = Instantiate(source);
}

Entity EntityStore::CopyOne(Entity source) {
  if (!Exists(source)) return {};
  const Place from = *PlaceOf(source);
  // Disabled isn't among these, so a copy of a disabled entity is disabled too.
  const Archetype leftOff = ArchetypeOf<Prefab>() | ComponentTypes::OutlivingEntities();
  return Append(ChunkFor(from.chunk->archetype_ & ~leftOff, from.chunk->section_), from.chunk,
                from.row);
}

void EntityStore::Destroy(Entity entity) {
  if (LinkedEntities* linked = FindToWrite<LinkedEntities>(entity)) {
    // Emptied first, so that the loop owns the list while the members' rows move. If the entity
    // itself is in it, the second DestroyOne does nothing.
    for (const Entity member : std::exchange(linked->entities, {})) DestroyOne(member);
  }
  DestroyOne(entity);
}

void EntityStore::Destroy(std::span<const Entity> entities) {
  for (const Entity entity : entities) Destroy(entity);
}

void EntityStore::DestroyOne(Entity entity) {
  Reshape(entity, ArchetypeOf<Destroyed>(), ~ComponentTypes::OutlivingEntities());
}

bool EntityStore::Exists(Entity entity) const noexcept {
  const Place* place = PlaceOf(entity);
  return place != nullptr && !place->chunk->Has<Destroyed>();
}

std::span<const Entity> EntityStore::GetChildren(Entity entity) const {
  const LinkedEntities* linked = Find<LinkedEntities>(entity);
  if (linked == nullptr || linked->entities.empty()) return {};
  return std::span(linked->entities).subspan(1);
}

void EntityStore::SetEnabled(Entity entity, bool isEnabled) {
  const Archetype disabled = ArchetypeOf<Disabled>();
  const auto change = [&](Entity member) {
    Reshape(member, isEnabled ? 0 : disabled, isEnabled ? disabled : 0);
  };
  change(entity);
  // Fetched anew each time, as a change can move the list to another row.
  for (size_t i = 0; i < GetChildren(entity).size(); ++i) change(GetChildren(entity)[i]);
}

void EntityStore::SetSection(Entity entity, int section) {
  if (Exists(entity)) MoveTo(entity, &ChunkFor(FindChunk(entity)->archetype_, section));
}

EntityChunk* EntityStore::FindChunk(Entity entity) const noexcept {
  const Place* place = PlaceOf(entity);
  return place == nullptr ? nullptr : place->chunk;
}

EntityChunk& EntityStore::ChunkFor(Archetype archetype, int section) {
  EntityChunk*& chunk = chunkByKind_[{archetype, section}];
  if (chunk == nullptr) {
    chunk = chunks_.emplace_back(std::make_unique<EntityChunk>(archetype, section, clock_)).get();
  }
  return *chunk;
}

Entity EntityStore::Append(EntityChunk& chunk, const EntityChunk* source, size_t row) {
  if (free_.empty()) {
    free_.push_back(static_cast<int32_t>(places_.size()));
    places_.emplace_back();
  }
  Place& place = places_[free_.back()];
  // Scripts carry entities in the bits of a number, and the highest versions would make none.
  constexpr int32_t kHighestVersion = 1 << 30;
  // The version wraps from 2^30 to 1 and so is never 0, which means no entity. The row is the size
  // before the chunk grows.
  place = {&chunk, chunk.Size(), place.version % kHighestVersion + 1};
  const Entity entity{free_.back(), place.version};
  free_.pop_back();
  chunk.Append(entity, source, row);
  return entity;
}

void EntityStore::Reshape(Entity entity, Archetype added, Archetype removed) {
  const EntityChunk* chunk = FindChunk(entity);
  // A destroyed entity can lose components but gain none.
  if (chunk == nullptr || (chunk->Has<Destroyed>() && added != 0)) return;
  const Archetype archetype = (chunk->archetype_ & ~removed) | added;
  if (archetype == chunk->archetype_) return;
  // Only the mark is left: with nothing that outlives it, an entity goes straight out of the
  // store.
  const bool isGone = archetype == ArchetypeOf<Destroyed>();
  MoveTo(entity, isGone ? nullptr : &ChunkFor(archetype, chunk->section_));
}

// Without a chunk: out of the store.
void EntityStore::MoveTo(Entity entity, EntityChunk* chunk) {
  Place& place = places_[entity.index];
  const Place from = place;
  if (chunk == from.chunk) return;
  // The last entity of the old chunk is about to be swapped into this row. The values are copied
  // out before that swap, which comes last.
  places_[from.chunk->entities_.back().index].row = from.row;
  place.chunk = chunk;
  if (chunk != nullptr) {
    place.row = chunk->Size();
    chunk->Append(entity, from.chunk, from.row);
  } else {
    free_.push_back(entity.index);
  }
  from.chunk->RemoveAtSwapBack(from.row);
}

}  // namespace scenix
