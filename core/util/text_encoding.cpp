/*
 * Converts text between UTF-8 and a named encoding, in both directions. Named sorts the name into
 * one of four kinds: UTF-8 is copied byte for byte, the two UTF-16 orders are put together here,
 * and any other name goes to CodePage.
 */
#include "core/util/text_encoding.h"

#include <cstdint>
#include <utility>

#include "core/util/code_page.h"
#include "engine/base/text.h"

namespace Druv::Common {

namespace {

enum class Encoding { Utf8, Utf16Little, Utf16Big, Other };

Encoding Named(std::string_view name) {
  const std::string lower = scenix::ToLower(name);
  if (lower == "utf-8") return Encoding::Utf8;
  if (lower == "utf-16") return Encoding::Utf16Little;
  if (lower == "utf-16be") return Encoding::Utf16Big;
  return Encoding::Other;
}

}  // namespace

scenix::Bytes EncodeText(std::string_view text, std::string_view encoding) {
  const Encoding kind = Named(encoding);
  if (kind == Encoding::Utf8) return scenix::Bytes(text.begin(), text.end());
  if (kind == Encoding::Other) {
    const std::string encoded = CodePage(encoding).Encode(text);
    return scenix::Bytes(encoded.begin(), encoded.end());
  }
  scenix::Bytes bytes;
  // Enough for valid UTF-8, where no character has more UTF-16 units than bytes: four bytes make
  // two units, one to three bytes make one.
  bytes.reserve(text.size() * 2);
  for (const char16_t unit : scenix::ToUtf16(text)) {
    const auto low = static_cast<uint8_t>(unit);
    const auto high = static_cast<uint8_t>(unit >> 8);
    // U+20AC becomes AC 20 in little-endian order and 20 AC in big-endian.
    bytes.push_back(kind == Encoding::Utf16Little ? low : high);
    bytes.push_back(kind == Encoding::Utf16Little ? high : low);
  }
  return bytes;
}

std::string DecodeText(std::span<const uint8_t> bytes, std::string_view encoding) {
  const Encoding kind = Named(encoding);
  if (kind == Encoding::Utf8) return std::string(bytes.begin(), bytes.end());
  if (kind == Encoding::Other)
    return CodePage(encoding).Decode({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  std::u16string units;
  units.reserve(bytes.size() / 2 + 1);
  // Written as `i + 1 < size` because `size - 1` would wrap around for empty input. An odd last
  // byte is left out of the loop.
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    const auto [low, high] = kind == Encoding::Utf16Little ? std::pair(bytes[i], bytes[i + 1])
                                                           : std::pair(bytes[i + 1], bytes[i]);
    units += static_cast<char16_t>(high << 8 | low);
  }
  // The bytes 41 00 42 in little-endian give "A" and U+FFFD.
  if (bytes.size() % 2 != 0) units += u'\xFFFD';
  return scenix::FromUtf16(units);
}

}  // namespace Druv::Common
