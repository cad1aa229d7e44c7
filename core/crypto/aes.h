#pragma once

#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace Druv::Common {

// AES in CBC mode with PKCS7 padding, for whole buffers. `key` and `iv` are used as the bytes of
// their text: a key of 16, 24 or 32 characters chooses the key size, an iv has 16. Any thread.
//
// Throws Error for a key or iv of another length, and for data that doesn't decrypt: damaged, or
// encrypted with another key.
class Aes {
 public:
  static scenix::Bytes Encryptor(const scenix::Bytes& bs, std::string_view key,
                                 std::string_view iv);
  static scenix::Bytes Decryptor(const scenix::Bytes& bs, std::string_view key,
                                 std::string_view iv);

  // The iv of a file that is encrypted under its name: the middle of the name's MD5 digest.
  static std::string IvOfName(std::string_view name);
};

}  // namespace Druv::Common
