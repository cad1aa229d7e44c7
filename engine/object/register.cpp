/*
 * Writes what a registration says about a C++ class into its Class record. The templates in
 * register.h reduce each member to a name with a type and place, a value or a MethodCode, and the
 * functions here make a FieldInfo, MethodInfo or Constant of it. In a full registration Enter
 * comes first and fills in the class itself. SetMutex, AddSetter, AddDefault and AddAlias act on
 * the member added last, so the order of calls matters. Methods, steps and property accessors also
 * get an entry in SlotTable.
 */
#include "engine/object/register.h"

#include <typeindex>
#include <unordered_map>
#include <vector>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/object/class_layout.h"
#include "engine/object/slot_table.h"

namespace scenix {

namespace {

// Field without a name passes its whole __PRETTY_FUNCTION__ text, in which the member follows "M =
// "; a name without that mark is used as it stands.
std::string_view PlainName(std::string_view name) {
  return name.find("M = ") == std::string_view::npos ? name : detail::MemberName(name);
}

std::string_view NameOr(std::string_view name, const MethodCode& code) {
  return PlainName(name.empty() ? code.spelled : name);
}

// What scenes and templates can hold.
bool CanBeStored(const TypeInfo& type) noexcept {
  // A list is judged by its items, at any depth: a list of lists of numbers can be stored, a list
  // of callbacks can't.
  switch (type.form) {
    case TypeInfo::Form::Shared:
    case TypeInfo::Form::Type:
    case TypeInfo::Form::Callback:
    case TypeInfo::Form::Event:
    case TypeInfo::Form::Script:
      return false;
    case TypeInfo::Form::Map:
      // A map must pass on both sides: one keyed by an object is refused whatever its values are.
      return (type.key->form == TypeInfo::Form::Text || type.key->IsNumber()) &&
             CanBeStored(*type.item);
    default:
      return type.item == nullptr || CanBeStored(*type.item);
  }
}

// Scripts can't pass an object where a base is asked for that its registration leaves out. Of bases
// that stand side by side it names one. Registrations come in any order, so both ends check.
class BaseCheck {
 public:
  // With C derived from B and B from A, registering C with A named leaves out B. If B is
  // registered already, C is refused here; if B comes later, its own call finds C in leftOutBy_
  // and refuses then.
  void Enter(const std::string& name, const std::type_info& type, const std::type_info* named) {
    std::vector<std::type_index> leftOut;
    for (const BaseClass& base : GetBases(type)) {
      if (!base.isPublic || *base.type == type) continue;
      // Only bases between the class and the named one matter. Those that don't derive from the
      // named base lie above it or beside it. With no base named, every public base counts as left
      // out.
      if (named != nullptr && (*base.type == *named || !FindBase(*base.type, *named))) continue;
      if (const Class* known = Class::OfObject(*base.type)) Refuse(name, known->GetFullName());
      leftOut.emplace_back(*base.type);
    }
    if (const auto found = leftOutBy_.find(type); found != leftOutBy_.end()) {
      Refuse(found->second, name);
    }
    // Entered only after both checks have passed, so a refused class leaves nothing behind. If
    // several classes leave out the same base, the first one stays and is the one named in the
    // error.
    for (const std::type_index& base : leftOut) leftOutBy_.emplace(base, name);
  }

 private:
  [[noreturn]] static void Refuse(const std::string& derived, const std::string& base) {
    throw Error(fmt::format("{} is registered without its base {}", derived, base));
  }

  std::unordered_map<std::type_index, std::string> leftOutBy_;
};

}  // namespace

void Registrar::Enter(std::string_view fullName, const Kind& kind) {
  // Shared by the registrations of all classes. As a local static it is built on first use, so
  // registrations that run during static initialisation find it ready.
  static BaseCheck bases;
  const std::string name = fullName.find("T = ") == std::string_view::npos
                               ? std::string(fullName)
                               : detail::TypeName(fullName);
  // Runs before anything is written to class_, so a registration that throws leaves the record as
  // it was.
  bases.Enter(name, type_, kind.baseType);
  class_.base_ = kind.base;
  class_.toBase_ = kind.toBase;
  class_.isObject_ = kind.isObject;
  class_.isOfEngine_ = kind.isOfEngine;
  class_.isAggregate_ = kind.isAggregate;
  class_.callbacks_ = kind.callbacks;
  class_.createObject_ = kind.createObject;
  class_.createPlain_ = kind.createPlain;
  class_.deletePlain_ = kind.deletePlain;
  class_.createShared_ = kind.createShared;
  class_.share_ = kind.share;
  class_.Enter(name, type_);
}

void Registrar::AddField(std::string_view name, const TypeInfo& type, bool isReadOnly,
                         const std::type_info& owner, ptrdiff_t offset) {
  // The member may be declared in a base, and `offset` counts from that base. FromReceiver adds
  // the way from the registered class to it: with the base 16 bytes in and the member at 8, the
  // address is 24.
  class_.fields_.Add(new FieldInfo{.name = PlainName(name),
                                   .type = &type,
                                   .owner = &class_,
                                   .isStored = !isReadOnly && CanBeStored(type),
                                   .isReadOnly = isReadOnly,
                                   .address = FieldAddress(FromReceiver(type_, owner) + offset)});
}

void Registrar::AddVariable(std::string_view name, const TypeInfo& type, bool isReadOnly,
                            const void* variable) {
  // The const_cast only fits the variable to FieldAddress; that it is const lives on in
  // isReadOnly.
  class_.fields_.Add(new FieldInfo{.name = PlainName(name),
                                   .type = &type,
                                   .owner = &class_,
                                   .isStatic = true,
                                   .isReadOnly = isReadOnly,
                                   .address = FieldAddress(const_cast<void*>(variable))});
}

void Registrar::AddFieldAt(std::string_view name, const MethodCode& locate) {
  // The field is reached by calling `locate` for its address, which takes a reference; a result by
  // value would have no place to write to.
  if (!locate.signature->returnsReference) throw Error(fmt::format("{} has no place", name));
  class_.fields_.Add(new FieldInfo{.name = name,
                                   .type = locate.signature->type->result,
                                   .owner = &class_,
                                   .isStatic = locate.IsStatic(),
                                   .address = FieldAddress(locate.GetInvoker(type_))});
}

void Registrar::SetMutex(const std::type_info& owner, ptrdiff_t offset) {
  // The mutex has its own owner, since it may be declared in another base than the field it
  // guards.
  LastField().mutex = FieldAddress(FromReceiver(type_, owner) + offset);
}

void Registrar::AddProperty(std::string_view name, const MethodCode& getter) {
  class_.fields_.Add(new FieldInfo{.name = NameOr(name, getter),
                                   .type = getter.signature->type->result,
                                   .owner = &class_,
                                   .isStatic = getter.IsStatic(),
                                   .isReadOnly = true,
                                   .getter = getter.GetInvoker(type_)});
  // The slot goes by the getter's own name, not the property's: Property<&T::GetCount,
  // &T::SetCount>("Count") makes one field "Count" and the slots "GetCount" and "SetCount".
  SlotTable::Add(type_, {NameOr({}, getter), getter, true});
}

void Registrar::AddSetter(const MethodCode& setter) {
  // Must follow AddProperty directly, as it turns the last field from read-only into writable.
  FieldInfo& property = LastField();
  property.isReadOnly = false;
  property.setter = setter.GetInvoker(type_);
  // Kept apart from the field's type, because a setter may take another type than the getter
  // returns.
  property.setterType = setter.signature->type->parameters[0].type;
  SlotTable::Add(type_, {NameOr({}, setter), setter, true});
}

MethodInfo& Registrar::AddMethod(std::string_view name, const MethodCode& code) {
  AddStep(name, code);
  return class_.methods_.Add(new MethodInfo{.name = NameOr(name, code),
                                            .owner = &class_,
                                            .isStatic = code.IsStatic(),
                                            .isConst = code.signature->isConst,
                                            .type = code.signature->type,
                                            .invoke = code.GetInvoker(type_)});
}

void Registrar::AddStep(std::string_view name, const MethodCode& code) {
  // Adds a slot but no MethodInfo, which is why a step can be replaced but not called by name.
  SlotTable::Add(type_, {NameOr(name, code), code, false});
}

void Registrar::DropLastSlot() {
  // Takes the slot added last for this class, so it must come right after the method it is meant
  // for.
  SlotTable::DropLast(type_);
}

void Registrar::AddDefault(Value value) {
  // Defaults arrive from left to right and belong to the last parameters: with three parameters
  // and two defaults, the first default is for the second parameter.
  class_.methods_.Last().defaults.push_back(std::move(value));
}

void Registrar::AddConstructor(const MethodCode& code) {
  // Static because the code is the free function detail::Construct, which has no receiver.
  class_.constructors_.Add(new MethodInfo{.name = class_.GetShortName(),
                                          .owner = &class_,
                                          .isStatic = true,
                                          .type = code.signature->type,
                                          .invoke = code.GetInvoker(type_)});
}

void Registrar::AddConstant(std::string_view name, Value value) {
  class_.constants_.Add(new Constant{PlainName(name), std::move(value)});
}

void Registrar::EnterExtensions() {
  // Covers the methods entered so far; those added afterwards stay plain.
  for (uint32_t i = 0; i < class_.methods_.count_; ++i) {
    MethodInfo& method = *class_.methods_.items_[i];
    // A method without inputs has no first argument to be called on. The test of the role spares
    // indexers and also methods marked by an earlier call, which would otherwise be entered twice.
    if (!method.isStatic || method.type->inputs == 0 || method.role != MethodInfo::Role::None) {
      continue;
    }
    method.role = MethodInfo::Role::Extension;
    Class::EnterExtension(method);
  }
}

void Registrar::AddAlias(std::string_view formerName) {
  LastField().aliases.push_back(formerName);
}

}  // namespace scenix
