#pragma once

#include <string>
#include <string_view>

namespace scenix {

namespace detail {
// The compiler's own text for a function pointer, enumerator or type; the name is part of it.
template <auto M>
constexpr std::string_view Spelled() {
  return __PRETTY_FUNCTION__;
}
template <class T>
constexpr std::string_view Spelled() {
  return __PRETTY_FUNCTION__;
}

constexpr std::string_view MemberName(std::string_view spelled) {
  spelled.remove_prefix(spelled.find("M = ") + 4);
  spelled = spelled.substr(0, spelled.find_first_of(";]"));
  while (spelled.ends_with(')')) spelled.remove_suffix(1);
  return spelled.substr(spelled.find_last_of(":& (") + 1);
}
std::string TypeName(std::string_view spelled);
}  // namespace detail

// The plain name of a member, function or enumerator: NameOf<&Pool::Release>() is "Release".
template <auto M>
constexpr std::string_view NameOf() {
  return detail::MemberName(detail::Spelled<M>());
}

// The full name of a type with dots, "Druv.Base.GameObjectPool"; namespace global is left out.
template <class T>
std::string FullNameOf() {
  return detail::TypeName(detail::Spelled<T>());
}

}  // namespace scenix
