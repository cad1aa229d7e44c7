/*
 * Moves values between C++ memory and the Lua stack in both directions, and scores how well a
 * script's value fits a declared parameter type. Reading with a known type builds the value in raw
 * memory; reading without one goes through ReadAny, which picks a Value by what the script holds
 * and recurses through ReadTable. Pushing first tries what makes nothing new, then builds tables,
 * strings or userdata. Shared and engine objects are remembered in per-class and per-id tables, so
 * a repeated push finds the same userdata. Stack indexes must be absolute in most readers, because
 * they push while they work.
 */
#include "engine/lua/lua_value.h"

#include <cmath>
#include <cstring>
#include <lua.hpp>
#include <new>
#include <string>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

// ReadTable starts at depth 0 and throws when it reaches this depth, so 100 nested tables are read
// and the 101st is refused. This is also what ends the recursion for a table that contains itself.
constexpr int kDeepest = 100;  // tables inside of tables

// A function of a script as a Value: it has no declared type.
class ScriptDelegate final : public AnyDelegate {
 public:
  explicit ScriptDelegate(std::shared_ptr<LuaHeld> function) : function_(std::move(function)) {}
  const TypeInfo* Type() const noexcept override { return nullptr; }
  const void* Get() const noexcept override { return nullptr; }
  // PushCallback asks for this to push the original function back instead of wrapping it a second
  // time.
  std::shared_ptr<ScriptFunction> Script() const override { return function_; }

 private:
  std::shared_ptr<LuaHeld> function_;
};

// Works by the distance from Vector2, so both enums must list the vector kinds in the same order.
// Only meaningful for forms that pass IsVector.
CValues::Type CTypeOf(Form form) noexcept {
  return static_cast<CValues::Type>(CValues::Vector2 + static_cast<int>(form) -
                                    static_cast<int>(Form::Vector2));
}
// A range test: Vector2 must stay the first and Color the last of the vector forms, with nothing
// else between them.
bool IsVector(Form form) noexcept {
  return form >= Form::Vector2 && form <= Form::Color;
}

// Engine and shared objects are named by their class, where Lua itself would only say "userdata".
std::string NameOfValue(lua_State* state, int index) {
  const ScriptObject* object = ScriptObject::At(state, index);
  return object == nullptr ? luaL_typename(state, index) : object->type->GetFullName();
}

[[noreturn]] void ThrowMisfit(lua_State* state, int index, const std::string& wanted) {
  throw Error("expected " + wanted + ", got " + NameOfValue(state, index));
}

// The name a script's author would know, for error messages. An Optional is named by what it
// holds, and a class without a full name falls back to the name of the type.
std::string NameOfType(const TypeInfo& type) {
  if (type.IsNumber()) return "number";
  if (IsVector(type.form)) return "vector";
  switch (type.form) {
    case Form::Bool:
      return "boolean";
    case Form::Text:
    case Form::TextView:
    case Form::Bytes:
      return "string";
    case Form::Type:
      return "class";
    case Form::List:
    case Form::Map:
      return "table";
    case Form::Callback:
      return "function";
    case Form::Optional:
      return NameOfType(*type.item);
    default:
      return type.type == nullptr || type.type->GetFullName().empty() ? type.GetName()
                                                                      : type.type->GetFullName();
  }
}

// A whole number as a script gives it: the fraction is cut, what no int64 holds is cut to the
// nearest, but for masks that fill all 64 bits.
int64_t Whole(double number) noexcept {
  // The range is checked before the cast, since casting a double that int64 can't hold is
  // undefined. 2.7 gives 2 and -2.7 gives -2.
  if (std::abs(number) < 0x1p63) return static_cast<int64_t>(number);
  if (number >= 0x1p63) {
    // From 2^63 up to 2^64 the bits of the unsigned number are kept: 2^63 becomes the int64 with
    // only the top bit set, which StoreWhole then writes unchanged to a UInt64.
    return number < 0x1p64 ? static_cast<int64_t>(static_cast<uint64_t>(number)) : INT64_MAX;
  }
  // NaN fails every comparison and ends here as 0. Exactly -2^63 also comes here, and INT64_MIN is
  // its exact value.
  return number < 0 ? INT64_MIN : 0;
}

template <class T>
void Store(void* memory, T value) noexcept {
  std::memcpy(memory, &value, sizeof(T));
}

// An integer narrower than 64 bits wraps: 300 stored as UInt8 is 44, and -1 stored as UInt16 is
// 65535. Copying from the front of `number` takes the lower bytes only on a little-endian machine.
void StoreWhole(void* memory, const TypeInfo& type, int64_t number) noexcept {
  if (type.form == Form::Float)
    Store(memory, static_cast<float>(number));
  else if (type.form == Form::Double)
    Store(memory, static_cast<double>(number));
  else
    std::memcpy(memory, &number, type.size);  // the lower bytes
}

}  // namespace

void ReadNumber(lua_State* state, int index, const TypeInfo& type, void* memory) {
  // lua_isnumber also accepts a string that can be converted, so "12" is read as 12.
  if (lua_isnumber(state, index) != 0) {
    const double number = lua_tonumber(state, index);
    if (type.form == Form::Double)
      Store(memory, number);
    else if (type.form == Form::Float)
      Store(memory, static_cast<float>(number));
    else
      StoreWhole(memory, type, Whole(number));
    return;
  }
  // What Lua doesn't see as a number may still be a boxed 64-bit integer. Its bits are copied
  // without passing through a double, so values beyond 2^53 stay exact for integer targets.
  const CValues::Type wide = LuaCore::Current().GetCValues().TypeAt(state, index);
  if (wide != CValues::Int64 && wide != CValues::UInt64) ThrowMisfit(state, index, "number");
  int64_t number;
  std::memcpy(&number, lua_topointer(state, index), sizeof(number));
  // Without the unsigned cast, 2^64 - 1 would arrive in a double as -1.
  if (wide == CValues::UInt64 && type.form == Form::Double)
    Store(memory, static_cast<double>(static_cast<uint64_t>(number)));
  else
    StoreWhole(memory, type, number);
}

namespace {

// Text where it lies in the script. A number becomes its text, as everywhere in scripts.
std::string_view TextAt(lua_State* state, int index) {
  // Nil reads as empty text. The returned view points into Lua's own string, so it is only good
  // while that string stays reachable, normally in its stack slot.
  if (lua_isnoneornil(state, index)) return {};
  if (lua_type(state, index) == LUA_TNUMBER) {
    // lua_tostring makes a new string and may raise, so a copy is converted inside Protect. The
    // result then replaces the number at `index`, which keeps the text alive for the view. The
    // index must be absolute, as the push moves the top.
    lua_pushvalue(state, index);
    Protect(state, 1, [](lua_State* inner) {
      lua_tostring(inner, 1);
      return 1;
    });
    lua_replace(state, index);
  }
  if (lua_type(state, index) != LUA_TSTRING) ThrowMisfit(state, index, "string");
  size_t length = 0;
  const char* text = lua_tolstring(state, index, &length);
  return {text, length};
}

// Vectors are also read from tables: {x = 1, y = 2} or {1, 2}.
void ReadVector(lua_State* state, int index, const TypeInfo& type, void* memory) {
  const CValues::Type wanted = CTypeOf(type.form);
  if (LuaCore::Current().GetCValues().TypeAt(state, index) == wanted) {
    std::memcpy(memory, lua_topointer(state, index), type.size);
    return;
  }
  if (lua_type(state, index) != LUA_TTABLE) ThrowMisfit(state, index, NameOfType(type));
  static constexpr const char* kFields[2][4] = {{"x", "y", "z", "w"}, {"r", "g", "b", "a"}};
  // The type's size decides how many components are read: 12 bytes are three floats, so x, y and
  // z.
  const int count = static_cast<int>(type.size / sizeof(float));
  lua_pushvalue(state, index);
  // lua_getfield may run an __index metamethod, which can raise, so the fields are fetched inside
  // Protect. Each name is tried first, and the position only where that name gives nil.
  Protect(state, 1, [&](lua_State* inner) {
    for (int i = 0; i < count; ++i) {
      lua_getfield(inner, 1, kFields[type.form == Form::Color][i]);
      if (lua_isnil(inner, -1)) {
        lua_pop(inner, 1);
        lua_rawgeti(inner, 1, i + 1);
      }
    }
    return count;
  });
  for (int i = 0; i < count; ++i) {
    // The components lie on top of the stack in order: with three of them, i = 0 is at -3 and i =
    // 2 at -1. A missing one is nil and is refused here, as is a string of digits.
    const int at = i - count;
    if (lua_type(state, at) != LUA_TNUMBER) ThrowMisfit(state, index, NameOfType(type));
    static_cast<float*>(memory)[i] = static_cast<float>(lua_tonumber(state, at));
  }
  lua_pop(state, count);
}

// An engine object is stored as its int32 id, with 0 for nil. Shared objects have id 0 and so are
// a misfit. Whether the object is still alive isn't looked up here.
void ReadObject(lua_State* state, int index, const TypeInfo& type, void* memory) {
  int32_t id = 0;
  if (!lua_isnoneornil(state, index)) {
    const ScriptObject* object = ScriptObject::At(state, index);
    if (object == nullptr || object->id == 0 || !object->type->IsA(*type.type)) {
      ThrowMisfit(state, index, type.type->GetFullName());
    }
    id = object->id;
  }
  Store(memory, id);
}

void ReadList(lua_State* state, int index, const TypeInfo& type, void* list) {
  // Only items 1 up to Lua's length of the table are read; other keys are ignored.
  const int count = static_cast<int>(lua_objlen(state, index));
  for (int i = 1; i <= count; ++i) {
    lua_rawgeti(state, index, i);
    // Each item gets a frame of its own. Keep() follows ReadValue, so that an item counts as made
    // only when reading it didn't throw.
    CallFrame frame;
    ReadValue(state, lua_gettop(state), *type.item, frame.Place(*type.item));
    frame.Keep();
    type.list->add(list, frame[0]);
    lua_pop(state, 1);
  }
}

void ReadMap(lua_State* state, int index, const TypeInfo& type, void* map) {
  lua_pushnil(state);
  while (lua_next(state, index) != 0) {
    CallFrame frame;
    lua_pushvalue(state, -2);  // reading may change its place, which the walk needs
    ReadValue(state, lua_gettop(state), *type.key, frame.Place(*type.key));
    frame.Keep();
    // The stack now holds key, value and the copy of the key, so the value is one below the top.
    ReadValue(state, lua_gettop(state) - 1, *type.item, frame.Place(*type.item));
    frame.Keep();
    type.map->set(map, frame[0], frame[1]);
    // Drops the copy and the value but leaves the key, from which lua_next finds the next entry.
    lua_pop(state, 2);
  }
}

// A list or map that scripts hand over as a table, or as a shared one of any type: copied.
void ReadContainer(lua_State* state, int index, const TypeInfo& type, void* memory) {
  if (lua_isnoneornil(state, index) || lua_istable(state, index)) {
    type.create(memory);
    if (lua_istable(state, index)) {
      try {
        (type.form == Form::List ? ReadList : ReadMap)(state, index, type, memory);
      } catch (...) {
        // The container was already made but the caller won't get it, so it has to be destroyed
        // here before the error goes on.
        type.destroy(memory);
        throw;
      }
    }
    return;
  }
  const ScriptObject* object = ScriptObject::At(state, index);
  const TypeInfo* shared = object == nullptr ? nullptr : object->type->GetContainer();
  if (shared == nullptr) ThrowMisfit(state, index, "table");
  // Goes through a Value, so the item types of the two containers needn't be the same, as long as
  // fromValue can convert them.
  type.fromValue(memory, shared->toValue(object->shared.get()));
}

// Nil makes an empty callback. A function written in Lua is held directly, while a C function is
// read as a Value first, so that a C++ callback pushed earlier is found again by CallbackAt.
void ReadCallback(lua_State* state, int index, const TypeInfo& type, void* memory) {
  if (lua_isnoneornil(state, index))
    type.create(memory);
  else if (lua_type(state, index) == LUA_TFUNCTION && !lua_iscfunction(state, index))
    type.callback->fromScript(memory, LuaCore::Current().Hold(state, index));
  else if (lua_type(state, index) == LUA_TFUNCTION)
    type.fromValue(memory, ReadValue(state, index));  // it may be a callback of C++
  else
    ThrowMisfit(state, index, "function");
}

// A table is data, and is copied, unless it has a metatable: then it is an object of the scripts.
Value ReadTable(lua_State* state, int index, int depth);

Value ReadAny(lua_State* state, int index, int depth) {
  LuaCore& core = LuaCore::Current();
  switch (lua_type(state, index)) {
    case LUA_TNONE:
    case LUA_TNIL:
      return {};
    case LUA_TBOOLEAN:
      return lua_toboolean(state, index) != 0;
    case LUA_TNUMBER: {
      const double number = lua_tonumber(state, index);
      // Lua has doubles only, so a whole number becomes an Int64 and the rest stay doubles: 3 is
      // Int64, 2.5 is a double. Infinity and NaN fail this test and stay doubles too.
      if (number == std::trunc(number) && std::abs(number) < 0x1p63) {
        return static_cast<int64_t>(number);
      }
      return number;
    }
    case LUA_TSTRING:
      return TextAt(state, index);
    case LUA_TFUNCTION:
      if (const Value* callback = CallbackAt(state, index)) return *callback;
      return Value(std::shared_ptr<const AnyDelegate>(
          std::make_shared<ScriptDelegate>(core.Hold(state, index))));
    case LUA_TTABLE:
      if (const Class* type = ClassAt(state, index)) return ToValue(type);
      // lua_getmetatable pushes nothing when it returns 0, so only the other path has something to
      // pop. A table with a metatable leaves the switch and is held by reference.
      if (lua_getmetatable(state, index) == 0) return ReadTable(state, index, depth);
      lua_pop(state, 1);
      break;
    default:
      if (const ScriptObject* object = ScriptObject::At(state, index)) {
        if (object->id != 0) {
          // The token is the instance id itself, widened to the size of a pointer.
          return Ref<Object>::FromToken(reinterpret_cast<void*>(intptr_t{object->id}));
        }
        // Lists and maps of Values come back as the same shared object and not as a copy, so a
        // change on one side is seen on the other.
        if (object->type == &SharedClass<ValueList>()) {
          return std::static_pointer_cast<ValueList>(object->shared);
        }
        if (object->type == &SharedClass<ValueMap>()) {
          return std::static_pointer_cast<ValueMap>(object->shared);
        }
        if (object->IsAbsent()) return {};
        if (object->isLent) {
          throw Error(object->type->GetFullName() + " is lent to this call only: nobody shares it");
        }
        return SharedObject{object->shared, object->type};
      }
      const CValues::Type type = core.GetCValues().TypeAt(state, index);
      if (type == CValues::Int64 || type == CValues::UInt64) {
        int64_t number;
        std::memcpy(&number, lua_topointer(state, index), sizeof(number));
        return number;
      }
      // A vector has no kind of its own in a Value and becomes a list of its floats: a Vector3
      // gives three items.
      if (type != CValues::Other) {
        const auto* numbers = static_cast<const float*>(lua_topointer(state, index));
        return ValueList(numbers, numbers + CValues::SizeOf(type) / sizeof(float));
      }
  }
  // What has no C++ form, such as a table with a metatable or a coroutine, is held in the runtime
  // and travels as a reference. PushValue recognizes LuaReference and gives the script the same
  // thing back.
  return SharedObject{core.Hold(state, index), &ClassOf<LuaReference>()};
}

// Map keys are text, so 7 becomes "7", while 1.5 or a boolean is refused. A number isn't handed to
// TextAt, which would replace it on the stack while lua_next still needs it.
std::string KeyAt(lua_State* state, int index) {
  if (lua_type(state, index) == LUA_TSTRING) return std::string(TextAt(state, index));
  const double number = lua_tonumber(state, index);
  if (lua_type(state, index) != LUA_TNUMBER || number != std::trunc(number)) {
    ThrowMisfit(state, index, "text or a whole number as key");
  }
  return ToText(static_cast<int64_t>(number));
}

// Items 1 to `length` go into a list and all other entries into a map. {10, 20} gives a list; {10,
// 20, x = 5} gives a map with the keys "x", "1" and "2"; an empty table gives an empty map.
Value ReadTable(lua_State* state, int index, int depth) {
  if (depth == kDeepest) throw Error("a table that contains itself");
  ValueList list;
  const int length = static_cast<int>(lua_objlen(state, index));
  for (int i = 1; i <= length; ++i) {
    lua_rawgeti(state, index, i);
    list.push_back(ReadAny(state, lua_gettop(state), depth + 1));
    lua_pop(state, 1);
  }
  ValueMap map;
  lua_pushnil(state);
  while (lua_next(state, index) != 0) {
    const int value = lua_gettop(state);
    // A key that is no number counts as 0, so it falls outside 1 to `length` and goes to the map.
    // Keys inside that range are in the list already and are skipped.
    const double number =
        lua_type(state, value - 1) == LUA_TNUMBER ? lua_tonumber(state, value - 1) : 0;
    if (number < 1 || number > length || number != std::trunc(number)) {
      map.Set(KeyAt(state, value - 1), ReadAny(state, value, depth + 1));
    }
    lua_pop(state, 1);
  }
  if (map.Empty() && length > 0) return list;
  for (int i = 0; i < length; ++i) map.Set(ToText(i + 1), std::move(list[static_cast<size_t>(i)]));
  return map;
}

// The type of the deleter is the mark: a pointer made with LentObject owns nothing for longer than
// the call.
bool IsLent(const std::shared_ptr<void>& object) noexcept {
  return std::get_deleter<LentObject>(object) != nullptr;
}

// An object that scripts know already. If it was lent to them and is shared now, it becomes theirs.
template <class F>
bool PushKnownShared(lua_State* state, const Class& type, const void* address,
                     const F& share) noexcept {
  // On false the stack is as it was, and `share` hasn't been called.
  if (!PushKnown(state, type, address)) return false;
  auto* known = static_cast<ScriptObject*>(lua_touserdata(state, -1));
  if (known->isLent) [[unlikely]] {
    std::shared_ptr<void> shared = share();
    // Must be asked before the move below, which empties `shared`. If the new pointer is lent as
    // well, the object stays lent.
    known->isLent = IsLent(shared);
    known->shared = std::move(shared);
  }
  return true;
}

// `share` makes the std::shared_ptr<void> in raw memory: the runtime owns it from the start.
template <class F>
void PushShared(lua_State* state, const Class& type, const void* address, const F& share) {
  if (PushKnownShared(state, type, address, share)) return;
  // The metatable and the userdata may raise while they are made, so both come before share():
  // until then there is no shared pointer that a jump out of here could leak.
  LuaCore::Current().PushMetatable(state, type);
  auto* object = static_cast<ScriptObject*>(lua_newuserdata(state, sizeof(ScriptObject)));
  new (object) ScriptObject{&ScriptObject::kMark, &type, 0, false, share()};
  object->isLent = IsLent(object->shared);
  lua_pushvalue(state, -2);
  // Set only after the object is complete, so that no metamethod can meet raw memory.
  lua_setmetatable(state, -2);
  // Slot 1 of the metatable is the table of known objects by address, which PushKnown searches.
  // The entry makes the next push of the same address find this userdata.
  lua_rawgeti(state, -2, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_pushvalue(state, -3);
  lua_rawset(state, -3);
  lua_pop(state, 1);
  // Takes out the metatable from under the object, leaving one value.
  lua_remove(state, -2);
}

bool PushKnownObject(lua_State* state, int32_t id) noexcept {
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetObjects());
  lua_rawgeti(state, -1, id);
  lua_remove(state, -2);
  // Nil for an id with no living object is already the right answer and counts as pushed. False is
  // left for one case: the object lives but has no userdata yet.
  if (!lua_isnil(state, -1) || ObjectTable::Find(id) == nullptr) return true;
  lua_pop(state, 1);
  return false;
}

void PushObject(lua_State* state, int32_t id) {
  if (PushKnownObject(state, id)) return;
  // Find can't be null here, as PushKnownObject returns false only for a living object.
  const Class* made = ObjectTable::Find(id)->GetClass();
  const Class& type = made == nullptr ? ClassOf<Object>() : *made;
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().GetObjects());
  auto* object = static_cast<ScriptObject*>(lua_newuserdata(state, sizeof(ScriptObject)));
  new (object) ScriptObject{&ScriptObject::kMark, &type, id, false, nullptr};
  LuaCore::Current().PushMetatable(state, type);
  lua_setmetatable(state, -2);
  lua_pushvalue(state, -1);
  // Stored by id, so that later pushes give the same userdata and scripts can compare objects or
  // use them as keys.
  lua_rawseti(state, -3, id);
  lua_remove(state, -2);
}

// A function of this environment's scripts is pushed as itself.
void PushCallback(lua_State* state, const Value& value) {
  const auto& callback = **value.As<std::shared_ptr<const AnyDelegate>>();
  // A function held by another environment isn't pushed directly, since its reference means
  // nothing in this registry; it is called through a wrapper like any C++ callback.
  const auto* script = static_cast<const LuaHeld*>(callback.Script().get());
  if (script != nullptr && &script->Core() == &LuaCore::Current())
    PushHeld(state, script);
  else
    PushCallbackFunction(state, value);
}

// A whole number that a Lua number holds exactly is one, so that it can be a table's key.
template <class T>
void PushWide(lua_State* state, CValues::Type type, T number) {
  // A double holds every whole number up to 2^53 exactly, but not 2^53 + 1, which is pushed boxed.
  // For an unsigned T, `number >= 0` is already true, so the wrapped -kExact is never compared.
  constexpr T kExact = T{1} << 53;
  if (number <= kExact && (number >= 0 || number >= -kExact))
    lua_pushnumber(state, static_cast<lua_Number>(number));
  else
    LuaCore::Current().GetCValues().Push(state, type, &number);
}

// The values of a type that has no short way: the runtime owns the Value while it is pushed.
void PushThroughValue(lua_State* state, const TypeInfo& type, const void* value) {
  // Errors in Lua may jump over C++ destructors, so the Value lives in a box on the Lua stack
  // instead of in a local variable.
  Value& box = PushValueBox(state);
  // noexcept keeps a C++ exception from unwinding through Lua's frames: it ends the program
  // instead.
  [&]() noexcept { box = type.toValue(value); }();
  PushValue(state, box);
  lua_remove(state, -2);
}

template <class T>
T As(const void* value) noexcept {
  return *static_cast<const T*>(value);
}

}  // namespace

// Only its address counts; the content is never compared.
const char ScriptObject::kMark = 0;

const ScriptObject* ScriptObject::At(lua_State* state, int index) noexcept {
  // lua_touserdata is null for other types. A light userdata has length 0, so the size test
  // rejects it before `mark` is read through a pointer that could point anywhere.
  const auto* object = static_cast<const ScriptObject*>(lua_touserdata(state, index));
  // What has a length is no plain pointer.
  const bool isOurs = object != nullptr && lua_objlen(state, index) == sizeof(ScriptObject) &&
                      object->mark == &kMark;
  return isOurs ? object : nullptr;
}

// Uses raw access only, so no metamethod runs. On success one value is left on the stack, on
// failure nothing.
bool PushKnown(lua_State* state, const Class& type, const void* address) noexcept {
  const int metatable = LuaCore::Current().FindMetatable(type);
  if (metatable == 0) return false;
  lua_rawgeti(state, LUA_REGISTRYINDEX, metatable);
  lua_rawgeti(state, -1, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_rawget(state, -2);
  const bool found = !lua_isnil(state, -1);
  // The value takes the place of the metatable at the bottom, so that one pop then removes the
  // table above it.
  if (found) lua_replace(state, -3);
  lua_pop(state, found ? 1 : 3);
  return found;
}

// Expects a class that already has a metatable in this environment, as FindMetatable's 0 isn't
// handled here.
void Forget(lua_State* state, const Class& type, const void* address) noexcept {
  lua_rawgeti(state, LUA_REGISTRYINDEX, LuaCore::Current().FindMetatable(type));
  lua_rawgeti(state, -1, 1);
  lua_pushlightuserdata(state, const_cast<void*>(address));
  lua_pushnil(state);
  lua_rawset(state, -3);
  lua_pop(state, 2);
}

void* ReceiverAt(lua_State* state, int index, const Class& owner) {
  const ScriptObject* object = ScriptObject::At(state, index);
  if (object == nullptr || !object->type->IsA(owner)) {
    throw Error("expected " + owner.GetFullName() + " before the \":\", got " +
                NameOfValue(state, index));
  }
  // Upcast is needed because a base class may lie at another address than the whole object. An
  // absent shared object has id 0 too, but goes on to the lookup below.
  if (object->id == 0 && !object->IsAbsent()) {
    return object->type->Upcast(object->shared.get(), owner);
  }
  Object* alive = ObjectTable::Find(object->id);
  if (alive == nullptr) throw NullReference("call on an absent " + object->type->GetFullName());
  return alive;
}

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
    // LuaReference is excluded because its object is a held script value, not something listed by
    // address; PushValue hands it to PushHeld.
    case Form::Shared: {
      const Value shared = type.toValue(value);
      const SharedObject* object = shared.As<SharedObject>();
      if (shared.IsNone()) lua_pushnil(state);
      return shared.IsNone() || (object != nullptr && object->type != &ClassOf<LuaReference>() &&
                                 PushKnownShared(state, *object->type, object->object.get(),
                                                 [&] { return object->object; }));
    }
    // Text, 64-bit integers, vectors and containers may need a new Lua object, and making one can
    // raise, so they are left to PushValue.
    default:
      return false;
  }
}

void PushHeld(lua_State* state, const LuaHeld* value) {
  if (value == nullptr) return lua_pushnil(state);
  // A reference is a slot number in one environment's registry. In another it would name an
  // unrelated value, so this raises, and luaL_error doesn't return.
  if (&value->Core() != &LuaCore::Current()) {
    luaL_error(state, "a value of another script environment");
  }
  lua_rawgeti(state, LUA_REGISTRYINDEX, value->Reference());
}

void PushValue(lua_State* state, const TypeInfo& type, const void* value) {
  // Whatever gets past this line has to be made, so an Object in the switch below is a living one
  // that this environment hasn't seen.
  if (PushAtOnce(state, type, value)) return;
  switch (type.form) {
    case Form::Int64:
      return PushWide(state, CValues::Int64, As<int64_t>(value));
    case Form::UInt64:
      return PushWide(state, CValues::UInt64, As<uint64_t>(value));
    case Form::Text: {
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
      return LuaCore::Current().GetCValues().Push(state, CTypeOf(type.form), value);
    case Form::Object:
      return PushObject(state, As<int32_t>(value));
    case Form::Type:
      return PushClass(state, As<const Class*>(value));
    case Form::Optional:
      // An Optional is handled as a list of no or one item.
      if (type.list->size(value) == 0) return lua_pushnil(state);
      return PushValue(state, *type.item, type.list->at(value, 0));
    // A typed list becomes a new table, a copy that scripts may change freely; item 0 goes to
    // Lua's index 1.
    case Form::List: {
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
      // The callback is a plain function pointer and can't capture, so the state and the type
      // travel through this struct.
      struct Context {
        lua_State* state;
        const TypeInfo& type;
      } context{state, type};
      return type.map->each(value, &context, [](void* to, const void* key, const void* item) {
        const auto& [state, type] = *static_cast<Context*>(to);
        PushValue(state, *type.key, key);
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
    case Value::Kind::Text:
      return PushValue(state, TypeOf<std::string>(), value.AsText());
    case Value::Kind::Bytes:
      return PushValue(state, TypeOf<Bytes>(), value.AsBytes());
    // Unlike a typed list, a ValueList isn't copied: scripts get a userdata that shares ownership
    // of it.
    case Value::Kind::List: {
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
      const SharedObject& object = *value.As<SharedObject>();
      if (object.type == &ClassOf<LuaReference>()) {
        return PushHeld(state, static_cast<const LuaHeld*>(object.object.get()));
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

Value ReadValue(lua_State* state, int index) {
  return ReadAny(state, index, 0);
}

// Cases use placement new or create, so `memory` must hold no live value: an old one would be
// overwritten without its destructor.
void ReadValue(lua_State* state, int index, const TypeInfo& type, void* memory) {
  switch (type.form) {
    case Form::Bool:
      // Nil reads as false, but other values aren't judged by Lua's truthiness: a number is a
      // misfit.
      if (!lua_isboolean(state, index) && !lua_isnoneornil(state, index)) {
        ThrowMisfit(state, index, "boolean");
      }
      return Store(memory, lua_toboolean(state, index) != 0);
    case Form::Text:
      new (memory) std::string(TextAt(state, index));
      return;
    case Form::TextView:
      // The view isn't a copy, so the argument must stay on the stack for as long as the view is
      // used.
      new (memory) std::string_view(TextAt(state, index));
      return;
    case Form::Bytes: {
      const std::string_view text = TextAt(state, index);
      new (memory) Bytes(text.begin(), text.end());
      return;
    }
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
    case Form::Quaternion:
    case Form::Color:
      return ReadVector(state, index, type, memory);
    case Form::Object:
      return ReadObject(state, index, type, memory);
    case Form::List:
    case Form::Map:
      return ReadContainer(state, index, type, memory);
    case Form::Optional: {
      type.create(memory);
      if (lua_isnoneornil(state, index)) return;
      CallFrame frame;
      ReadValue(state, index, *type.item, frame.Place(*type.item));
      frame.Keep();
      return type.list->add(memory, frame[0]);
    }
    case Form::Callback:
      return ReadCallback(state, index, type, memory);
    case Form::Value:
      new (memory) Value(ReadValue(state, index));
      return;
    case Form::Script:
      return type.script->read(state, index, memory);
    // These are read without a type first, and fromValue then converts the Value or refuses it.
    case Form::Type:
    case Form::Shared:
    case Form::Record:
      return type.fromValue(memory, ReadValue(state, index));
    default:
      return ReadNumber(state, index, type, memory);
  }
}

namespace {

// Scores steer overloads: 3 gives 5 for an int and 4 for a double, while 3.5 gives 5 for a double
// and 2 for an int. A whole number out of range still fits, with 3.
int FitNumber(lua_State* state, int index, const TypeInfo& type) noexcept {
  const bool isFloating = type.form == Form::Float || type.form == Form::Double;
  if (lua_type(state, index) != LUA_TNUMBER) {
    const CValues::Type wide = LuaCore::Current().GetCValues().TypeAt(state, index);
    if (wide != CValues::Int64 && wide != CValues::UInt64) return 0;
    // A boxed 64-bit integer fits 8-byte integers perfectly; others might lose part of it.
    return type.size == 8 && !isFloating ? 5 : 2;
  }
  const double number = lua_tonumber(state, index);
  if (isFloating) return number == std::trunc(number) ? 4 : 5;
  if (number != std::trunc(number)) return 2;
  const bool isSigned = type.form == Form::Int8 || type.form == Form::Int16 ||
                        type.form == Form::Int32 || type.form == Form::Int64;
  // The bits left for the value: Int8 has 7, so -128 to 127 fits; UInt8 has 8, so 0 to 255 does.
  const double bits = 8.0 * type.size - (isSigned ? 1 : 0);
  return number < std::exp2(bits) && number >= (isSigned ? -std::exp2(bits) : 0) ? 5 : 3;
}

// Plain tables are copied to a shared list or map of Values.
int FitTable(lua_State* state, int index, const TypeInfo& type) noexcept {
  if (lua_getmetatable(state, index) != 0) {
    lua_pop(state, 1);
    return 0;
  }
  // Follows ReadTable, which makes a map of an empty table.
  const bool hasItems = lua_objlen(state, index) > 0;
  return type.type == (hasItems ? &SharedClass<ValueList>() : &SharedClass<ValueMap>()) ? 4 : 0;
}

int FitObject(lua_State* state, int index, const TypeInfo& type) noexcept {
  const ScriptObject* object = ScriptObject::At(state, index);
  if (object == nullptr) return lua_istable(state, index) ? FitTable(state, index, type) : 0;
  // A parameter type without a class accepts any shared container, below a perfect fit since it
  // has to be converted.
  if (type.type == nullptr) return object->type->GetContainer() == nullptr ? 0 : 4;
  if (!object->type->IsA(*type.type)) return 0;
  // The exact class beats a base class, so the most specific overload wins.
  return object->type == type.type ? 5 : 4;
}

}  // namespace

int Fit(lua_State* state, int index, const TypeInfo& type) noexcept {
  const int kind = lua_type(state, index);
  // A Value takes anything, so it scores low and gives way to overloads with a closer type.
  if (type.form == Form::Value) return 2;
  if (type.form == Form::Optional) return kind == LUA_TNIL ? 5 : Fit(state, index, *type.item);
  if (kind == LUA_TNIL) return type.IsNumber() || IsVector(type.form) ? 0 : 2;
  if (type.IsNumber()) return FitNumber(state, index, type);
  switch (type.form) {
    case Form::Bool:
      return kind == LUA_TBOOLEAN ? 5 : 0;
    case Form::Text:
    case Form::TextView:
      // A number can be read as text, but any overload that takes numbers should win.
      return kind == LUA_TSTRING ? 5 : kind == LUA_TNUMBER ? 1 : 0;
    case Form::Bytes:
      return kind == LUA_TSTRING ? 4 : 0;
    case Form::Type:
      return ClassAt(state, index) != nullptr ? 5 : 0;
    case Form::List:
    case Form::Map: {
      if (kind != LUA_TTABLE) return FitObject(state, index, type);
      // An empty table counts as a map, yet still fits a list with 3, so it works where only a
      // list is offered.
      const bool isList = lua_objlen(state, index) > 0;
      return isList == (type.form == Form::List) ? 5 : 3;
    }
    case Form::Callback:
      return kind == LUA_TFUNCTION ? 5 : 0;
    case Form::Script:
      return type.script->fits(state, index) ? 5 : 0;
    default:
      if (!IsVector(type.form)) return FitObject(state, index, type);
      // Judged by being a table only; ReadVector checks the components later and may still throw.
      if (kind == LUA_TTABLE) return 3;
      return LuaCore::Current().GetCValues().TypeAt(state, index) == CTypeOf(type.form) ? 5 : 0;
  }
}

void ReadResults(lua_State* state, int first, const FunctionType& type, void* const* slots,
                 void* result) {
  // `first` is negative: with 5 values on the stack and first = -3, reading starts at index 3. The
  // absolute index stays right while reading pushes values.
  int index = lua_gettop(state) + 1 + first;
  if (type.result != nullptr) {
    try {
      ReadValue(state, index++, *type.result, result);
    } catch (const Error& error) {
      throw Error(std::string("result of a script function: ") + error.what());
    }
  }
  for (size_t i = 0; i < type.parameters.size(); ++i) {
    const Parameter& parameter = type.parameters[i];
    // In parameters have no result, so `index` doesn't move for them, while `i` still counts them.
    // With one In and one Out parameter, the Out value is written to slots[1].
    if (parameter.way == Parameter::Way::In) continue;
    // The slot already holds a live value, so the new one is made in a frame and then assigned,
    // not built over it.
    CallFrame frame;
    ReadValue(state, index++, *parameter.type, frame.Place(*parameter.type));
    frame.Keep();
    parameter.type->Assign(slots[i], frame[0]);
  }
}

}  // namespace scenix
