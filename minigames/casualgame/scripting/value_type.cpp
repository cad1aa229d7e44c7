/*
 * Reads stored texts into values whose type is chosen at run time, and writes values as wrapped
 * JSON. Reading starts from a ValueType: a built-in one tries its short text before the wrapped
 * form, while one made for a class builds a record field by field from the JSON. Both kinds live
 * in the single table behind Known, which Of extends when it meets a new class. The casts at the
 * end carry TypedValue to and from scripts and plain Values.
 */
#include "minigames/casualgame/scripting/value_type.h"

#include <vector>

#include "engine/lua/lua_value.h"
#include "engine/math/curve.h"
#include "engine/math/shapes.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/stored_fields.h"
#include "minigames/casualgame/scripting/lua_data.h"
#include "minigames/casualgame/scripting/value_text.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

// Wrap writes under this key and Unwrap looks for it, so texts stored earlier can be read only
// while it stays the same.
constexpr char kWrapped[] = "obj";

// Declared ahead because it and RecordFromJson call each other: a record's field may hold further
// records.
Value ItemsFromJson(const TypeInfo& type, const Value& json);

// Creates an instance and sets the fields that the JSON names. Names that the class doesn't have,
// or whose fields aren't stored, are skipped, and a field that the JSON leaves out keeps the value
// it got on creation. JSON that is no map is an error.
Value RecordFromJson(const Class& type, const Value& json) {
  if (json.AsMap() == nullptr) ThrowWrongValue(type.GetFullName().c_str(), json);
  const SharedObject record = type.CreateShared();
  for (const auto& [name, value] : *json.AsMap()) {
    const FieldInfo* field = type.FindField(name);
    if (field == nullptr || !field->isStored) continue;
    // The field may come from a base class, so the object's pointer is first converted to the
    // class that owns the field.
    field->Set(type.Upcast(record.object.get(), *field->owner), ItemsFromJson(*field->type, value));
  }
  return record;
}

// Items whose type is a record are rebuilt from their maps; the others pass through unchanged.
Value ItemsFromJson(const TypeInfo& type, const Value& json) {
  return ConvertItems(type, json, [](const TypeInfo& itemType, const Value& item) {
    return itemType.form == TypeInfo::Form::Record ? RecordFromJson(*itemType.type, item) : item;
  });
}

// Engine objects have no text: they become null.
Value ToJson(const Value& value) {
  return ConvertItems(
      TypeOf<Value>(), value.ToData(), [](const TypeInfo&, const Value& item) -> Value {
        if (item.GetKind() == Value::Kind::Object || item.AsScript() != nullptr) return {};
        const SharedObject* record = item.As<SharedObject>();
        if (record == nullptr) return item;
        // A container is written as its contents, not as its fields, and goes through ToJson again
        // because its items may be records themselves.
        if (const TypeInfo* container = record->type->GetContainer()) {
          return ToJson(container->toValue(record->object.get()));
        }
        ValueMap fields;
        // Goes from the record's own class up through its bases, so that inherited stored fields
        // are written too. Each class reads its fields through a pointer converted to that class.
        for (const Class* type = record->type; type != nullptr; type = type->GetBase()) {
          void* object = record->type->Upcast(record->object.get(), *type);
          for (const FieldInfo& field : type->GetFields()) {
            if (field.isStored) fields.Set(field.name, ToJson(field.Get(object)));
          }
        }
        return fields;
      });
}

// Only a JSON map is accepted; a bare number or a list is an error even if it would fit the type.
Value Unwrap(std::string_view text) {
  const Value json = ParseJson(text);
  if (json.AsMap() == nullptr) ThrowWrongValue("wrapped value", json);
  return json[kWrapped];
}

// Reads a T's short text; null for a type without one.
template <class T>
using Parser = bool (*)(std::string_view text, T& value);

// Leaves `value` untouched when the text doesn't parse. The signature is that of Parser, so that
// it can stand in the table beside the LuaData converters.
template <class T>
bool ParsePlain(std::string_view text, T& value) {
  const std::optional<T> read = ReadShort<T>(text);
  if (read) value = *read;
  return read.has_value();
}

// A type that is known at compile time. Its parser is null when T has no short text, and then only
// the wrapped form is read.
template <class T>
class BuiltInType final : public ValueType {
 public:
  BuiltInType(std::string name, Parser<T> parse) : ValueType(std::move(name)), parse_(parse) {}

  TypedValue Read(std::string_view text) const override {
    // A string is its own text, so it is returned before any parsing: even one that looks like
    // JSON comes back as it is.
    if constexpr (std::is_same_v<T, std::string>) return TypedValue::Of(std::string(text));
    // For an int, "12" is done here, while {"obj": 12} fails to parse as a number and falls
    // through to Unwrap.
    if (T value{}; parse_ != nullptr && parse_(text, value)) return TypedValue::Of(value);
    return TypedValue::Of(FromValue<T>(ItemsFromJson(TypeOf<T>(), Unwrap(text))));
  }

 private:
  const Parser<T> parse_;
};

// A type made from a registered class. It keeps a reference, so the Class has to outlive the table
// entry.
class ClassType final : public ValueType {
 public:
  explicit ClassType(const Class& type) : ValueType(type.GetFullName()), class_(type) {}

  TypedValue Read(std::string_view text) const override {
    const Value json = Unwrap(text);
    // ToJson writes engine objects as null, so there is nothing to build for them and the result
    // has no type. Unwrap has run by now, so a text that is no JSON map is an error for these
    // classes too.
    if (json.IsNone() || class_.IsObject()) return {};
    return TypedValue::Of(RecordFromJson(class_, json));
  }

 private:
  const Class& class_;
};

// Uses the name both as the key and as the type's own name, which keeps the two equal.
template <class T>
std::pair<const std::string, ValueType::Handle> BuiltIn(const std::string& name,
                                                        Parser<T> parse = nullptr) {
  return {name, std::make_shared<BuiltInType<T>>(name, parse)};
}

}  // namespace

// The table is built on the first call. Callers get the table itself, not a copy, which is how Of
// can add to it. Entries without a parser, such as Rect and the lists, are read from the wrapped
// form only.
OrderedMap<std::string, ValueType::Handle>& ValueType::Known() {
  static OrderedMap<std::string, Handle> known = {
      BuiltIn<std::string>("string"),
      BuiltIn<bool>("bool", &ParsePlain),
      BuiltIn<int32_t>("int", &ParsePlain),
      BuiltIn<int64_t>("long", &ParsePlain),
      BuiltIn<float>("float", &ParsePlain),
      BuiltIn<double>("double", &ParsePlain),
      BuiltIn<Vector2>("Vector2", &LuaData::V2ConvertFromString),
      BuiltIn<Vector3>("Vector3", &LuaData::V3ConvertFromString),
      BuiltIn<Vector4>("Vector4", &LuaData::V4ConvertFromString),
      BuiltIn<Vector2Int>("Vector2Int", &LuaData::V2IntConvertFromString),
      BuiltIn<Vector3Int>("Vector3Int", &LuaData::V3IntConvertFromString),
      BuiltIn<Color>("Color", &LuaData::ColorConvertFromString),
      BuiltIn<Pixel>("Pixel", &LuaData::Color32ConvertFromString),
      BuiltIn<Rect>("Rect"),
      BuiltIn<Bounds>("Bounds"),
      BuiltIn<ColorGradient>("ColorGradient"),
      BuiltIn<std::vector<int32_t>>("List<int>"),
      BuiltIn<std::vector<std::string>>("List<string>"),
      BuiltIn<std::vector<Vector3>>("List<Vector3>"),
      BuiltIn<std::vector<Color>>("List<Color>")};
  return known;
}

ValueType::Handle ValueType::Of(const Class& type) {
  for (const Class* builtIn :
       {&ClassOf<Vector2>(), &ClassOf<Vector3>(), &ClassOf<Vector4>(), &ClassOf<Color>(),
        &ClassOf<Vector2Int>(), &ClassOf<Vector3Int>(), &ClassOf<Pixel>(), &ClassOf<Rect>(),
        &ClassOf<Bounds>(), &ClassOf<ColorGradient>()}) {
    // These classes stand in the table under their short names. Without this check Vector2Int
    // would be looked up by its full name and get a second entry that can't read short texts.
    if (builtIn == &type) return Known()[type.GetShortName()];
  }
  // Has to come before the lookup below, which would leave an empty entry behind for a class that
  // is refused.
  if (type.IsEnumeration() || &type == &ClassOf<Quaternion>()) return nullptr;
  // Looking up a new name enters an empty handle. As `known` refers to that entry, filling it
  // makes later calls return the same type.
  Handle& known = Known()[type.GetFullName()];
  if (known == nullptr) known = std::make_shared<ClassType>(type);
  return known;
}

std::string ValueType::Wrap(const Value& value) {
  return WriteJson(ValueMap{{kWrapped, ToJson(value)}});
}

namespace {
const auto kType = Register<ValueType>().Property<&ValueType::GetName>("name");
}

}  // namespace CasualGame::lib_Pelvar

void scenix::ScriptCast<CasualGame::lib_Pelvar::TypedValue>::Push(
    lua_State* state, const CasualGame::lib_Pelvar::TypedValue& value) {
  // A value without a type has no TypeInfo to push it by, so scripts get null.
  if (value.type == nullptr)
    PushHeld(state, nullptr);
  else
    PushValue(state, *value.type, value.data.get());
}

CasualGame::lib_Pelvar::TypedValue scenix::ScriptCast<CasualGame::lib_Pelvar::TypedValue>::Read(
    lua_State* state, int index) {
  return CasualGame::lib_Pelvar::TypedValue::Of(ReadValue(state, index));
}

scenix::Value scenix::ValueCast<CasualGame::lib_Pelvar::TypedValue>::To(
    const CasualGame::lib_Pelvar::TypedValue& value) {
  return value.type == nullptr ? Value() : value.type->toValue(value.data.get());
}

// Of is given a Value, so the result's type is that of Value itself and not of what it holds. It
// is set even when the Value is empty.
CasualGame::lib_Pelvar::TypedValue scenix::ValueCast<CasualGame::lib_Pelvar::TypedValue>::From(
    const Value& value) {
  return CasualGame::lib_Pelvar::TypedValue::Of(value);
}
