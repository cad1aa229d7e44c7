#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "engine/object/any_thread.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_thunk.h"
#include "engine/object/method_shape.h"
#include "engine/object/name_of.h"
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
// What the C++ types mean to scripts and to calls by name:
//   T&                 a further result, not an argument
//   InOut<T>           an argument that is also a further result
//   Ref<T>             an engine object       std::shared_ptr<T>   a plain object that is shared
//   Delegate<R(A...)>  a function             Event<A...> (field)  add and remove functions
//   std::string        text                   Bytes                a byte string
//   const Class&       a class                T                    a copy of a registered class
//   std::vector<T>, OrderedMap<K, T>          copied; hold them in a shared_ptr to share them

// What registrations of every type have in common: enters members into a Class.
class Registrar {
 public:
  explicit Registrar(Class& type) noexcept : class_(type) {}

 protected:
  struct Kind {
    bool isObject = false;
    uint32_t callbacks = 0;
    Object* (*createObject)() = nullptr;
    void* (*createPlain)() = nullptr;
    void (*deletePlain)(void*) = nullptr;
    std::shared_ptr<void> (*createShared)() = nullptr;  // for classes that know their shared_ptr
  };
  void Enter(std::string_view fullName, const std::type_info& type, const Kind& kind,
             const Class* base, void* (*toBase)(void*));
  // Names are plain, or the compiler's text that holds them; see name_of.h.
  void AddField(std::string_view name, const TypeInfo& type, bool isStatic, bool isReadOnly,
                void* (*address)(void*));
  void AddProperty(std::string_view name, bool isStatic, const TypeInfo& type, Invoker getter,
                   const TypeInfo* setterType, Invoker setter);
  MethodInfo& AddMethod(std::string_view name, bool isStatic, const FunctionType& type,
                        Invoker invoke);
  void SetDefaults(std::vector<Value> defaults);
  void AddConstructor(const FunctionType& type, Invoker invoke);
  void AddConstant(std::string_view name, Value value);

  void SetRank(int rank) noexcept { class_.rank_ = rank; }
  FieldInfo& LastField() noexcept { return class_.fields_.Last(); }
  void DropHotfix() noexcept;
  bool HasHotfix() const noexcept { return class_.hasHotfix_; }
  const Class& GetClass() const noexcept { return class_; }

 private:
  Class& class_;
};

namespace detail {

template <class T>
T* Receiver(void* object) noexcept {
  if constexpr (std::is_base_of_v<Object, T>)
    return static_cast<T*>(static_cast<Object*>(object));
  else
    return static_cast<T*>(object);
}

// The Invokers of functions of one signature. There is one function for each method, so it is kept
// small.
template <class F, class Sequence>
struct Caller;
template <class R, class... A, size_t... I>
struct Caller<R(A...), std::index_sequence<I...>> {
  template <class T, auto M>
  static const void* Method(void* object, void* const* slots, void* result) {
    if constexpr (std::is_void_v<R>)
      return (Receiver<T>(object)->*M)(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...),
             nullptr;
    else if constexpr (!std::is_reference_v<R>)
      return new (result) std::remove_cv_t<R>(
          (Receiver<T>(object)->*M)(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...));
    else
      return Deliver<R>(result, (Receiver<T>(object)->*M)(
                                    static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...));
  }
  template <auto M>
  static const void* Function(void*, void* const* slots, void* result) {
    if constexpr (std::is_void_v<R>)
      return M(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...), nullptr;
    else if constexpr (!std::is_reference_v<R>)
      return new (result)
          std::remove_cv_t<R>(M(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...));
    else
      return Deliver<R>(result, M(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...));
  }
};

template <class S>
using CallerFor = Caller<typename S::Function,
                         std::make_index_sequence<std::tuple_size_v<typename S::Arguments>>>;

template <class T, auto M>
constexpr Invoker InvokerOf() noexcept {
  using S = Shape<decltype(M)>;
  if constexpr (std::is_void_v<typename S::Object>)
    return &CallerFor<S>::template Function<M>;
  else
    return &CallerFor<S>::template Method<T, M>;
}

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
  explicit Registration(std::string_view fullName) : Registrar(ClassSlot<T>()) {
    if (fullName.empty()) return;
    Kind kind;
    kind.isObject = std::is_base_of_v<Object, T>;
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
    if constexpr (std::is_void_v<Base>) {
      Enter(fullName, typeid(T), kind, nullptr, nullptr);
    } else {
      Enter(fullName, typeid(T), kind, &ClassSlot<Base>(),
            [](void* object) -> void* { return static_cast<Base*>(static_cast<T*>(object)); });
    }
  }

  // A public data member or static variable. It is stored in scenes and templates when its type can
  // be; NotStored() keeps the last one out. Events are fields too.
  template <auto M>
  Registration&& Field(std::string_view name = detail::Spelled<M>()) && {
    if constexpr (std::is_member_object_pointer_v<decltype(M)>) {
      using V = std::remove_reference_t<decltype(std::declval<T&>().*M)>;
      AddField(name, TypeOf<std::remove_const_t<V>>(), false, std::is_const_v<V>,
               [](void* object) -> void* {
                 return const_cast<std::remove_const_t<V>*>(&(detail::Receiver<T>(object)->*M));
               });
    } else {
      using V = std::remove_pointer_t<decltype(M)>;
      AddField(name, TypeOf<std::remove_const_t<V>>(), true, std::is_const_v<V>,
               [](void*) -> void* { return const_cast<std::remove_const_t<V>*>(M); });
    }
    return std::move(*this);
  }
  Registration&& Alias(std::string_view formerName) && {
    LastField().aliases.push_back(formerName);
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
  Registration&& Property(std::string_view name = detail::Spelled<Get>()) && {
    using Getter = detail::Shape<decltype(Get)>;
    constexpr bool kIsStatic = std::is_void_v<typename Getter::Object>;
    const TypeInfo* setterType = nullptr;
    Invoker setter = nullptr;
    if constexpr (!std::is_null_pointer_v<decltype(Set)>) {
      using Argument = std::tuple_element_t<0, typename detail::Shape<decltype(Set)>::Arguments>;
      setterType = &TypeOf<detail::KeptType<Argument>>();
      setter = detail::InvokerOf<T, Set>();
    }
    AddProperty(name, kIsStatic, TypeOf<detail::KeptType<typename Getter::Result>>(),
                detail::InvokerOf<T, Get>(), setterType, setter);
    if (HasHotfix()) {
      LastField().getSlot = detail::MakeSlot<T, Get>(&GetClass(), NameOf<Get>());
      if constexpr (!std::is_null_pointer_v<decltype(Set)>) {
        LastField().setSlot = detail::MakeSlot<T, Set>(&GetClass(), NameOf<Set>());
      }
    }
    return std::move(*this);
  }

  // A method or static function, with the default values of its last parameters.
  template <auto M, class... Defaults>
  Registration&& Method(const Defaults&... defaults) && {
    Add<M>(__PRETTY_FUNCTION__);
    if constexpr (sizeof...(Defaults) > 0) SetDefaults({ToValue(defaults)...});
    return std::move(*this);
  }
  template <auto M, class... Defaults>
  Registration&& MethodNamed(std::string_view name, const Defaults&... defaults) && {
    Add<M>(name);
    if constexpr (sizeof...(Defaults) > 0) SetDefaults({ToValue(defaults)...});
    return std::move(*this);
  }

  // A way for scripts to make the object from arguments. Without arguments it can always be made if
  // C++ can.
  template <class... A>
  Registration&& Constructor() && {
    using Made = decltype(detail::Construct<T, A...>(std::declval<A>()...));
    AddConstructor(detail::FunctionTypeFor<Made(A...)>::value,
                   detail::InvokerOf<T, &detail::Construct<T, A...>>());
    return std::move(*this);
  }

  // An enumerator, or a constant variable given by its address.
  template <auto V>
  Registration&& Constant(std::string_view name = detail::Spelled<V>()) && {
    if constexpr (std::is_pointer_v<decltype(V)>)
      AddConstant(name, ToValue(*V));
    else
      AddConstant(name, ToValue(V));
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

 private:
  template <auto M>
  void Add(std::string_view name) {
    using S = detail::Shape<decltype(M)>;
    MethodInfo& method =
        AddMethod(name, std::is_void_v<typename S::Object>,
                  detail::FunctionTypeFor<typename S::Function>::value, detail::InvokerOf<T, M>());
    if (HasHotfix()) method.slot = detail::MakeSlot<T, M>(&GetClass(), method.name);
  }
};

template <class T, class Base = void>
Registration<T, Base> Register(std::string_view fullName = detail::Spelled<T>()) {
  return Registration<T, Base>(fullName);
}
template <class T>
Registration<T> Extend() {
  return Registration<T>({});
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
