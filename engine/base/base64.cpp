/*
 * Converts between bytes and Base64 with OpenSSL's block functions, checking the padding itself.
 */
#include "engine/base/base64.h"

#include <algorithm>
#include <cstdint>

#include <openssl/evp.h>

namespace scenix {

std::string ToBase64(std::span<const uint8_t> bytes) {
  // Each begun group of three bytes takes four letters: 4 bytes give 8, plus the zero.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // the library adds a zero byte
  EVP_EncodeBlock(reinterpret_cast<uint8_t*>(text.data()), bytes.data(),
                  static_cast<int>(bytes.size()));
  text.pop_back();
  return text;
}

std::optional<Bytes> FromBase64(std::string_view text) {
  std::string packed;
  packed.reserve(text.size());
  for (const char letter : text) {
    if (std::string_view(" \t\r\n").find(letter) == text.npos) packed += letter;
  }
  // Without "=", find gives npos, and min turns that into no padding.
  const size_t letters = std::min(packed.find('='), packed.size());
  const size_t padding = packed.size() - letters;
  if (packed.size() % 4 != 0 || padding > 2 ||
      packed.find_first_not_of('=', letters) != text.npos) {
    return std::nullopt;
  }
  Bytes bytes(packed.size() / 4 * 3);
  const int size = EVP_DecodeBlock(bytes.data(), reinterpret_cast<const uint8_t*>(packed.data()),
                                   static_cast<int>(packed.size()));
  if (size != static_cast<int>(bytes.size())) return std::nullopt;
  // The library decodes padding as zero bytes: "QQ==" gives three bytes, of which only the first,
  // "A", is content.
  bytes.resize(bytes.size() - padding);
  return bytes;
}

}  // namespace scenix
