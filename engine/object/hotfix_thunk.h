#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "engine/base/log.h"
#include "engine/object/hotfix_slot.h"
#include "engine/object/method_shape.h"
#include "engine/object/value_cast.h"

namespace scenix::detail {

// The object of a replaced call, as the replacement gets it.
template <class T>
Value Receiving(T* self) {
  if constexpr (std::is_base_of_v<Object, T>) {
    return Value(Ref<T>(self));
  } else {
    std::shared_ptr<void> held;
    if constexpr (requires { self->weak_from_this(); }) held = self->weak_from_this().lock();
    if (held == nullptr) held = std::shared_ptr<void>(self, LentObject());
    return Value(SharedObject{std::move(held), &ClassOf<T>()});
  }
}

// Where calls of method M go while its slot is filled: a function of the same signature, the object
// being the first of its parameters P.
template <auto M, class R, class... P>
class HotfixThunk {
 public:
  static HotfixSlot& Slot(const Class* owner, std::string_view name, const void* code) {
    if (slot_ == nullptr) slot_ = new HotfixSlot(owner, name, code, Entry());
    return *slot_;
  }

 private:
  static void* Entry() {
    if constexpr (std::is_nothrow_invocable_v<decltype(M), P...>)
      return (void*)&CallNoThrow;
    else
      return (void*)&Call;
  }

  static R Call(P... parameters) {
    const std::shared_ptr<const HotfixSlot::Replacement> replacement = slot_->Get();
    if (replacement == nullptr) {  // emptied since the call began
      return Original(std::forward<P>(parameters)...);
    }
    return Replace(*replacement, parameters...);
  }

  // For a method that promises not to throw: a failure of the replacement is logged, and the method
  // does its work itself.
  static R CallNoThrow(P... parameters) {
    if (const std::shared_ptr<const HotfixSlot::Replacement> replacement = slot_->Get()) {
      try {
        return Replace(*replacement, parameters...);
      } catch (const std::exception& error) {
        Log::Exception(error);
      }
    }
    return Original(std::forward<P>(parameters)...);
  }

  static R Original(P... parameters) {
    return reinterpret_cast<R (*)(P...)>(const_cast<void*>(slot_->Original()))(
        std::forward<P>(parameters)...);
  }

  static R Replace(const HotfixSlot::Replacement& replacement,
                   std::remove_reference_t<P>&... parameters) {
    ValueList arguments;
    arguments.reserve(sizeof...(P));
    (Give<P>(arguments, parameters), ...);
    ValueList results = replacement(std::move(arguments));
    [[maybe_unused]] size_t next = std::is_void_v<R> ? 0 : 1;
    try {
      (TakeOut<P>(results, next, parameters), ...);
      if constexpr (!std::is_void_v<R>) return TakeResult(ResultAt(results, 0));
    } catch (const Error& error) {
      throw Error("result of the replacement of " + slot_->GetFullName() + ": " + error.what());
    }
  }

  template <class A>
  static void Give(ValueList& arguments, std::remove_reference_t<A>& parameter) {
    if constexpr (std::is_pointer_v<A>)
      arguments.push_back(Receiving(parameter));
    else if constexpr (IsInOut<A>::value)
      arguments.push_back(ToValue(parameter.value));
    else if constexpr (!kIsOut<A>)
      arguments.push_back(ToValue<StoredType<A>>(parameter));
  }

  template <class A>
  static void TakeOut(const ValueList& results, size_t& next,
                      std::remove_reference_t<A>& parameter) {
    if constexpr (IsInOut<A>::value)
      parameter.value = FromValue<StoredType<A>>(ResultAt(results, next++));
    else if constexpr (kIsOut<A>)
      parameter = FromValue<StoredType<A>>(ResultAt(results, next++));
  }

  static Value ResultAt(const ValueList& results, size_t index) {
    return index < results.size() ? results[index] : Value();
  }

  static R TakeResult(const Value& value) {
    if constexpr (std::is_same_v<std::remove_cvref_t<R>, std::string_view>)
      return Keep(FromValue<std::string>(value));
    else if constexpr (std::is_reference_v<R>)
      return Keep(FromValue<std::remove_cvref_t<R>>(value));
    else
      return FromValue<R>(value);
  }

  // A result by reference needs a place after the call: the last few of each thread have one.
  template <class T>
  static T& Keep(T value) {
    static thread_local std::array<T, 16> kept;
    static thread_local size_t next = 0;
    return kept[next++ % kept.size()] = std::move(value);
  }

  static inline HotfixSlot* slot_ = nullptr;
};

template <class T, auto M>
const void* CodeOf() noexcept {
  if constexpr (std::is_member_function_pointer_v<decltype(M)> && std::is_abstract_v<T>)
    return FindMethodCode(typeid(T), std::bit_cast<std::array<uintptr_t, 2>>(M));
  else
    return (void*)M;
}

// The slot of a method that T declares itself, or null when its code has no room for a jump.
template <class T, auto M>
HotfixSlot* MakeSlot(const Class* owner, std::string_view name) {
  using S = Shape<decltype(M)>;
  const void* code = CodeOf<T, M>();
  if (!MethodEntry(code).HasRoom()) return nullptr;
  return [&]<class... A>(std::type_identity<std::tuple<A...>>) -> HotfixSlot* {
    if constexpr (std::is_void_v<typename S::Object>)
      return &HotfixThunk<M, typename S::Result, A...>::Slot(owner, name, code);
    else if constexpr (std::is_same_v<typename S::Object, T>)
      return &HotfixThunk<M, typename S::Result, T*, A...>::Slot(owner, name, code);
    else
      return nullptr;
  }(std::type_identity<typename S::Arguments>());
}

}  // namespace scenix::detail
