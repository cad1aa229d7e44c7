/*
 * Registers Entity, with its fields and equality, and EntityArray, whose places are read through a
 * bounds check.
 */
#include "engine/entity/entity.h"

#include <algorithm>

#include "engine/base/format.h"
#include "engine/base/limits.h"
#include "engine/object/register.h"

namespace scenix {

// A negative length counts as 0, so -3 makes an empty array.
EntityArray::EntityArray(int length)
    : entities(CheckedCount(std::max(length, 0), "entities in an array")) {}

Entity EntityArray::Get(int index) const {
  // Tested before the cast: -1 as a size_t would be a huge index. In an empty array no index
  // passes.
  if (index < 0 || index >= GetLength()) {
    throw Error(Format("no place {0} in an array of {1} entities", index, GetLength()));
  }
  return entities[static_cast<size_t>(index)];
}

namespace {
const auto kEntity = Register<Entity>()
                         .Field<&Entity::index>()
                         .Field<&Entity::version>()
                         .Field<&Entity::Null>()
                         .Equality();
const auto kArray = Register<EntityArray>()
                        .Constructor<int>()
                        .Property<&EntityArray::GetLength>("length")
                        .Method<&EntityArray::Get>();
}  // namespace

}  // namespace scenix
