#pragma once

#include <memory>
#include <string>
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

// A slot that a list and a map have in common.
template <class Slot>
using SharedSlots = std::vector<scenix::SharedRef<Slot>>;

template <class T>
void AddNamed(const ByName<T>& map, const std::string& name, const T& item) {
  if (map->Contains(name)) throw scenix::Error("two values are named " + name);
  map->Set(name, item);
}

// These throw Error at the first name that is there already.
template <class T, class Slot>
void AddByName(const ByName<T>& map, const std::vector<Slot>& slots) {
  for (const Slot& slot : slots) AddNamed(map, slot.name, slot.value);
}
template <class Slot>
void AddByName(const ByName<scenix::SharedRef<Slot>>& map, const SharedSlots<Slot>& slots) {
  for (const scenix::SharedRef<Slot>& slot : slots) AddNamed(map, slot->name, slot);
}

}  // namespace global
