#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/object/object.h"
#include "engine/object/object_table.h"
#include "engine/object/value.h"

struct lua_State;

namespace scenix {

class HotfixSlot;

// A declared type: of a field, a parameter or a result.
struct TypeInfo {
  Value::Kind kind = Value::Kind::None;  // None: no result
  const Class* type = nullptr;           // for Object and Shared
  std::string_view name;                 // as C++ spells it, for messages
  bool isOut = false;                    // a parameter that is a further result
};

// A public field or property.
struct FieldInfo {
  std::string_view name;
  std::vector<std::string_view> aliases;  // former names, still read from stored scenes
  TypeInfo type;
  bool isStatic = false;
  bool isStored = false;  // written to and read from scenes, templates and data assets
  Value (*get)(void* object) = nullptr;
  void (*set)(void* object, const Value& value) = nullptr;  // null when read-only
  int (*scriptGet)(lua_State*) = nullptr;
  int (*scriptSet)(lua_State*) = nullptr;
  HotfixSlot* getSlot = nullptr;  // of a property's methods
  HotfixSlot* setSlot = nullptr;
};

// A public method. Overloads are several of one name.
struct MethodInfo {
  std::string_view name;
  const Class* owner = nullptr;
  bool isStatic = false;
  TypeInfo result;
  std::span<const TypeInfo> parameters;
  size_t required = 0;  // parameters without a default value
  // Calls the method. Throws Error when the arguments don't fit, and passes on what the method
  // throws.
  Value (*call)(void* object, std::span<const Value> arguments) = nullptr;
  int (*scriptCall)(lua_State*) = nullptr;
  HotfixSlot* slot = nullptr;  // null for methods that scripts can't replace
};

struct Constant {
  std::string_view name;
  Value value;
};

// What the client knows of a class at run time. There is one Class for each registered C++ class;
// from it come scripts, stored scenes, look-up by name, calls by name and hot-fix slots. Filled at
// program start by Register, read-only from then on and safe to read from any thread.
class Class {
 public:
  // By full name ("Druv.Base.GameObjectPool") or, when no full name fits, by short name: then the
  // first one registered. Null when there is none.
  static const Class* Find(std::string_view name);
  static const std::vector<const Class*>& All();

  const std::string& GetFullName() const noexcept { return fullName_; }
  std::string_view GetShortName() const noexcept;
  const Class* GetBase() const noexcept { return base_; }
  bool IsA(const Class& other) const noexcept;

  // Members of this class and its bases, the class's own first. Null when there is none.
  const FieldInfo* FindField(std::string_view nameOrAlias) const noexcept;
  const MethodInfo* FindMethod(std::string_view name) const noexcept;
  std::vector<const MethodInfo*> FindMethods(std::string_view name) const;

  // The places where scripts can replace the class's own methods of this name, one for each
  // overload; methods behind a property go by their own name.
  std::vector<HotfixSlot*> FindSlots(std::string_view methodName) const;
  bool HasHotfix() const noexcept { return hasHotfix_; }

  // Own members in order of registration.
  const std::vector<FieldInfo>& GetFields() const noexcept { return fields_; }
  const std::vector<MethodInfo>& GetMethods() const noexcept { return methods_; }
  const std::vector<Constant>& GetConstants() const noexcept { return constants_; }

  // `object` of this class as seen by `base`, one of its bases.
  void* Upcast(void* object, const Class& base) const noexcept;

  // A new object without arguments; for engine classes an Object, for others a SharedObject. Throws
  // Error for a class that can't be made that way.
  Object* CreateObject() const;
  SharedObject CreateShared() const;
  bool IsObject() const noexcept { return createObject_ != nullptr || isObject_; }

  // Order of a component's callbacks within a frame; lower first. Inherited from the base.
  int GetRank() const noexcept;
  // Which of the frame's callbacks a component class has, as bits of FrameCallback.
  uint32_t GetCallbacks() const noexcept { return callbacks_; }

 private:
  template <class T, class Base>
  friend class Registration;
  template <class T>
  friend Class& ClassSlot() noexcept;

  void Enter(std::string fullName);

  std::string fullName_;
  const Class* base_ = nullptr;
  void* (*toBase_)(void*) = nullptr;
  bool isObject_ = false;
  bool hasHotfix_ = true;
  int rank_ = kInherited;
  uint32_t callbacks_ = 0;
  Object* (*createObject_)() = nullptr;
  std::shared_ptr<void> (*createShared_)() = nullptr;
  std::vector<FieldInfo> fields_;
  std::vector<MethodInfo> methods_;
  std::vector<MethodInfo> constructors_;
  std::vector<Constant> constants_;

  static constexpr int kInherited = INT32_MIN;
};

// The one Class of a C++ type; empty until the type is registered.
template <class T>
Class& ClassSlot() noexcept {
  static Class slot;
  return slot;
}
template <class T>
const Class& ClassOf() noexcept {
  return ClassSlot<std::remove_cv_t<T>>();
}

// How C++ code makes an engine object of a known class.
template <class T, class... A>
T* Create(A&&... arguments) {
  T* object = new T(std::forward<A>(arguments)...);
  ObjectTable::SetClass(object, &ClassOf<T>());
  return object;
}

}  // namespace scenix
