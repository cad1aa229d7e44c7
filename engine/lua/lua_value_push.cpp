/*
 * Pushes C++ values onto the Lua stack, either from memory described by a TypeInfo or from a
 * Value. The typed PushValue first tries PushAtOnce, which handles small numbers, booleans and
 * objects that scripts already know, and then builds strings, tables and userdata. Forms without a
 * branch of their own go through a Value to the other overload, which in turn hands text and bytes
 * back to the typed one. Userdata keep their identity through two tables: engine objects are filed
 * by id in the registry's table of objects, shared ones by address in a table inside their class's
 * metatable.
 */
#include <lua.hpp>
#include <new>
#include <utility>

#include "engine/lua/foreign_value.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/lua/script_table.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

// The deleter is the mark: std::get_deleter finds a LentObject if the pointer was made with one.
// An empty pointer has no deleter and so isn't lent.
bool IsLent(const std::shared_ptr<void>& object) noexcept {
  return std::get_deleter<LentObject>(object) != nullptr;
}

// An object that scripts know already. If it was lent to them and is shared now, it becomes theirs.
template <class F>
bool PushKnownShared(lua_State* state, const Class& type, const void* address,
                     const F& share) noexcept {
  if (!PushKnown(state, type, address)) return false;
  auto* known = static_cast<ScriptObject*>(lua_touserdata(state, -1));
  if (known->isLent) [[unlikely]] {
    // `share` is called just in this rare case, so pushing a known object usually copies no
    // std::shared_ptr.
    std::shared_ptr<void> shared = share();
    // Has to be asked before the move, which empties `shared`.
    known->isLent = IsLent(shared);
    known->shared = std::move(shared);
  }
  return true;
}

// `share` makes the std::shared_ptr<void> in raw memory: the runtime owns it from the start.
template <class F>
void PushShared(lua_State* state, const Class& type, const void* address, const F& share) {
  if (PushKnownShared(state, type, address, share)) return;
  LuaCore::Current().PushMetatable(state, type);
  auto* object = static_cast<ScriptObject*>(lua_newuserdata(state, sizeof(ScriptObject)));
  // The object is complete before it gets its metatable, so no metamethod, the collector's
  // included, can meet raw memory. isLent starts as false because it depends on the pointer that
  // share() makes in the same expression.
  new (object) ScriptObject{&ScriptObject::kMark, &type, 0, false, share()};
  object->isLent = IsLent(object->shared);
  lua_pushvalue(state, -2);
  lua_setmetatable(state, -2);
  // Slot 1 of the metatable is the table of known objects. The new userdata is filed there under
  // its address, so that a later push can find the same one; then that table and the metatable
  // leave the stack.
  lua_rawgeti(state, -2, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_pushvalue(state, -3);
  lua_rawset(state, -3);
  lua_pop(state, 1);
  lua_remove(state, -2);
}

// Either pushes one value and returns true, or leaves the stack as it was and returns false. nil
// is a valid answer for id 0 and, on the main thread, for an object that has ended.
bool PushKnownObject(lua_State* state, int32_t id) noexcept {
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetObjects());
  lua_rawgeti(state, -1, id);
  lua_remove(state, -2);
  if (!lua_isnil(state, -1) || id == 0) return true;
  // Other threads don't ask ObjectTable: an id that scripts don't know gives false there, and
  // PushObject then raises its error.
  if (LuaCore::Current().IsOnMainThread() && ObjectTable::Find(id) == nullptr) return true;
  lua_pop(state, 1);
  return false;
}

void PushObject(lua_State* state, int32_t id) {
  if (PushKnownObject(state, id)) return;
  if (!LuaCore::Current().IsOnMainThread()) {
    luaL_error(state, "an engine object can only be used on the main thread");
  }
  // Find isn't null here: on the main thread, PushKnownObject has already answered with nil for an
  // object that has ended.
  const Class* made = ObjectTable::Find(id)->GetClass();
  const Class& type = made == nullptr ? ClassOf<Object>() : *made;
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetObjects());
  auto* object = static_cast<ScriptObject*>(lua_newuserdata(state, sizeof(ScriptObject)));
  new (object) ScriptObject{&ScriptObject::kMark, &type, id, false, nullptr};
  LuaCore::Current().PushMetatable(state, type);
  lua_setmetatable(state, -2);
  // One reference goes into the table of objects under the id, the other stays as the result, so
  // the next push of this id gives the same userdata.
  lua_pushvalue(state, -1);
  lua_rawseti(state, -3, id);
  lua_remove(state, -2);
}

// A function of a script is pushed as itself.
void PushCallback(lua_State* state, const Value& value) {
  const auto& callback = **value.As<std::shared_ptr<const AnyDelegate>>();
  // A null script means that the callback comes from C++ and needs a Lua function made for it.
  const auto* script = static_cast<const LuaHeld*>(callback.Script().get());
  if (script != nullptr)
    PushHeld(state, script);
  else
    PushCallbackFunction(state, value);
}

// A whole number that a Lua number holds exactly is one, so that it can be a table's key.
template <class T>
void PushWide(lua_State* state, CValues::Type type, T number) {
  constexpr T kExact = T{1} << 53;
  // 2^53 itself is still a number, 2^53 + 1 becomes cdata; ValueOfNumber uses the same bound on
  // the way back. For an unsigned T, -kExact wraps around, but number >= 0 is already true and
  // decides.
  if (number <= kExact && (number >= 0 || number >= -kExact))
    lua_pushnumber(state, static_cast<lua_Number>(number));
  else
    LuaCore::Current().GetCValues().Push(state, type, &number);
}

// The values of a type that has no short way: the runtime owns the Value while it is pushed.
void PushThroughValue(lua_State* state, const TypeInfo& type, const void* value) {
  Value& box = PushValueBox(state);
  // noexcept ends the program if the conversion throws, instead of letting a C++ exception unwind
  // through Lua's frames.
  [&]() noexcept { box = type.toValue(value); }();
  PushValue(state, box);
  lua_remove(state, -2);
}

template <class T>
T As(const void* value) noexcept {
  return *static_cast<const T*>(value);
}

}  // namespace

// The quick way, which returns false with nothing pushed if the value needs more work. 64-bit
// integers are left out, since a large one needs new cdata, and so are strings, which Lua has to
// allocate.
bool PushAtOnce(lua_State* state, const TypeInfo& type, const void* value) noexcept {
  switch (type.form) {
    case Form::Bool:
      lua_pushboolean(state, As<bool>(value));
      return true;
    case Form::Int8:
      lua_pushnumber(state, As<int8_t>(value));
      return true;
    case Form::UInt8:
      lua_pushnumber(state, As<uint8_t>(value));
      return true;
    case Form::Int16:
      lua_pushnumber(state, As<int16_t>(value));
      return true;
    case Form::UInt16:
      lua_pushnumber(state, As<uint16_t>(value));
      return true;
    case Form::Int32:
      lua_pushnumber(state, As<int32_t>(value));
      return true;
    case Form::UInt32:
      lua_pushnumber(state, As<uint32_t>(value));
      return true;
    case Form::Float:
      lua_pushnumber(state, As<float>(value));
      return true;
    case Form::Double:
      lua_pushnumber(state, As<double>(value));
      return true;
    case Form::Object:
      return PushKnownObject(state, As<int32_t>(value));
    case Form::Shared: {
      const Value shared = type.toValue(value);
      const SharedObject* object = shared.As<SharedObject>();
      if (shared.IsNone()) lua_pushnil(state);
      // A list or map, a script's own value and an object new to scripts give false here; the
      // typed PushValue then sends them through PushThroughValue.
      return shared.IsNone() || (object != nullptr && shared.AsScript() == nullptr &&
                                 PushKnownShared(state, *object->type, object->object.get(),
                                                 [&] { return object->object; }));
    }
    default:
      return false;
  }
}

void PushHeld(lua_State* state, const LuaHeld* value) {
  if (value == nullptr) return lua_pushnil(state);
  // A reference is a slot in its own core's registry; in another core the same number would name
  // some other value.
  if (&value->Core() != &LuaCore::Current()) return ForeignValue::Push(state, *value);
  lua_rawgeti(state, LUA_REGISTRYINDEX, value->Reference());
}

void PushValue(lua_State* state, const TypeInfo& type, const void* value) {
  if (PushAtOnce(state, type, value)) return;
  switch (type.form) {
    case Form::Int64:
      return PushWide(state, CValues::Int64, As<int64_t>(value));
    case Form::UInt64:
      return PushWide(state, CValues::UInt64, As<uint64_t>(value));
    case Form::Text: {
      // The length is passed along, so zero bytes inside the text don't cut it short.
      const auto& text = *static_cast<const std::string*>(value);
      return lua_pushlstring(state, text.data(), text.size());
    }
    case Form::TextView: {
      const auto& text = *static_cast<const std::string_view*>(value);
      return lua_pushlstring(state, text.data(), text.size());
    }
    case Form::Bytes: {
      const auto& bytes = *static_cast<const Bytes*>(value);
      return lua_pushlstring(state, reinterpret_cast<const char*>(bytes.data()), bytes.size());
    }
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
    case Form::Quaternion:
    case Form::Color:
      return LuaCore::Current().GetCValues().Push(state, CValues::TypeOfVector(type.form), value);
    case Form::Object:
      return PushObject(state, As<int32_t>(value));
    case Form::Type:
      return PushClass(state, As<const Class*>(value));
    case Form::Optional:
      // An optional is described as a list of at most one item.
      if (type.list->size(value) == 0) return lua_pushnil(state);
      return PushValue(state, *type.item, type.list->at(value, 0));
    case Form::List: {
      // The items are copied into a new table, item 0 to key 1 and so on, so a script's changes to
      // it don't reach the C++ list.
      const size_t size = type.list->size(value);
      lua_createtable(state, static_cast<int>(size), 0);
      for (size_t i = 0; i < size; ++i) {
        PushValue(state, *type.item, type.list->at(value, i));
        lua_rawseti(state, -2, static_cast<int>(i) + 1);
      }
      return;
    }
    case Form::Map: {
      lua_createtable(state, 0, static_cast<int>(type.map->size(value)));
      // `each` takes a plain function and a void*, so the lambda can't capture; state and type
      // travel in Context.
      struct Context {
        lua_State* state;
        const TypeInfo& type;
      } context{state, type};
      return type.map->each(value, &context, [](void* to, const void* key, const void* item) {
        const auto& [state, type] = *static_cast<Context*>(to);
        PushValue(state, *type.key, key);
        // lua_rawset raises an error for nil as a key, so the entry is left out before its item is
        // pushed.
        if (lua_isnil(state, -1)) return lua_pop(state, 1);  // an object that has ended
        PushValue(state, *type.item, item);
        lua_rawset(state, -3);
      });
    }
    case Form::Value:
      return PushValue(state, *static_cast<const Value*>(value));
    case Form::Script:
      return type.script->push(state, value);
    default:
      return PushThroughValue(state, type, value);
  }
}

void PushValue(lua_State* state, const Value& value) {
  switch (value.GetKind()) {
    case Value::Kind::None:
      return lua_pushnil(state);
    case Value::Kind::Bool:
      return lua_pushboolean(state, *value.As<bool>());
    case Value::Kind::Int64:
      return PushWide(state, CValues::Int64, *value.As<int64_t>());
    case Value::Kind::UInt64:
      return PushWide(state, CValues::UInt64, *value.As<uint64_t>());
    case Value::Kind::Text:
      return PushValue(state, TypeOf<std::string>(), value.AsText());
    case Value::Kind::Bytes:
      return PushValue(state, TypeOf<Bytes>(), value.AsBytes());
    case Value::Kind::List: {
      // Unlike a typed list, this one isn't copied to a table: the userdata shares the list, so
      // both sides see each other's changes.
      const auto& list = *value.As<std::shared_ptr<ValueList>>();
      return PushShared(state, SharedClass<ValueList>(), list.get(), [&] { return list; });
    }
    case Value::Kind::Map: {
      const auto& map = *value.As<std::shared_ptr<ValueMap>>();
      return PushShared(state, SharedClass<ValueMap>(), map.get(), [&] { return map; });
    }
    case Value::Kind::Object:
      return PushObject(state, value.As<Ref<Object>>()->GetInstanceId());
    case Value::Kind::Shared: {
      // The order matters: a script's value and an object that stands for a script's table go back
      // as the Lua value itself, and a class goes to PushClass. What is left becomes userdata
      // through PushShared, which would otherwise wrap those as well.
      if (const ScriptValue* script = value.AsScript()) {
        return PushHeld(state, static_cast<const LuaHeld*>(script));
      }
      const SharedObject& object = *value.As<SharedObject>();
      if (const LuaTable* table = TableOfObject(object)) {
        return PushHeld(state, table->GetHeld().get());
      }
      if (object.type == &ClassOf<Class>()) {
        return PushClass(state, static_cast<const Class*>(object.object.get()));
      }
      return PushShared(state, *object.type, object.object.get(), [&] { return object.object; });
    }
    case Value::Kind::Callable:
      return PushCallback(state, value);
    default:
      return lua_pushnumber(state, value.ToDouble());
  }
}

}  // namespace scenix
