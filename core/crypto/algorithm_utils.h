#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace Druv::Common {

// MD5 digests as 32 lower-case hexadecimal digits, and the one-byte scramble. Any thread. An absent
// text throws NullReference.
class AlgorithmUtils {
 public:
  static std::string HashMD5(const scenix::Bytes& bs);
  static std::string HashTextMD5(std::string_view text, std::string_view encoder);  // "utf-16"
  static std::string HashUtf8MD5(std::string_view text);

  // A copy with every byte XORed with `key`; doing it twice gives the input back. Nothing for
  // nothing.
  static std::optional<scenix::Bytes> XorEncrypt(std::optional<scenix::Bytes> bytes, uint8_t key);
};

}  // namespace Druv::Common
