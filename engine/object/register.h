#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "engine/object/any_thread.h"
#include "engine/object/class.h"
#include "engine/object/method_shape.h"
#include "engine/object/name_of.h"
#include "engine/object/replaceable.h"
#include "engine/object/signature.h"
#include "engine/object/type_of.h"
#include "engine/object/value_cast.h"

namespace scenix {

class Component;

// Registration of a class, once, in its own .cpp. One line a member; a member's name is taken from
// the C++ name unless another is given.
//
//   const auto kPool = Register<GameObjectPool, Component>()
//       .Field<&GameObjectPool::m_TimeDelayCheckClear>()
//       .Method<&GameObjectPool::GetAsync>(false)                  // last argument may be left out
//       .Method<Overload<void(int)>(&GameObjectPool::Clear)>()     // one of several of a name
//       .Property<&GameObjectPool::GetCount, &GameObjectPool::SetCount>("Count")
//       .Constant<&GameObjectPool::kLimit>();
//
// The full name is the C++ name with dots: "Druv.Base.GameObjectPool", and "LogHelpBase" for
// global::LogHelpBase. `Extend<T>()` adds members to a class that another file registers.
//
// Every method has a hot-fix slot (hotfix_slot.h), and so has each override of a virtual one, such
// as a component's callbacks. A private step is named by a registration that initialises a static
// member of its class, `static const bool kSteps;`:
//
//   const bool Net::kSteps = scenix::Extend<Net>().Step<&Net::ExecutePacket>("executePacket");
//
// Steps of a base hold for all classes derived from it; it needn't be registered itself.
//
// What the C++ types mean to scripts and to calls by name:
//   T&                 a further result, not an argument
//   InOut<T>           an argument that is also a further result
//   Ref<T>             an engine object       std::shared_ptr<T>   a plain object that is shared
//   Delegate<R(A...)>  a function             Event<A...> (field)  add and remove functions
//   std::string        text                   Bytes                a byte string
//   const Class&       a class                T                    a copy of a registered class
//   lists: std::vector, std::deque            maps: OrderedMap, the standard maps and sets
// Lists, maps and T are copied to and from a method; a shared_ptr shares them. Of a field that is
// one, scripts get a live view (engine/lua/lua_env.h).

// What registrations of every type have in common: enters members into a Class. Registrations are
// the dearest part of the build, so the templates below only hand their arguments on to this.
class Registrar {
 public:
  Registrar(Class& type, const std::type_info& cppType) noexcept : class_(type), type_(cppType) {}

  // For a registration that initialises a static member.
  operator bool() const noexcept { return true; }

 protected:
  struct Kind {
    bool isObject = false;
    bool isOfEngine = true;
    bool isAggregate = false;
    uint32_t callbacks = 0;
    Object* (*createObject)() = nullptr;
    void* (*createPlain)() = nullptr;
    void (*deletePlain)(void*) = nullptr;
    std::shared_ptr<void> (*createShared)() = nullptr;  // for classes that know their shared_ptr
    std::shared_ptr<const void> (*share)(void*) = nullptr;  // the same
    const Class* base = nullptr;
    const std::type_info* baseType = nullptr;
    void* (*toBase)(void*) = nullptr;
  };
  // Throws Error when it leaves out a base that is registered.
  void Enter(std::string_view fullName, const Kind& kind);
  // Names are plain, or the compiler's text that holds them; see name_of.h. A method whose name is
  // empty has that of its code.
  void AddField(std::string_view name, const TypeInfo& type, bool isReadOnly,
                const std::type_info& owner, ptrdiff_t offset);
  void AddVariable(std::string_view name, const TypeInfo& type, bool isReadOnly,
                   const void* variable);
  void AddFieldAt(std::string_view name, const MethodCode& locate);
  void SetMutex(const std::type_info& owner, ptrdiff_t offset);
  void AddProperty(std::string_view name, const MethodCode& getter);
  void AddSetter(const MethodCode& setter);
  MethodInfo& AddMethod(std::string_view name, const MethodCode& code);
  void AddStep(std::string_view name, const MethodCode& code);
  void AddConstructor(const MethodCode& code);
  void AddConstant(std::string_view name, Value value);
  void AddDefault(Value value);
  template <class V>
  [[gnu::noinline]] void AddConstantOf(std::string_view name, const V& value) {
    AddConstant(name, ToValue(value));
  }
  template <class V>
  [[gnu::noinline]] void AddDefaultOf(const V& value) {
    AddDefault(ToValue(value));
  }

  void AddAlias(std::string_view formerName);
  MethodInfo& LastMethod() noexcept { return class_.methods_.Last(); }
  void EnterExtensions();
  void SetEquality(bool (*equal)(const void*, const void*)) noexcept { class_.equal_ = equal; }
  void SetContainer(const TypeInfo& type) noexcept { class_.container_ = &type; }
  void SetFromTable(std::shared_ptr<void> (*make)(const LuaTable&)) noexcept {
    class_.fromTable_ = make;
  }
  void SetRank(int rank) noexcept { class_.rank_ = rank; }
  FieldInfo& LastField() noexcept { return class_.fields_.Last(); }
  void DropHotfix() noexcept { class_.hasHotfix_ = false; }
  void DropLastSlot();
  const Class& GetClass() const noexcept { return class_; }

 private:
  Class& class_;
  const std::type_info& type_;
};

namespace detail {

template <class M>
struct FieldShape;
template <class V, class T>
struct FieldShape<V T::*> {
  using Type = V;
  using Owner = T;
};
template <class V>
struct FieldShape<V*> {
  using Type = V;
  using Owner = void;
};

// Makes an object for scripts and gives it as they hold it.
template <class T, class... A>
auto Construct(A... arguments) {
  if constexpr (std::is_base_of_v<Object, T>)
    return Ref<T>(Create<T>(std::forward<A>(arguments)...));
  else
    return std::make_shared<T>(std::forward<A>(arguments)...);
}

}  // namespace detail

template <class T, class Base = void>
class Registration : Registrar {
 public:
  explicit Registration(std::string_view fullName) : Registrar(ClassSlot<T>(), typeid(T)) {
    Kind kind;
#ifdef CODE_HAS_ROOM  // as all of the game's code has; see cmake/folders.cmake
    kind.isOfEngine = false;
#endif
    kind.isObject = std::is_base_of_v<Object, T>;
    kind.isAggregate = __is_aggregate(T);
    if constexpr (std::is_base_of_v<Component, T>) kind.callbacks = T::template CallbacksOf<T>();
    if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>) {
      if constexpr (std::is_base_of_v<Object, T>)
        kind.createObject = []() -> Object* { return new T; };
      else if constexpr (requires { std::shared_ptr<T>(T::MakeShared()); })  // chooses its memory
        kind.createShared = []() -> std::shared_ptr<void> { return T::MakeShared(); };
      else if constexpr (requires(T & object) { object.weak_from_this(); })
        kind.createShared = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
      else
        kind.createPlain = []() -> void* { return new T; },
        kind.deletePlain = [](void* object) { delete static_cast<T*>(object); };
    }
    if constexpr (requires(T & object) { object.weak_from_this(); }) {
      kind.share = [](void* object) -> std::shared_ptr<const void> {
        return static_cast<T*>(object)->weak_from_this().lock();
      };
    }
    if constexpr (!std::is_void_v<Base>) {
      kind.base = &ClassSlot<Base>();
      kind.baseType = &typeid(Base);
      kind.toBase = [](void* object) -> void* {
        return static_cast<Base*>(static_cast<T*>(object));
      };
    }
    Enter(fullName, kind);
  }
  // Adds to a class that is entered elsewhere.
  Registration() noexcept : Registrar(ClassSlot<T>(), typeid(T)) {}

  using Registrar::operator bool;

  // A public data member or static variable. It is stored in scenes and templates when its type can
  // be; NotStored() keeps the last one out. Events are fields too.
  template <auto M>
  [[gnu::always_inline]] Registration&& Field(std::string_view name = {}) && {
    using V = typename detail::FieldShape<decltype(M)>::Type;
    using Owner = typename detail::FieldShape<decltype(M)>::Owner;
    constexpr const TypeInfo& kType = TypeOf<std::remove_const_t<V>>();
    if (name.empty()) name = {__PRETTY_FUNCTION__, sizeof(__PRETTY_FUNCTION__) - 1};
    if constexpr (std::is_void_v<Owner>)
      AddVariable(name, kType, std::is_const_v<V>, M);
    else
      AddField(name, kType, std::is_const_v<V>, typeid(Owner), __builtin_bit_cast(ptrdiff_t, M));
    return std::move(*this);
  }
  // A writable field that a method or function gives a reference to. It isn't stored.
  template <auto Locate>
  Registration&& FieldAt(std::string_view name) && {
    AddFieldAt(name, detail::CodeOf<Locate>());
    return std::move(*this);
  }
  // The last field is shared with workers: scripts use it under this std::mutex, a member or a
  // variable. Not for records, or what holds some.
  template <auto Mutex>
  Registration&& Locked() && {
    using Owner = typename detail::FieldShape<decltype(Mutex)>::Owner;
    static_assert(std::is_same_v<typename detail::FieldShape<decltype(Mutex)>::Type, std::mutex>);
    if constexpr (std::is_void_v<Owner>)
      LastField().mutex = FieldAddress(static_cast<void*>(Mutex));
    else
      SetMutex(typeid(Owner), __builtin_bit_cast(ptrdiff_t, Mutex));
    return std::move(*this);
  }
  Registration&& Alias(std::string_view formerName) && {
    AddAlias(formerName);
    return std::move(*this);
  }
  Registration&& NotStored() && {
    LastField().isStored = false;
    return std::move(*this);
  }
  // Has the last member stored although it isn't by itself: a property, through its getter and
  // setter, or a shared plain object, which each copy of its holder then gets anew.
  Registration&& Stored() && {
    LastField().isStored = true;
    return std::move(*this);
  }

  // A value behind a getter and, unless it is read-only, a setter.
  template <auto Get, auto Set = nullptr>
  [[gnu::always_inline]] Registration&& Property(std::string_view name = {}) && {
    AddProperty(name, detail::CodeOf<Get>());
    if constexpr (!std::is_null_pointer_v<decltype(Set)>) AddSetter(detail::CodeOf<Set>());
    return std::move(*this);
  }

  // A method or static function, with the default values of its last parameters.
  template <auto M, class... Defaults>
  [[gnu::always_inline]] Registration&& Method(const Defaults&... defaults) && {
    AddMethod({}, detail::CodeOf<M>());
    (AddDefaultOf(defaults), ...);
    return std::move(*this);
  }
  template <auto M, class... Defaults>
  [[gnu::always_inline]] Registration&& MethodNamed(std::string_view name,
                                                    const Defaults&... defaults) && {
    AddMethod(name, detail::CodeOf<M>());
    (AddDefaultOf(defaults), ...);
    return std::move(*this);
  }

  // A method that scripts can replace but not call.
  template <auto M>
  [[gnu::always_inline]] Registration&& Step(std::string_view name = {}) && {
    AddStep(name, detail::CodeOf<M>());
    return std::move(*this);
  }
  // Scripts can't replace the last method: it runs inside a job, or takes raw memory or Lua's
  // stack.
  Registration&& NoSlot() && {
    DropLastSlot();
    return std::move(*this);
  }

  // For the last method nil is no empty text, list or object, but an error, unless a default value
  // stands for it.
  Registration&& RefusesNil() && {
    LastMethod().refusesNil = true;
    return std::move(*this);
  }

  // What object[key] reads and, with a setter, writes; members of that name come first. The two are
  // also the methods "Item" and "SetItem".
  template <auto Get, auto Set = nullptr>
  Registration&& Indexer() && {
    AddMethod("Item", detail::CodeOf<Get>()).role = MethodInfo::Role::GetsItem;
    if constexpr (!std::is_null_pointer_v<decltype(Set)>) {
      AddMethod("SetItem", detail::CodeOf<Set>()).role = MethodInfo::Role::SetsItem;
    }
    return std::move(*this);
  }

  // Scripts can call the static methods above on their first argument too, first:Helper(), unless
  // that has a member of the name.
  Registration&& Extensions() && {
    EnterExtensions();
    return std::move(*this);
  }

  // Scripts' == is that of C++.
  Registration&& Equality() && {
    SetEquality([](const void* a, const void* b) {
      return *static_cast<const T*>(a) == *static_cast<const T*>(b);
    });
    return std::move(*this);
  }

  // For scripts an object is the list or map C, its only base, with the class's members added.
  template <class C>
  Registration&& Container() && {
    static_assert(std::is_base_of_v<C, T> && !std::is_polymorphic_v<T>);
    SetContainer(TypeOf<C>());
    return std::move(*this);
  }

  // Wherever this interface is taken scripts may give a table, and they get that table back.
  // Adapter has the interface by calling the table: see engine/lua/script_table.h.
  template <class Adapter>
  Registration&& TakesTable() && {
    SetFromTable([](const LuaTable& table) -> std::shared_ptr<void> {
      return std::shared_ptr<T>(std::make_shared<Adapter>(table));
    });
    return std::move(*this);
  }

  // A way for scripts to make the object from arguments. Without arguments it can always be made if
  // C++ can.
  template <class... A>
  Registration&& Constructor() && {
    AddConstructor(detail::CodeOf<&detail::Construct<T, A...>>());
    return std::move(*this);
  }

  // An enumerator, or a constant variable given by its address.
  template <auto V>
  [[gnu::always_inline]] Registration&& Constant(std::string_view name = detail::Spelled<V>()) && {
    if constexpr (std::is_pointer_v<decltype(V)>)
      AddConstantOf(name, *V);
    else
      AddConstantOf(name, V);
    return std::move(*this);
  }

  // Scripts can't replace the methods of this class.
  Registration&& NoHotfix() && {
    DropHotfix();
    return std::move(*this);
  }

  // Scripts may use these members, which come before it, off the main thread. Without names: the
  // whole class and its objects.
  Registration&& AnyThread(std::initializer_list<std::string_view> members = {}) && {
    AllowAnyThread(GetClass(), members);
    return std::move(*this);
  }

  // Order of a component's callbacks in the frame, lower first; 0 when neither the class nor a base
  // of it says otherwise.
  Registration&& Rank(int rank) && {
    SetRank(rank);
    return std::move(*this);
  }
};

template <class T, class Base = void>
Registration<T, Base> Register(std::string_view fullName = detail::Spelled<T>()) {
  return Registration<T, Base>(fullName);
}
template <class T>
Registration<T> Extend() {
  return {};
}

// The named values of an enumeration:
//   const auto kStates = RegisterEnum<LoadState, LoadState::NONE, LoadState::LOADING>();
template <class E, E... Values>
bool RegisterEnum(std::string_view fullName = detail::Spelled<E>()) {
  auto registration = Registration<E>(fullName);
  (std::move(registration).template Constant<Values>(), ...);
  return true;
}

}  // namespace scenix
