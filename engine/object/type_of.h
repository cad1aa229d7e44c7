/*
 * Builds at compile time the tables through which code can handle a C++ value behind a void
 * pointer. TypeOf<T> gives a constant that MakeTypeInfo fills: Describe<T> sets the parts that
 * depend on the family of the type, and the type's traits decide which functions for making,
 * ending and moving are added. Lists, maps, events, callbacks and script types get a further
 * table, whose functions cast the void pointers back to the one type they were made for.
 * Descriptions point to those of their items and keys, so they nest as the types do.
 */
#pragma once

#include <array>
#include <new>
#include <type_traits>
#include <utility>

#include "engine/base/event.h"
#include "engine/math/math.h"
#include "engine/object/class.h"
#include "engine/object/method_shape.h"
#include "engine/object/name_of.h"
#include "engine/object/type_info.h"
#include "engine/object/value_cast.h"

namespace scenix {

// How a type that only scripts know crosses to them. Specialised where the type is defined, with
// `static void Push(lua_State*, const T&)`, `static T Read(lua_State*, int index)` and `static bool
// Fits(lua_State*, int index)`.
template <class T>
struct ScriptCast;

namespace detail {

using Form = TypeInfo::Form;

template <class T>
constexpr TypeInfo MakeTypeInfo();

// Being inline, it is one object for the whole program, so the address of a description can stand
// for the type in comparisons.
template <class T>
inline constexpr TypeInfo typeInfo = MakeTypeInfo<T>();

template <class T>
constexpr Form NumberForm() {
  // An enum takes the form of its underlying type. The test for bool has to come before those by
  // size, where it would pass as UInt8.
  if constexpr (std::is_enum_v<T>)
    return NumberForm<std::underlying_type_t<T>>();
  else if constexpr (std::is_same_v<T, bool>)
    return Form::Bool;
  else if constexpr (std::is_floating_point_v<T>)
    return sizeof(T) == 4 ? Form::Float : Form::Double;
  else if constexpr (sizeof(T) == 1)
    return std::is_signed_v<T> ? Form::Int8 : Form::UInt8;
  else if constexpr (sizeof(T) == 2)
    return std::is_signed_v<T> ? Form::Int16 : Form::UInt16;
  else if constexpr (sizeof(T) == 4)
    return std::is_signed_v<T> ? Form::Int32 : Form::UInt32;
  else
    return std::is_signed_v<T> ? Form::Int64 : Form::UInt64;
}

// Where an argument lies as what it is kept as.
template <class T>
void* Slot(T& argument) noexcept {
  // The const is cast away so that arguments taken by reference to const fit the same array of
  // slots as the others.
  return const_cast<void*>(static_cast<const void*>(&argument));
}
template <class T>
void* Slot(InOut<T>& argument) noexcept {
  return &argument.value;
}
// A class travels as its ClassReference, just as Deliver hands one back, so the slot does not
// point to the Class itself.
inline void* Slot(const Class& argument) noexcept {
  return const_cast<ClassReference*>(&argument.GetReference());
}

// A value that was made in raw memory and ends with this.
template <class T>
struct Made {
  // Only the value is ended, the memory is not freed. There must be a live value in it before this
  // is set up.
  T* value;
  ~Made() { value->~T(); }
};

template <class F>
struct FunctionTypeFor;
template <class R, class... A>
struct FunctionTypeFor<R(A...)> {
  static_assert(sizeof...(A) <= FunctionType::kMostParameters);
  static constexpr std::array<Parameter, sizeof...(A)> kParameters = {
      Parameter{&typeInfo<KeptType<A>>, Kept<A>::kWay}...};
  static constexpr const TypeInfo* Result() {
    if constexpr (std::is_void_v<R>)
      return nullptr;
    else
      return &typeInfo<KeptType<R>>;
  }
  // The third field counts the parameters that are not Out, the fourth tells whether one of them
  // is not In. One In and one Out parameter give 1 and true, two In parameters 2 and false.
  static constexpr FunctionType value = {
      Result(), kParameters, (size_t{0} + ... + (Kept<A>::kWay == Parameter::Way::Out ? 0 : 1)),
      (false || ... || (Kept<A>::kWay != Parameter::Way::In))};
};

// Gives the result of a function that returns R to the caller of its Invoker.
template <class R>
const void* Deliver(void* result, R&& value) {
  // A class is passed on as a ClassReference made in `result`. Any other lvalue reference gives
  // the address of the object itself and leaves `result` untouched, while a value is moved into
  // `result`. The caller therefore has to read through the returned pointer and not from its own
  // buffer.
  if constexpr (std::is_same_v<std::remove_cvref_t<R>, Class>)
    return new (result) ClassReference{&value};
  else if constexpr (std::is_lvalue_reference_v<R>)
    return &value;
  else
    return new (result) std::remove_cv_t<R>(std::move(value));
}

// Whether a double holds every value.
template <class T>
constexpr bool kIsPlainNumber = std::is_floating_point_v<T> ||
                                (std::is_integral_v<T> && sizeof(T) <= 4 &&
                                 !std::is_same_v<T, bool>);

// Serves both directions: Invoke runs a delegate for a caller that has only slots, and CallScript
// is the function inside a delegate that FromScript made around a script's function.
template <class R, class... A>
struct CallbackFor<Delegate<R(A...)>> {
  using D = Delegate<R(A...)>;
  using Sequence = std::index_sequence_for<A...>;

  // The cast to A&& moves a by-value argument out of its slot, while a reference stays what it is:
  // std::string is passed as std::string&&, const std::string& as itself. What was moved out of a
  // slot is spent after the call.
  template <size_t... I>
  static const void* Call(const D& callback, void* const* slots, void* result,
                          std::index_sequence<I...>) {
    if constexpr (std::is_void_v<R>)
      return callback(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...), nullptr;
    else
      return Deliver<R>(result,
                        callback(static_cast<A&&>(*static_cast<KeptType<A>*>(slots[I]))...));
  }
  static const void* Invoke(void* callback, void* const* slots, void* result) {
    return Call(*static_cast<const D*>(callback), slots, result, Sequence());
  }

  static R CallScript(const D& self, A... arguments) {
    // FromScript stored the function as a ScriptTarget, so it is taken as that before it is cast
    // down.
    const auto* function = static_cast<ScriptFunction*>(static_cast<ScriptTarget*>(self.Target()));
    // A short way without slots, for at most one number and a result that is void or floating.
    // 64-bit integers are kept off it because a double would round them: 2^53 + 1 would arrive as
    // 2^53.
    if constexpr (sizeof...(A) <= 1 && (kIsPlainNumber<A> && ...) &&
                  (std::is_void_v<R> || std::is_floating_point_v<R>)) {
      // The extra 0 keeps the array from being empty when there is no argument.
      const double numbers[] = {static_cast<double>(arguments)..., 0};
      return static_cast<R>(
          function->CallWithNumber(numbers[0], sizeof...(A), std::is_void_v<R> ? 0 : 1));
    }
    void* slots[] = {Slot(arguments)..., nullptr};
    const FunctionType& type = FunctionTypeFor<R(A...)>::value;
    if constexpr (std::is_void_v<R>) {
      function->Call(type, slots, nullptr);
    } else {
      static_assert(!std::is_reference_v<R>, "a script's function can't return a reference");
      // The call must leave a finished R in this raw memory. Made is set up only after the call
      // has returned, so an error thrown by it does not end a value that was never made. Otherwise
      // Made ends the R once it has been moved out.
      alignas(R) std::byte memory[sizeof(R)];
      function->Call(type, slots, memory);
      const Made<R> made{std::launder(reinterpret_cast<R*>(memory))};
      return std::move(*made.value);
    }
  }
  static D FromScript(std::shared_ptr<ScriptFunction> function) {
    return D(&CallScript, std::shared_ptr<ScriptTarget>(std::move(function)));
  }
  static std::shared_ptr<ScriptFunction> ToScript(const void* callback) {
    const D& delegate = *static_cast<const D*>(callback);
    // Null means that no script function is behind the delegate. Otherwise the result shares
    // ownership with the delegate's owner and merely points to the function.
    if (delegate.Script() == nullptr) return nullptr;
    return {delegate.Owner(), static_cast<ScriptFunction*>(delegate.Script())};
  }
  static constexpr CallbackInfo value = {
      &FunctionTypeFor<R(A...)>::value, &Invoke,
      [](void* memory, std::shared_ptr<ScriptFunction> function) {
        new (memory) D(FromScript(std::move(function)));
      },
      &ToScript,
      [](const void* a, const void* b) {
        return *static_cast<const D*>(a) == *static_cast<const D*>(b);
      }};
};

template <class T>
constexpr bool kIsContainer = ListLike<T> || MapLike<T>;

inline constexpr bool kBits[] = {false, true};  // for containers that have no bools to point to

template <class L>
struct ListFor {
  using T = typename L::value_type;
  // The index must be below the size, and the pointer holds only until the list changes. A
  // std::vector<bool> has no bools with an address, so the pointer goes to the constant of equal
  // value; it doesn't follow later changes and must not be written through.
  static const void* At(const void* list, size_t index) {
    const L& items = *static_cast<const L*>(list);
    if constexpr (std::is_same_v<T, bool>)
      return &kBits[items[index]];
    else
      return &items[index];
  }
  // The functions that set and add move out of `item`, which stays with the caller, who still has
  // to end it.
  static constexpr ListInfo value = {
      [](const void* list) { return static_cast<const L*>(list)->size(); }, &At,
      [](void* list, size_t index, void* item) {
        (*static_cast<L*>(list))[index] = std::move(*static_cast<T*>(item));
      },
      [](void* list, void* item) {
        static_cast<L*>(list)->push_back(std::move(*static_cast<T*>(item)));
      },
      [](void* list, size_t size) { static_cast<L*>(list)->resize(size); }};
};

// Treats an optional as a list of no or one item. The index is ignored, so an item may be asked
// for only when the size is 1. Resizing ignores the size too and empties the optional, which is
// what EraseItem needs when it takes the single item out and asks for size 0.
template <class T>
struct ListFor<std::optional<T>> {
  using O = std::optional<T>;
  static constexpr ListInfo value = {
      [](const void* list) { return size_t{static_cast<const O*>(list)->has_value()}; },
      [](const void* list, size_t) -> const void* { return &**static_cast<const O*>(list); },
      [](void* list, size_t, void* item) {
        *static_cast<O*>(list) = std::move(*static_cast<T*>(item));
      },
      [](void* list, void* item) { *static_cast<O*>(list) = std::move(*static_cast<T*>(item)); },
      [](void* list, size_t) { static_cast<O*>(list)->reset(); }};
};

// The maps and sets of the standard library.
template <class M>
struct MapFor {
  using K = typename M::key_type;
  using T = typename MapParts<M>::Item;
  static constexpr bool kIsSet = std::is_same_v<K, typename M::value_type>;

  // A set is shown as a map in which each key it holds has the item true.
  static std::pair<const void*, const void*> Split(const typename M::value_type& entry) {
    if constexpr (kIsSet)
      return {&entry, &kBits[true]};
    else
      return {&entry.first, &entry.second};
  }
  // For a set the item is a bool that says whether the key shall be in it: true inserts the key,
  // false erases it. For a map both key and item are moved in, and an item already there is
  // replaced.
  static void Set(void* map, void* key, void* item) {
    M& entries = *static_cast<M*>(map);
    if constexpr (!kIsSet)
      entries.insert_or_assign(std::move(*static_cast<K*>(key)), std::move(*static_cast<T*>(item)));
    else if (*static_cast<bool*>(item))
      entries.insert(std::move(*static_cast<K*>(key)));
    else
      entries.erase(*static_cast<K*>(key));
  }
  // The function that gives the first key reads begin() unchecked, so the map must not be empty
  // when it is called.
  static constexpr MapInfo value = {
      [](const void* map) { return static_cast<const M*>(map)->size(); },
      [](const void* map, const void* key) {
        const auto found = static_cast<const M*>(map)->find(*static_cast<const K*>(key));
        return found == static_cast<const M*>(map)->end() ? nullptr : Split(*found).second;
      },
      &Set,
      [](void* map, const void* key) { static_cast<M*>(map)->erase(*static_cast<const K*>(key)); },
      [](const void* map, void* context,
         void (*visit)(void* context, const void* key, const void* item)) {
        // `visit` must not add or erase entries, since that could invalidate the iterator in use.
        for (const auto& entry : *static_cast<const M*>(map)) {
          visit(context, Split(entry).first, Split(entry).second);
        }
      },
      [](const void* map) { return Split(*static_cast<const M*>(map)->begin()).first; },
      kIsSet};
};
template <class K, class T>
struct MapFor<OrderedMap<K, T>> {
  using M = OrderedMap<K, T>;
  static constexpr MapInfo value = {
      [](const void* map) { return static_cast<const M*>(map)->Size(); },
      [](const void* map, const void* key) -> const void* {
        return static_cast<const M*>(map)->Find(*static_cast<const K*>(key));
      },
      [](void* map, void* key, void* item) {
        static_cast<M*>(map)->Set(*static_cast<K*>(key), std::move(*static_cast<T*>(item)));
      },
      [](void* map, const void* key) { static_cast<M*>(map)->Erase(*static_cast<const K*>(key)); },
      [](const void* map, void* context,
         void (*visit)(void* context, const void* key, const void* item)) {
        for (const auto& [key, item] : *static_cast<const M*>(map)) visit(context, &key, &item);
      },
      [](const void* map) -> const void* { return &static_cast<const M*>(map)->begin()->first; },
      false};
};

template <class E>
struct EventFor;
template <class... A>
struct EventFor<Event<A...>> {
  using Listener = Delegate<void(A...)>;
  static constexpr EventInfo value = {
      [](void* event, void* callback) {
        // The listener is moved into the event, so `callback` is spent; removing only reads it.
        static_cast<Event<A...>*>(event)->Add(std::move(*static_cast<Listener*>(callback)));
      },
      [](void* event, const void* callback) {
        static_cast<Event<A...>*>(event)->Remove(*static_cast<const Listener*>(callback));
      }};
};

template <class T>
struct ScriptFor {
  static void Push(lua_State* state, const void* value) {
    ScriptCast<T>::Push(state, *static_cast<const T*>(value));
  }
  static void Read(lua_State* state, int index, void* memory) {
    new (memory) T(ScriptCast<T>::Read(state, index));
  }
  static constexpr ScriptInfo value = {&Push, &Read, &ScriptCast<T>::Fits};
};

// The parts of a TypeInfo that differ from one family of types to the next.
template <class T>
struct Describe {
  // Catches each type without a specialisation of its own. A ScriptCast that was not specialised
  // is incomplete, so the requirement fails and the type is taken for a record. A specialisation
  // therefore has to be visible before the type is first described.
  static constexpr void Fill(TypeInfo& info) {
    if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
      info.form = NumberForm<T>();
      // The form of an enum is just that of a number, so the class slot is what sets it apart from
      // a plain integer.
      if constexpr (std::is_enum_v<T>) info.type = &classSlot<T>;
    } else if constexpr (requires { &ScriptCast<T>::Read; }) {
      info.form = Form::Script;
      info.script = &ScriptFor<T>::value;
    } else {
      info.form = Form::Record;
      info.type = &classSlot<T>;
    }
  }
};
template <Form F>
struct DescribeAs {
  static constexpr void Fill(TypeInfo& info) { info.form = F; }
};
template <>
struct Describe<std::string> : DescribeAs<Form::Text> {};
template <>
struct Describe<std::string_view> : DescribeAs<Form::TextView> {};
template <>
struct Describe<Bytes> : DescribeAs<Form::Bytes> {};
template <>
struct Describe<Vector2> : DescribeAs<Form::Vector2> {};
template <>
struct Describe<Vector3> : DescribeAs<Form::Vector3> {};
template <>
struct Describe<Vector4> : DescribeAs<Form::Vector4> {};
template <>
struct Describe<Quaternion> : DescribeAs<Form::Quaternion> {};
template <>
struct Describe<Color> : DescribeAs<Form::Color> {};
template <>
struct Describe<const Class*> : DescribeAs<Form::Type> {};
template <>
struct Describe<ClassReference> : DescribeAs<Form::Type> {};
template <>
struct Describe<Value> : DescribeAs<Form::Value> {};
template <class T>
struct Describe<Ref<T>> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Object;
    // The slot is that of the object referred to, not of the Ref.
    info.type = &classSlot<T>;
  }
};
template <class T>
struct Describe<std::shared_ptr<T>> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Shared;
    // Pointers to T and to const T lead to the same class.
    info.type = &classSlot<std::remove_const_t<T>>;
    // When this stays null, SharedContainerOf asks the class for a container at run time.
    if constexpr (kIsContainer<T>)
      info.container = &typeInfo<T>;
    else
      info.container = nullptr;
  }
};
// Only the family's parts are taken over; size and functions still come from SharedRef itself,
// since MakeTypeInfo works them out from its own T.
template <class T>
struct Describe<SharedRef<T>> : Describe<std::shared_ptr<T>> {};
template <ListLike L>
struct Describe<L> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::List;
    info.item = &typeInfo<typename L::value_type>;
    info.list = &ListFor<L>::value;
  }
};
template <class T>
struct Describe<std::optional<T>> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Optional;
    info.item = &typeInfo<T>;
    info.list = &ListFor<std::optional<T>>::value;
  }
};
template <MapLike M>
struct Describe<M> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Map;
    info.key = &typeInfo<typename MapParts<M>::Key>;
    info.item = &typeInfo<typename MapParts<M>::Item>;
    info.map = &MapFor<M>::value;
  }
};
template <class R, class... A>
struct Describe<Delegate<R(A...)>> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Callback;
    info.callback = &CallbackFor<Delegate<R(A...)>>::value;
  }
};
template <class... A>
struct Describe<Event<A...>> {
  static constexpr void Fill(TypeInfo& info) {
    info.form = Form::Event;
    // The item is the type of a listener, so that a caller can make the callback which the event's
    // functions cast to.
    info.item = &typeInfo<Delegate<void(A...)>>;
    info.event = &EventFor<Event<A...>>::value;
  }
};

template <class T>
constexpr TypeInfo MakeTypeInfo() {
  TypeInfo info{};
  info.size = sizeof(T);
  info.spelled = Spelled<T>();
  Describe<T>::Fill(info);
  // A null `create` has two meanings: there is nothing to do, or the type has no default
  // constructor. Callers have to know which one applies before they skip it.
  if constexpr (!std::is_trivially_default_constructible_v<T> && std::is_default_constructible_v<T>)
    info.create = [](void* memory) { new (memory) T(); };
  if constexpr (!std::is_trivially_destructible_v<T>)
    info.destroy = [](void* value) { static_cast<T*>(value)->~T(); };
  // Null for what can be copied as bytes. CopyValue takes a type without `assign` and `destroy` as
  // such.
  if constexpr (!std::is_trivially_copyable_v<T> && std::is_move_assignable_v<T>)
    info.assign = [](void* to, void* from) {
      *static_cast<T*>(to) = std::move(*static_cast<T*>(from));
    };
  // Without a ValueCast both functions stay null, and the type can't take the paths that go
  // through a Value.
  if constexpr (requires { &ValueCast<T>::To; }) {
    info.toValue = [](const void* value) { return ToValue<T>(*static_cast<const T*>(value)); };
    info.fromValue = [](void* memory, const Value& value) { new (memory) T(FromValue<T>(value)); };
  }
  return info;
}

}  // namespace detail

// The run-time description of a C++ type.
template <class T>
constexpr const TypeInfo& TypeOf() noexcept {
  return detail::typeInfo<T>;
}

template <class T>
const Class& SharedClass() {
  if constexpr (detail::kIsContainer<T>) {
    // The first call turns the container's slot into a class. Being a static local, this happens
    // once, even when threads arrive together.
    static const Class& type = ClassSlot<T>().BecomeContainer(TypeOf<T>());
    return type;
  } else {
    return ClassOf<T>();
  }
}

}  // namespace scenix
