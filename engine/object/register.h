#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "engine/object/class.h"
#include "engine/object/hotfix_thunk.h"
#include "engine/object/method_shape.h"
#include "engine/object/name_of.h"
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
// The full name is the C++ name with dots: "Druv.Base.GameObjectPool". `Extend<T>()` adds members
// to a class that another file registers.
//
// What the C++ types mean to scripts and to calls by name:
//   T&                 a further result, not an argument
//   InOut<T>           an argument that is also a further result
//   Ref<T>             an engine object       std::shared_ptr<T>   a plain object that is shared
//   Delegate<R(A...)>  a function             Event<A...> (field)  add and remove functions
//   std::string        text                   Bytes                a byte string
//   std::vector<T>, OrderedMap<K, T>          copied; hold them in a shared_ptr to share them

namespace detail {

template <class T>
const Class* ElementClass() noexcept {
  if constexpr (requires { typename ValueCast<T>::Element; }) {
    using Element = std::remove_cv_t<typename ValueCast<T>::Element>;
    if constexpr (std::is_class_v<Element>) return &ClassOf<Element>();
  }
  return nullptr;
}

template <class T>
TypeInfo TypeOf() {
  using Plain = StoredType<T>;
  if constexpr (std::is_void_v<T>) {
    return {};
  } else {
    static const std::string name = FullNameOf<Plain>();
    return {ValueCast<Plain>::kKind, ElementClass<Plain>(), name, kIsOut<T>};
  }
}

template <class Arguments>
struct Parameters;
template <class... A>
struct Parameters<std::tuple<A...>> {
  static std::span<const TypeInfo> Get() {
    static const std::array<TypeInfo, sizeof...(A)> types{TypeOf<A>()...};
    return types;
  }
  static constexpr size_t kInputs = (size_t{0} + ... + (kIsOut<A> ? 0 : 1));
};

// The receiver of a call by name. Engine objects arrive as Object, plain ones as themselves.
template <class T>
T* Receiver(void* object) noexcept {
  if constexpr (std::is_base_of_v<Object, T>)
    return static_cast<T*>(static_cast<Object*>(object));
  else
    return static_cast<T*>(object);
}

template <class T>
struct IsEvent : std::false_type {};
template <class... A>
struct IsEvent<Event<A...>> : std::true_type {};

template <class T>
constexpr bool kIsStoredKind = !IsEvent<T>::value && [] {
  if constexpr (IsEvent<T>::value)
    return false;
  else
    return ValueCast<T>::kKind != Value::Kind::Callable &&
           ValueCast<T>::kKind != Value::Kind::Shared;
}();

template <class T, auto M>
FieldInfo MakeField(std::string_view name) {
  FieldInfo field{.name = name, .aliases = {}, .type = {}};
  if constexpr (std::is_member_object_pointer_v<decltype(M)>) {
    using V = std::remove_reference_t<decltype(std::declval<T&>().*M)>;
    if constexpr (!IsEvent<V>::value) {
      using Plain = std::remove_const_t<V>;
      field.type = TypeOf<Plain>();
      field.isStored = kIsStoredKind<Plain> && !std::is_const_v<V>;
      field.get = [](void* object) { return ToValue<Plain>(Receiver<T>(object)->*M); };
      if constexpr (!std::is_const_v<V>) {
        field.set = [](void* object, const Value& value) {
          Receiver<T>(object)->*M = FromValue<Plain>(value);
        };
      }
    }
  } else {
    using V = std::remove_pointer_t<decltype(M)>;
    field.isStatic = true;
    if constexpr (!IsEvent<V>::value) {
      using Plain = std::remove_const_t<V>;
      field.type = TypeOf<Plain>();
      field.get = [](void*) { return ToValue<Plain>(*M); };
      if constexpr (!std::is_const_v<V>) {
        field.set = [](void*, const Value& value) { *M = FromValue<Plain>(value); };
      }
    }
  }
  return field;
}

template <class T, auto Get, auto Set>
FieldInfo MakeProperty(std::string_view name) {
  using Getter = Shape<decltype(Get)>;
  using Plain = std::remove_cvref_t<typename Getter::Result>;
  FieldInfo field{.name = name, .aliases = {}, .type = TypeOf<Plain>()};
  field.isStatic = std::is_void_v<typename Getter::Object>;
  field.get = [](void* object) {
    if constexpr (std::is_void_v<typename Getter::Object>)
      return ToValue<Plain>(Get());
    else
      return ToValue<Plain>((Receiver<T>(object)->*Get)());
  };
  if constexpr (!std::is_null_pointer_v<decltype(Set)>) {
    using Setter = Shape<decltype(Set)>;
    using Argument = StoredType<std::tuple_element_t<0, typename Setter::Arguments>>;
    field.set = [](void* object, const Value& value) {
      if constexpr (std::is_void_v<typename Setter::Object>)
        Set(FromValue<Argument>(value));
      else
        (Receiver<T>(object)->*Set)(FromValue<Argument>(value));
    };
  }
  return field;
}

// The default values of a method's last parameters, kept for the life of the process.
template <auto M, class... Defaults>
std::tuple<Defaults...>& DefaultsOf() {
  static std::tuple<Defaults...> defaults;
  return defaults;
}

// Calls a method with arguments out of Values: inputs in order, missing ones from the defaults, and
// out parameters as further results.
template <class T, auto M, class... Defaults>
struct CallByName {
  using S = Shape<decltype(M)>;
  using Arguments = typename S::Arguments;
  static constexpr size_t kCount = std::tuple_size_v<Arguments>;
  static constexpr size_t kInputs = Parameters<Arguments>::kInputs;

  // How many inputs stand before parameter I.
  template <size_t I>
  static constexpr size_t InputIndex() {
    return []<size_t... J>(std::index_sequence<J...>) {
      return (size_t{0} + ... + (kIsOut<std::tuple_element_t<J, Arguments>> ? 0 : 1));
    }
    (std::make_index_sequence<I>());
  }

  template <size_t I>
  static auto Read(std::span<const Value> values) {
    using A = std::tuple_element_t<I, Arguments>;
    using Plain = StoredType<A>;
    if constexpr (kIsOut<A>) {
      return Plain();
    } else {
      constexpr size_t index = InputIndex<I>();
      constexpr size_t firstDefault = kInputs - sizeof...(Defaults);
      if constexpr (index >= firstDefault) {
        if (index >= values.size()) {
          return static_cast<Plain>(std::get<index - firstDefault>(DefaultsOf<M, Defaults...>()));
        }
      }
      return FromValue<Plain>(values[index]);
    }
  }

  template <size_t I, class Slot>
  static decltype(auto) Pass(Slot& slot) {
    using A = std::tuple_element_t<I, Arguments>;
    if constexpr (IsInOut<std::remove_cvref_t<A>>::value)
      return std::remove_cvref_t<A>{slot};
    else if constexpr (std::is_lvalue_reference_v<A>)
      return static_cast<A>(slot);
    else
      return std::move(slot);
  }

  static Value Call(void* object, std::span<const Value> values) {
    if (values.size() > kInputs || values.size() + sizeof...(Defaults) < kInputs) {
      throw Error(std::string(NameOf<M>()) + " takes " + std::to_string(kInputs) +
                  " arguments, got " + std::to_string(values.size()));
    }
    return [&]<size_t... I>(std::index_sequence<I...>)->Value {
      std::tuple<StoredType<std::tuple_element_t<I, Arguments>>...> slots{Read<I>(values)...};
      auto call = [&]() -> decltype(auto) {
        if constexpr (std::is_void_v<typename S::Object>)
          return M(Pass<I>(std::get<I>(slots))...);
        else
          return (Receiver<T>(object)->*M)(Pass<I>(std::get<I>(slots))...);
      };
      ValueList results;
      if constexpr (std::is_void_v<typename S::Result>)
        call();
      else
        results.push_back(ToValue<std::remove_cvref_t<typename S::Result>>(call()));
      (
          [&] {
            using A = std::tuple_element_t<I, Arguments>;
            if constexpr (kIsOut<A> || IsInOut<std::remove_cvref_t<A>>::value) {
              results.push_back(ToValue(std::get<I>(slots)));
            }
          }(),
          ...);
      if (results.empty()) return {};
      return results.size() == 1 ? results.front() : Value(std::move(results));
    }
    (std::make_index_sequence<kCount>());
  }
};

template <class T, auto M, class... Defaults>
MethodInfo MakeMethod(std::string_view name, Defaults... defaults) {
  using S = Shape<decltype(M)>;
  if constexpr (sizeof...(Defaults) > 0) {
    DefaultsOf<M, Defaults...>() = std::tuple<Defaults...>(std::move(defaults)...);
  }
  MethodInfo method{.name = name, .result = {}, .parameters = {}};
  method.isStatic = std::is_void_v<typename S::Object>;
  method.result = TypeOf<typename S::Result>();
  method.parameters = Parameters<typename S::Arguments>::Get();
  method.required = Parameters<typename S::Arguments>::kInputs - sizeof...(Defaults);
  method.call = &CallByName<T, M, Defaults...>::Call;
  return method;
}

template <class T, class... A>
std::shared_ptr<T> Construct(A... arguments) {
  return std::make_shared<T>(std::move(arguments)...);
}

}  // namespace detail

template <class T, class Base = void>
class Registration {
 public:
  explicit Registration(std::string fullName) : class_(ClassSlot<T>()) {
    if (fullName.empty()) return;
    class_.Enter(std::move(fullName));
    if constexpr (!std::is_void_v<Base>) {
      class_.base_ = &ClassSlot<Base>();
      class_.toBase_ = [](void* object) -> void* {
        return static_cast<Base*>(static_cast<T*>(object));
      };
    }
    class_.isObject_ = std::is_base_of_v<Object, T>;
    if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>) {
      if constexpr (std::is_base_of_v<Object, T>) {
        class_.createObject_ = []() -> Object* { return new T; };
      } else {
        class_.createShared_ = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
      }
    }
    if constexpr (std::is_base_of_v<Component, T>) class_.callbacks_ = T::template CallbacksOf<T>();
  }

  // A public data member or static variable. It is stored in scenes and templates when its type can
  // be; NotStored() keeps the last one out.
  template <auto M>
  Registration&& Field(std::string_view name = NameOf<M>()) && {
    class_.fields_.push_back(detail::MakeField<T, M>(name));
    return std::move(*this);
  }
  Registration&& Alias(std::string_view formerName) && {
    class_.fields_.back().aliases.push_back(formerName);
    return std::move(*this);
  }
  Registration&& NotStored() && {
    class_.fields_.back().isStored = false;
    return std::move(*this);
  }

  // A value behind a getter and, unless it is read-only, a setter.
  template <auto Get, auto Set = nullptr>
  Registration&& Property(std::string_view name = NameOf<Get>()) && {
    class_.fields_.push_back(detail::MakeProperty<T, Get, Set>(name));
    if (class_.hasHotfix_) {
      class_.fields_.back().getSlot = detail::MakeSlot<T, Get>(&class_, NameOf<Get>());
      if constexpr (!std::is_null_pointer_v<decltype(Set)>) {
        class_.fields_.back().setSlot = detail::MakeSlot<T, Set>(&class_, NameOf<Set>());
      }
    }
    return std::move(*this);
  }

  // A method or static function, with the default values of its last parameters.
  template <auto M, class... Defaults>
  Registration&& Method(Defaults... defaults) && {
    return std::move(*this).template MethodNamed<M>(NameOf<M>(), std::move(defaults)...);
  }
  template <auto M, class... Defaults>
  Registration&& MethodNamed(std::string_view name, Defaults... defaults) && {
    class_.methods_.push_back(detail::MakeMethod<T, M>(name, std::move(defaults)...));
    class_.methods_.back().owner = &class_;
    if (class_.hasHotfix_) class_.methods_.back().slot = detail::MakeSlot<T, M>(&class_, name);
    return std::move(*this);
  }

  // A way to make the object from arguments; without arguments it can always be made if C++ can.
  template <class... A>
  Registration&& Constructor() && {
    class_.constructors_.push_back(detail::MakeMethod<T, &detail::Construct<T, A...>>("new"));
    return std::move(*this);
  }

  // An enumerator, or a constant variable given by its address.
  template <auto V>
  Registration&& Constant(std::string_view name = NameOf<V>()) && {
    if constexpr (std::is_pointer_v<decltype(V)>)
      class_.constants_.push_back({name, ToValue(*V)});
    else
      class_.constants_.push_back({name, ToValue(V)});
    return std::move(*this);
  }

  // Scripts can't replace the methods of this class.
  Registration&& NoHotfix() && {
    class_.hasHotfix_ = false;
    for (MethodInfo& method : class_.methods_) method.slot = nullptr;
    for (FieldInfo& field : class_.fields_) field.getSlot = field.setSlot = nullptr;
    return std::move(*this);
  }

  // Order of a component's callbacks in the frame, lower first; 0 when neither the class nor a base
  // of it says otherwise.
  Registration&& Rank(int rank) && {
    class_.rank_ = rank;
    return std::move(*this);
  }

 private:
  Class& class_;
};

template <class T, class Base = void>
Registration<T, Base> Register(std::string fullName = FullNameOf<T>()) {
  return Registration<T, Base>(std::move(fullName));
}
template <class T>
Registration<T> Extend() {
  return Registration<T>({});
}

// The named values of an enumeration:
//   const auto kStates = RegisterEnum<LoadState, LoadState::NONE, LoadState::LOADING>();
template <class E, E... Values>
bool RegisterEnum(std::string fullName = FullNameOf<E>()) {
  auto registration = Registration<E>(std::move(fullName));
  (std::move(registration).template Constant<Values>(), ...);
  return true;
}

}  // namespace scenix
