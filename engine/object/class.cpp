/*
 * Records classes in one process-wide registry and answers questions about them by name, by C++
 * type and by member. Enter and EnterExtension fill the registry, and the lookups read it without
 * a lock. Member lookups walk from the class along base_ and stop at the first match, so a derived
 * member hides one of its base. FieldInfo and MethodInfo then use what was found, converting
 * between Values and raw memory in a CallFrame.
 */
#include "engine/object/class.h"

#include <mutex>
#include <typeindex>
#include <unordered_map>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/object/call_frame.h"

namespace scenix {

namespace {

// The maps don't own their keys. Those of the class names view the string that Enter allocates and
// never frees, and those of extensions view the method's own name.
struct Registry {
  std::vector<const Class*> all;
  std::unordered_map<std::string_view, const Class*> byFullName;
  std::unordered_map<std::string_view, const Class*> byShortName;
  std::unordered_map<std::type_index, const Class*> byType;
  std::unordered_map<std::string_view, std::vector<const MethodInfo*>> extensions;
};

// Made by the first registration, whatever file that is in.
Registry& TheRegistry() {
  static Registry registry;
  return registry;
}

// Gives the first of that name in order of registration. For overloads that is just one of them;
// FindMethods collects the rest.
template <class Member>
const Member* FindNamed(const MemberList<Member>& members, std::string_view name) noexcept {
  for (const Member& member : members) {
    if (member.name == name) return &member;
  }
  return nullptr;
}

std::unique_lock<std::mutex> LockField(const FieldInfo& field, void* object) {
  // An empty lock owns no mutex, so callers can hold the result either way.
  if (field.mutex == nullptr) return {};
  return std::unique_lock(*static_cast<std::mutex*>(field.mutex(object)));
}

}  // namespace

void Class::Enter(std::string_view fullName, const std::type_info& type) {
  if (fullName_ != nullptr) throw Error(fmt::format("class registered twice: {}", fullName));
  fullName_ = new std::string(fullName);
  type_ = &type;
  Registry& registry = TheRegistry();
  // The key must view *fullName_, not the parameter, whose text may end with the call.
  if (!registry.byFullName.emplace(*fullName_, this).second) {
    throw Error(fmt::format("two classes registered as {}", fullName));
  }
  // emplace leaves an existing entry alone, so a later class with the same short name is still
  // entered but is found only by its full name.
  registry.byShortName.emplace(GetShortName(), this);
  registry.byType.emplace(type, this);
  registry.all.push_back(this);
}

const std::string& Class::GetFullName() const noexcept {
  static const std::string none;
  return fullName_ == nullptr ? none : *fullName_;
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

// Matches the exact C++ type: an object of an unregistered derived class gives null even when its
// base is registered.
const Class* Class::OfObject(const std::type_info& type) {
  const Registry& registry = TheRegistry();
  auto found = registry.byType.find(type);
  return found == registry.byType.end() ? nullptr : found->second;
}

const Class& Class::BecomeContainer(const TypeInfo& type) {
  container_ = &type;
  // Gives a name without entering the registry, so this alone doesn't let Find or OfObject give
  // the class. A name from Enter is kept.
  if (fullName_ == nullptr) fullName_ = new std::string(type.GetName());
  return *this;
}

std::string_view Class::GetShortName() const noexcept {
  // In "Druv.Base.GameObjectPool" the last dot is at 9, so the name starts at 10. Without a dot,
  // npos + 1 wraps to 0 and the full name is returned.
  return std::string_view(GetFullName()).substr(GetFullName().find_last_of('.') + 1);
}

const FieldInfo* Class::FindField(std::string_view nameOrAlias) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    // Real names come before aliases within one class, but an alias here still wins over a real
    // name in a base.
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

const Constant* Class::FindConstant(std::string_view name) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    if (const Constant* constant = FindNamed(type->constants_, name)) return constant;
  }
  return nullptr;
}

const MethodInfo* Class::FindIndexer(MethodInfo::Role role) const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    for (const MethodInfo& method : type->methods_) {
      if (method.role == role) return &method;
    }
  }
  return nullptr;
}

void Class::EnterExtension(const MethodInfo& method) {
  // The address is stored, so the method must never move. MemberList meets this by holding
  // pointers: growing copies those and not the items.
  TheRegistry().extensions[method.name].push_back(&method);
}

std::span<const MethodInfo* const> Class::FindExtensions(std::string_view name) noexcept {
  const auto& extensions = TheRegistry().extensions;
  const auto found = extensions.find(name);
  if (found == extensions.end()) return {};
  // A view of the registry's own vector, which another extension of the same name can reallocate.
  return found->second;
}

const Class* Class::FindEquality() const noexcept {
  const Class* type = this;
  while (type != nullptr && type->equal_ == nullptr) type = type->base_;
  return type;
}

Object* Class::CreateObject() const {
  if (createObject_ == nullptr) throw Error("no object can be made of " + GetFullName());
  Object* object = createObject_();
  ObjectTable::SetClass(object, this);
  return object;
}

SharedObject Class::CreateShared() const {
  // The deleter must come along, because a void pointer alone doesn't tell how to delete the
  // object.
  if (createPlain_ != nullptr) return {{createPlain_(), deletePlain_}, this};
  if (createShared_ == nullptr) throw Error("no object can be made of " + GetFullName());
  return {createShared_(), this};
}

std::shared_ptr<void> Class::Share(void* object) const noexcept {
  const std::shared_ptr<const void> owner = share_ == nullptr ? nullptr : share_(object);
  // Shares the owner's count but points at `object`. With a null owner this constructor would give
  // a non-null pointer that keeps nothing alive, hence the test.
  return owner == nullptr ? nullptr : std::shared_ptr<void>(owner, object);
}

int Class::GetRank() const noexcept {
  for (const Class* type = this; type != nullptr; type = type->base_) {
    // kInherited marks a rank that was never set, so 0 is a real rank and ends the walk.
    if (type->rank_ != kInherited) return type->rank_;
  }
  return 0;
}

Value FieldInfo::Get(void* object) const {
  // Held until the Value has been made, so a worker can't change the field while it is being read.
  const auto lock = LockField(*this, object);
  if (address != nullptr) return type->toValue(address(object));
  CallFrame frame;
  void* memory = frame.Place(*type);
  const void* result = getter(object, nullptr, memory);
  if (result == memory) frame.Keep();
  return type->toValue(result);
}

void FieldInfo::Set(void* object, const Value& value) const {
  if (isReadOnly) throw Error(fmt::format("{} can't be set", name));
  const TypeInfo& wanted = setterType == nullptr ? *type : *setterType;
  CallFrame frame;
  // Converted before the lock is taken, so a value that doesn't fit throws without touching the
  // field, and workers don't wait for the conversion.
  wanted.fromValue(frame.Place(wanted), value);
  frame.Keep();
  const auto lock = LockField(*this, object);
  if (setter != nullptr)
    setter(object, frame.Slots(), nullptr);
  else
    type->Assign(address(object), frame[0]);
}

Value MethodInfo::Call(void* object, std::span<const Value> arguments) const {
  return CallWithValues(name, *type, invoke, object, arguments, defaults);
}

}  // namespace scenix
