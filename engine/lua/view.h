#pragma once

#include <cstddef>
#include <functional>
#include <mutex>
#include <optional>

#include "engine/lua/script_object.h"
#include "engine/object/class.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

// What scripts hold of a list, map or record that lies inside of something else: not its address,
// but the way to it. That is its parent (an object, a shared container or another view) and there a
// field, an index or a key. A parent has one view for each of these while scripts know it.
//
// Stack indices are counted from the bottom. The functions here throw Error and never raise.
struct View {
  static const View* At(lua_State* state, int index) noexcept;
  // The type that a view of a value of `type` shows; null when such values have no views.
  static const TypeInfo* Shows(const TypeInfo& type) noexcept;

  const void* mark;
  const TypeInfo* type;    // a list, map or record
  const FieldInfo* field;  // null for an item
  bool isReadOnly;
  bool isLocked;        // it is, or lies in, a field that has a lock
  bool isGone = false;  // an item that a script has taken out
};

// Where the view's value lies now, until the next script runs. Throws when its owner has ended, its
// item is gone, or it refuses the access.
void* LocateView(lua_State* state, int index, Access access);

// Whether the value at `index` is a view of this very one.
bool IsViewOf(lua_State* state, int index, const TypeInfo& type, const void* value);

// Null when the value is no view, or has no lock. See FieldLock.
std::mutex* MutexOfView(lua_State* state, int index);

// A list or map that scripts hold: a view of one, or a shared one. The type is null for every other
// value.
const TypeInfo* ContainerTypeAt(lua_State* state, int index) noexcept;
void* LocateContainer(lua_State* state, int index, Access access);

// A view's value as it is now: a list, a map, or a record that is shared. That of an item which a
// script has taken out is its last one, so that items can be swapped and moved. Empty for every
// other value.
std::optional<Value> CopyOfView(lua_State* state, int index);

// Replaces the topmost value by a plain table if it is a list or map, for what reads tables itself.
void CopyContainerToTable(lua_State* state);

// Pushes a view of a field of the object at `owner`.
void PushFieldView(lua_State* state, int owner, const FieldInfo& field);
// Pushes a view of an item; `key` is of the type of a map's keys, or for a list an int from 1.
void PushItemView(lua_State* state, int container, const void* key);

// So that the views of items stay with them when a script changes their container. Before an item
// is replaced or taken out, and before all are:
void EndItemView(lua_State* state, int container, const void* key);
void EndItemViews(lua_State* state, int container);
// The same for all items that lie in a field of the object at `owner`, to any depth.
void EndViewsInField(lua_State* state, int owner, const FieldInfo& field);
// After the items of a list have moved; indices are from 0.
void MoveItemViews(lua_State* state, int list, const std::function<size_t(size_t)>& newIndexOf);

}  // namespace scenix
