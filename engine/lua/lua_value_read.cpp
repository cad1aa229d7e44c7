/*
 * Turns values on a script's stack into C++ values of a type given at run time, written into
 * memory that the caller provides. ReadValue picks a reader by the form of the type and is called
 * again for the item of an optional. ReadResults serves the way back from a script function: it
 * walks the values that the call left, first the result, then the parameters that carry something
 * out. A value that doesn't fit ends in ThrowMisfit, with the wanted and the given type in its
 * text.
 */
#include <charconv>
#include <cmath>
#include <cstring>
#include <lua.hpp>
#include <new>
#include <optional>
#include <string>

#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_threads.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/lua_value_compound.h"
#include "engine/lua/script_object.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

using Form = TypeInfo::Form;

// The name that an error message shows, in the words of scripts. An optional answers with its
// item, so a misfit for an optional float says "number". What has no word of its own gives the
// full name of its class, or else the type's own name.
std::string NameOfType(const TypeInfo& type) {
  if (type.IsNumber()) return "number";
  if (CValues::IsVector(type.form)) return "vector";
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
  // The bound is strict, as 2^63 itself fits no int64 and the cast would be undefined. From there
  // up to 2^64 the cast goes through uint64_t and keeps the bits: 2^63 comes out as INT64_MIN, a
  // mask with its top bit set.
  if (std::abs(number) < 0x1p63) return static_cast<int64_t>(number);
  if (number >= 0x1p63) {
    return number < 0x1p64 ? static_cast<int64_t>(static_cast<uint64_t>(number)) : INT64_MAX;
  }
  // -2^63 comes here too, and INT64_MIN is its exact value. NaN fails each comparison above and
  // gives 0.
  return number < 0 ? INT64_MIN : 0;
}

// The bits of a whole number in decimal, which a double may not hold.
std::optional<int64_t> WholeInText(std::string_view text) noexcept {
  // The sign is cut off by hand because from_chars takes none for an unsigned type. Digits up to
  // 2^64 - 1 pass, so "18446744073709551615" gives -1, which has the same bits.
  text = Trim(text);
  const bool isNegative = text.starts_with('-');
  if (isNegative || text.starts_with('+')) text.remove_prefix(1);
  uint64_t size = 0;
  const auto [end, error] = std::from_chars(text.begin(), text.end(), size);
  if (error != std::errc() || end != text.end()) return std::nullopt;
  // 2^63 is still allowed here: 0 - 2^63 wraps to the same bits, which are INT64_MIN.
  if (isNegative && size > uint64_t{1} << 63) return std::nullopt;
  return static_cast<int64_t>(isNegative ? 0 - size : size);
}

template <class T>
void Store(void* memory, T value) noexcept {
  std::memcpy(memory, &value, sizeof(T));
}

// An integer type narrower than 64 bits wraps: 300 in one byte leaves 44. The lower bytes stand
// first on a little-endian machine, and the copy counts on that.
void StoreWhole(void* memory, const TypeInfo& type, int64_t number) noexcept {
  if (type.form == Form::Float)
    Store(memory, static_cast<float>(number));
  else if (type.form == Form::Double)
    Store(memory, static_cast<double>(number));
  else
    std::memcpy(memory, &number, type.size);  // the lower bytes
}

}  // namespace

// Doesn't return. Callers go on below it as if the value fitted.
void ThrowMisfit(lua_State* state, int index, const std::string& wanted) {
  throw Error("expected " + wanted + ", got " + NameOfValue(state, index));
}

// Nil or nothing gives an empty view. A number is replaced on the stack by its text, so that the
// view points into a string which the stack holds. The index must count from the bottom: the
// pushed copy would shift what a negative one means.
std::string_view TextAt(lua_State* state, int index) {
  if (lua_isnoneornil(state, index)) return {};
  if (lua_type(state, index) == LUA_TNUMBER) {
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

void ReadNumber(lua_State* state, int index, const TypeInfo& type, void* memory) {
  const bool isWide = type.form == Form::Int64 || type.form == Form::UInt64;
  // Text comes before lua_isnumber, which would accept it too, but through a double:
  // "9007199254740993" would end in 2. Text that is no plain whole number, such as "1e3", falls
  // through to there and gives 1000.
  if (isWide && lua_type(state, index) == LUA_TSTRING) {
    if (const auto number = WholeInText(TextAt(state, index))) return Store(memory, *number);
  }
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
  const CValues::Type wide = LuaCore::Current().GetCValues().TypeAt(state, index);
  if (wide != CValues::Int64 && wide != CValues::UInt64) ThrowMisfit(state, index, "number");
  int64_t number;
  std::memcpy(&number, lua_topointer(state, index), sizeof(number));
  // The eight bytes were copied as signed, so 2^64 - 1 would become -1.0 without the cast back.
  // Integer types need no such case, since the bits are the same either way.
  if (wide == CValues::UInt64 && type.form == Form::Double)
    Store(memory, static_cast<double>(static_cast<uint64_t>(number)));
  else if (wide == CValues::UInt64 && type.form == Form::Float)
    Store(memory, static_cast<float>(static_cast<uint64_t>(number)));
  else
    StoreWhole(memory, type, number);
}

namespace {

// Vectors are also read from tables: {x = 1, y = 2} or {1, 2}.
void ReadVector(lua_State* state, int index, const TypeInfo& type, void* memory) {
  const CValues::Type wanted = CValues::TypeOfVector(type.form);
  if (LuaCore::Current().GetCValues().TypeAt(state, index) == wanted) {
    std::memcpy(memory, lua_topointer(state, index), type.size);
    return;
  }
  if (lua_type(state, index) != LUA_TTABLE) ThrowMisfit(state, index, NameOfType(type));
  static constexpr const char* kFields[2][4] = {{"x", "y", "z", "w"}, {"r", "g", "b", "a"}};
  const int count = static_cast<int>(type.size / sizeof(float));
  lua_pushvalue(state, index);
  // Reading a field may run an __index of the script and raise an error, hence Protect. A
  // metafield found here stays below the components, and returning `count` hands back just those
  // on top.
  Protect(state, 1, [&](lua_State* inner) {
    if (luaL_getmetafield(inner, 1, "__index") != 0) LuaCore::LetCollect(inner);
    for (int i = 0; i < count; ++i) {
      // The name goes first, then the position. In {1, 2} there is no x, so slot 1 gives 1, and no
      // y, so slot 2 gives 2.
      lua_getfield(inner, 1, kFields[type.form == Form::Color][i]);
      if (lua_isnil(inner, -1)) {
        lua_pop(inner, 1);
        lua_rawgeti(inner, 1, i + 1);
      }
    }
    return count;
  });
  for (int i = 0; i < count; ++i) {
    // With three components these are -3, -2 and -1, the order in which they were pushed. The type
    // is compared strictly: a missing component or the text "1" is a misfit of the whole value.
    const int at = i - count;
    if (lua_type(state, at) != LUA_TNUMBER) ThrowMisfit(state, index, NameOfType(type));
    static_cast<float*>(memory)[i] = static_cast<float>(lua_tonumber(state, at));
  }
  lua_pop(state, count);
}

// An object is stored as its int32 id, and nil as 0. An object whose id is 0 is therefore refused,
// or it would pass for nil.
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

// Nil is no number and no vector, but a function that gives nothing answers zeros.
void ReadResult(lua_State* state, int index, const TypeInfo& type, void* memory) {
  if (!lua_isnil(state, index)) return ReadValue(state, index, type, memory);
  // Forms such as Bool, Text and Object need no case here, as ReadValue itself makes nil false,
  // empty or 0.
  if (type.IsNumber() || CValues::IsVector(type.form))
    std::memset(memory, 0, type.size);
  else if (type.form == Form::Record && type.create != nullptr)
    type.create(memory);
  else
    ReadValue(state, index, type, memory);
}

}  // namespace

// The memory must be raw: values are constructed in it, not assigned, so a live one would be
// overwritten without its destructor. The caller destroys what was made.
void ReadValue(lua_State* state, int index, const TypeInfo& type, void* memory) {
  switch (type.form) {
    case Form::Bool:
      if (!lua_isboolean(state, index) && !lua_isnoneornil(state, index)) {
        ThrowMisfit(state, index, "boolean");
      }
      return Store(memory, lua_toboolean(state, index) != 0);
    case Form::Text:
      new (memory) std::string(TextAt(state, index));
      return;
    case Form::TextView:
      // Not a copy: the view lasts only as long as the script's string does.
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
      // Made empty first, which is already the answer for nil. Otherwise the item is read into a
      // frame and then added as to a list. A read that throws leaves before Keep and add.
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
    case Form::Type:
      if (const Class* given = ClassAt(state, index)) return Store(memory, given);
      return type.fromValue(memory, ReadValue(state, index));
    case Form::Shared:
      return ReadShared(state, index, type, memory);
    case Form::Record:
      return ReadRecord(state, index, type, memory);
    // Each form without a case above is taken for a number, so a new form that isn't one needs its
    // own case.
    default:
      return ReadNumber(state, index, type, memory);
  }
}

void ReadResults(lua_State* state, int first, const FunctionType& type, void* const* slots,
                 void* result) {
  // `first` counts from the top and is negative: with five values on the stack and two of them
  // results, -2 gives 5 + 1 - 2 = 4. The index is made absolute because the readers push values of
  // their own.
  int index = lua_gettop(state) + 1 + first;
  if (type.result != nullptr) {
    try {
      ReadResult(state, index++, *type.result, result);
    } catch (const Error& error) {
      throw Error(std::string("result of a script function: ") + error.what());
    }
  }
  for (size_t i = 0; i < type.parameters.size(); ++i) {
    const Parameter& parameter = type.parameters[i];
    // Such a parameter takes no value from the stack, so `index` stays while `i` moves on. With a
    // result at 4 and the ways In, Out, Out, the values at 5 and 6 go to slots 1 and 2.
    if (parameter.way == Parameter::Way::In) continue;
    CallFrame frame;
    ReadResult(state, index++, *parameter.type, frame.Place(*parameter.type));
    frame.Keep();
    // The slot holds a live value already, so the new one is built in the frame and then assigned.
    // If reading throws, this slot keeps what it had.
    parameter.type->Assign(slots[i], frame[0]);
  }
}

}  // namespace scenix
