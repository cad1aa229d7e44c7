#pragma once

#include <cstdint>
#include <span>

#include "engine/base/bytes.h"

namespace scenix {

// The content as a gzip file. Any thread. Throws Error.
Bytes Gzip(std::span<const uint8_t> content);
// The content of a gzip file. Throws Error for one that is damaged or cut short.
Bytes Gunzip(std::span<const uint8_t> packed);

}  // namespace scenix
