/*
 * Turns numbers into text without regard to locale and fills patterns with them. FormatText copies
 * the plain parts and reads each placeholder, then lets the argument apply the format it found.
 * Apply tries a digit picture first and a letter with a digit count next, and falls back to the
 * default text made when the argument was built. Nothing here throws over a bad format or pattern:
 * the helpers answer with an empty optional, and the caller chooses the fallback.
 */
#include "engine/base/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <utility>

#include <fmt/format.h>

namespace scenix {

namespace {

// The type matters: a float keeps its own shortest digits, 0.1f giving "0.1", and leaves plain
// digits at 1e7, where a double does at 1e15. So 1e7f becomes "1E+07".
template <class T>
std::string ShortestReal(T value) {
  if (std::isnan(value)) return "NaN";
  if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
  // Enough because plain digits are kept to a limited range: the longest double has a sign, "0.",
  // four zeros and 17 digits.
  char buffer[64];
  const T size = std::abs(value);
  // Plain digits where people expect them, an exponent beyond.
  const bool plain = size == 0 || (size >= T(1e-5) && size < T(sizeof(T) == 4 ? 1e7 : 1e15));
  auto end = std::to_chars(buffer, buffer + sizeof buffer, value,
                           plain ? std::chars_format::fixed : std::chars_format::scientific);
  std::string text(buffer, end.ptr);
  if (const size_t exponent = text.find('e'); exponent != std::string::npos) text[exponent] = 'E';
  return text;
}

std::string Grouped(std::string digits) {
  const size_t start = digits.starts_with('-') ? 1 : 0;
  const size_t point = std::min(digits.find('.'), digits.size());
  // Goes from right to left, so an insertion never shifts a place still to come. "-1234567.5"
  // becomes "-1234,567.5", then "-1,234,567.5"; the sign isn't counted as a digit.
  for (size_t i = point; i > start + 3;) digits.insert(i -= 3, 1, ',');
  return digits;
}

// "0.00", "00", "#.##": as many digits as the picture has zeros, up to as many as it has places.
std::optional<std::string> ByPicture(double value, std::string_view picture) {
  // Any other character means that this is no picture, which leaves formats such as "F2" to the
  // caller.
  if (picture.empty() || picture.find_first_not_of("0#.,") != std::string_view::npos) return {};
  const size_t point = std::min(picture.find('.'), picture.size());
  const std::string_view whole = picture.substr(0, point);
  const std::string_view fraction = picture.substr(std::min(point + 1, picture.size()));
  const auto wholeDigits = static_cast<size_t>(std::count(whole.begin(), whole.end(), '0'));
  const auto fixedDigits = static_cast<size_t>(std::count(fraction.begin(), fraction.end(), '0'));

  // Rounds to all the places of the picture at once. The sign is left off until the end so that
  // zeros and commas go in behind it.
  std::string text = fmt::format("{:.{}f}", std::abs(value), fraction.size());
  if (!fraction.empty()) {
    size_t keep = text.size() - (fraction.size() - fixedDigits);
    size_t last = text.find_last_not_of('0') + 1;
    // Drops trailing zeros down to the places that must stay. With "0.0#", 1.5 is first "1.50" and
    // becomes "1.5"; with "#.##", 2 goes from "2.00" to "2." and then loses its point.
    text.resize(std::max(keep, std::min(last, text.size())));
    if (text.ends_with('.')) text.pop_back();
  }
  size_t digits = std::min(text.find('.'), text.size());
  if (wholeDigits == 0 && text.starts_with("0.")) text.erase(0, 1);
  // "00" turns 7 into "07". Padding comes before grouping, so the added zeros are grouped too.
  if (digits < wholeDigits) text.insert(0, wholeDigits - digits, '0');
  if (whole.find(',') != std::string_view::npos) text = Grouped(std::move(text));
  // A value that rounds to zero loses its sign: -0.001 by "0.00" gives "0.00".
  const bool isZero = text.find_first_not_of("0.,") == std::string::npos;
  return value < 0 && !isZero ? "-" + text : text;
}

// One "{index,width:format}" with its length in the pattern; nothing when it isn't one.
struct Placeholder {
  size_t index = 0;
  int width = 0;
  std::string_view format;
  size_t length = 0;
};

// `pattern` must begin with the opening brace. "{0,8:X2}" gives index 0, width 8, format "X2" and
// length 8. The format is a view into the pattern and lives no longer than it.
std::optional<Placeholder> ReadPlaceholder(std::string_view pattern) {
  const size_t close = pattern.find('}');
  if (close == std::string_view::npos) return {};
  const char* at = pattern.data() + 1;
  const char* end = pattern.data() + close;
  Placeholder found;
  found.length = close + 1;
  auto number = std::from_chars(at, end, found.index);
  if (number.ec != std::errc()) return {};
  at = number.ptr;
  if (at != end && *at == ',') {
    ++at;
    while (at != end && *at == ' ') ++at;
    number = std::from_chars(at, end, found.width);
    // The limit keeps a short pattern from asking for enormous padding.
    if (number.ec != std::errc() || std::abs(found.width) > 1000) return {};
    at = number.ptr;
  }
  if (at != end && *at != ':') return {};
  if (at != end) found.format = std::string_view(at + 1, static_cast<size_t>(end - at - 1));
  return found;
}

}  // namespace

std::string ToText(bool value) {
  return value ? "True" : "False";
}
std::string ToText(int64_t value) {
  return fmt::format_int(value).str();
}
std::string ToText(uint64_t value) {
  return fmt::format_int(value).str();
}
std::string ToText(float value) {
  return ShortestReal(value);
}
std::string ToText(double value) {
  return ShortestReal(value);
}

std::string FormatArgument::Apply(std::string_view format) const {
  if (format.empty() || kind_ == Kind::Text) return std::string(Text());
  const double real = kind_ == Kind::Real ? real_ : static_cast<double>(integer_);
  if (auto text = ByPicture(real, format)) return *text;

  // -1 means that no count was given, and each letter then uses its own default.
  int digits = -1;
  const char* end = format.data() + format.size();
  if (format.size() > 1) {
    auto number = std::from_chars(format.data() + 1, end, digits);
    // Everything behind the letter must be one number from 0 to 99, so "F2x" gives the default
    // text. A number too large for int leaves -1 here and ends the same way.
    if (number.ptr != end || digits < 0 || digits > 99) return std::string(Text());
  }
  switch (format[0]) {
    case 'F':
    case 'f':
      return fmt::format("{:.{}f}", real, digits < 0 ? 2 : digits);
    case 'N':
    case 'n':
      return Grouped(fmt::format("{:.{}f}", real, digits < 0 ? 2 : digits));
    case 'P':
    case 'p':
      // The value is a fraction of one: 12.5 by "P0" gives "1,250 %".
      return Grouped(fmt::format("{:.{}f}", real * 100, digits < 0 ? 2 : digits)) + " %";
    case 'E':
      return fmt::format("{:.{}E}", real, digits < 0 ? 6 : digits);
    case 'e':
      return fmt::format("{:.{}e}", real, digits < 0 ? 6 : digits);
    default:
      break;
  }
  if (kind_ == Kind::Integer) {
    // Cuts the sign extension back to the argument's own width: an int8_t of -1 by "X4" is "00FF".
    // The shift stays below 64 because the narrowest type has 8 bits.
    const uint64_t bits = static_cast<uint64_t>(integer_) & (~uint64_t{0} >> (64 - bits_));
    if (format[0] == 'X') return fmt::format("{:0{}X}", bits, std::max(digits, 1));
    if (format[0] == 'x') return fmt::format("{:0{}x}", bits, std::max(digits, 1));
    if (format[0] == 'D' || format[0] == 'd') {
      // The magnitude is taken in unsigned arithmetic, as negating the lowest int64_t would
      // overflow. The minus doesn't count as a digit: -5 by "D3" is "-005".
      std::string text = fmt::format(
          "{:0{}}",
          integer_ < 0 ? 0 - static_cast<uint64_t>(integer_) : static_cast<uint64_t>(integer_),
          std::max(digits, 1));
      return integer_ < 0 ? "-" + text : text;
    }
  }
  return std::string(Text());
}

std::string FormatText(std::string_view pattern, std::span<const FormatArgument> arguments) {
  std::string result;
  result.reserve(pattern.size() + 16 * arguments.size());
  for (size_t i = 0; i < pattern.size();) {
    const size_t brace = pattern.find_first_of("{}", i);
    // With no brace left the length is huge, and append cuts it to the rest of the pattern.
    result.append(pattern, i, brace - i);
    if (brace == std::string_view::npos) break;
    // Doubled braces are looked for before placeholders, so "{{0}}" gives "{0}" and reads no
    // argument.
    if (brace + 1 < pattern.size() && pattern[brace + 1] == pattern[brace]) {
      result += pattern[brace];
      i = brace + 2;
      continue;
    }
    const auto placeholder =
        pattern[brace] == '{' ? ReadPlaceholder(pattern.substr(brace)) : std::nullopt;
    // Gives up what was built so far and returns the whole pattern untouched.
    if (!placeholder || placeholder->index >= arguments.size()) return std::string(pattern);
    const std::string text = arguments[placeholder->index].Apply(placeholder->format);
    const size_t width = static_cast<size_t>(std::abs(placeholder->width));
    // Text longer than the width is kept whole. A positive width pads on the left and a negative
    // one on the right: 7 is "   7" by "{0,4}" and "7   " by "{0,-4}".
    const size_t padding = width > text.size() ? width - text.size() : 0;
    if (placeholder->width > 0) result.append(padding, ' ');
    result += text;
    if (placeholder->width < 0) result.append(padding, ' ');
    i = brace + placeholder->length;
  }
  return result;
}

}  // namespace scenix
