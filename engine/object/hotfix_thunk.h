#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "engine/object/hotfix_slot.h"
#include "engine/object/method_shape.h"
#include "engine/object/type_of.h"

namespace scenix::detail {

// The object of a replaced call, as its replacement gets it. One that nobody shares is lent.
template <class T>
auto Receive(T* object) {
  if constexpr (std::is_base_of_v<Object, T>) {
    return Ref<T>(object);
  } else {
    std::shared_ptr<T> held;
    if constexpr (requires { object->weak_from_this(); })
      held = std::static_pointer_cast<T>(object->weak_from_this().lock());
    if (held == nullptr) held = {std::shared_ptr<void>((void*)object, LentObject()), object};
    return held;
  }
}

template <class T>
T& KeepForCaller(T&& value) {
  static thread_local std::array<T, 64> kept;
  static thread_local size_t next = 0;
  return kept[next++ % kept.size()] = std::move(value);
}

// Room for the result of a replacement. One that refers to something needs a place after the call,
// and the last few of each thread have one.
template <class R>
struct ReplacedResult {
  using Type =
      std::conditional_t<std::is_same_v<R, std::string_view>, std::string, std::remove_cvref_t<R>>;
  alignas(Type) std::byte memory[sizeof(Type)];

  R Take() {
    const Made<Type> made{std::launder(reinterpret_cast<Type*>(memory))};
    if constexpr (std::is_same_v<R, Type>)
      return std::move(*made.value);
    else
      return KeepForCaller(std::move(*made.value));
  }
};
template <>
struct ReplacedResult<void> {
  using Type = void;
  std::byte memory[1];
  void Take() {}
};

// Where calls of method M go while its slot is filled: a function of the same signature. There is
// one for each method, so it is kept small.
template <class F>
struct HotfixThunk;
template <class R, class... A>
struct HotfixThunk<R(A...)> {
  using Result = ReplacedResult<R>;

  template <auto M>
  static inline HotfixSlot* slot = nullptr;

  template <class T, auto M>
  static R Method(T* object, A... arguments) {
    auto receiver = Receive(object);
    void* slots[] = {&receiver, Slot(arguments)...};
    constexpr auto& type = FunctionTypeFor<typename Result::Type(decltype(receiver), A...)>::value;
    Result result;
    if (slot<M>->Replace(type, slots, result.memory)) return result.Take();
    return reinterpret_cast<R (*)(T*, A...)>(slot<M>->Original())(object,
                                                                  std::forward<A>(arguments)...);
  }
  template <auto M>
  static R Function(A... arguments) {
    void* slots[] = {Slot(arguments)..., nullptr};
    constexpr auto& type = FunctionTypeFor<typename Result::Type(A...)>::value;
    Result result;
    if (slot<M>->Replace(type, slots, result.memory)) return result.Take();
    return reinterpret_cast<R (*)(A...)>(slot<M>->Original())(std::forward<A>(arguments)...);
  }
};

// The slot of a method that T declares itself, or null when its code has no room for a jump.
#ifdef CODE_HAS_ROOM  // for everything that the build compiles so; see cmake/folders.cmake
template <class T, auto M>
HotfixSlot* MakeSlot(const Class* owner, std::string_view name) {
  using S = Shape<decltype(M)>;
  using Thunk = HotfixThunk<typename S::Function>;
  const void* code;
  if constexpr (std::is_member_function_pointer_v<decltype(M)> && std::is_abstract_v<T>)
    code = FindMethodCode(typeid(T), std::bit_cast<std::array<uintptr_t, 2>>(M));
  else
    code = (void*)M;
  if constexpr (std::is_void_v<typename S::Object>)
    return HotfixSlot::Make(Thunk::template slot<M>, owner, name, code,
                            (void*)&Thunk::template Function<M>, S::kNoThrow);
  else if constexpr (std::is_same_v<typename S::Object, T>)
    return HotfixSlot::Make(Thunk::template slot<M>, owner, name, code,
                            (void*)&Thunk::template Method<T, M>, S::kNoThrow);
  else
    return nullptr;
}
#else
template <class T, auto M>
HotfixSlot* MakeSlot(const Class*, std::string_view) {
  return nullptr;
}
#endif

}  // namespace scenix::detail
