/*
 * Builds C++ values with parts from Lua ones, in raw memory described by a TypeInfo.
 * ReadContainer, ReadRecord and ReadShared first tell a script's own table from a view, a shared
 * container or an object, then choose between building, copying and sharing. Parts go through
 * ReadIntoFrame, which calls the typed ReadValue and so may come back to these readers for nested
 * data. LentView brackets a call: its constructor takes a snapshot of the view, and TakeBack,
 * called afterwards with the view still at the same index, writes back what differs from it.
 */
#include "engine/lua/lua_value_compound.h"

#include <lua.hpp>
#include <string>

#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/lua/field_lock.h"
#include "engine/lua/foreign_value.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/lua/script_table.h"
#include "engine/lua/table_walk.h"
#include "engine/lua/view.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/typed_value.h"

namespace scenix {

namespace {

// A table of the scripts' own: for them classes are tables, too.
bool IsTable(lua_State* state, int index) noexcept {
  return lua_istable(state, index) && ClassAt(state, index) == nullptr;
}

void ReadIntoFrame(CallFrame& frame, lua_State* state, int index, const TypeInfo& type) {
  ReadValue(state, index, type, frame.Place(type));
  // Keep follows the read, because a read that throws leaves no value in the slot.
  frame.Keep();
}

void ReadList(lua_State* state, int index, const TypeInfo& type, void* list) {
  const int count = static_cast<int>(lua_objlen(state, index));
  for (int i = 1; i <= count; ++i) {
    lua_rawgeti(state, index, i);
    // lua_objlen may count across holes, so nil can turn up here; it's refused before the item is
    // read.
    RequireListItem(state, lua_gettop(state), type);
    CallFrame frame;
    ReadIntoFrame(frame, state, lua_gettop(state), *type.item);
    type.list->add(list, frame[0]);
    lua_pop(state, 1);
  }
}

// A set is also read from a list of its keys.
void ReadMap(lua_State* state, int index, const TypeInfo& type, void* map) {
  ForEachEntry(state, index, [&](int key, int item) {
    // Decided for each entry: {"a", "b"} holds 1 = "a", whose item isn't a boolean, so "a" becomes
    // the key and true the item. {a = true} is read as key and item.
    const bool isListed = type.map->isSet && !lua_isboolean(state, item);
    CallFrame frame;
    ReadIntoFrame(frame, state, isListed ? item : key, *type.key);
    if (isListed)
      *static_cast<bool*>(frame.Create(*type.item)) = true;
    else
      ReadIntoFrame(frame, state, item, *type.item);
    type.map->set(map, frame[0], frame[1]);
  });
}

void ReadFields(lua_State* state, int index, const SharedObject& record) {
  RequireStackRoom("a table that contains itself");
  // Nested records come back here through ReadRecord, so a table inside itself would recurse
  // without end. lua_checkstack returns 0 when the Lua stack can't grow further, which turns that
  // into an Error.
  if (lua_checkstack(state, LUA_MINSTACK) == 0) throw Error("a table that contains itself");
  ForEachEntry(state, index, [&](int key, int item) {
    const std::string_view name = TextAt(state, key);
    const FieldInfo* field = record.type->FindField(name);
    // A misspelt name fails the whole read instead of being skipped. Fields set before it are
    // dropped along with the new record.
    if (field == nullptr || field->isStatic || field->isReadOnly) {
      throw Error(record.type->GetFullName() + "." + std::string(name) + " can't be set");
    }
    CallFrame frame;
    // A setter may take another type than the field has, so the item is read as what will receive
    // it.
    ReadIntoFrame(frame, state, item, field->setter != nullptr ? *field->setterType : *field->type);
    // The field may belong to a base class, whose part can start at another address within the
    // object.
    void* object = record.type->Upcast(record.object.get(), *field->owner);
    if (field->setter != nullptr)
      field->setter(object, frame.Slots(), nullptr);
    else
      field->type->Assign(field->address(object), frame[0]);
  });
}

bool IsPlainTable(lua_State* state, int index) noexcept {
  if (!lua_istable(state, index)) return false;
  if (lua_getmetatable(state, index) == 0) return true;
  lua_pop(state, 1);
  return false;
}

// Tables become the shared lists and maps of Values as they do for any object.
bool IsCopiedToShare(lua_State* state, int index, const TypeInfo& type) noexcept {
  const TypeInfo* container = SharedContainerOf(type);
  if (container == nullptr) return false;
  if (IsTable(state, index)) {
    return container != &TypeOf<ValueList>() && container != &TypeOf<ValueMap>();
  }
  // A container that already is of the wanted class is passed on as itself, so both sides share
  // it. One of another class, or one that no ScriptObject holds, is copied.
  const ScriptObject* object = ScriptObject::At(state, index);
  return ContainerTypeAt(state, index) != nullptr &&
         (object == nullptr || !object->type->IsA(*type.type));
}

}  // namespace

void RequireListItem(lua_State* state, int index, const TypeInfo& list) {
  if (list.item->form != TypeInfo::Form::Shared && list.item->form != TypeInfo::Form::Type) return;
  // A ScriptObject can be present and still stand for nothing, so a test for nil isn't enough.
  const ScriptObject* object = ScriptObject::At(state, index);
  if (lua_isnoneornil(state, index) || (object != nullptr && object->IsAbsent())) {
    throw NullReference("a list of objects or classes takes no absent one");
  }
}

void ReadContainer(lua_State* state, int index, const TypeInfo& type, void* memory) {
  if (lua_isnoneornil(state, index) || IsTable(state, index)) {
    type.create(memory);
    if (!lua_istable(state, index)) return;
    try {
      return (type.form == TypeInfo::Form::List ? ReadList : ReadMap)(state, index, type, memory);
    } catch (...) {
      // The container has existed since create, perhaps with items in it. A caller takes a throw
      // to mean raw memory and won't destroy it.
      type.destroy(memory);
      throw;
    }
  }
  if (ForeignValue::At(state, index)) return type.fromValue(memory, ReadValue(state, index));
  const TypeInfo* given = ContainerTypeAt(state, index);
  if (given == nullptr) ThrowMisfit(state, index, "table");
  const View* view = View::At(state, index);
  if (view != nullptr && view->isGone) return type.fromValue(memory, *CopyOfView(state, index));
  // Taken before the address is looked up and held until the copy is done.
  const FieldLock lock(state, index);
  const void* container = LocateContainer(state, index, Access::Read);
  // The same TypeInfo allows a direct copy; a container of another type is converted by way of a
  // Value.
  if (given == &type)
    CopyValue(type, container, memory);
  else
    type.fromValue(memory, given->toValue(container));
}

void ReadRecord(lua_State* state, int index, const TypeInfo& type, void* memory) {
  // A field may ask for a narrower class than its C++ type knows of.
  const Class* given = ClassOfObjectAt(state, index);
  if (given != nullptr && View::Shows(type) != nullptr && !given->IsA(*type.type)) {
    ThrowMisfit(state, index, type.type->GetFullName());
  }
  if (const std::optional<Value> copy = CopyOfView(state, index)) {
    return type.fromValue(memory, *copy);
  }
  if (!IsPlainTable(state, index) || View::Shows(type) == nullptr) {
    return type.fromValue(memory, ReadValue(state, index));
  }
  // Fields that the table doesn't name keep what CreateShared gave them.
  const SharedObject record = type.type->CreateShared();
  ReadFields(state, index, record);
  type.fromValue(memory, record);
}

void ReadShared(lua_State* state, int index, const TypeInfo& type, void* memory) {
  const bool takesTable = type.type->TakesTable() && ClassAt(state, index) == nullptr;
  if (takesTable && ScriptCast<LuaTable>::Fits(state, index)) {
    const LuaTable table = ScriptCast<LuaTable>::Read(state, index);
    type.fromValue(memory, ObjectOfTable(*type.type, table));
  } else if (IsCopiedToShare(state, index, type)) {
    const TypeInfo& container = *SharedContainerOf(type);
    CallFrame frame;
    // The copy is finished before ShareNewContainer gets `memory`, so an item that can't be read
    // leaves it raw.
    ReadIntoFrame(frame, state, index, container);
    container.Assign(ShareNewContainer(type, memory), frame[0]);
  } else if (const std::optional<Value> copy = CopyOfView(state, index)) {
    type.fromValue(memory, *copy);
  } else {
    type.fromValue(memory, ReadValue(state, index));
  }
}

LentView::LentView(lua_State* state, int index, const TypeInfo& type, const void* given)
    : state_(state), index_(index), type_(type), given_(type.toValue(given)) {
  CallFrame frame;
  // The view is read a second time because given_ shares the object that the function may change;
  // before_ has to be a separate copy to compare with.
  ReadIntoFrame(frame, state, index, type);
  before_ = type.toValue(frame[0]);
}

void LentView::TakeBack() {
  const TypeInfo& shown = *View::At(state_, index_)->type;
  const TypeInfo* container = SharedContainerOf(type_);
  const TypeInfo& type = container != nullptr ? *container : shown;
  const void* given = SharedAddress(given_);
  // Without a change no write access is asked for, and what the call wrote to the view by another
  // way stays.
  if (AreEqual(type, given, SharedAddress(before_))) return;
  CallFrame frame;
  if (&type == &shown)
    CopyValue(type, given, frame.Place(shown));
  else
    shown.fromValue(frame.Place(shown), type.toValue(given));
  frame.Keep();
  // The new value is complete before the view is located for writing, so a conversion that throws
  // leaves the view as it was.
  const FieldLock lock(state_, index_);
  shown.Assign(LocateView(state_, index_, Access::Write), frame[0]);
}

}  // namespace scenix
