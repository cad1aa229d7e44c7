#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace scenix {

// Standard Base64 with padding, in one line.
std::string ToBase64(std::span<const uint8_t> bytes);

// White space in the text is passed over. Nothing when it isn't Base64.
std::optional<Bytes> FromBase64(std::string_view text);

}  // namespace scenix
