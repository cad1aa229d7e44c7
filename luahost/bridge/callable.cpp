#include "luahost/bridge/callable.h"

#include <algorithm>
#include <string_view>

#include "engine/object/class.h"

namespace Wexel {

using scenix::TypeInfo;
using scenix::Value;

std::string KindName(bool isFunc, size_t arguments) {
  std::string objects;
  for (size_t i = 0; i < arguments + (isFunc ? 1 : 0); ++i)
    objects += i == 0 ? "object" : ", object";
  const std::string name = isFunc ? "Func" : "Action";
  return objects.empty() ? name : name + "<" + objects + ">";
}

namespace {

std::string CallableName(const TypeInfo& type) {
  if (&type == &scenix::TypeOf<ArrayAction>()) return "Action<object[]>";
  if (&type == &scenix::TypeOf<ArrayFunc>()) return "Func<object[], object>";
  const scenix::FunctionType& function = *type.callback->type;
  const auto isObject = [](const TypeInfo* each) { return each == &scenix::TypeOf<Value>(); };
  const bool isKind = (function.result == nullptr || isObject(function.result)) &&
                      std::ranges::all_of(function.parameters, isObject, &scenix::Parameter::type);
  return isKind ? KindName(function.result != nullptr, function.inputs) : type.GetName();
}

}  // namespace

std::string TypeNameOf(const Value& value) {
  switch (value.GetKind()) {
    case Value::Kind::Object: {
      const scenix::Object* object = value.As<scenix::Ref<scenix::Object>>()->Get();
      return object == nullptr ? "destroyed object" : object->GetClass()->GetFullName();
    }
    case Value::Kind::Shared:
      if (value.AsScript() != nullptr) return "table";
      return value.As<scenix::SharedObject>()->type->GetFullName();
    case Value::Kind::Callable: {
      const TypeInfo* type = (*value.As<std::shared_ptr<const scenix::AnyDelegate>>())->Type();
      return type == nullptr ? "function" : CallableName(*type);
    }
    default: {
      static constexpr std::string_view kNames[] = {"none",   "bool",   "int",   "uint",
                                                    "long",   "ulong",  "float", "double",
                                                    "string", "byte[]", "list",  "map"};
      return std::string(kNames[static_cast<size_t>(value.GetKind())]);
    }
  }
}

}  // namespace Wexel
