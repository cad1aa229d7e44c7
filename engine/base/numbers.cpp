/*
 * Reads numbers and truth values from whole texts, with surrounding blanks trimmed; the number
 * types share one template over std::from_chars, which ignores the locale.
 */
#include "engine/base/numbers.h"

#include <charconv>

#include "engine/base/text.h"

namespace scenix {

namespace {

template <class T>
std::optional<T> Parse(std::string_view text) noexcept {
  text = Trim(text);
  // from_chars takes no plus sign. "+-1" keeps its plus and so fails, instead of being read as -1.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T number = 0;
  const char* end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  // Empty text and numbers out of range set the error code; "1x" is caught by the end pointer,
  // which stops at the x.
  if (read.ec != std::errc() || read.ptr != end) return std::nullopt;
  return number;
}

}  // namespace

std::optional<int64_t> ParseInt64(std::string_view text) noexcept {
  return Parse<int64_t>(text);
}

std::optional<float> ParseFloat(std::string_view text) noexcept {
  return Parse<float>(text);
}

std::optional<double> ParseDouble(std::string_view text) noexcept {
  return Parse<double>(text);
}

std::optional<bool> ParseBool(std::string_view text) {
  const std::string word = ToLower(Trim(text));
  if (word != "true" && word != "false") return std::nullopt;
  return word == "true";
}

}  // namespace scenix
