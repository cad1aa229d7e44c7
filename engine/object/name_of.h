#pragma once

#include <string>
#include <string_view>

namespace scenix {

namespace detail {
template <auto M>
constexpr std::string_view Spelled() {
  return __PRETTY_FUNCTION__;
}
template <class T>
constexpr std::string_view Spelled() {
  return __PRETTY_FUNCTION__;
}
}  // namespace detail

// The plain name of a member, function or enumerator: NameOf<&Pool::Release>() is "Release".
template <auto M>
constexpr std::string_view NameOf() {
  std::string_view text = detail::Spelled<M>();
  text.remove_prefix(text.find("M = ") + 4);
  text = text.substr(0, text.find_first_of(";]"));
  while (text.ends_with(')')) text.remove_suffix(1);
  return text.substr(text.find_last_of(":& (") + 1);
}

// The full name of a type with dots: "Druv.Base.GameObjectPool".
template <class T>
std::string FullNameOf() {
  std::string_view text = detail::Spelled<T>();
  text.remove_prefix(text.find("T = ") + 4);
  text = text.substr(0, text.find_first_of(";]"));
  std::string name;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "::") {
      name += '.';
      ++i;
    } else {
      name += text[i];
    }
  }
  return name;
}

}  // namespace scenix
