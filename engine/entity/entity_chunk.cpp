/*
 * Keeps the rows of a chunk in step: an entity and its values have the same row in entities_ and
 * in the columns, so Append and RemoveAtSwapBack change them all together.
 */
#include "engine/entity/entity_chunk.h"

#include <bit>

namespace scenix {

namespace {

template <class Visit>
void ForEachType(Archetype types, const Visit& visit) {
  // Clears the lowest set bit each time: 0b1010 gives type 1, then 3.
  for (; types != 0; types &= types - 1) visit(std::countr_zero(types));
}

}  // namespace

EntityChunk::EntityChunk(Archetype archetype, int section, const uint64_t& clock)
    : archetype_(archetype), section_(section), clock_(clock) {
  // Other places stay null, by which Append knows what a source lacks.
  ForEachType(archetype, [&](int type) { columns_[type] = ComponentTypes::MakeColumn(type); });
}

void EntityChunk::WriteShaderValues(PropertyBlock& block, size_t row) const {
  ForEachType(archetype_ & ComponentTypes::ForShaders(),
              [&](int type) { columns_[type]->WriteTo(block, row); });
}

void EntityChunk::Append(Entity entity, const EntityChunk* source, size_t row) {
  entities_.push_back(entity);
  ForEachType(archetype_, [&](int type) {
    if (source != nullptr && source->columns_[type])
      columns_[type]->AddCopy(*source->columns_[type], row);
    else
      columns_[type]->AddDefault();
    columns_[type]->changedAt = clock_;
  });
}

// The last row takes the place of the removed one; EntityStore::MoveTo corrects its recorded row.
void EntityChunk::RemoveAtSwapBack(size_t row) {
  entities_[row] = entities_.back();
  entities_.pop_back();
  ForEachType(archetype_, [&](int type) {
    columns_[type]->RemoveAtSwapBack(row);
    columns_[type]->changedAt = clock_;
  });
}

}  // namespace scenix
