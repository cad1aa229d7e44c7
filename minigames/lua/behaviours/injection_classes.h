#pragma once

#include <string_view>

#include "engine/object/register.h"
#include "minigames/lua/behaviours/game_lua_behaviour.h"

// Registers the names under which scenes and scripts know the injected values of GameLuaBehaviour.
namespace global::injection {

// The other names are made from the first two, where none is given.
struct Names {
  std::string_view slot;
  std::string_view list;
  std::string_view arraySlot = {};
  std::string_view arraysByName = {};
};

Names Completed(Names names);

// Lasts for ever, as classes keep their names as views.
std::string_view Joined(std::string_view stem, std::string_view end);

template <class Kind>
bool RegisterMaps(const Names& names) {
  scenix::Extend<GameLuaBehaviour>()
      .Field<&Kind::byName>(Joined(names.list, "Dic"))
      .template Field<&Kind::arraysByName>(names.arraysByName);
  return true;
}

// A kind that has its C++ types to itself.
template <class Kind>
bool RegisterKind(const Names& given) {
  const Names names = Completed(given);
  RegisterSlot<typename Kind::Slot>(names.slot);
  RegisterSlot<typename Kind::ArraySlot>(names.arraySlot);
  scenix::Extend<GameLuaBehaviour>()
      .Field<&Kind::slots>(names.list)
      .Stored()
      .template Field<&Kind::arraySlots>(Joined(names.list, "Ary"))
      .Stored();
  return RegisterMaps<Kind>(names);
}

}  // namespace global::injection
