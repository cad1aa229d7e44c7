#include <cmath>
#include <cstring>
#include <lua.hpp>
#include <string>
#include <utility>

#include "engine/base/error.h"
#include "engine/lua/lua_call.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/object/class.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace {

constexpr int kDeepest = 100;  // tables inside of tables

// A function of a script as a Value: it has no declared type.
class ScriptDelegate final : public AnyDelegate {
 public:
  explicit ScriptDelegate(std::shared_ptr<LuaHeld> function) : function_(std::move(function)) {}
  const TypeInfo* Type() const noexcept override { return nullptr; }
  const void* Get() const noexcept override { return nullptr; }
  std::shared_ptr<ScriptFunction> Script() const override { return function_; }

 private:
  std::shared_ptr<LuaHeld> function_;
};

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
      if (lua_getmetatable(state, index) == 0) return ReadTable(state, index, depth);
      lua_pop(state, 1);
      break;
    default:
      if (const ScriptObject* object = ScriptObject::At(state, index)) {
        if (object->id != 0) {
          return Ref<Object>::FromToken(reinterpret_cast<void*>(intptr_t{object->id}));
        }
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
      if (type != CValues::Other) {
        const auto* numbers = static_cast<const float*>(lua_topointer(state, index));
        return ValueList(numbers, numbers + CValues::SizeOf(type) / sizeof(float));
      }
  }
  return SharedObject{core.Hold(state, index), &ClassOf<LuaReference>()};
}

std::string KeyAt(lua_State* state, int index) {
  if (lua_type(state, index) == LUA_TSTRING) return std::string(TextAt(state, index));
  const double number = lua_tonumber(state, index);
  if (lua_type(state, index) != LUA_TNUMBER || number != std::trunc(number)) {
    ThrowMisfit(state, index, "text or a whole number as key");
  }
  return ToText(static_cast<int64_t>(number));
}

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

}  // namespace

Value ReadValue(lua_State* state, int index) {
  return ReadAny(state, index, 0);
}

}  // namespace scenix
