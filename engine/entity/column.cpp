/*
 * Gives each type of entity component an id, which is both its index in `makers` and its bit in
 * the two Archetype masks. Types must be added before MakeColumn is called with their ids, as it
 * checks nothing.
 */
#include "engine/entity/column.h"

#include <array>

#include "engine/base/error.h"

namespace scenix {

namespace {

std::array<std::unique_ptr<Column> (*)(), 64> makers;
size_t count = 0;
Archetype forShaders = 0;
Archetype outliving = 0;

}  // namespace

int ComponentTypes::Add(std::unique_ptr<Column> (*make)(), bool isForShaders, bool outlivesEntity) {
  if (count == makers.size()) throw Error("there is no room for another type of entity component");
  makers[count] = make;
  // Converted before the shift, since a bool would be shifted as an int, too narrow for high ids.
  // Id 2 sets the bit of value 4.
  forShaders |= Archetype{isForShaders} << count;
  outliving |= Archetype{outlivesEntity} << count;
  return static_cast<int>(count++);
}

std::unique_ptr<Column> ComponentTypes::MakeColumn(int id) {
  return makers[static_cast<size_t>(id)]();
}

Archetype ComponentTypes::ForShaders() noexcept {
  return forShaders;
}

Archetype ComponentTypes::OutlivingEntities() noexcept {
  return outliving;
}

}  // namespace scenix
