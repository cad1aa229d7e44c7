#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace scenix {

// Text is UTF-8 throughout. Where lengths and positions are counted for players or stored formats,
// the unit is the UTF-16 code unit: a character beyond the basic plane counts twice. Lone halves of
// such a pair survive the way there and back.

std::u16string ToUtf16(std::string_view text);
std::string FromUtf16(std::u16string_view text);

// The text of a file: UTF-16 when it begins with the mark of either byte order, else UTF-8. The
// mark is no part of the text.
std::string DecodeText(std::span<const uint8_t> content);

size_t Utf16Length(std::string_view text) noexcept;
// `length` units from unit `start` on, both cut to what is there.
std::string Utf16Substring(std::string_view text, size_t start, size_t length = std::string::npos);

// Plain text helpers that don't look at the locale; case changes ASCII letters only.
std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);
std::string Replace(std::string_view text, std::string_view from, std::string_view to);
std::string_view Trim(std::string_view text) noexcept;
std::vector<std::string> Split(std::string_view text, char separator);
std::string Join(const std::vector<std::string>& parts, std::string_view separator);

// A whole decimal number with an optional sign and blanks around it; nothing for any other text and
// for a number that 32 bits can't hold.
std::optional<int32_t> ParseInt32(std::string_view text) noexcept;

// Lower-case hexadecimal digits, two for a byte.
std::string ToHex(const void* data, size_t size);

}  // namespace scenix
