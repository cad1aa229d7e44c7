#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "engine/object/invoker.h"
#include "engine/object/method_shape.h"
#include "engine/object/type_of.h"

// How methods are called with arguments that lie in memory, and how their calls are caught. The
// client registers thousands of methods, so no code is made for one of them, and none for its C++
// signature: only for each way in which the processor passes arguments. By the platform's ABI
//
//   - the object is a first argument like any other;
//   - a reference is an address, and so is a value with a destructor, which its caller ends;
//   - a result with a destructor is made at an address that the caller names;
//   - a class of one member is passed as that member.
//
// So void Pool::Release(std::string) and void Net::Send(const Bytes&) share all their code.

namespace scenix {

// What is the same for all methods of one C++ type.
struct MethodSignature {
  const FunctionType* type;      // without the object
  const std::type_info* object;  // the class that declares the method; null for a static one
  Invoker::Caller caller;
  const void* catcher;  // points to the address of the convention's Catch
  bool isPolymorphic;
  bool returnsReference;
  bool isNoThrow;
  bool isConst;
};

// A method or static function.
struct MethodCode {
  struct Pointer {
    uintptr_t first;
    uintptr_t second;
  };

  const char* spelled;  // see name_of.h
  const MethodSignature* signature;
  Pointer pointer;

  bool IsStatic() const noexcept { return signature->object == nullptr; }
  bool IsVirtual() const noexcept;
  // The address; for a virtual method the offset in the object's table.
  uintptr_t GetPlace() const noexcept;
  // For objects of `type` as their Class hands them over. Throws Error when it has no such method.
  Invoker GetInvoker(const std::type_info& type) const;
};

namespace detail {

// Gets the calls that a MethodPatch leads away. A reference is given back by its address in
// `result`.
void CatchCall(void* object, void* const* slots, void* result);

struct Address {
  void* to;
};

// Any result with a destructor. It is larger than this.
struct InMemory {
  InMemory(void* object, void* const* slots) { CatchCall(object, slots, this); }
  ~InMemory() {}
  char first;
};

// What the processor passes for a T. `Large` stands for the types with a destructor.
template <class T, class Large, bool = std::is_enum_v<T>>
struct Passed {
  using type = std::conditional_t<std::is_trivially_destructible_v<T>, T, Large>;
};
template <class T, class Large>
struct Passed<T, Large, true> {
  using type = std::underlying_type_t<T>;
};
template <class Large>
struct Passed<void, Large, false> {
  using type = void;
};
template <class T, class Large>
struct Passed<T&, Large, false> {
  using type = Address;
};
template <class T, class Large>
struct Passed<T&&, Large, false> : Passed<T&, Large> {
  static_assert(std::is_same_v<Large, Address>, "a registered method can't return T&&");
};
template <class T, class Large>
struct Passed<InOut<T>, Large, false> : Passed<T&, Large> {};
template <class Large>
struct Passed<const Class&, Large, false> {
  using type = const Class*;  // which is all that a ClassReference holds
};
template <class T, class Large>
struct Passed<Ref<T>, Large, false> {
  static_assert(sizeof(Ref<Object>) == sizeof(int32_t) &&
                std::is_trivially_copyable_v<Ref<Object>>);
  using type = int32_t;
};

template <class P>
[[gnu::always_inline]] inline P FromSlot(void* slot) {
  if constexpr (std::is_same_v<P, Address>)
    return {slot};
  else
    return static_cast<P&&>(*static_cast<P*>(slot));
}
template <class P>
[[gnu::always_inline]] inline void* ToSlot(P& argument) noexcept {
  if constexpr (std::is_same_v<P, Address>)
    return argument.to;
  else
    return &argument;
}

// `Self` is void* for methods, and left out for static functions.
template <class F, class Sequence, class... Self>
struct Convention;
template <class R, class... P, size_t... I, class... Self>
struct Convention<R(P...), std::index_sequence<I...>, Self...> {
  static const void* Call([[maybe_unused]] void* object, [[maybe_unused]] void* const* slots,
                          [[maybe_unused]] void* result, void* code) {
    const auto function = reinterpret_cast<R (*)(Self..., P...)>(code);
    if constexpr (std::is_void_v<R>)
      return function(Self(object)..., FromSlot<P>(slots[I])...), nullptr;
    else if constexpr (std::is_same_v<R, Address>)
      return function(Self(object)..., FromSlot<P>(slots[I])...).to;
    else
      return ::new (result) R(function(Self(object)..., FromSlot<P>(slots[I])...));
  }

  // Stands in for a method while it is replaced.
  static R Catch(Self... self, P... arguments) {
    void* const objects[] = {self..., nullptr};
    void* const slots[] = {ToSlot(arguments)..., nullptr};
    if constexpr (std::is_void_v<R>) {
      CatchCall(objects[0], slots, nullptr);
    } else if constexpr (std::is_same_v<R, InMemory>) {
      return InMemory(objects[0], slots);
    } else {
      alignas(R) std::byte result[sizeof(R)];
      CatchCall(objects[0], slots, result);
      return static_cast<R&&>(*__builtin_launder(reinterpret_cast<R*>(+result)));
    }
  }

  static constexpr auto kCatcher = &Catch;
  static constexpr bool kReturnsReference = std::is_same_v<R, Address>;
};

template <class F, bool kIsStatic>
struct ConventionOf;
template <class R, class... A>
struct ConventionOf<R(A...), true> {
  using Function =
      typename Passed<std::remove_cv_t<R>, InMemory>::type(typename Passed<A, Address>::type...);
  using Sequence = std::index_sequence_for<A...>;
  using type = Convention<Function, Sequence>;
};
template <class F>
struct ConventionOf<F, false> {
  using Static = ConventionOf<F, true>;
  using type = Convention<typename Static::Function, typename Static::Sequence, void*>;
};

template <class M, class Object = typename Shape<M>::Object,
          class Way =
              typename ConventionOf<typename Shape<M>::Function, __is_same(Object, void)>::type>
inline constexpr MethodSignature kSignature = {&FunctionTypeFor<typename Shape<M>::Function>::value,
                                               __is_same(Object, void) ? nullptr : &typeid(Object),
                                               &Way::Call,
                                               &Way::kCatcher,
                                               __is_polymorphic(Object),
                                               Way::kReturnsReference,
                                               Shape<M>::kNoThrow,
                                               Shape<M>::kIsConst};

template <auto M>
[[gnu::always_inline]] inline MethodCode CodeOf() noexcept {
  if constexpr (sizeof(M) == sizeof(MethodCode::Pointer))
    return {__PRETTY_FUNCTION__, &kSignature<decltype(M)>,
            __builtin_bit_cast(MethodCode::Pointer, M)};
  else
    return {__PRETTY_FUNCTION__, &kSignature<decltype(M)>, {reinterpret_cast<uintptr_t>(M), 0}};
}

}  // namespace detail

}  // namespace scenix
