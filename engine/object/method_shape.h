#pragma once

#include <tuple>
#include <type_traits>

namespace scenix {

// An argument that is also a further result.
template <class T>
struct InOut {
  T& value;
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
  using Result = R;
  using Arguments = std::tuple<A...>;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...)> {
  using Object = T;
  using Result = R;
  using Arguments = std::tuple<A...>;
};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) const> : Shape<R (T::*)(A...)> {};
template <class R, class... A>
struct Shape<R (*)(A...) noexcept> : Shape<R (*)(A...)> {};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) noexcept> : Shape<R (T::*)(A...)> {};
template <class T, class R, class... A>
struct Shape<R (T::*)(A...) const noexcept> : Shape<R (T::*)(A...)> {};

template <class T>
struct IsInOut : std::false_type {};
template <class T>
struct IsInOut<InOut<T>> : std::true_type {
  using Element = T;
};
template <class T>
constexpr bool kIsOut =
    std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;

template <class T>
struct Stored {
  using type = std::remove_cvref_t<T>;
};
template <class T>
struct Stored<InOut<T>> {
  using type = T;
};
template <class T>
using StoredType = typename Stored<std::remove_cvref_t<T>>::type;

}  // namespace detail

}  // namespace scenix
