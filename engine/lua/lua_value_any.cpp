/*
 * Turns whatever is at a Lua stack index into an untyped Value, and runs work on Lua values that
 * C++ holds by reference. ReadValue copies plain data out and gives back objects that scripts
 * wrap; tables, vectors and functions without a C++ counterpart stay in Lua and are held through
 * HoldAtHome. LuaHeld::Open is the step that copies such a value's contents, one level deep, since
 * ReadTable sends nested tables through ReadValue again. RunOnHeld enters the core that owns the
 * reference, calls the given work under Protect and converts its results with ReadValue.
 */
#include <cmath>
#include <cstring>
#include <lua.hpp>
#include <optional>
#include <string>
#include <utility>

#include "engine/base/error.h"
#include "engine/lua/foreign_value.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_threads.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/lua/table_walk.h"
#include "engine/lua/view.h"
#include "engine/object/class.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

// Beyond 2^53 an Int64 would come back as another type.
Value ValueOfNumber(double number) noexcept {
  // NaN differs from its own trunc and infinity exceeds the bound, so both stay doubles and don't
  // reach the cast, which couldn't represent them. 3.0 becomes Int64 3; 2.5 stays a double.
  if (number != std::trunc(number) || std::abs(number) > 0x1p53) return number;
  return static_cast<int64_t>(number);
}

Value ValueOfObject(const ScriptObject& object) {
  RequireThreadFor(*object.type);
  if (object.id != 0) return Ref<Object>::FromToken(reinterpret_cast<void*>(intptr_t{object.id}));
  // Lists and maps return to their own kinds of Value here; further down they would become a plain
  // SharedObject.
  if (object.type == &SharedClass<ValueList>()) {
    return std::static_pointer_cast<ValueList>(object.shared);
  }
  if (object.type == &SharedClass<ValueMap>()) {
    return std::static_pointer_cast<ValueMap>(object.shared);
  }
  if (object.IsAbsent()) return {};
  // A Value can outlive the call that lent the object, so none is made from it.
  if (object.isLent) {
    throw Error(object.type->GetFullName() + " is lent to this call only: nobody shares it");
  }
  return SharedObject{object.shared, object.type};
}

// Copies the payload of a 64-bit cdata. The caller must have matched T with TypeAt first: nothing
// here checks the type or the size.
template <class T>
T WideAt(lua_State* state, int index) noexcept {
  T number;
  std::memcpy(&number, lua_topointer(state, index), sizeof(number));
  return number;
}

bool IsListKey(lua_State* state, int index, int length) noexcept {
  // Text such as "1" counts as 0 and fails the range, so it remains a map key.
  const double key = lua_type(state, index) == LUA_TNUMBER ? lua_tonumber(state, index) : 0;
  return key >= 1 && key <= length && key == std::trunc(key);
}

std::string KeyAt(lua_State* state, int index) {
  if (lua_type(state, index) == LUA_TSTRING) return std::string(TextAt(state, index));
  // The key on the stack must stay a number: converting it in place, as lua_tolstring does, would
  // confuse lua_next during a walk.
  const Value key = ReadValue(state, index);
  if (!key.IsNumber()) ThrowMisfit(state, index, "text or a number as key");
  return ToText(key);
}

// A list when its keys are 1, 2, 3 and so on.
Value ReadTable(lua_State* state, int index) {
  // {10, 20, x = 5} has length 2 but isn't a plain list: the walk stores x, then the items already
  // read are added under the keys 1 and 2 as text. An empty table gives an empty map.
  ValueList list;
  const int length = static_cast<int>(lua_objlen(state, index));
  for (int i = 1; i <= length; ++i) {
    lua_rawgeti(state, index, i);
    list.push_back(ReadValue(state, lua_gettop(state)));
    lua_pop(state, 1);
  }
  if (length > 0 && IsPlainList(state, index)) return list;
  ValueMap map;
  ForEachEntry(state, index, [&](int key, int item) {
    if (!IsListKey(state, key, length)) map.Set(KeyAt(state, key), ReadValue(state, item));
  });
  // No other keys turned up, so it was a metatable that failed the plain list test: the items
  // still make a list.
  if (map.Empty() && length > 0) return list;
  for (int i = 0; i < length; ++i) map.Set(ToText(i + 1), std::move(list[static_cast<size_t>(i)]));
  return map;
}

}  // namespace

// `index` must be absolute, since lua_next uses it with a key on top of the stack. An empty table
// without a metatable passes, so ReadTable also tests the length.
bool IsPlainList(lua_State* state, int index) noexcept {
  if (lua_getmetatable(state, index) != 0) return lua_pop(state, 1), false;
  const int length = static_cast<int>(lua_objlen(state, index));
  for (lua_pushnil(state); lua_next(state, index) != 0; lua_pop(state, 1)) {
    if (!IsListKey(state, -2, length)) return lua_pop(state, 2), false;
  }
  return true;
}

std::shared_ptr<LuaHeld> HoldAtHome(lua_State* state, int index) {
  const ForeignValue* foreign = ForeignValue::At(state, index);
  return foreign != nullptr ? foreign->held : LuaCore::Current().Hold(state, index);
}

Value ReadValue(lua_State* state, int index) {
  switch (lua_type(state, index)) {
    case LUA_TNONE:
    case LUA_TNIL:
      return {};
    case LUA_TBOOLEAN:
      return lua_toboolean(state, index) != 0;
    case LUA_TNUMBER:
      return ValueOfNumber(lua_tonumber(state, index));
    case LUA_TSTRING:
      return TextAt(state, index);
    case LUA_TFUNCTION:
      if (const Value* callback = CallbackAt(state, index)) return *callback;
      return std::make_shared<const AnyDelegate>(HoldAtHome(state, index));
    case LUA_TTABLE:
      if (const Class* type = ClassAt(state, index)) return ToValue(type);
      break;
    default:
      if (const ScriptObject* object = ScriptObject::At(state, index))
        return ValueOfObject(*object);
      if (const Class* ofVectors = ClassAt(state, index)) return ToValue(ofVectors);
      const CValues::Type type = LuaCore::Current().GetCValues().TypeAt(state, index);
      if (type == CValues::Int64) return WideAt<int64_t>(state, index);
      if (type == CValues::UInt64) return WideAt<uint64_t>(state, index);
  }
  return ScriptValue::Wrap(HoldAtHome(state, index));
}

// `work` finds the held value at index 1 and the arguments from 2 on, and returns how many values
// on top are its results. They are read from above entry.Top() while `entry` is still alive.
ValueList RunOnHeld(const LuaHeld& held, std::span<const Value> arguments,
                    int (*work)(lua_State*)) {
  const LuaEntry entry(held.Core());
  lua_State* state = entry.State();
  const int count = Protect(state, 0, [&](lua_State* inner) {
    lua_rawgeti(inner, LUA_REGISTRYINDEX, held.Reference());
    for (const Value& argument : arguments) PushValue(inner, argument);
    return work(inner);
  });
  ValueList results;
  for (int i = 1; i <= count; ++i) results.push_back(ReadValue(state, entry.Top() + i));
  return results;
}

std::shared_ptr<LuaHeld> LuaHeld::In(const Value& value) noexcept {
  if (const ScriptValue* script = value.AsScript()) {
    // The aliasing constructor shares ownership with the SharedObject but points at the LuaHeld
    // itself.
    return {value.As<SharedObject>()->object,
            static_cast<LuaHeld*>(const_cast<ScriptValue*>(script))};
  }
  const auto* callback = value.As<std::shared_ptr<const AnyDelegate>>();
  return callback == nullptr ? nullptr : std::static_pointer_cast<LuaHeld>((*callback)->Script());
}

std::optional<Value> LuaHeld::Open() const {
  const LuaEntry entry(*core_);
  lua_State* state = entry.State();
  lua_rawgeti(state, LUA_REGISTRYINDEX, reference_);
  const int top = lua_gettop(state);
  if (lua_istable(state, top)) return ReadTable(state, top);
  if (View::At(state, top) != nullptr) return CopyOfView(state, top);
  if (const TypeInfo* shared = ContainerTypeAt(state, top)) {
    return shared->toValue(LocateContainer(state, top, Access::Read));
  }
  const CValues::Type type = core_->GetCValues().TypeAt(state, top);
  // Relies on the order of the enum: what comes before Vector2 isn't a vector. A size of 12 bytes
  // gives 3 items below.
  if (type < CValues::Vector2 || type == CValues::Other) return std::nullopt;
  const auto* numbers = static_cast<const float*>(lua_topointer(state, top));
  return ValueList(numbers, numbers + CValues::SizeOf(type) / sizeof(float));
}

// The C interface doesn't tell it.
int LuaHeld::CountParameters() const {
  // Taking getinfo from the registry's loaded modules works even if a script has replaced the
  // global `debug`. The table it returns moves to slot 1, so isvararg lands at 2 and nparams at 3.
  // Variable arguments yield no result, which becomes -1.
  const ValueList count = RunOnHeld(*this, {}, [](lua_State* state) {
    lua_getfield(state, LUA_REGISTRYINDEX, "_LOADED");
    lua_getfield(state, -1, "debug");
    lua_getfield(state, -1, "getinfo");
    lua_pushvalue(state, 1);
    lua_pushstring(state, "u");
    lua_call(state, 2, 1);
    lua_replace(state, 1);
    lua_settop(state, 1);
    lua_getfield(state, 1, "isvararg");
    lua_getfield(state, 1, "nparams");
    return lua_toboolean(state, 2) != 0 ? 0 : 1;
  });
  return count.empty() ? -1 : FromValue<int>(count.front());
}

std::optional<std::string> LuaHeld::GetText() const {
  const ValueList text = RunOnHeld(*this, {}, [](lua_State* state) {
    // A metatable that this test leaves on the stack does no harm: the rest uses index 1 and
    // returns just the top value.
    if (lua_istable(state, 1) && lua_getmetatable(state, 1) == 0) return 0;
    if (ContainerTypeAt(state, 1) != nullptr) return 0;
    LuaCore::LetCollect(state);
    lua_getglobal(state, "tostring");
    lua_pushvalue(state, 1);
    lua_call(state, 1, 1);
    return 1;
  });
  if (text.empty()) return std::nullopt;
  return FromValue<std::string>(text.front());
}

}  // namespace scenix
