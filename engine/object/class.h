#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/object/object.h"
#include "engine/object/object_table.h"
#include "engine/object/type_info.h"
#include "engine/object/value.h"

namespace scenix {

class LuaTable;

// Receivers of fields and methods are passed as void*: an engine object as its Object*, a plain one
// as the class that declares the member sees it (Class::Upcast), a static member's as null.

// Finds a field in its object, or a static one.
class FieldAddress {
 public:
  constexpr FieldAddress(std::nullptr_t = nullptr) noexcept {}
  explicit FieldAddress(ptrdiff_t offset) noexcept : offset_(offset), isMember_(true) {}
  explicit FieldAddress(void* variable) noexcept : variable_(variable) {}
  // By a method or function that gives a reference.
  explicit FieldAddress(const Invoker& locate) : locate_(new Invoker(locate)) {}

  void* operator()(void* object) const {
    if (locate_ != nullptr) [[unlikely]]
      return const_cast<void*>((*locate_)(object, nullptr, nullptr));
    return isMember_ ? static_cast<char*>(object) + offset_ : variable_;
  }
  bool operator==(std::nullptr_t) const noexcept {
    return !isMember_ && variable_ == nullptr && locate_ == nullptr;
  }

 private:
  union {
    void* variable_ = nullptr;
    ptrdiff_t offset_;
  };
  const Invoker* locate_ = nullptr;  // for the life of the process, as all members are
  bool isMember_ = false;
};

// A public field, property or event.
struct FieldInfo {
  std::string_view name;
  std::vector<std::string_view> aliases = {};  // former names, still read from stored scenes
  const TypeInfo* type = nullptr;
  const Class* owner = nullptr;
  bool isStatic = false;
  bool isStored = false;  // written to and read from scenes, templates and data assets
  bool isReadOnly = false;
  // Where the value lies; null for a property, which has a getter and, unless read-only, a setter.
  FieldAddress address = nullptr;
  FieldAddress mutex = nullptr;  // the std::mutex of a field that workers share
  Invoker getter = nullptr;
  Invoker setter = nullptr;
  const TypeInfo* setterType = nullptr;

  Value Get(void* object) const;
  // Throws Error when the value doesn't fit or the field is read-only.
  void Set(void* object, const Value& value) const;
};

// A public method. Overloads are several of one name.
struct MethodInfo {
  // What scripts do with it besides calling it: object[key], object[key] = value, first:Method().
  enum class Role : uint8_t { None, GetsItem, SetsItem, Extension };

  std::string_view name;
  const Class* owner = nullptr;
  bool isStatic = false;
  bool isConst = false;  // it leaves its object as it is
  bool refusesNil = false;
  Role role = Role::None;
  const FunctionType* type = nullptr;
  std::vector<Value> defaults = {};  // of the last arguments
  Invoker invoke = nullptr;

  // Calls the method: see CallWithValues.
  Value Call(void* object, std::span<const Value> arguments) const;
};

struct Constant {
  std::string_view name;
  Value value;
};

// The members of a class in order of registration. They are there for the life of the process.
template <class T>
class MemberList {
 public:
  struct Iterator {
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    const T* const* place;
    const T& operator*() const noexcept { return **place; }
    const T* operator->() const noexcept { return *place; }
    Iterator& operator++() noexcept { return ++place, *this; }
    Iterator operator++(int) noexcept { return {place++}; }
    bool operator==(const Iterator&) const noexcept = default;
  };
  Iterator begin() const noexcept { return {items_}; }
  Iterator end() const noexcept { return {items_ + count_}; }
  size_t size() const noexcept { return count_; }
  const T& operator[](size_t index) const noexcept { return *items_[index]; }

 private:
  friend class Registrar;

  T& Add(T* item) {
    if (count_ == room_) {
      room_ = room_ == 0 ? 8 : room_ * 2;
      T** items = new T*[room_];
      std::copy_n(items_, count_, items);
      delete[] std::exchange(items_, items);
    }
    return *(items_[count_++] = item);
  }
  T& Last() noexcept { return *items_[count_ - 1]; }

  T** items_ = nullptr;
  uint32_t count_ = 0;
  uint32_t room_ = 0;
};

// What the client knows of a class at run time. There is one Class for each registered C++ class;
// from it come scripts, stored scenes, look-up by name, calls by name and hot-fix slots. Filled at
// program start by Register, and by modules that are loaded later; members never move or go away.
// Safe to read from any thread while no module is being loaded.
class Class {
 public:
  constexpr Class() = default;
  Class(const Class&) = delete;
  Class& operator=(const Class&) = delete;

  // By full name ("Druv.Base.GameObjectPool") or, when no full name fits, by short name: then the
  // first one registered. Null when there is none.
  static const Class* Find(std::string_view name);
  static const std::vector<const Class*>& All();
  // The class of an object's C++ type. Null when it isn't registered.
  static const Class* OfObject(const std::type_info& type);

  const std::string& GetFullName() const noexcept;
  std::string_view GetShortName() const noexcept;
  // That of void, which nothing is derived from, when the class isn't registered.
  const std::type_info& GetType() const noexcept {
    return type_ == nullptr ? typeid(void) : *type_;
  }
  const Class* GetBase() const noexcept { return base_; }
  bool IsA(const Class& other) const noexcept {
    for (const Class* type = this; type != nullptr; type = type->base_) {
      if (type == &other) return true;
    }
    return false;
  }

  // Members of this class and its bases, the class's own first. Null when there is none.
  const FieldInfo* FindField(std::string_view nameOrAlias) const noexcept;
  const MethodInfo* FindMethod(std::string_view name) const noexcept;
  std::vector<const MethodInfo*> FindMethods(std::string_view name) const;
  const Constant* FindConstant(std::string_view name) const noexcept;
  const MethodInfo* FindIndexer(MethodInfo::Role role) const noexcept;
  // The static methods of a name, of any class, that can be called on their first argument.
  static std::span<const MethodInfo* const> FindExtensions(std::string_view name) noexcept;

  // Whether scripts may replace its methods; see HotfixSlot.
  bool HasHotfix() const noexcept { return hasHotfix_ && type_ != nullptr; }

  // Own members in order of registration.
  const MemberList<FieldInfo>& GetFields() const noexcept { return fields_; }
  const MemberList<MethodInfo>& GetMethods() const noexcept { return methods_; }
  const MemberList<MethodInfo>& GetConstructors() const noexcept { return constructors_; }
  const MemberList<Constant>& GetConstants() const noexcept { return constants_; }

  // `object` of this class as seen by `base`, one of its bases.
  void* Upcast(void* object, const Class& base) const noexcept {
    for (const Class* type = this; type != &base && type != nullptr; type = type->base_) {
      if (type->toBase_ != nullptr) object = type->toBase_(object);
    }
    return object;
  }

  // A new object without arguments; for engine classes an Object, for others a SharedObject. Throws
  // Error for a class that can't be made that way.
  Object* CreateObject() const;
  SharedObject CreateShared() const;
  // A share in a plain object of a class that knows its std::shared_ptr; else null.
  std::shared_ptr<void> Share(void* object) const noexcept;
  const ClassReference& GetReference() const noexcept { return reference_; }

  // Whether it is registered by the engine, not by the game's code.
  bool IsOfEngine() const noexcept { return isOfEngine_; }
  // Whether it is an engine class, derived from Object.
  bool IsObject() const noexcept { return isObject_; }

  // Whether it is nothing but its fields, such as is held by value; or nothing but constants.
  bool IsRecord() const noexcept { return (isAggregate_ || equal_) && fields_.size() > 0; }
  bool IsEnumeration() const noexcept {
    return constants_.size() > 0 && fields_.size() == 0 && methods_.size() == 0 && !isObject_;
  }

  // The list or map that an object of this class is, at its own address. Null for most.
  const TypeInfo* GetContainer() const noexcept { return container_; }

  // The class, this one or a base, that tells whether two objects are equal. Null when none does.
  const Class* FindEquality() const noexcept;
  // Of the class that FindEquality gives, and objects as that sees them.
  bool AreEqual(const void* a, const void* b) const { return equal_(a, b); }

  // Whether it is an interface that a script's table can stand for, and a new object that calls
  // such a table.
  bool TakesTable() const noexcept { return fromTable_ != nullptr; }
  std::shared_ptr<void> FromTable(const LuaTable& table) const { return fromTable_(table); }

  // Order of a component's callbacks within a frame; lower first. Inherited from the base.
  int GetRank() const noexcept;
  // Which of the frame's callbacks a component class has, as bits of FrameCallback.
  uint32_t GetCallbacks() const noexcept { return callbacks_; }

 private:
  friend class Registrar;
  template <class T>
  friend const Class& SharedClass();

  void Enter(std::string_view fullName, const std::type_info& type);
  const Class& BecomeContainer(const TypeInfo& type);
  static void EnterExtension(const MethodInfo& method);

  ClassReference reference_{this};
  const std::string* fullName_ = nullptr;
  const std::type_info* type_ = nullptr;
  const Class* base_ = nullptr;
  void* (*toBase_)(void*) = nullptr;
  const TypeInfo* container_ = nullptr;
  bool isObject_ = false;
  bool isOfEngine_ = false;
  bool isAggregate_ = false;
  bool hasHotfix_ = true;
  int rank_ = kInherited;
  uint32_t callbacks_ = 0;
  Object* (*createObject_)() = nullptr;
  void* (*createPlain_)() = nullptr;
  void (*deletePlain_)(void*) = nullptr;
  std::shared_ptr<void> (*createShared_)() = nullptr;
  std::shared_ptr<const void> (*share_)(void*) = nullptr;
  bool (*equal_)(const void*, const void*) = nullptr;
  std::shared_ptr<void> (*fromTable_)(const LuaTable&) = nullptr;
  MemberList<FieldInfo> fields_;
  MemberList<MethodInfo> methods_;
  MemberList<MethodInfo> constructors_;
  MemberList<Constant> constants_;

  static constexpr int kInherited = INT32_MIN;
};

namespace detail {
template <class T>
inline constinit Class classSlot;
}

// The one Class of a C++ type; empty until the type is registered.
template <class T>
Class& ClassSlot() noexcept {
  return detail::classSlot<T>;
}
template <class T>
const Class& ClassOf() noexcept {
  return detail::classSlot<std::remove_cv_t<T>>;
}

// A new engine object. Components are made by SceneObject::AddComponent instead.
template <class T, class... A>
T* Create(A&&... arguments) {
  T* object = new T(std::forward<A>(arguments)...);
  ObjectTable::SetClass(object, &ClassOf<T>());
  return object;
}

}  // namespace scenix
