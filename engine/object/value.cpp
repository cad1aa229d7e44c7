#include "engine/object/value.h"

#include <charconv>
#include <cmath>

#include <fmt/core.h>

#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/json.h"
#include "engine/object/value_cast.h"

namespace scenix {

namespace {
const Value kNone;

// The fraction cut toward zero; what no int64 can hold becomes the nearest one, not-a-number 0.
int64_t Truncated(double value) noexcept {
  if (std::isnan(value)) return 0;
  if (value >= 9223372036854775808.0) return INT64_MAX;
  if (value < -9223372036854775808.0) return INT64_MIN;
  return static_cast<int64_t>(value);
}
}  // namespace

bool Value::IsAbsent() const noexcept {
  const auto* object = As<Ref<Object>>();
  return IsNone() || (object != nullptr && !*object);
}

bool Value::IsInteger() const noexcept {
  return GetKind() == Kind::Int32 || GetKind() == Kind::UInt32 || GetKind() == Kind::Int64;
}

bool Value::IsNumber() const noexcept {
  return GetKind() >= Kind::Int32 && GetKind() <= Kind::Double;
}

const Bytes* Value::AsBytes() const noexcept {
  const auto* held = As<std::shared_ptr<const Bytes>>();
  return held == nullptr ? nullptr : held->get();
}
ValueList* Value::AsList() const noexcept {
  const auto* held = As<std::shared_ptr<ValueList>>();
  return held == nullptr ? nullptr : held->get();
}
ValueMap* Value::AsMap() const noexcept {
  const auto* held = As<std::shared_ptr<ValueMap>>();
  return held == nullptr ? nullptr : held->get();
}

int64_t Value::ToInt(int64_t fallback) const noexcept {
  switch (GetKind()) {
    case Kind::Int32:
      return *As<int32_t>();
    case Kind::UInt32:
      return *As<uint32_t>();
    case Kind::Int64:
      return *As<int64_t>();
    case Kind::Float:
      return Truncated(*As<float>());
    case Kind::Double:
      return Truncated(*As<double>());
    default:
      return fallback;
  }
}

double Value::ToDouble(double fallback) const noexcept {
  switch (GetKind()) {
    case Kind::Float:
      return *As<float>();
    case Kind::Double:
      return *As<double>();
    default:
      return IsInteger() ? static_cast<double>(ToInt()) : fallback;
  }
}

bool Value::ToBool(bool fallback) const noexcept {
  const bool* value = As<bool>();
  return value == nullptr ? fallback : *value;
}

const Value& Value::operator[](std::string_view key) const noexcept {
  const ValueMap* map = AsMap();
  const Value* found = map == nullptr ? nullptr : map->Find(key);
  return found == nullptr ? kNone : *found;
}

const Value& Value::operator[](size_t index) const noexcept {
  const ValueList* list = AsList();
  return list == nullptr || index >= list->size() ? kNone : (*list)[index];
}

bool operator==(const Value& a, const Value& b) noexcept {
  if (a.GetKind() != b.GetKind()) return false;
  switch (a.GetKind()) {
    case Value::Kind::Bytes:
      return *a.AsBytes() == *b.AsBytes();
    case Value::Kind::List:
      return *a.AsList() == *b.AsList();
    case Value::Kind::Map:
      return *a.AsMap() == *b.AsMap();
    case Value::Kind::Callable:
      return (*a.As<std::shared_ptr<const AnyDelegate>>())
          ->Equals(**b.As<std::shared_ptr<const AnyDelegate>>());
    default:
      return a.data_ == b.data_;
  }
}

std::string ToText(const Value& value) {
  switch (value.GetKind()) {
    case Value::Kind::None:
      return {};
    case Value::Kind::Bool:
      return ToText(*value.As<bool>());
    case Value::Kind::Float:
      return ToText(*value.As<float>());
    case Value::Kind::Double:
      return ToText(*value.As<double>());
    case Value::Kind::Text:
      return *value.AsText();
    case Value::Kind::Object: {
      const Object* object = value.As<Ref<Object>>()->Get();
      return object == nullptr ? std::string() : object->GetName();
    }
    case Value::Kind::Shared:
      return value.As<SharedObject>()->type->GetFullName();
    case Value::Kind::Callable:
      return "function";
    case Value::Kind::Bytes:
    case Value::Kind::List:
    case Value::Kind::Map:
      return WriteJson(value);
    default:
      return ToText(value.ToInt());
  }
}

double ScriptFunction::CallWithNumber(double argument, int inputs, int results) const {
  const TypeInfo& number = TypeOf<double>();
  const Parameter parameter{&number, Parameter::Way::In};
  const auto count = static_cast<size_t>(inputs);
  void* slot = &argument;
  double result = 0;
  Call({results == 0 ? nullptr : &number, {&parameter, count}, count, false}, &slot, &result);
  return result;
}

Value AnyDelegate::Call(std::span<const Value> arguments) const {
  if (const TypeInfo* type = Type()) {
    return CallWithValues("callback", *type->callback->type, type->callback->invoke,
                          const_cast<void*>(Get()), arguments);
  }
  const TypeInfo& any = TypeOf<Value>();
  std::vector<Parameter> parameters(arguments.size(), {&any, Parameter::Way::In});
  std::vector<void*> slots;
  for (const Value& argument : arguments) slots.push_back(const_cast<Value*>(&argument));
  CallFrame frame;
  void* result = frame.Place(any);
  Script()->Call({&any, parameters, parameters.size(), false}, slots.data(), result);
  frame.Keep();
  return std::move(*static_cast<Value*>(result));
}

bool AnyDelegate::Equals(const AnyDelegate& other) const noexcept {
  const auto script = Script();
  if (script != nullptr) return script == other.Script();
  return Type() == other.Type() && Type()->callback->equal(Get(), other.Get());
}

std::shared_ptr<void> SharedFrom(const Value& value, const Class& type) {
  const SharedObject* shared = value.As<SharedObject>();
  if (shared == nullptr || !shared->type->IsA(type)) {
    ThrowWrongValue(&type == &ClassOf<Class>() ? "class" : type.GetFullName().c_str(), value);
  }
  return {shared->object, shared->type->Upcast(shared->object.get(), type)};
}

int64_t NumberFromKey(const std::string& key) {
  int64_t number = 0;
  const auto [end, error] = std::from_chars(key.data(), key.data() + key.size(), number);
  if (error != std::errc() || end != key.data() + key.size()) {
    throw Error("a key is no whole number: " + key);
  }
  return number;
}

void ThrowWrongValue(const char* wanted, const Value& got) {
  static constexpr const char* kKinds[] = {"none",  "bool",          "int32",  "uint32",  "int64",
                                           "float", "double",        "text",   "bytes",   "list",
                                           "map",   "engine object", "object", "function"};
  throw Error(fmt::format("expected {}, got {}", wanted, kKinds[static_cast<int>(got.GetKind())]));
}

std::string FormatValues(std::string_view pattern, std::span<const Value> arguments) {
  std::vector<FormatArgument> typed;
  typed.reserve(arguments.size());
  std::vector<std::string> texts;  // an argument only looks at its text
  texts.reserve(arguments.size());
  for (const Value& value : arguments) {
    if (value.GetKind() == Value::Kind::Int32) {
      typed.emplace_back(*value.As<int32_t>());
    } else if (value.IsInteger()) {
      typed.emplace_back(value.ToInt());
    } else if (const float* number = value.As<float>()) {
      typed.emplace_back(*number);
    } else if (value.IsNumber()) {
      typed.emplace_back(value.ToDouble());
    } else {
      typed.emplace_back(texts.emplace_back(ToText(value)));
    }
  }
  return FormatText(pattern, typed);
}

}  // namespace scenix
