/*
 * Converts between UTF-8 and UTF-16 and offers small text helpers. Both directions work by code
 * points: ReadCodePoint feeds ToUtf16 and Utf16Length, and AppendCodePoint writes what FromUtf16
 * has put together. Utf16Substring cuts in the units of ToUtf16, so that and Utf16Length have to
 * count alike. Damaged UTF-8 becomes replacement characters there and is no error.
 */
#include "engine/base/text.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>

namespace scenix {

namespace {

// Reads the code point at `i` and moves past it. A byte that begins no valid sequence stands for
// itself as U+FFFD; the halves of a surrogate pair are read like any other three-byte character.
char32_t ReadCodePoint(std::string_view text, size_t& i) noexcept {
  const auto byte = [&](size_t at) { return static_cast<uint8_t>(text[at]); };
  const uint8_t first = byte(i++);
  if (first < 0x80) return first;
  // 0x80 to 0xBF only continue a character, and 0xC0 and 0xC1 could only begin overlong forms, so
  // they get 0. Bytes from 0xF5 on come out as 2 and are caught by the next line.
  const int more = first >= 0xF0 && first < 0xF5 ? 3 : first >= 0xE0 ? 2 : first >= 0xC2 ? 1 : 0;
  if (more == 0 || first >= 0xF5 || i + static_cast<size_t>(more) > text.size()) return 0xFFFD;
  // The mask keeps the payload of the first byte: 5, 4 or 3 bits for 1, 2 or 3 more bytes. E4 B8
  // AD gives 4, then 0x138, then 0x4E2D.
  char32_t point = first & (0x3F >> more);
  for (int k = 0; k < more; ++k) {
    const uint8_t next = byte(i + static_cast<size_t>(k));
    // `i` is still just behind the first byte, so the bytes after it are read afresh and an intact
    // character among them isn't lost.
    if ((next & 0xC0) != 0x80) return 0xFFFD;
    point = point << 6 | (next & 0x3F);
  }
  static constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
  // Refuses overlong forms, such as E0 80 80 for 0, and what lies beyond Unicode, such as F4 90 80
  // 80 for 0x110000.
  if (point < kSmallest[more] || point > 0x10FFFF) return 0xFFFD;
  i += static_cast<size_t>(more);
  return point;
}

// Longer forms fall through to the trailing bytes that they share with shorter ones: U+00E9
// becomes C3 A9. A lone surrogate is written as three bytes, which ReadCodePoint accepts.
void AppendCodePoint(std::string& text, char32_t point) {
  const auto add = [&](char32_t byte) { text += static_cast<char>(byte); };
  if (point < 0x80) return add(point);
  if (point < 0x800) {
    add(0xC0 | point >> 6);
  } else {
    if (point < 0x10000) {
      add(0xE0 | point >> 12);
    } else {
      add(0xF0 | point >> 18);
      add(0x80 | (point >> 12 & 0x3F));
    }
    add(0x80 | (point >> 6 & 0x3F));
  }
  add(0x80 | (point & 0x3F));
}

bool IsHigh(char16_t unit) noexcept {
  return unit >= 0xD800 && unit < 0xDC00;
}
bool IsLow(char16_t unit) noexcept {
  return unit >= 0xDC00 && unit < 0xE000;
}

}  // namespace

std::u16string ToUtf16(std::string_view text) {
  std::u16string units;
  // Enough for any text, as no character takes more UTF-16 units than UTF-8 bytes.
  units.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const char32_t point = ReadCodePoint(text, i);
    if (point < 0x10000) {
      units += static_cast<char16_t>(point);
    } else {
      // 0xD7C0 is 0xD800 less 0x10000 >> 10, which takes off the offset of the pairs in one step:
      // U+1F600 gives D83D and DE00.
      units += static_cast<char16_t>(0xD7C0 + (point >> 10));
      units += static_cast<char16_t>(0xDC00 + (point & 0x3FF));
    }
  }
  return units;
}

std::string FromUtf16(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t point = text[i];
    if (IsHigh(text[i]) && i + 1 < text.size() && IsLow(text[i + 1])) {
      // Also steps over the low half. D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
      point = 0x10000 + ((point & 0x3FF) << 10) + (text[++i] & 0x3FF);
    }
    AppendCodePoint(result, point);
  }
  return result;
}

std::string DecodeText(std::span<const uint8_t> content) {
  const auto beginsWith = [&](std::initializer_list<uint8_t> mark) {
    return content.size() >= mark.size() && std::equal(mark.begin(), mark.end(), content.begin());
  };
  const bool little = beginsWith({0xFF, 0xFE});
  if (little || beginsWith({0xFE, 0xFF})) {
    std::u16string units;
    // Starts behind the mark; an odd byte at the end is dropped.
    for (size_t i = 2; i + 1 < content.size(); i += 2) {
      const auto low = static_cast<char16_t>(content[little ? i : i + 1]);
      const auto high = static_cast<char16_t>(content[little ? i + 1 : i]);
      units += static_cast<char16_t>(high << 8 | low);
    }
    return FromUtf16(units);
  }
  if (beginsWith({0xEF, 0xBB, 0xBF})) content = content.subspan(3);
  return std::string(content.begin(), content.end());
}

size_t Utf16Length(std::string_view text) noexcept {
  size_t length = 0;
  for (size_t i = 0; i < text.size();) length += ReadCodePoint(text, i) < 0x10000 ? 1 : 2;
  return length;
}

std::string Utf16Substring(std::string_view text, size_t start, size_t length) {
  const std::u16string units = ToUtf16(text);
  // substr throws when the start is beyond the end. A cut through a pair keeps the lone half.
  if (start >= units.size()) return {};
  return FromUtf16(std::u16string_view(units).substr(start, length));
}

std::string ToLower(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    // Bytes of multi-byte characters are 0x80 or above, so they never match.
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + ('a' - 'A'));
  }
  return result;
}

std::string ToUpper(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - ('a' - 'A'));
  }
  return result;
}

std::string Replace(std::string_view text, std::string_view from, std::string_view to) {
  // An empty pattern is found everywhere without moving on, and the loop would not end.
  if (from.empty()) return std::string(text);
  std::string result;
  size_t at = 0;
  for (size_t found; (found = text.find(from, at)) != std::string_view::npos;) {
    result.append(text, at, found - at).append(to);
    // Goes on behind the match, so inserted text isn't searched: "a" to "aa" turns "aa" into
    // "aaaa".
    at = found + from.size();
  }
  return result.append(text, at);
}

std::string_view Trim(std::string_view text) noexcept {
  const size_t first = text.find_first_not_of(" \t\r\n");
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

std::vector<std::string> Split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  size_t at = 0;
  // Empty parts are kept: "a,,b" gives three, and an empty text gives one.
  for (size_t found; (found = text.find(separator, at)) != std::string_view::npos; at = found + 1) {
    parts.emplace_back(text.substr(at, found - at));
  }
  parts.emplace_back(text.substr(at));
  return parts;
}

std::string Join(const std::vector<std::string>& parts, std::string_view separator) {
  std::string result;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i > 0) result += separator;
    result += parts[i];
  }
  return result;
}

std::optional<int32_t> ParseInt32(std::string_view text) noexcept {
  text = Trim(text);
  // from_chars takes a minus but no plus. The plus of "+-5" stays, so that it is refused.
  if (text.starts_with('+') && text.substr(1, 1) != "-") text.remove_prefix(1);
  int32_t number = 0;
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  // Numbers out of range set the error; "12a" stops before the end.
  if (error != std::errc() || stop != end) return std::nullopt;
  return number;
}

std::string ToHex(const void* data, size_t size) {
  static constexpr char kDigits[] = "0123456789abcdef";
  std::string text(size * 2, '0');
  for (size_t i = 0; i < size; ++i) {
    const uint8_t byte = static_cast<const uint8_t*>(data)[i];
    text[2 * i] = kDigits[byte >> 4];
    text[2 * i + 1] = kDigits[byte & 15];
  }
  return text;
}

}  // namespace scenix
