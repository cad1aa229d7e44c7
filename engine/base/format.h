#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace scenix {

// The default text forms, the same for logs, JSON values and comparisons, whatever the locale:
// "True" and "False", whole numbers in decimal, the shortest decimal that reads back for the
// others.
std::string ToText(bool value);
std::string ToText(int64_t value);
std::string ToText(uint64_t value);
std::string ToText(float value);
std::string ToText(double value);
inline std::string ToText(std::string_view value) {
  return std::string(value);
}
inline std::string ToText(const char* value) {
  return value == nullptr ? std::string() : value;
}
template <class T>
requires(std::integral<T> && !std::same_as<T, bool>) std::string ToText(T value) {
  if constexpr (std::is_signed_v<T>) {
    return ToText(static_cast<int64_t>(value));
  } else {
    return ToText(static_cast<uint64_t>(value));
  }
}

// One argument of Format. Anything with a ToText of its own can be one. Lives as long as the call:
// a text argument is looked at where it is, not copied.
class FormatArgument {
 public:
  template <class T>
  FormatArgument(const T& value) {
    if constexpr (std::same_as<T, bool>) {
      view_ = value ? "True" : "False";
    } else if constexpr (std::convertible_to<const T&, std::string_view>) {
      if constexpr (std::is_pointer_v<T>) {
        if (value == nullptr) return;
      }
      view_ = value;
    } else if constexpr (std::integral<T>) {
      kind_ = Kind::Integer;
      integer_ = static_cast<int64_t>(value);
      bits_ = sizeof(T) * 8;
      text_ = ToText(value);
    } else {
      if constexpr (std::floating_point<T>) {
        kind_ = Kind::Real;
        real_ = value;
      }
      text_ = ToText(value);
    }
  }

  // The value by a format: "" for the default text; F2, f0, N0, D3, X2, x8, P, P1, E3, or a picture
  // such as "0.00" or "00". An unknown format gives the default text.
  std::string Apply(std::string_view format) const;

  std::string_view Text() const noexcept { return text_.empty() ? view_ : text_; }

 private:
  enum class Kind { Text, Integer, Real };
  Kind kind_ = Kind::Text;
  int bits_ = 64;
  int64_t integer_ = 0;
  double real_ = 0;
  std::string_view view_;
  std::string text_;
};

std::string FormatText(std::string_view pattern, std::span<const FormatArgument> arguments);

// Fills "{0}", "{1:F2}" and "{0,8:X2}" with the arguments; "{{" and "}}" stand for braces. Never
// fails: a pattern with a placeholder that has no argument, or with braces that don't pair, comes
// back as it is.
template <class... A>
std::string Format(std::string_view pattern, const A&... arguments) {
  const std::initializer_list<FormatArgument> list = {FormatArgument(arguments)...};
  return FormatText(pattern, std::span(list.begin(), list.size()));
}

}  // namespace scenix
