#include "engine/object/class.h"

#include <unordered_map>
#include <utility>

#include "engine/base/error.h"
#include "engine/object/hotfix_slot.h"

namespace scenix {

namespace {

struct Registry {
  std::vector<const Class*> all;
  std::unordered_map<std::string_view, const Class*> byFullName;
  std::unordered_map<std::string_view, const Class*> byShortName;
};

// Made by the first registration, whatever file that is in.
Registry& TheRegistry() {
  static Registry registry;
  return registry;
}

template <class Member>
const Member* FindNamed(const std::vector<Member>& members, std::string_view name) noexcept {
  for (const Member& member : members) {
    if (member.name == name) return &member;
  }
  return nullptr;
}

}  // namespace

void Class::Enter(std::string fullName) {
  if (!fullName_.empty()) throw Error("class registered twice: " + fullName);
  fullName_ = std::move(fullName);
  Registry& registry = TheRegistry();
  if (!registry.byFullName.emplace(fullName_, this).second) {
    throw Error("two classes registered as " + fullName_);
  }
  registry.byShortName.emplace(GetShortName(), this);
  registry.all.push_back(this);
}

const Class* Class::Find(std::string_view name) {
  const Registry& registry = TheRegistry();
  if (auto found = registry.byFullName.find(name); found != registry.byFullName.end()) {
    return found->second;
  }
  auto found = registry.byShortName.find(name);
  return found == registry.byShortName.end() ? nullptr : found->second;
}

const std::vector<const Class*>& Class::All() {
  return TheRegistry().all;
}

std::string_view Class::GetShortName() const noexcept {
  return std::string_view(fullName_).substr(fullName_.find_last_of('.') + 1);
}

bool Class::IsA(const Class& other) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    if (type == &other) return true;
  }
  return false;
}

const FieldInfo* Class::FindField(std::string_view nameOrAlias) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    if (const FieldInfo* field = FindNamed(type->fields_, nameOrAlias)) return field;
    for (const FieldInfo& field : type->fields_) {
      for (std::string_view alias : field.aliases) {
        if (alias == nameOrAlias) return &field;
      }
    }
  }
  return nullptr;
}

const MethodInfo* Class::FindMethod(std::string_view name) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    if (const MethodInfo* method = FindNamed(type->methods_, name)) return method;
  }
  return nullptr;
}

std::vector<const MethodInfo*> Class::FindMethods(std::string_view name) const {
  std::vector<const MethodInfo*> found;
  for (const Class* type = this; type != nullptr; type = type->base_) {
    for (const MethodInfo& method : type->methods_) {
      if (method.name == name) found.push_back(&method);
    }
  }
  return found;
}

std::vector<HotfixSlot*> Class::FindSlots(std::string_view methodName) const {
  std::vector<HotfixSlot*> slots;
  const auto add = [&](HotfixSlot* slot) {
    if (slot != nullptr && slot->GetName() == methodName) slots.push_back(slot);
  };
  for (const MethodInfo& method : methods_) add(method.slot);
  for (const FieldInfo& field : fields_) {
    add(field.getSlot);
    add(field.setSlot);
  }
  return slots;
}

void* Class::Upcast(void* object, const Class& base) const noexcept {
  for (const Class* type = this; type != nullptr && type != &base; type = type->base_) {
    if (type->toBase_ != nullptr) object = type->toBase_(object);
  }
  return object;
}

Object* Class::CreateObject() const {
  if (createObject_ == nullptr) throw Error("no object can be made of " + fullName_);
  Object* object = createObject_();
  ObjectTable::SetClass(object, this);
  return object;
}

SharedObject Class::CreateShared() const {
  if (createShared_ == nullptr) throw Error("no object can be made of " + fullName_);
  return {createShared_(), this};
}

int Class::GetRank() const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    if (type->rank_ != kInherited) return type->rank_;
  }
  return 0;
}

}  // namespace scenix
