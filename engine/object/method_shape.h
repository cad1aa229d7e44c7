#pragma once

#include <type_traits>

#include "engine/object/type_info.h"

namespace scenix {

// A parameter that is an argument and a further result.
template <class T>
struct InOut {
  T& value;
  InOut(T& variable) noexcept : value(variable) {}
  operator T&() const noexcept { return value; }
};

// Picks one of several functions of a name by its signature: Overload<int(float)>(&T::Get).
template <class Signature, class T>
constexpr auto Overload(Signature T::*method) noexcept {
  return method;
}
template <class Signature>
constexpr auto Overload(Signature* function) noexcept {
  return function;
}

namespace detail {

// What there is to know of a method from its pointer.
template <class M>
struct Shape;
template <class R, class... A>
struct Shape<R (*)(A...)> {
  using Object = void;
  using Function = R(A...);
  static constexpr bool kNoThrow = false;
  static constexpr bool kIsConst = false;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...)> : Shape<R (*)(A...)> {
  using Object = T;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) const> : Shape<R (T::*)(A...)> {
  static constexpr bool kIsConst = true;
};
template <class R, class... A>
struct Shape<R (*)(A...) noexcept> : Shape<R (*)(A...)> {
  static constexpr bool kNoThrow = true;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) noexcept> : Shape<R (T::*)(A...)> {
  static constexpr bool kNoThrow = true;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) const noexcept> : Shape<R (T::*)(A...) noexcept> {
  static constexpr bool kIsConst = true;
};

// What a parameter's argument is kept as while a call is prepared. It converts to the parameter.
template <class T>
struct Kept {
  using type = T;
  static constexpr Parameter::Way kWay = Parameter::Way::In;
};
template <class T>
struct Kept<T&> : Kept<T> {
  static constexpr Parameter::Way kWay = Parameter::Way::Out;
};
template <class T>
struct Kept<const T&> : Kept<T> {};
template <class T>
struct Kept<T&&> : Kept<T> {};
template <class T>
struct Kept<const T> : Kept<T> {};
template <class T>
struct Kept<InOut<T>> : Kept<T> {
  static constexpr Parameter::Way kWay = Parameter::Way::InOut;
};
template <>
struct Kept<Class> : Kept<ClassReference> {};

template <class T>
using KeptType = typename Kept<T>::type;

}  // namespace detail

}  // namespace scenix
