#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace Druv::Common {

// Texts in other encodings than the client's own, by name in any letter case: "utf-8", "utf-16"
// (little-endian, without a byte-order mark), "utf-16BE", and those of CodePage. Throws Error for
// another name.
scenix::Bytes EncodeText(std::string_view text, std::string_view encoding);

// Half a UTF-16 unit at the end becomes U+FFFD.
std::string DecodeText(std::span<const uint8_t> bytes, std::string_view encoding);

}  // namespace Druv::Common
