#pragma once

#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/register.h"

namespace global {

// A value that a scene or template gives a name for scripts.
template <class T>
struct InjectionSlot {
  std::string name;
  T value{};
};

template <class Slot>
bool RegisterSlot(std::string_view className) {
  scenix::Register<Slot>(className)
      .template Field<&Slot::name>("name")
      .template Field<&Slot::value>("value");
  return true;
}

template <class T>
using ByName = scenix::SharedRef<scenix::OrderedMap<std::string, T>>;

// Adds each slot, or its value where the map is one of values. Throws Error at the first name that
// is there already.
template <class T, class Slot>
void AddByName(const ByName<T>& map, const std::vector<Slot>& slots) {
  for (const Slot& slot : slots) {
    if (map->Contains(slot.name)) throw scenix::Error("two values are named " + slot.name);
    if constexpr (std::is_same_v<T, Slot>)
      map->Set(slot.name, slot);
    else
      map->Set(slot.name, slot.value);
  }
}

}  // namespace global
