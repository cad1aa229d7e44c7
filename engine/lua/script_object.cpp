/*
 * Finds out which C++ object a Lua value stands for, and keeps scripts to one value per plain
 * object. Members called from scripts get their receiver through ReceiverAt, which accepts script
 * objects and views. The known objects of a class are in a table at index 1 of its metatable, by
 * address, which PushKnown reads and Forget clears.
 */
#include "engine/lua/script_object.h"

#include <lua.hpp>

#include "engine/base/error.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/view.h"
#include "engine/object/class.h"

namespace scenix {

const char ScriptObject::kMark = 0;

const ScriptObject* ScriptObject::At(lua_State* state, int index) noexcept {
  const auto* object = static_cast<const ScriptObject*>(lua_touserdata(state, index));
  // What has a length is no plain pointer.
  const bool isOurs = object != nullptr && lua_objlen(state, index) == sizeof(ScriptObject) &&
                      object->mark == &kMark;
  return isOurs ? object : nullptr;
}

const Class* ClassOfObjectAt(lua_State* state, int index) noexcept {
  if (const ScriptObject* object = ScriptObject::At(state, index)) return object->type;
  const View* view = View::At(state, index);
  return view == nullptr ? nullptr : view->type->type;
}

std::string NameOfValue(lua_State* state, int index) {
  if (const TypeInfo* container = ContainerTypeAt(state, index)) {
    return container->form == TypeInfo::Form::List ? "list" : "map";
  }
  if (ClassAt(state, index) != nullptr) return "class";
  const Class* type = ClassOfObjectAt(state, index);
  return type == nullptr ? luaL_typename(state, index) : type->GetFullName();
}

// Leaves one value on the stack or none. The metatable, its table and the result make three; a
// find moves down into the metatable's place, and one pop removes the table above it.
bool PushKnown(lua_State* state, const Class& type, const void* address) noexcept {
  const int metatable = LuaCore::Current().FindMetatable(type);
  if (metatable == 0) return false;
  lua_rawgeti(state, LUA_REGISTRYINDEX, metatable);
  lua_rawgeti(state, -1, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_rawget(state, -2);
  const auto* known = static_cast<const ScriptObject*>(lua_touserdata(state, -1));
  const bool found = known != nullptr && !known->IsAbsent();  // a script may call its finalizer
  if (found) lua_replace(state, -3);
  lua_pop(state, found ? 1 : 3);
  return found;
}

// The class must have its metatable already, since, unlike in PushKnown, a missing one isn't
// looked for.
void Forget(lua_State* state, const Class& type, const void* address) noexcept {
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().FindMetatable(type));
  lua_rawgeti(state, -1, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_pushnil(state);
  lua_rawset(state, -3);
  lua_pop(state, 2);
}

void* ReceiverAt(lua_State* state, int index, const Class& owner, Access access) {
  const ScriptObject* object = ScriptObject::At(state, index);
  if (object == nullptr || !object->type->IsA(owner)) [[unlikely]] {
    const Class* shown = ClassOfObjectAt(state, index);
    // A view isn't a ScriptObject, so it arrives here with `object` null. LocateView gets the
    // wanted access, as a view may refuse it.
    if (shown != nullptr && shown->IsA(owner)) {
      return shown->Upcast(LocateView(state, index, access), owner);
    }
    throw Error("expected " + owner.GetFullName() + " before the \":\", got " +
                NameOfValue(state, index));
  }
  if (object->id == 0 && !object->IsAbsent()) {
    return object->type->Upcast(object->shared.get(), owner);
  }
  // Engine objects are looked up by id at each call, so a script may keep one that has ended and
  // gets an error instead of a stale pointer. A plain object that is absent comes here too, with
  // id 0.
  Object* alive = ObjectTable::Find(object->id);
  if (alive == nullptr) throw NullReference("call on an absent " + object->type->GetFullName());
  return alive;
}

}  // namespace scenix
