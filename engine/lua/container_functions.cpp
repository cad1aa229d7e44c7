// Each function reads its arguments before it looks for its container: reading may run a script.
#include "engine/lua/container_functions.h"

#include <cmath>
#include <lua.hpp>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/field_lock.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/lua_value_compound.h"
#include "engine/lua/view.h"
#include "engine/object/call_frame.h"
#include "engine/object/type_of.h"
#include "engine/object/typed_value.h"

namespace scenix {

namespace {

constexpr int kContainer = 1;  // the first argument of all

// For functions that take either form. The type that comes back tells them whether to go through
// type.list or type.map.
const TypeInfo& ContainerArgument(lua_State* state) {
  if (const TypeInfo* type = ContainerTypeAt(state, kContainer)) return *type;
  ThrowMisfit(state, kContainer, "list or map");
}

// For functions that know one form only. After it they may use type.list or type.map without
// asking again.
const TypeInfo& ContainerArgument(lua_State* state, TypeInfo::Form form) {
  const TypeInfo* type = ContainerTypeAt(state, kContainer);
  if (type != nullptr && type->form == form) return *type;
  ThrowMisfit(state, kContainer, form == TypeInfo::Form::List ? "list" : "map");
}

// Keep comes after ReadValue, so a read that throws leaves nothing marked as kept. The value lies
// in the frame, so the pointer is good only as long as the frame is.
void* KeepArgument(CallFrame& frame, lua_State* state, int index, const TypeInfo& type) {
  void* value = frame.Place(type);
  ReadValue(state, index, type, value);
  frame.Keep();
  return value;
}

// Null for a value that can't be a key of the map.
void* KeepKey(CallFrame& frame, lua_State* state, const TypeInfo& map) {
  // A key that doesn't fit can't be in the map, so a lookup finds nothing instead of raising. The
  // chunk's __index needs this: in a map with number keys, "Count" has to come back as nil before
  // it is tried as a member.
  if (lua_isnoneornil(state, 2) || Fit(state, 2, *map.key) == 0) return nullptr;
  return KeepArgument(frame, state, 2, *map.key);
}

// For writing, where a wrong key is an error. Nil is refused here, and a key of another type goes
// to ReadValue without the Fit test of KeepKey.
void* KeepNewKey(CallFrame& frame, lua_State* state, const TypeInfo& map) {
  if (lua_isnoneornil(state, 2)) throw Error("nil is no key of a map");
  return KeepArgument(frame, state, 2, *map.key);
}

// The second argument as one of the places from 1 to `last`; 0 when it is none.
int PlaceArgument(lua_State* state, size_t last) noexcept {
  // The type is asked first because lua_tonumber would also turn the string "2" into a place.
  const double place = lua_type(state, 2) == LUA_TNUMBER ? lua_tonumber(state, 2) : 0;
  // The range is checked before the cast, which keeps infinities and huge numbers out of it, and
  // NaN fails each comparison. With a last place of 3, the number 3 gives 3, while 0, 4 and 2.5
  // give 0.
  const bool isOne = place >= 1 && place <= static_cast<double>(last) && place == std::trunc(place);
  return isOne ? static_cast<int>(place) : 0;
}

[[noreturn]] void ThrowNoSuchItem(lua_State* state, size_t size) {
  // What failed as a place may be of any type, so it is read as a general value and shown as text.
  throw Error(fmt::format("no item {} in a list of {}", ToText(ReadValue(state, 2)), size));
}

int PushCopy(lua_State* state, const TypeInfo& type, const void* value) {
  // The direct way comes first, and only what it declines goes through Protect. The comma in the
  // lambda makes 1, the number of results, its return value.
  if (PushAtOnce(state, type, value)) return 1;
  return Protect(state, 0, [&](lua_State* inner) { return PushValue(inner, type, value), 1; });
}

int PushItem(lua_State* state, const TypeInfo& container, const void* key, const void* item) {
  const TypeInfo& type = *container.item;
  // An optional is read as a list of no or one item. An empty one has nothing to show a view of,
  // so it is pushed as a copy.
  const bool isNone = type.form == TypeInfo::Form::Optional && type.list->size(item) == 0;
  if (isNone || View::Shows(type) == nullptr) return PushCopy(state, type, item);
  // The view is made from the container and the key, not from the item's address.
  PushItemView(state, kContainer, key);
  return 1;
}

// (container, key): nothing when there is no such item.
int GetItem(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state);
  if (type.form == TypeInfo::Form::List) {
    const void* list = LocateContainer(state, kContainer, Access::Read);
    // A name such as "Add" is no place either, so it gives nothing, and __index goes on to the
    // methods. Places count from 1 and at() from 0, so place 3 is at index 2.
    const int place = PlaceArgument(state, type.list->size(list));
    if (place == 0) return 0;
    return PushItem(state, type, &place, type.list->at(list, static_cast<size_t>(place) - 1));
  }
  CallFrame frame;
  const void* key = KeepKey(frame, state, type);
  const void* map = LocateContainer(state, kContainer, Access::Read);
  const void* item = key == nullptr ? nullptr : type.map->find(map, key);
  return item == nullptr ? 0 : PushItem(state, type, key, item);
}

// (map, key, item): nil takes the entry out.
int SetEntry(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::Map);
  CallFrame frame;
  void* key = KeepNewKey(frame, state, type);
  void* item = lua_isnoneornil(state, 3) ? nullptr : KeepArgument(frame, state, 3, *type.item);
  // Assigning the view of an entry to that same entry, as in map.k = map.k, changes nothing and
  // returns early. Otherwise the view would be ended by its own assignment.
  if (const void* before = type.map->find(LocateContainer(state, kContainer, Access::Write), key)) {
    if (IsViewOf(state, 3, *type.item, before)) return 0;
    EndItemView(state, kContainer, key);
  }
  // Located again, because the map may have changed while the old entry's view was ended.
  void* map = LocateContainer(state, kContainer, Access::Write);
  if (item == nullptr)
    type.map->erase(map, key);
  else
    type.map->set(map, key, item);
  return 0;
}

// (list, place, item)
int InsertAt(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::List);
  RequireListItem(state, 3, type);
  CallFrame frame;
  void* item = KeepArgument(frame, state, 3, *type.item);
  void* list = LocateContainer(state, kContainer, Access::Write);
  const size_t size = type.list->size(list);
  // One more place than there are items is allowed, which adds at the end.
  const auto place = static_cast<size_t>(PlaceArgument(state, size + 1));
  if (place == 0) ThrowNoSuchItem(state, size);
  InsertItem(type, list, place - 1, item);
  // Views behind the new item follow their items. An insertion at place 2 of three items leaves
  // index 0 and turns 1 and 2 into 2 and 3. Adding at the end moves none.
  if (place <= size) {
    MoveItemViews(state, kContainer, [=](size_t index) { return index + (index + 1 >= place); });
  }
  return 0;
}

// (list, place): gives a copy of the item.
int RemoveAt(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::List);
  const size_t size = type.list->size(LocateContainer(state, kContainer, Access::Write));
  const int place = PlaceArgument(state, size);
  if (place == 0) ThrowNoSuchItem(state, size);
  EndItemView(state, kContainer, &place);
  void* list = LocateContainer(state, kContainer, Access::Write);
  // Ending the view may have changed the list. With another size, `place` might mean another item,
  // so nothing is taken out.
  if (type.list->size(list) != size) throw Error("a list has changed while an item was taken out");
  const auto gap = static_cast<size_t>(place) - 1;
  CallFrame frame;
  // The item is saved in the frame before it is erased, since the result is pushed from there once
  // the list and its views are in order.
  type.item->Assign(frame.Create(*type.item), const_cast<void*>(type.list->at(list, gap)));
  EraseItem(type, list, gap);
  // With place 2 of four, gap is 1, and the views at 2 and 3 go to 1 and 2. Behind the last item
  // there are none to move.
  if (gap + 1 < size) {
    MoveItemViews(state, kContainer, [=](size_t index) { return index - (index > gap); });
  }
  return PushCopy(state, *type.item, frame[0]);
}

// (list, place, item): the place after the last adds one, and nil takes the last one out.
int SetItem(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::List);
  const void* before = LocateContainer(state, kContainer, Access::Write);
  const size_t size = type.list->size(before);
  const int place = PlaceArgument(state, size);
  // InsertAt checks the place again with one more allowed, so the place after the last adds an
  // item and any other is refused there.
  if (place == 0) return InsertAt(state);
  const auto index = static_cast<size_t>(place) - 1;
  if (index + 1 == size && lua_isnil(state, 3)) return RemoveAt(state);
  if (IsViewOf(state, 3, *type.item, type.list->at(before, index))) return 0;
  RequireListItem(state, 3, type);
  CallFrame frame;
  void* item = KeepArgument(frame, state, 3, *type.item);
  EndItemView(state, kContainer, &place);
  void* list = LocateContainer(state, kContainer, Access::Write);
  // `before` and the size may be out of date by now, as reading the item can run a script. So the
  // list is located and the index checked once more.
  if (index >= type.list->size(list)) ThrowNoSuchItem(state, type.list->size(list));
  type.list->set(list, index, item);
  return 0;
}

// (list, item): its first place, or -1.
int IndexOf(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::List);
  CallFrame frame;
  // A value that can't be an item isn't in the list, so the answer is -1 and not an error.
  const void* item =
      Fit(state, 2, *type.item) == 0 ? nullptr : KeepArgument(frame, state, 2, *type.item);
  const void* list = LocateContainer(state, kContainer, Access::Read);
  lua_Integer place = -1;
  for (size_t i = 0; item != nullptr && place < 0 && i < type.list->size(list); ++i) {
    if (AreEqual(*type.item, type.list->at(list, i), item)) place = static_cast<lua_Integer>(i + 1);
  }
  lua_pushinteger(state, place);
  return 1;
}

// (list, places): the table holds each place of the list once, in the order that is wanted.
int Reorder(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::List);
  CallFrame frame;
  const auto& places =
      *static_cast<std::vector<int>*>(KeepArgument(frame, state, 2, TypeOf<std::vector<int>>()));
  void* list = LocateContainer(state, kContainer, Access::Write);
  const size_t size = type.list->size(list);
  // Maps each old index to its new one. The size, which is no valid index, stands for one not
  // given yet.
  std::vector<size_t> newIndices(size, size);
  bool isOrder = places.size() == size;
  for (size_t i = 0; isOrder && i < size; ++i) {
    const auto index = static_cast<size_t>(places[i]) - 1;
    // A place of 0 wraps round to a huge index and fails the range test, and a place that comes
    // twice finds its slot filled. With the sizes equal, what passes names each place once: {2, 3,
    // 1} gives {2, 0, 1}, so a view of the first item moves to index 2.
    isOrder = index < size && std::exchange(newIndices[index], i) == size;
  }
  if (!isOrder) throw Error("a list has changed while it was sorted");
  // The new order is built apart in the frame, and the list is replaced only when it is complete.
  void* sorted = frame.Create(type);
  for (const int place : places) {
    type.list->add(sorted, const_cast<void*>(type.list->at(list, static_cast<size_t>(place) - 1)));
  }
  type.Assign(list, sorted);
  MoveItemViews(state, kContainer,
                [&](size_t index) { return index < size ? newIndices[index] : index; });
  return 0;
}

int ClearAll(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state);
  // The result isn't used. Asking for write access first means that a refusal comes before any
  // view has ended.
  LocateContainer(state, kContainer, Access::Write);
  EndItemViews(state, kContainer);
  CallFrame frame;
  // Assigning a new, empty container works for lists and maps alike. It is located again since
  // views were ended in between.
  type.Assign(LocateContainer(state, kContainer, Access::Write), frame.Create(type));
  return 0;
}

int CountAll(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state);
  const void* container = LocateContainer(state, kContainer, Access::Read);
  const size_t size =
      type.form == TypeInfo::Form::List ? type.list->size(container) : type.map->size(container);
  lua_pushinteger(state, static_cast<lua_Integer>(size));
  return 1;
}

// (map, key)
int ContainsKey(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::Map);
  CallFrame frame;
  const void* key = KeepKey(frame, state, type);
  const void* map = LocateContainer(state, kContainer, Access::Read);
  lua_pushboolean(state, key != nullptr && type.map->find(map, key) != nullptr);
  return 1;
}

// (map, key, item): whether it is new. Only a set is given a key twice.
int AddEntry(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::Map);
  CallFrame frame;
  void* key = KeepNewKey(frame, state, type);
  bool isIn = true;
  // A set takes `true` as the item of each key, so a third argument is ignored there.
  void* item = type.map->isSet ? &isIn : KeepArgument(frame, state, 3, *type.item);
  void* map = LocateContainer(state, kContainer, Access::Write);
  const bool isNew = type.map->find(map, key) == nullptr;
  // Add never overwrites an entry of a map. In a set, a key that is there already just gives
  // false.
  if (!isNew && !type.map->isSet) {
    throw Error(fmt::format("the key {} is there already", ToText(type.key->toValue(key))));
  }
  type.map->set(map, key, item);
  lua_pushboolean(state, isNew);
  return 1;
}

// Spares the first step of `next` a table of all keys. An empty map gives nothing.
int GetFirstKey(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::Map);
  const void* map = LocateContainer(state, kContainer, Access::Read);
  return type.map->size(map) == 0 ? 0 : PushCopy(state, *type.key, type.map->firstKey(map));
}

// As a table, so that a walk stands what it changes on its way. An object that has ended and that
// scripts don't know is nil, and left out.
int GetKeys(lua_State* state) {
  const TypeInfo& type = ContainerArgument(state, TypeInfo::Form::Map);
  const void* map = LocateContainer(state, kContainer, Access::Read);
  return Protect(state, 0, [&](lua_State* inner) {
    // The size only reserves room. `count` goes up just for keys that are stored, so the table has
    // no gaps and the chunk can rely on #keys.
    lua_createtable(inner, static_cast<int>(type.map->size(map)), 0);
    // The callback captures nothing, so what it needs travels through the void pointer.
    struct Context {
      lua_State* state;
      const TypeInfo& key;
      int count;
    } context{inner, *type.key, 0};
    type.map->each(map, &context, [](void* to, const void* key, const void*) {
      auto& [state, type, count] = *static_cast<Context*>(to);
      PushValue(state, type, key);
      if (lua_isnil(state, -1))
        lua_pop(state, 1);
      else
        lua_rawseti(state, -2, ++count);
    });
    return 1;
  });
}

// "list", "map", or nothing for every other value.
int KindOf(lua_State* state) {
  // Looks at the type alone and not into the container, so it is registered without OnContainer
  // and its lock.
  const TypeInfo* type = ContainerTypeAt(state, kContainer);
  if (type == nullptr) return 0;
  lua_pushstring(state, type->form == TypeInfo::Form::List ? "list" : "map");
  return 1;
}

int IsSet(lua_State* state) {
  const TypeInfo* type = ContainerTypeAt(state, kContainer);
  lua_pushboolean(state, type != nullptr && type->form == TypeInfo::Form::Map && type->map->isSet);
  return 1;
}

// The lock covers the whole of Work, the reading of arguments included, and is released when Work
// returns or throws. It is taken inside Enter, since taking it may throw Error as well.
template <int (*Work)(lua_State*)>
int UnderLock(lua_State* state) {
  const FieldLock lock(state, kContainer);
  return Work(state);
}

template <int (*Work)(lua_State*)>
int OnContainer(lua_State* state) {
  // Surplus arguments are dropped too, so the fixed indices 1 to 3 hold and whatever is pushed
  // later starts at 4.
  lua_settop(state, 3);  // what is left out is nil
  return Enter<&UnderLock<Work>>(state);
}

}  // namespace

void PushContainerFunctions(lua_State* state) {
  const luaL_Reg functions[] = {{"Get", &OnContainer<&GetItem>},
                                {"SetItem", &OnContainer<&SetItem>},
                                {"Insert", &OnContainer<&InsertAt>},
                                {"RemoveAt", &OnContainer<&RemoveAt>},
                                {"IndexOf", &OnContainer<&IndexOf>},
                                {"Reorder", &OnContainer<&Reorder>},
                                {"SetEntry", &OnContainer<&SetEntry>},
                                {"AddEntry", &OnContainer<&AddEntry>},
                                {"ContainsKey", &OnContainer<&ContainsKey>},
                                {"FirstKey", &OnContainer<&GetFirstKey>},
                                {"Keys", &OnContainer<&GetKeys>},
                                {"Clear", &OnContainer<&ClearAll>},
                                {"Count", &OnContainer<&CountAll>},
                                {"KindOf", &KindOf},
                                {"IsSet", &IsSet},
                                {nullptr, nullptr}};
  lua_newtable(state);
  // Without a library name, luaL_register fills the table on top of the stack, up to the null
  // pair.
  luaL_register(state, nullptr, functions);
}

}  // namespace scenix
