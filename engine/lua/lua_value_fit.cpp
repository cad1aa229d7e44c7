/*
 * Grades how well a Lua value suits a C++ type, from 0 for no fit to 5 for the closest, without
 * converting the value. Fit settles nil and the simple forms itself, sends numbers to FitNumber
 * and passes what remains to FitObject, which goes on to FitTable for tables and FitContainer for
 * views and shared containers. Grades between mark a fit that needs a conversion, a base class or
 * a loss of digits.
 */
#include <cmath>
#include <lua.hpp>

#include "engine/lua/foreign_value.h"
#include "engine/lua/lua_class.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/script_object.h"
#include "engine/lua/view.h"
#include "engine/object/class.h"
#include "engine/object/type_of.h"
#include "engine/object/typed_value.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

int FitNumber(lua_State* state, int index, const TypeInfo& type) noexcept {
  const bool isFloating = type.form == Form::Float || type.form == Form::Double;
  if (lua_type(state, index) != LUA_TNUMBER) {
    const CValues::Type wide = LuaCore::Current().GetCValues().TypeAt(state, index);
    if (wide != CValues::Int64 && wide != CValues::UInt64) return 0;
    // A boxed 64-bit integer is closest to an 8-byte integer type; floating and narrower types may
    // not hold its digits.
    return type.size == 8 && !isFloating ? 5 : 2;
  }
  const double number = lua_tonumber(state, index);
  // A whole number gets 4, so that an integer type with room for it ranks higher: 3 prefers Int32
  // to Double, 2.5 prefers Double.
  if (isFloating) return number == std::trunc(number) ? 4 : 5;
  if (number != std::trunc(number)) return 2;
  const bool isSigned = type.form == Form::Int8 || type.form == Form::Int16 ||
                        type.form == Form::Int32 || type.form == Form::Int64;
  // Int8 has 7 bits besides the sign, so -128 to 127 get 5 and 200 gets 3. For UInt8, 200 gets 5
  // and -1 gets 3.
  const double bits = 8.0 * type.size - (isSigned ? 1 : 0);
  return number < std::exp2(bits) && number >= (isSigned ? -std::exp2(bits) : 0) ? 5 : 3;
}

// Plain tables are copied to a shared list or map.
int FitTable(lua_State* state, int index, const TypeInfo& type) noexcept {
  const TypeInfo* container = SharedContainerOf(type);
  if (container == nullptr) return 0;
  if (lua_getmetatable(state, index) != 0) {
    lua_pop(state, 1);
    return 0;
  }
  const bool hasItems = lua_objlen(state, index) > 0;
  // A table without list items counts as a map, as an empty one does in ReadTable.
  if (hasItems != (container->form == Form::List)) return 0;
  return container->item->form == Form::Value ? 4 : 3;
}

int FitContainer(const TypeInfo& given, const TypeInfo& type) noexcept {
  const TypeInfo* wanted = type.IsContainer() ? &type : SharedContainerOf(type);
  if (wanted == nullptr || wanted->form != given.form) return 0;
  return wanted == &given ? 4 : 3;
}

int FitObject(lua_State* state, int index, const TypeInfo& type) noexcept {
  const bool takesTable = type.form == Form::Shared && type.type->TakesTable();
  // Has to come before the table branch, where a type without a shared container gets 0.
  if (takesTable && ScriptCast<LuaTable>::Fits(state, index)) return 4;
  if (lua_istable(state, index)) return FitTable(state, index, type);
  const Class* given = ClassOfObjectAt(state, index);
  if (given != nullptr && type.type != nullptr && given->IsA(*type.type)) {
    return given == type.type ? 5 : 4;
  }
  const TypeInfo* container = ContainerTypeAt(state, index);
  return container == nullptr ? 0 : FitContainer(*container, type);
}

}  // namespace

int Fit(lua_State* state, int index, const TypeInfo& type) noexcept {
  const int kind = lua_type(state, index);
  // Takes whatever there is, nil included, but ranks below a close match with a typed parameter.
  if (type.form == Form::Value) return 2;
  if (type.form == Form::Optional) return kind == LUA_TNIL ? 5 : Fit(state, index, *type.item);
  if (kind == LUA_TNIL) return type.IsNumber() || CValues::IsVector(type.form) ? 0 : 2;
  if (type.IsNumber()) return FitNumber(state, index, type);
  switch (type.form) {
    case Form::Bool:
      return kind == LUA_TBOOLEAN ? 5 : 0;
    case Form::Text:
    case Form::TextView:
      // A number given for text gets 1, the lowest grade that still fits.
      return kind == LUA_TSTRING ? 5 : kind == LUA_TNUMBER ? 1 : 0;
    case Form::Bytes:
      return kind == LUA_TSTRING ? 4 : 0;
    case Form::Type:
      return ClassAt(state, index) != nullptr ? 5 : 0;
    case Form::List:
    case Form::Map: {
      if (kind == LUA_TUSERDATA && ForeignValue::At(state, index) != nullptr) return 3;
      if (kind != LUA_TTABLE) return FitObject(state, index, type);
      // {} gets 5 for a map but 3 for a list, as ReadContainer can still make an empty list of it.
      // {1, 2} is graded the other way round.
      const bool isList = lua_objlen(state, index) > 0;
      return isList == (type.form == Form::List) ? 5 : 3;
    }
    case Form::Callback:
      return kind == LUA_TFUNCTION ? 5 : 0;
    case Form::Script:
      return type.script->fits(state, index) ? 5 : 0;
    default:
      if (!CValues::IsVector(type.form)) return FitObject(state, index, type);
      if (kind == LUA_TTABLE) return 3;
      return LuaCore::Current().GetCValues().TypeAt(state, index) ==
                     CValues::TypeOfVector(type.form)
                 ? 5
                 : 0;
  }
}

}  // namespace scenix
