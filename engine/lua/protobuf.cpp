/*
 * Converts between script tables and protocol buffer messages by reflection, so no message type
 * has to be known when the program is built. Encoding makes an empty message of the named type,
 * walks the table from FillMessage through the Store functions down to the Read functions, checks
 * for required fields and serializes. Decoding parses first, then mirrors that walk with the Push
 * functions. Reading a table reports trouble by throwing, while building one may raise Lua errors
 * and so runs under Protect. The module's functions share one MessageSchema, held in a userdata
 * that is their upvalue.
 */
#include "engine/lua/protobuf.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <exception>
#include <iterator>
#include <lua.hpp>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include <google/protobuf/descriptor.h>
#include <google/protobuf/stubs/logging.h>
#include <simdjson.h>

#include "engine/base/error.h"
#include "engine/lua/lua_core.h"
#include "engine/lua/lua_function.h"
#include "engine/lua/lua_value.h"
#include "engine/lua/message_schema.h"
#include "engine/lua/table_walk.h"
#include "engine/lua/view.h"
#include "engine/object/type_of.h"

namespace scenix {

namespace pb = google::protobuf;
using Field = pb::FieldDescriptor;

namespace {

constexpr int kDeepestMessage = 100;  // messages inside messages, as the library reads them

[[noreturn]] void ThrowMisfit(const Field& field, const std::string& wanted,
                              const std::string& got) {
  throw Error(field.full_name() + ": expected " + wanted + ", got " + got);
}
[[noreturn]] void ThrowMisfit(const Field& field, const std::string& wanted, lua_State* state) {
  ThrowMisfit(field, wanted, luaL_typename(state, -1));
}

// The 64 bits of an int64_t or uint64_t value.
std::optional<uint64_t> ReadWide(lua_State* state, int index) noexcept {
  // An empty result means that the value is neither of the two kinds, and the callers then go on
  // to plain numbers or text. The bits are copied out, so they stay good after the value is
  // popped, which PushMap relies on.
  const CValues::Type type = LuaCore::Current().GetCValues().TypeAt(state, index);
  if (type != CValues::Int64 && type != CValues::UInt64) return std::nullopt;
  uint64_t bits;
  std::memcpy(&bits, lua_topointer(state, index), sizeof(bits));
  return bits;
}

// ---- From a table to a message. What is read stands on top of the stack and stays there. Nothing
// here makes a script value, so nothing can raise.

std::string_view ReadText(lua_State* state, const Field& field) {
  // A number is refused although lua_tolstring would take it, because that call turns a number on
  // the stack into a string in place. The view points into the script's own string, so that string
  // has to stay on the stack while the view is used.
  if (lua_type(state, -1) != LUA_TSTRING) ThrowMisfit(field, "text", state);
  size_t size = 0;
  const char* text = lua_tolstring(state, -1, &size);
  return {text, size};
}

double ReadDouble(lua_State* state, const Field& field) {
  if (lua_type(state, -1) == LUA_TNUMBER) return lua_tonumber(state, -1);
  if (auto bits = ReadWide(state, -1)) return static_cast<double>(static_cast<int64_t>(*bits));
  ThrowMisfit(field, "number", state);
}

// A number between `lowest` and `end`, its fraction cut off.
double ReadWhole(lua_State* state, const Field& field, double lowest, double end) {
  // Cutting comes before the range check, so -2147483648.5 still passes where the lowest is -2^31.
  // The check is a negated one so that NaN, which fails both comparisons, is a misfit too. `end`
  // itself is excluded: with an end of 2^32, 4294967295.5 passes as 4294967295 and 4294967296
  // throws.
  const double number = std::trunc(lua_tonumber(state, -1));
  if (!(number >= lowest && number < end)) {
    ThrowMisfit(field, field.cpp_type_name(), std::to_string(number));
  }
  return number;
}

// The digits have to run from the first character to the last. Empty text, a leading space or
// plus, anything behind the number and a number too large for T give no result, and for an
// unsigned T so does a minus.
template <class T>
std::optional<T> ParseWhole(std::string_view text) {
  T number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// Any 64 bits: as signed or unsigned, and out of decimal text.
uint64_t ReadBits64(lua_State* state, const Field& field) {
  if (auto bits = ReadWide(state, -1)) return *bits;
  if (lua_type(state, -1) == LUA_TSTRING) {
    const std::string_view text = ReadText(state, field);
    // Unsigned comes first, as it covers what lies above 2^63 - 1. "-5" fails there because of its
    // minus, is then read as signed and becomes 2^64 - 5, the same 64 bits.
    if (auto number = ParseWhole<uint64_t>(text)) return *number;
    if (auto number = ParseWhole<int64_t>(text)) return static_cast<uint64_t>(*number);
  }
  // Text that is no number gets here as well, so "x1" is reported as a string where a number was
  // expected.
  if (lua_type(state, -1) != LUA_TNUMBER) ThrowMisfit(field, "number", state);
  const double number = ReadWhole(state, field, -0x1p63, 0x1p64);
  // Casting a negative double straight to an unsigned type is undefined, so it goes through
  // int64_t. Values from 2^63 on don't fit int64_t and are cast directly.
  return number < 0 ? static_cast<uint64_t>(static_cast<int64_t>(number))
                    : static_cast<uint64_t>(number);
}

// Any 32 bits: scripts that work on bits get signed numbers for unsigned ones.
uint32_t ReadBits32(lua_State* state, const Field& field) {
  if (lua_type(state, -1) != LUA_TNUMBER) ThrowMisfit(field, "number", state);
  // The accepted range joins those of int32 and uint32, and the step through int64_t wraps it into
  // 32 bits: -1 becomes 4294967295, and 4294967295 given to an int32 field ends up as -1.
  return static_cast<uint32_t>(static_cast<int64_t>(ReadWhole(state, field, -0x1p31, 0x1p32)));
}

int ReadEnumerator(lua_State* state, const Field& field) {
  // A number isn't looked up in the enum, so one without a name can be written too. Text is always
  // taken as a name: "4" doesn't mean 4.
  if (lua_type(state, -1) != LUA_TSTRING) return static_cast<int>(ReadBits32(state, field));
  const std::string name(ReadText(state, field));
  const pb::EnumValueDescriptor* value = field.enum_type()->FindValueByName(name);
  if (value == nullptr) ThrowMisfit(field, field.enum_type()->full_name(), '"' + name + '"');
  return value->number();
}

std::string ReadString(lua_State* state, const Field& field) {
  const std::string_view text = ReadText(state, field);
  // A string of proto3 has to be UTF-8, so other bytes are stopped here, where the field can still
  // be named. Bytes fields and the strings of other syntaxes pass unchecked.
  const bool mustBeText = field.type() == Field::TYPE_STRING &&
                          field.file()->syntax() == pb::FileDescriptor::SYNTAX_PROTO3;
  if (mustBeText && !simdjson::validate_utf8(text)) ThrowMisfit(field, "UTF-8 text", "other bytes");
  return std::string(text);
}

void FillMessage(lua_State* state, pb::Message& message, int depth);

// Sets the field, or adds to a repeated one.
void StoreValue(lua_State* state, pb::Message& message, const Field& field, int depth) {
  const pb::Reflection& reflection = *message.GetReflection();
  // Takes both member functions and lets the field decide which one runs. The value is read before
  // this is called, so a misfit throws before the field is touched.
  const auto store = [&](auto set, auto add, auto value) {
    (reflection.*(field.is_repeated() ? add : set))(&message, &field, std::move(value));
  };
  using R = pb::Reflection;
  switch (field.cpp_type()) {
    case Field::CPPTYPE_INT32:
      return store(&R::SetInt32, &R::AddInt32, static_cast<int32_t>(ReadBits32(state, field)));
    case Field::CPPTYPE_UINT32:
      return store(&R::SetUInt32, &R::AddUInt32, ReadBits32(state, field));
    case Field::CPPTYPE_INT64:
      return store(&R::SetInt64, &R::AddInt64, static_cast<int64_t>(ReadBits64(state, field)));
    case Field::CPPTYPE_UINT64:
      return store(&R::SetUInt64, &R::AddUInt64, ReadBits64(state, field));
    case Field::CPPTYPE_DOUBLE:
      return store(&R::SetDouble, &R::AddDouble, ReadDouble(state, field));
    case Field::CPPTYPE_FLOAT:
      return store(&R::SetFloat, &R::AddFloat, static_cast<float>(ReadDouble(state, field)));
    case Field::CPPTYPE_BOOL:
      if (!lua_isboolean(state, -1)) ThrowMisfit(field, "boolean", state);
      return store(&R::SetBool, &R::AddBool, lua_toboolean(state, -1) != 0);
    case Field::CPPTYPE_ENUM:
      return store(&R::SetEnumValue, &R::AddEnumValue, ReadEnumerator(state, field));
    case Field::CPPTYPE_STRING:
      return store(&R::SetString, &R::AddString, ReadString(state, field));
    case Field::CPPTYPE_MESSAGE:
      if (!lua_istable(state, -1)) ThrowMisfit(field, field.message_type()->full_name(), state);
      // The submessage is made before its table is read, so even an empty table marks the field as
      // set.
      return FillMessage(state,
                         field.is_repeated() ? *reflection.AddMessage(&message, &field)
                                             : *reflection.MutableMessage(&message, &field),
                         depth + 1);
  }
}

void StoreList(lua_State* state, pb::Message& message, const Field& field, int depth) {
  // Lists can't have holes: a nil within the length that lua_objlen gives fits no kind of field
  // and throws. Keys outside 1 to `count` are passed over.
  const auto count = static_cast<int>(lua_objlen(state, -1));
  for (int i = 1; i <= count; ++i) {
    lua_rawgeti(state, -1, i);
    StoreValue(state, message, field, depth);
    lua_pop(state, 1);
  }
}

void StoreMap(lua_State* state, pb::Message& message, const Field& field, int depth) {
  const Field& key = *field.message_type()->map_key();
  const Field& value = *field.message_type()->map_value();
  ForEachEntry(state, lua_gettop(state), [&](int keyIndex, int) {
    // A map is a repeated field of entry messages, each with a key and a value, so one is added
    // for each pair. The entry is a level of its own: for a map in the outermost message, at depth
    // 1, a message used as a value gets depth 3.
    pb::Message& entry = *message.GetReflection()->AddMessage(&message, &field);
    // The value already lies on top. The key has to be copied above it, as StoreValue reads the
    // top. That copy is left there, so this relies on ForEachEntry to drop it before the next
    // pair.
    StoreValue(state, entry, value, depth + 1);
    lua_pushvalue(state, keyIndex);
    StoreValue(state, entry, key, depth + 1);
  });
}

void StoreField(lua_State* state, pb::Message& message, const Field& field, int depth) {
  const pb::OneofDescriptor* choice = field.containing_oneof();
  // The message began empty, so a member that is set came from the same table. One set to its
  // default counts too: {city = "Ur", ship = 0} is refused. A proto3 optional field is alone in a
  // oneof made for it and can't collide.
  if (choice != nullptr && message.GetReflection()->HasOneof(message, choice)) {
    throw Error(choice->full_name() + ": more than one member is set");
  }
  // Containers become plain tables first, so that the check below and the two walks have one kind
  // of value to deal with.
  if (field.is_repeated()) CopyContainerToTable(state);
  if (field.is_repeated() && !lua_istable(state, -1)) ThrowMisfit(field, "table", state);
  // A map field counts as repeated too, so this has to be asked first.
  if (field.is_map())
    StoreMap(state, message, field, depth);
  else if (field.is_repeated())
    StoreList(state, message, field, depth);
  else
    StoreValue(state, message, field, depth);
}

// What the message doesn't know is left out.
void FillMessage(lua_State* state, pb::Message& message, int depth) {
  const pb::Descriptor& type = *message.GetDescriptor();
  // The outermost message has depth 1, so 100 levels pass and the 101st throws. This also ends the
  // walk through a table that contains itself.
  if (depth > kDeepestMessage) throw Error(type.full_name() + ": messages are nested too deep");
  ForEachEntry(state, lua_gettop(state), [&](int key, int) {
    // lua_tostring would turn a number key into text in place and upset the walk over the table,
    // so such keys are passed over before it is called.
    if (lua_type(state, key) != LUA_TSTRING) return;
    const Field* field = type.FindFieldByName(lua_tostring(state, key));
    if (field != nullptr) StoreField(state, message, *field, depth);
  });
}

// ---- From a message to a table. Each function pushes one value. They may raise, and own nothing.

void PushMessage(lua_State* state, const pb::Message& message);

template <class T>
void PushNumber(lua_State* state, T number) {
  scenix::PushValue(state, TypeOf<T>(), &number);
}

void PushEnumerator(lua_State* state, const Field& field, int number) {
  // A number without a name goes to the script as it is. ReadEnumerator takes it back, so an
  // unknown enumerator survives being decoded and encoded again.
  const pb::EnumValueDescriptor* value = field.enum_type()->FindValueByNumber(number);
  if (value == nullptr)
    lua_pushinteger(state, number);
  else
    lua_pushlstring(state, value->name().data(), value->name().size());
}

// The field, or the item of a repeated one.
void PushValue(lua_State* state, const pb::Message& message, const Field& field, int index = 0) {
  const pb::Reflection& reflection = *message.GetReflection();
  // The counterpart of `store` in StoreValue. `index` counts from 0 and plays no part unless the
  // field is repeated.
  const auto load = [&](auto get, auto getItem) -> decltype(auto) {
    return field.is_repeated() ? (reflection.*getItem)(message, &field, index)
                               : (reflection.*get)(message, &field);
  };
  using R = pb::Reflection;
  switch (field.cpp_type()) {
    case Field::CPPTYPE_INT32:
      return lua_pushinteger(state, load(&R::GetInt32, &R::GetRepeatedInt32));
    case Field::CPPTYPE_UINT32:
      return lua_pushinteger(state, load(&R::GetUInt32, &R::GetRepeatedUInt32));
    case Field::CPPTYPE_INT64:
      return PushNumber<int64_t>(state, load(&R::GetInt64, &R::GetRepeatedInt64));
    case Field::CPPTYPE_UINT64:
      return PushNumber<uint64_t>(state, load(&R::GetUInt64, &R::GetRepeatedUInt64));
    case Field::CPPTYPE_DOUBLE:
      return lua_pushnumber(state, load(&R::GetDouble, &R::GetRepeatedDouble));
    case Field::CPPTYPE_FLOAT:
      return lua_pushnumber(state, load(&R::GetFloat, &R::GetRepeatedFloat));
    case Field::CPPTYPE_BOOL:
      return lua_pushboolean(state, load(&R::GetBool, &R::GetRepeatedBool));
    case Field::CPPTYPE_ENUM:
      return PushEnumerator(state, field, load(&R::GetEnumValue, &R::GetRepeatedEnumValue));
    case Field::CPPTYPE_STRING: {
      // It is static because lua_pushlstring may raise, and that could pass over the destructor of
      // a local string.
      static thread_local std::string scratch;  // for kinds of text that we don't make
      const std::string& text =
          field.is_repeated()
              ? reflection.GetRepeatedStringReference(message, &field, index, &scratch)
              : reflection.GetStringReference(message, &field, &scratch);
      return lua_pushlstring(state, text.data(), text.size());
    }
    case Field::CPPTYPE_MESSAGE:
      return PushMessage(state, field.is_repeated()
                                    ? reflection.GetRepeatedMessage(message, &field, index)
                                    : reflection.GetMessage(message, &field));
  }
}

void PushMap(lua_State* state, const pb::Message& message, const Field& field) {
  const Field& key = *field.message_type()->map_key();
  const Field& value = *field.message_type()->map_value();
  const int count = message.GetReflection()->FieldSize(message, &field);
  lua_createtable(state, 0, count);
  for (int i = 0; i < count; ++i) {
    const pb::Message& entry = message.GetReflection()->GetRepeatedMessage(message, &field, i);
    PushValue(state, entry, key);
    // Of the keys 12 and 9007199254740993, which is 2^53 + 1, the first stays a number and the
    // second becomes text. ReadBits64 accepts that text when the table is encoded again.
    if (const auto bits = ReadWide(state, -1)) {  // two equal ones would be different keys
      lua_pop(state, 1);
      // The longest results, "-9223372036854775808" and "18446744073709551615", have 20
      // characters, and to_chars adds no terminator.
      char text[24];
      const bool isSigned = key.cpp_type() == Field::CPPTYPE_INT64;
      const auto end = isSigned ? std::to_chars(text, std::end(text), static_cast<int64_t>(*bits))
                                : std::to_chars(text, std::end(text), *bits);
      lua_pushlstring(state, text, static_cast<size_t>(end.ptr - text));
    }
    PushValue(state, entry, value);
    lua_rawset(state, -3);
  }
}

void PushList(lua_State* state, const pb::Message& message, const Field& field) {
  const int count = message.GetReflection()->FieldSize(message, &field);
  lua_createtable(state, count, 0);
  for (int i = 0; i < count; ++i) {
    PushValue(state, message, field, i);
    lua_rawseti(state, -2, i + 1);
  }
}

bool IsLeftOut(const pb::Message& message, const Field& field) {
  // An unset proto2 field outside a oneof isn't left out unless it is a message, and its getter
  // then gives the default. A proto3 optional field is caught by the oneof made for it. Lists and
  // maps have no presence, so they come out as empty tables.
  return field.has_presence() && !message.GetReflection()->HasField(message, &field) &&
         (field.containing_oneof() != nullptr || field.cpp_type() == Field::CPPTYPE_MESSAGE);
}

void PushMessage(lua_State* state, const pb::Message& message) {
  // Nested messages come back through here, so each level asks for its own room.
  luaL_checkstack(state, LUA_MINSTACK, "message");
  const pb::Descriptor& type = *message.GetDescriptor();
  lua_createtable(state, 0, type.field_count());
  for (int i = 0; i < type.field_count(); ++i) {
    const Field& field = *type.field(i);
    if (IsLeftOut(message, field)) continue;
    lua_pushlstring(state, field.name().data(), field.name().size());
    if (field.is_map())
      PushMap(state, message, field);
    else if (field.is_repeated())
      PushList(state, message, field);
    else
      PushValue(state, message, field);
    lua_rawset(state, -3);
  }
}

// ---- The module.

std::string_view TextArgument(lua_State* state, int index, const char* what) {
  if (lua_type(state, index) != LUA_TSTRING) {
    throw Error(std::string("expected ") + what + ", got " + luaL_typename(state, index));
  }
  size_t size = 0;
  const char* text = lua_tolstring(state, index, &size);
  return {text, size};
}

// The runtime's. Finalizers that are made while the runtime closes find none.
using OwnedSchema = std::unique_ptr<MessageSchema>;

MessageSchema& Schema(lua_State* state) {
  // The pointer is null once EndSchema has run, though the functions can still be called then, so
  // each call looks again.
  const auto& schema = *static_cast<OwnedSchema*>(lua_touserdata(state, lua_upvalueindex(1)));
  if (schema == nullptr) throw Error("the protocol has ended");
  return *schema;
}

// The message is new and empty at each call, which the check for oneofs in StoreField depends on.
std::unique_ptr<pb::Message> NewMessage(lua_State* state) {
  const std::string name(TextArgument(state, 1, "the name of a message"));
  return std::unique_ptr<pb::Message>(Schema(state).Find(name).New());
}

// Parsing and serializing use the library's partial forms, which don't ask for required fields.
// Asking here gives an error with their paths, such as "game.Hero lacks bag[0].kind".
void CheckComplete(const pb::Message& message) {
  if (message.IsInitialized()) return;
  throw Error(message.GetDescriptor()->full_name() + " lacks " +
              message.InitializationErrorString());
}

int Load(lua_State* state) {
  Schema(state).Load(TextArgument(state, 1, "descriptors as text"));
  lua_pushboolean(state, true);
  return 1;
}

int Encode(lua_State* state) {
  constexpr int kValuesPerMessage = 10;
  // The walk down the table asks for no room itself, so it is claimed at once: 100 messages with
  // 10 values each, 1000 slots.
  if (!lua_checkstack(state, kDeepestMessage * kValuesPerMessage))
    throw Error("the script stack is full");
  const auto message = NewMessage(state);
  if (!lua_istable(state, 2)) {
    throw Error(std::string("expected a table, got ") + luaL_typename(state, 2));
  }
  // Drops further arguments, so that the table is on top, where FillMessage reads it.
  lua_settop(state, 2);
  FillMessage(state, *message, 1);
  CheckComplete(*message);
  const pb::LogSilencer silencer;  // older messages may keep any bytes in a text
  const std::string bytes = message->SerializePartialAsString();
  // lua_pushlstring may raise when memory runs out, while this frame still owns the message and
  // its bytes.
  return Protect(state, 0, [&](lua_State* inner) {
    lua_pushlstring(inner, bytes.data(), bytes.size());
    return 1;
  });
}

int Decode(lua_State* state) {
  const auto message = NewMessage(state);
  const std::string_view bytes = TextArgument(state, 2, "bytes");
  const pb::LogSilencer silencer;  // what goes wrong is thrown
  if (!message->ParsePartialFromArray(bytes.data(), static_cast<int>(bytes.size()))) {
    throw Error("damaged " + message->GetDescriptor()->full_name() + ", " +
                std::to_string(bytes.size()) + " bytes");
  }
  CheckComplete(*message);
  // Making tables can set off the collector, and a finalizer may then load other descriptors. The
  // message must stay usable through that until the walk is done.
  return Protect(state, 0, [&](lua_State* inner) { return PushMessage(inner, *message), 1; });
}

int EndSchema(lua_State* state) {
  // Frees the schema and leaves a null pointer behind, which Schema looks for. The memory of the
  // pointer itself belongs to Lua.
  static_cast<OwnedSchema*>(lua_touserdata(state, 1))->reset();
  return 0;
}

}  // namespace

void OpenProtobuf(lua_State* state) {
  new (lua_newuserdata(state, sizeof(OwnedSchema))) OwnedSchema(new MessageSchema());
  lua_createtable(state, 0, 1);
  lua_pushcfunction(state, &EndSchema);
  lua_setfield(state, -2, "__gc");
  lua_setmetatable(state, -2);
  const luaL_Reg functions[] = {{"load", &Enter<&Load>},
                                {"encode", &Enter<&Encode, &AdmitAnybody>},
                                {"decode", &Enter<&Decode, &AdmitAnybody>}};
  lua_createtable(state, 0, std::size(functions));
  for (const luaL_Reg& function : functions) {
    // The userdata lies just below the table of functions. Each closure keeps it as upvalue 1, so
    // the schema lives as long as one of them can be reached.
    lua_pushvalue(state, -2);
    lua_pushcclosure(state, function.func, 1);
    lua_setfield(state, -2, function.name);
  }
  // require looks in this table first, so it finds the module without searching for a file and
  // gives the same table under both names.
  lua_getfield(state, LUA_REGISTRYINDEX, "_LOADED");
  for (const char* name : {"pb", "protobuf"}) {
    lua_pushvalue(state, -2);
    lua_setfield(state, -2, name);
  }
  lua_pop(state, 3);
}

}  // namespace scenix
