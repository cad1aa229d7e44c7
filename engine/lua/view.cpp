/*
 * Gives scripts userdata that stand for a record, list or map inside a C++ object, without holding
 * its address. A view knows its parent and its key, and each use climbs the parents to an object
 * or static field and finds the value anew, so a container may move its items in memory. A table
 * for each parent maps keys to views, so that one place has one view. Code that removes or shifts
 * items must keep these tables in step: ended views keep a last copy, and moved ones get a new
 * key.
 */
#include "engine/lua/view.h"

#include <lua.hpp>
#include <new>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/lua/field_lock.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_threads.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/lua/static_undo.h"
#include "engine/lua/table_walk.h"
#include "engine/object/call_frame.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

// Its address is the mark that tells a view from other userdata; the value doesn't matter.
const char kViewMark = 0;

// What a view's environment table holds.
enum ViewPart { kViewParent = 1, kViewKey, kViewLastValue };

void PushViewPart(lua_State* state, int view, ViewPart part) noexcept {
  lua_getfenv(state, view);
  lua_rawgeti(state, -1, part);
  lua_remove(state, -2);
}

// Takes it off the stack. May raise.
void SetViewPart(lua_State* state, int view, ViewPart part) {
  lua_getfenv(state, view);
  // Puts the environment table below the value, since lua_rawseti takes the value from the top.
  // The view's index is read while the value is on the stack, so it should be an absolute one.
  lua_insert(state, -2);
  lua_rawseti(state, -2, part);
  lua_pop(state, 1);
}

void PushViewsByParent(lua_State* state) noexcept {
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().views);
}

// The weak table of a parent's views by their keys. Pushes nothing when it has none.
bool PushViewsOf(lua_State* state, int parent) noexcept {
  PushViewsByParent(state);
  lua_pushvalue(state, parent);
  lua_rawget(state, -2);
  lua_remove(state, -2);
  if (lua_istable(state, -1)) return true;
  lua_pop(state, 1);
  return false;
}

// Pushes an empty table of that kind and gives it to the parent. May raise.
void PushNewViewsOf(lua_State* state, int parent) {
  // Since the values are weak, a view that no script holds any more can be collected and is made
  // again when needed.
  lua_newtable(state);
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetClassFunctions().weakValues);
  lua_setmetatable(state, -2);
  PushViewsByParent(state);
  lua_pushvalue(state, parent);
  lua_pushvalue(state, -3);
  // Replaces an earlier table of the same parent, which MoveItemViews relies on.
  lua_rawset(state, -3);
  lua_pop(state, 1);
}

// Pushes nothing when scripts don't know it.
bool PushKnownView(lua_State* state, int parent, int key) noexcept {
  // Parent and key must be absolute indices, as the key is read after the table has been pushed.
  if (!PushViewsOf(state, parent)) return false;
  lua_pushvalue(state, key);
  lua_rawget(state, -2);
  lua_remove(state, -2);
  if (!lua_isnil(state, -1)) return true;
  lua_pop(state, 1);
  return false;
}

// Records use the metatable of their own class, while all lists share one class and all maps
// another.
const Class& ClassOfView(const TypeInfo& type) {
  if (type.form == TypeInfo::Form::Record) return *type.type;
  return type.form == TypeInfo::Form::List ? SharedClass<ValueList>() : SharedClass<ValueMap>();
}

// Replaces the two topmost values, a parent and a key, by their view.
void PushView(lua_State* state, const TypeInfo& declared, const FieldInfo* field, bool isReadOnly) {
  // With the parent at 5 and the key at 6, a known view comes to 7, is moved to 5, and the rest is
  // cut off. Scripts thus get the same userdata for the same place, and comparing two of them
  // works.
  const int parent = lua_gettop(state) - 1;
  if (PushKnownView(state, parent, parent + 1)) {
    lua_replace(state, parent);
    return lua_settop(state, parent);
  }
  const View* outer = View::At(state, parent);
  // Being read-only or under a mutex passes down from the parent, so an item of a read-only list
  // is read-only as well, at any depth.
  const View made{
      &kViewMark, View::Shows(declared), field,
      isReadOnly || (outer != nullptr && outer->isReadOnly),
      (field != nullptr && field->mutex != nullptr) || (outer != nullptr && outer->isLocked)};
  const Class& type = ClassOfView(*made.type);
  Protect(state, 2, [&](lua_State* inner) {
    new (lua_newuserdata(inner, sizeof(View))) View(made);
    lua_createtable(inner, kViewKey, 0);
    // The parts have the numbers 1 and 2, which are also the stack indices of the parent and the
    // key in here. One number thus serves as source and as slot.
    for (const int part : {kViewParent, kViewKey}) {
      lua_pushvalue(inner, part);
      lua_rawseti(inner, -2, part);
    }
    // The environment holds the parent strongly, so an object can't be collected while a script
    // has a view into it.
    lua_setfenv(inner, 3);
    LuaCore::Current().PushMetatable(inner, type);
    lua_setmetatable(inner, 3);
    if (!PushViewsOf(inner, 1)) PushNewViewsOf(inner, 1);
    lua_pushvalue(inner, 2);
    lua_pushvalue(inner, 3);
    lua_rawset(inner, -3);
    lua_settop(inner, 3);
    return 1;
  });
}

// Pushes the parent and the key of a field's view.
void PushFieldKey(lua_State* state, int owner, const FieldInfo& field) noexcept {
  void* key = const_cast<FieldInfo*>(&field);
  // A static field has no owner, so the address of its FieldInfo stands for the parent as well as
  // for the key.
  if (field.isStatic)
    lua_pushlightuserdata(state, key);
  else
    lua_pushvalue(state, owner);
  lua_pushlightuserdata(state, key);
}

void PushItemKey(lua_State* state, const TypeInfo& container, const void* key) {
  // A container without a key type is a list, whose key is an int that counts from 1.
  const TypeInfo& type = container.key == nullptr ? TypeOf<int>() : *container.key;
  if (!PushAtOnce(state, type, key)) {
    Protect(state, 0, [&](lua_State* inner) { return PushValue(inner, type, key), 1; });
  }
}

void* OwnerOfField(lua_State* state, int parent, const FieldInfo& field) {
  RequireThreadFor(*field.owner);
  return field.isStatic ? nullptr : ReceiverAt(state, parent, *field.owner);
}

const void* LocateField(lua_State* state, int parent, const FieldInfo& field) {
  // Checks the thread and the receiver before the field is touched. The result is null for a
  // static field.
  void* owner = OwnerOfField(state, parent, field);
  if (field.address != nullptr) return field.address(owner);
  return field.getter(owner, nullptr, nullptr);  // one that gives a reference
}

const void* LocateItem(lua_State* state, int parent, int key) {
  const TypeInfo* type = ContainerTypeAt(state, parent);
  // Null stands for all that can't be found: a parent that is no container, an index out of range,
  // or a missing key.
  if (type == nullptr) return nullptr;
  if (type->form == TypeInfo::Form::List) {
    const void* list = LocateContainer(state, parent, Access::Read);
    // Lua's 1 becomes 0. A 0 wraps around to the largest size_t, so the one comparison with the
    // size rejects it too.
    const auto index = static_cast<size_t>(lua_tointeger(state, key)) - 1;
    return index < type->list->size(list) ? type->list->at(list, index) : nullptr;
  }
  CallFrame frame;
  ReadValue(state, key, *type->key, frame.Place(*type->key));
  frame.Keep();
  return type->map->find(LocateContainer(state, parent, Access::Read), frame[0]);
}

// The field that a view is, or lies in, for messages.
std::string NameOfView(lua_State* state, int index) {
  std::string name = "a list or map";
  lua_pushvalue(state, index);
  const int top = lua_gettop(state);
  // Climbs to the nearest field by replacing the copy in one stack slot, so the stack doesn't
  // grow. For a station of the list Radio.stations the message says "an item of" and the name of
  // that field. After 100 levels the general name has to do.
  for (int depth = 0; const View* view = View::At(state, top); ++depth) {
    if (view->field != nullptr) {
      name = view->field->owner->GetFullName() + "." + std::string(view->field->name);
    }
    if (view->field != nullptr || depth == 100) break;
    PushViewPart(state, top, kViewParent);
    lua_replace(state, top);
  }
  lua_pop(state, 1);
  return (View::At(state, index)->field == nullptr ? "an item of " : "") + name;
}

// What changes in a static field, at any depth, is a change of the field.
void NoteChange(lua_State* state, int index) {
  if (!StaticUndo::IsNoting()) return;
  lua_pushvalue(state, index);
  const int top = lua_gettop(state);
  // Fields of records on the way are passed over, since only a static one can be noted. The climb
  // ends without a note when the parent is no view, as with an object.
  while (const View* view = View::At(state, top)) {
    if (view->field != nullptr && view->field->isStatic) {
      StaticUndo::NoteField(*view->field);
      break;
    }
    PushViewPart(state, top, kViewParent);
    lua_replace(state, top);
  }
  lua_settop(state, top - 1);
}

// The view is on the stack's top, and is taken off.
void EndView(lua_State* state) {
  const int index = lua_gettop(state);
  Value last;
  try {
    // The copy must be taken before isGone is set, and while the item is still in its container,
    // because it is found by the usual climb.
    last = *CopyOfView(state, index);
  } catch (const Error&) {
    // It had gone before, or is nothing that a Value holds.
    lua_settop(state, index);
  }
  static_cast<View*>(lua_touserdata(state, index))->isGone = true;
  Protect(state, 1, [&](lua_State* inner) {
    // The last value goes into the view's environment, where CopyOfView finds it.
    PushValueBox(inner) = std::move(last);
    SetViewPart(inner, 1, kViewLastValue);
    PushViewPart(inner, 1, kViewParent);
    if (!PushViewsOf(inner, 2)) return 0;
    PushViewPart(inner, 1, kViewKey);
    // Clears the entry, so that a later item under the same key gets a view of its own and not
    // this ended one.
    lua_pushnil(inner);
    lua_rawset(inner, -3);
    return 0;
  });
}

}  // namespace

const View* View::At(lua_State* state, int index) noexcept {
  const auto* view = static_cast<const View*>(lua_touserdata(state, index));
  // The size is compared before the mark is read, since smaller userdata may have no room for one.
  // Light userdata have length 0 and drop out here.
  const bool isOne =
      view != nullptr && lua_objlen(state, index) == sizeof(View) && view->mark == &kViewMark;
  return isOne ? view : nullptr;
}

const TypeInfo* View::Shows(const TypeInfo& type) noexcept {
  // Looks through optionals to what they hold. Null means that the type isn't shown as a view, as
  // with numbers or records of a class without a name.
  if (type.form == TypeInfo::Form::Optional) return Shows(*type.item);
  const bool isRecord = type.form == TypeInfo::Form::Record && !type.type->GetFullName().empty();
  return isRecord || type.IsContainer() ? &type : nullptr;
}

void* LocateView(lua_State* state, int index, Access access) {
  const View& view = *View::At(state, index);
  // Refused before anything is noted or searched.
  if (access == Access::Write && view.isReadOnly) {
    throw Error(NameOfView(state, index) + " is read-only");
  }
  // Each level of nesting calls back into this function through LocateField or LocateItem, so a
  // deep chain needs room on both stacks.
  RequireStackRoom("views inside of views");
  if (lua_checkstack(state, LUA_MINSTACK) == 0) throw Error("views lie too deep inside of views");
  // Must come before the caller gets the address, as the note saves the value that the field has
  // now.
  if (access == Access::Write) NoteChange(state, index);
  const void* value = nullptr;
  if (!view.isGone) {
    const int parent = lua_gettop(state) + 1;
    PushViewPart(state, index, kViewParent);
    PushViewPart(state, index, kViewKey);
    value = view.field != nullptr ? LocateField(state, parent, *view.field)
                                  : LocateItem(state, parent, parent + 1);
    if (value != nullptr) {
      const TypeInfo& declared =
          view.field != nullptr ? *view.field->type : *ContainerTypeAt(state, parent)->item;
      // An optional is read as a list of at most one item. When it is empty, the view counts as
      // gone until it holds something again.
      if (declared.form == TypeInfo::Form::Optional) {
        value = declared.list->size(value) == 0 ? nullptr : declared.list->at(value, 0);
      }
    }
    lua_settop(state, parent - 1);
  }
  if (value == nullptr) throw NullReference("use of " + NameOfView(state, index) + " that is gone");
  return const_cast<void*>(value);
}

bool IsViewOf(lua_State* state, int index, const TypeInfo& type, const void* value) {
  const View* view = View::At(state, index);
  // The order matters: LocateView throws for an ended view, so that is ruled out first. The
  // address is compared last, as finding it takes the whole climb.
  return view != nullptr && !view->isGone && view->type == &type &&
         LocateView(state, index, Access::Read) == value;
}

std::mutex* MutexOfView(lua_State* state, int index) {
  const View* view = View::At(state, index);
  // Since isLocked passes down when a view is made, a view with no mutex above it is answered
  // without a climb.
  if (view == nullptr || !view->isLocked || view->isGone) return nullptr;
  PushViewPart(state, index, kViewParent);
  const int parent = lua_gettop(state);
  const FieldInfo* field = view->field;
  // The nearest field with a mutex decides; other levels ask their parent.
  std::mutex* mutex =
      field != nullptr && field->mutex != nullptr
          ? static_cast<std::mutex*>(field->mutex(OwnerOfField(state, parent, *field)))
          : MutexOfView(state, parent);
  lua_settop(state, parent - 1);
  return mutex;
}

const TypeInfo* ContainerTypeAt(lua_State* state, int index) noexcept {
  const TypeInfo* type = nullptr;
  if (const View* view = View::At(state, index))
    type = view->type;
  else if (const ScriptObject* object = ScriptObject::At(state, index))
    type = object->type->GetContainer();
  // Null for a record too, although it may have views of its fields.
  return type != nullptr && type->IsContainer() ? type : nullptr;
}

void* LocateContainer(lua_State* state, int index, Access access) {
  const ScriptObject* object = ScriptObject::At(state, index);
  // What is no script object must be a view here, since LocateView doesn't check that.
  if (object == nullptr) return LocateView(state, index, access);
  RequireThreadFor(*object->type);
  return ReceiverAt(state, index, *object->type);
}

std::optional<Value> CopyOfView(lua_State* state, int index) {
  const View* view = View::At(state, index);
  if (view == nullptr) return std::nullopt;
  if (view->isGone) {
    PushViewPart(state, index, kViewLastValue);
    const auto* last = static_cast<const Value*>(lua_touserdata(state, -1));
    // The pointer stays good after the pop, because the view's environment still holds the value.
    lua_pop(state, 1);
    // An ended view without a last value goes on to LocateView, which throws the error that it is
    // gone.
    if (last != nullptr && !last->IsNone()) return *last;
  }
  // Taken before the value is located and held until it is converted.
  const FieldLock lock(state, index);
  return view->type->toValue(LocateView(state, index, Access::Read));
}

void CopyContainerToTable(lua_State* state) {
  const int top = lua_gettop(state);
  const TypeInfo* type = ContainerTypeAt(state, top);
  // Anything but a container is left on the stack as it is.
  if (type == nullptr) return;
  const FieldLock lock(state, top);
  const void* container = LocateContainer(state, top, Access::Read);
  Protect(state, 0, [&](lua_State* inner) { return PushValue(inner, *type, container), 1; });
  lua_replace(state, top);
}

void PushFieldView(lua_State* state, int owner, const FieldInfo& field) {
  PushFieldKey(state, owner, field);
  // A property that gives a reference has no address and is shown read-only, since changes in
  // place would bypass its setter.
  PushView(state, *field.type, &field, field.isReadOnly || field.address == nullptr);
}

void PushItemView(lua_State* state, int container, const void* key) {
  const TypeInfo& type = *ContainerTypeAt(state, container);
  lua_pushvalue(state, container);
  PushItemKey(state, type, key);
  // The false isn't the last word: PushView still makes the item read-only when its container is.
  PushView(state, *type.item, nullptr, false);
}

// To be called before the item is removed, or its last value can't be copied. When scripts have no
// view into the container, it ends at once without even making the key.
void EndItemView(lua_State* state, int container, const void* key) {
  const int top = lua_gettop(state);
  if (!PushViewsOf(state, container)) return;
  PushItemKey(state, *ContainerTypeAt(state, container), key);
  if (PushKnownView(state, container, top + 2)) EndView(state);
  lua_settop(state, top);
}

// Of a record the views are those of its fields, which stay, but not what lies in them.
void EndItemViews(lua_State* state, int container) {
  if (!PushViewsOf(state, container)) return;
  RequireStackRoom("views inside of views");
  const int views = lua_gettop(state);
  // EndView deletes entries from this very table, so the walk has to go over a copy of them.
  ForEachEntry(state, views, [&](int, int view) {
    // A view without a field is an item and ends. One with a field stays, but the items below it
    // are ended in turn.
    if (View::At(state, view)->field == nullptr)
      EndView(state);
    else
      EndItemViews(state, view);
  });
  lua_settop(state, views - 1);
}

void EndViewsInField(lua_State* state, int owner, const FieldInfo& field) {
  const int top = lua_gettop(state);
  PushFieldKey(state, owner, field);
  // The parent, the key and the view lie at top + 1 to top + 3. The field's own view goes on and
  // will show the new content; only views of items in the old content end.
  if (PushKnownView(state, top + 1, top + 2)) EndItemViews(state, top + 3);
  lua_settop(state, top);
}

// The function takes and gives indices from 0, while the keys count from 1. After an insertion at
// the front it maps 0 to 1, so the view with key 1 gets key 2. Views of removed items should have
// ended before, as each one left is asked for its new index.
void MoveItemViews(lua_State* state, int list, const std::function<size_t(size_t)>& newIndexOf) {
  if (!PushViewsOf(state, list)) return;
  lua_pushvalue(state, list);
  Protect(state, 2, [&](lua_State* inner) {
    constexpr int kBefore = 1, kList = 2, kAfter = 3, kKey = 4, kView = 5;
    // A second table is filled instead of changing the first: key 1 moving to 2 would overwrite
    // the view that still waits there, and lua_next allows no new keys during a walk.
    PushNewViewsOf(inner, kList);
    lua_pushnil(inner);
    while (lua_next(inner, kBefore) != 0) {
      if (lua_type(inner, kKey) == LUA_TNUMBER) {
        const size_t index = newIndexOf(static_cast<size_t>(lua_tointeger(inner, kKey)) - 1);
        lua_pushinteger(inner, static_cast<lua_Integer>(index + 1));
        // The view's own key must change along with the table, because LocateItem finds the item
        // by it.
        SetViewPart(inner, kView, kViewKey);
      }
      PushViewPart(inner, kView, kViewKey);
      // Puts the new key below the view, as lua_rawset expects. Both are then taken off, and the
      // old key stays at 4 for lua_next to go on from.
      lua_insert(inner, kView);
      lua_rawset(inner, kAfter);
    }
    return 0;
  });
}

}  // namespace scenix
