#include "minigames/casualgame/scripting/value_type.h"

#include <vector>

#include "engine/lua/lua_value.h"
#include "engine/math/curve.h"
#include "engine/math/shapes.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/stored_fields.h"
#include "minigames/casualgame/scripting/value_text.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

constexpr char kWrapped[] = "obj";

Value ItemsFromJson(const TypeInfo& type, const Value& json);

Value RecordFromJson(const Class& type, const Value& json) {
  if (json.AsMap() == nullptr) ThrowWrongValue(type.GetFullName().c_str(), json);
  const SharedObject record = type.CreateShared();
  for (const auto& [name, value] : *json.AsMap()) {
    const FieldInfo* field = type.FindField(name);
    if (field == nullptr || !field->isStored) continue;
    field->Set(type.Upcast(record.object.get(), *field->owner), ItemsFromJson(*field->type, value));
  }
  return record;
}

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
        if (const TypeInfo* container = record->type->GetContainer()) {
          return ToJson(container->toValue(record->object.get()));
        }
        ValueMap fields;
        for (const Class* type = record->type; type != nullptr; type = type->GetBase()) {
          void* object = record->type->Upcast(record->object.get(), *type);
          for (const FieldInfo& field : type->GetFields()) {
            if (field.isStored) fields.Set(field.name, ToJson(field.Get(object)));
          }
        }
        return fields;
      });
}

Value Unwrap(std::string_view text) {
  const Value json = ParseJson(text);
  if (json.AsMap() == nullptr) ThrowWrongValue("wrapped value", json);
  return json[kWrapped];
}

template <class T, bool HasShortText>
class BuiltInType final : public ValueType {
 public:
  explicit BuiltInType(std::string name) : ValueType(std::move(name)) {}

  TypedValue Read(std::string_view text) const override {
    if constexpr (std::is_same_v<T, std::string>) return TypedValue::Of(std::string(text));
    if constexpr (HasShortText) {
      if (const std::optional<T> value = ReadShort<T>(text)) return TypedValue::Of(*value);
    }
    return TypedValue::Of(FromValue<T>(ItemsFromJson(TypeOf<T>(), Unwrap(text))));
  }
};

class ClassType final : public ValueType {
 public:
  explicit ClassType(const Class& type) : ValueType(type.GetFullName()), class_(type) {}

  TypedValue Read(std::string_view text) const override {
    const Value json = Unwrap(text);
    if (json.IsNone() || class_.IsObject()) return {};
    return TypedValue::Of(RecordFromJson(class_, json));
  }

 private:
  const Class& class_;
};

template <class T, bool HasShortText = true>
std::pair<const std::string, ValueType::Handle> BuiltIn(const std::string& name) {
  return {name, std::make_shared<BuiltInType<T, HasShortText>>(name)};
}

}  // namespace

OrderedMap<std::string, ValueType::Handle>& ValueType::Known() {
  static OrderedMap<std::string, Handle> known = {
      BuiltIn<std::string, false>("string"),
      BuiltIn<bool>("bool"),
      BuiltIn<int32_t>("int"),
      BuiltIn<int64_t>("long"),
      BuiltIn<float>("float"),
      BuiltIn<double>("double"),
      BuiltIn<Vector2>("Vector2"),
      BuiltIn<Vector3>("Vector3"),
      BuiltIn<Vector4>("Vector4"),
      BuiltIn<Vector2Int>("Vector2Int"),
      BuiltIn<Vector3Int>("Vector3Int"),
      BuiltIn<Color>("Color"),
      BuiltIn<Pixel>("Pixel"),
      BuiltIn<Rect, false>("Rect"),
      BuiltIn<Bounds, false>("Bounds"),
      BuiltIn<ColorGradient, false>("ColorGradient"),
      BuiltIn<std::vector<int32_t>, false>("List<int>"),
      BuiltIn<std::vector<std::string>, false>("List<string>"),
      BuiltIn<std::vector<Vector3>, false>("List<Vector3>"),
      BuiltIn<std::vector<Color>, false>("List<Color>")};
  return known;
}

ValueType::Handle ValueType::Of(const Class& type) {
  for (const Class* builtIn :
       {&ClassOf<Vector2>(), &ClassOf<Vector3>(), &ClassOf<Vector4>(), &ClassOf<Color>(),
        &ClassOf<Vector2Int>(), &ClassOf<Vector3Int>(), &ClassOf<Pixel>(), &ClassOf<Rect>(),
        &ClassOf<Bounds>(), &ClassOf<ColorGradient>()}) {
    if (builtIn == &type) return Known()[type.GetShortName()];
  }
  if (type.IsEnumeration() || &type == &ClassOf<Quaternion>()) return nullptr;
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
  if (value.type == nullptr)
    PushHeld(state, nullptr);
  else
    PushValue(state, *value.type, value.data.get());
}
