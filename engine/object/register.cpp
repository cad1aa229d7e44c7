#include "engine/object/register.h"

#include "engine/base/error.h"

namespace scenix {

namespace {

std::string_view PlainName(std::string_view name) {
  return name.find("M = ") == std::string_view::npos ? name : detail::MemberName(name);
}

// What scenes and templates can hold.
bool CanBeStored(const TypeInfo& type) noexcept {
  switch (type.form) {
    case TypeInfo::Form::Shared:
    case TypeInfo::Form::Type:
    case TypeInfo::Form::Callback:
    case TypeInfo::Form::Event:
    case TypeInfo::Form::Script:
      return false;
    default:
      return type.item == nullptr || CanBeStored(*type.item);
  }
}

}  // namespace

void Registrar::Enter(std::string_view fullName, const std::type_info& type, const Kind& kind,
                      const Class* base, void* (*toBase)(void*)) {
  class_.base_ = base;
  class_.toBase_ = toBase;
  class_.isObject_ = kind.isObject;
  class_.callbacks_ = kind.callbacks;
  class_.createObject_ = kind.createObject;
  class_.createPlain_ = kind.createPlain;
  class_.deletePlain_ = kind.deletePlain;
  class_.createShared_ = kind.createShared;
  class_.Enter(
      fullName.find("T = ") == std::string_view::npos ? fullName : detail::TypeName(fullName),
      type);
}

void Registrar::AddField(std::string_view name, const TypeInfo& type, bool isStatic,
                         bool isReadOnly, void* (*address)(void*)) {
  class_.fields_.Add(new FieldInfo{.name = PlainName(name),
                                   .type = &type,
                                   .owner = &class_,
                                   .isStatic = isStatic,
                                   .isStored = !isStatic && !isReadOnly && CanBeStored(type),
                                   .isReadOnly = isReadOnly,
                                   .address = address});
}

void Registrar::AddProperty(std::string_view name, bool isStatic, const TypeInfo& type,
                            Invoker getter, const TypeInfo* setterType, Invoker setter) {
  class_.fields_.Add(new FieldInfo{.name = PlainName(name),
                                   .type = &type,
                                   .owner = &class_,
                                   .isStatic = isStatic,
                                   .isReadOnly = setter == nullptr,
                                   .getter = getter,
                                   .setter = setter,
                                   .setterType = setterType});
}

MethodInfo& Registrar::AddMethod(std::string_view name, bool isStatic, const FunctionType& type,
                                 Invoker invoke) {
  return class_.methods_.Add(new MethodInfo{.name = PlainName(name),
                                            .owner = &class_,
                                            .isStatic = isStatic,
                                            .type = &type,
                                            .invoke = invoke});
}

void Registrar::SetDefaults(std::vector<Value> defaults) {
  class_.methods_.Last().defaults = std::move(defaults);
}

void Registrar::AddConstructor(const FunctionType& type, Invoker invoke) {
  class_.constructors_.Add(new MethodInfo{.name = class_.GetShortName(),
                                          .owner = &class_,
                                          .isStatic = true,
                                          .type = &type,
                                          .invoke = invoke});
}

void Registrar::AddConstant(std::string_view name, Value value) {
  class_.constants_.Add(new Constant{PlainName(name), std::move(value)});
}

void Registrar::DropHotfix() noexcept {
  class_.hasHotfix_ = false;
  for (uint32_t i = 0; i < class_.methods_.count_; ++i) class_.methods_.items_[i]->slot = nullptr;
  for (uint32_t i = 0; i < class_.fields_.count_; ++i) {
    class_.fields_.items_[i]->getSlot = class_.fields_.items_[i]->setSlot = nullptr;
  }
}

}  // namespace scenix
